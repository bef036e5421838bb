// The affine matrix of the whole system.
#pragma once

#include "base/Geometry.h"

namespace QV {

struct qv_pointf {
    float x = 0;
    float y = 0;
};

/// [a b c d e f] as PDF writes it: x' = a·x + c·y + e, y' = b·x + d·y + f.
///
/// `first * then` maps points through `first` and then through `then`. The `append` argument of the composing
/// operations says the same: true puts the new transformation after this one, false before it. A positive angle turns
/// the x axis towards the y axis.
struct qv_matrix {
    double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;

    constexpr qv_matrix() = default;
    constexpr qv_matrix(double pa, double pb, double pc, double pd, double pe, double pf)
        : a(pa),
          b(pb),
          c(pc),
          d(pd),
          e(pe),
          f(pf)
    {}
    explicit constexpr qv_matrix(const double* six) : qv_matrix(six[0], six[1], six[2], six[3], six[4], six[5]) {}
    static qv_matrix Rotation(double degrees);
    static constexpr qv_matrix Scaling(double kx, double ky) { return {kx, 0, 0, ky, 0, 0}; }
    static qv_matrix ScalingAt(const qv_point& center, double kx, double ky);
    static constexpr qv_matrix Translation(double tx, double ty) { return {1, 0, 0, 1, tx, ty}; }

    constexpr qv_matrix operator*(const qv_matrix& n) const
    {
        return {a * n.a + b * n.c, a * n.b + b * n.d,       c * n.a + d * n.c,
                c * n.b + d * n.d, e * n.a + f * n.c + n.e, e * n.b + f * n.d + n.f};
    }
    qv_matrix& operator*=(const qv_matrix& other) { return *this = *this * other; }
    constexpr bool operator==(const qv_matrix&) const = default;

    qv_matrix& Multiply(const qv_matrix& other, bool append) { return *this = append ? *this * other : other * *this; }
    qv_matrix& Translate(double tx, double ty, bool append) { return Multiply(Translation(tx, ty), append); }
    qv_matrix& Scale(double kx, double ky, bool append) { return Multiply(Scaling(kx, ky), append); }
    qv_matrix& Rotate(double degrees, bool append) { return Multiply(Rotation(degrees), append); }
    qv_matrix& RotateAt(const qv_point& center, double degrees, bool append);
    qv_matrix& ScaleAt(const qv_point& center, double kx, double ky, bool append);
    void SetIdentity() { *this = {}; }

    constexpr double GetDeterminant() const { return a * d - b * c; }
    bool IsIdentity() const;
    bool IsInvertible() const { return std::fabs(GetDeterminant()) > 1e-20; }
    /// False, and unchanged, when singular.
    bool Invert();
    /// A singular matrix comes back unchanged.
    qv_matrix GetInverse() const;
    /// Compares a to d; e too with flag 1, f with flag 2.
    bool IsEqual(const qv_matrix& other, int flags, double tolerance) const;

    void TransformPoint(qv_point& point) const
    {
        point = {a * point.x + c * point.y + e, b * point.x + d * point.y + f};
    }
    void TransformPointF(qv_pointf& point) const;
    /// Code 0x4007 for a null array with a count.
    void TransformPoints(qv_point* points, std::size_t count) const;
    /// These leave the translation out.
    void TransformVector(qv_point& vector) const
    {
        vector = {a * vector.x + c * vector.y, b * vector.x + d * vector.y};
    }
    void TransformVectors(qv_point* vectors, std::size_t count) const;
    void TransformQuad(qv_quad& quad) const;
    /// The rectangle becomes the bounding box of its mapped corners.
    void TransformRect(qv_rect& rect) const;

    /// Lengths of the mapped unit vectors.
    qv_point GetScaleFactors() const { return {std::hypot(a, b), std::hypot(c, d)}; }
    double GetMaxScale() const;
    double TransformLength(double length) const { return length * GetMaxScale(); }
    bool IsRotated() const { return !(a > 0 && IsNearZero(b)); }
    /// Rectangles stay rectangles with sides along the axes: turned by a multiple of 90 degrees, mirrored or not.
    bool IsRightAngleRotation() const;
    bool IsUpsideDown() const;
};

using CMatrix = qv_matrix;

} // namespace QV
