#include "base/Matrix.h"

#include "base/Exception.h"

namespace QV {

qv_matrix qv_matrix::Rotation(double degrees)
{
    const double angle = degrees * std::numbers::pi / 180;
    const double cosine = std::cos(angle), sine = std::sin(angle);
    return {cosine, sine, -sine, cosine, 0, 0};
}

static qv_matrix AroundCenter(const qv_point& center, const qv_matrix& transformation)
{
    return qv_matrix::Translation(-center.x, -center.y) * transformation * qv_matrix::Translation(center.x, center.y);
}

qv_matrix qv_matrix::ScalingAt(const qv_point& center, double kx, double ky)
{
    return AroundCenter(center, Scaling(kx, ky));
}

qv_matrix& qv_matrix::RotateAt(const qv_point& center, double degrees, bool append)
{
    return Multiply(AroundCenter(center, Rotation(degrees)), append);
}

qv_matrix& qv_matrix::ScaleAt(const qv_point& center, double kx, double ky, bool append)
{
    return Multiply(ScalingAt(center, kx, ky), append);
}

bool qv_matrix::IsIdentity() const
{
    return IsEqual({}, 3, 0.000001);
}

bool qv_matrix::Invert()
{
    const double determinant = GetDeterminant();
    // Written so that a determinant that is not a number counts as singular.
    if (!(std::fabs(determinant) >= 1e-20)) return false;
    *this = {d / determinant,
             -b / determinant,
             -c / determinant,
             a / determinant,
             (c * f - d * e) / determinant,
             (b * e - a * f) / determinant};
    return true;
}

qv_matrix qv_matrix::GetInverse() const
{
    qv_matrix inverse = *this;
    inverse.Invert();
    return inverse;
}

bool qv_matrix::IsEqual(const qv_matrix& other, int flags, double tolerance) const
{
    return IsNearZero(a - other.a, tolerance) && IsNearZero(b - other.b, tolerance) &&
           IsNearZero(c - other.c, tolerance) && IsNearZero(d - other.d, tolerance) &&
           (!(flags & 1) || IsNearZero(e - other.e, tolerance)) && (!(flags & 2) || IsNearZero(f - other.f, tolerance));
}

void qv_matrix::TransformPointF(qv_pointf& point) const
{
    qv_point exact(point.x, point.y);
    TransformPoint(exact);
    point = {float(exact.x), float(exact.y)};
}

void qv_matrix::TransformPoints(qv_point* points, std::size_t count) const
{
    if (!points && count) ThrowError(Error::InvalidParam);
    for (std::size_t index = 0; index < count; ++index) TransformPoint(points[index]);
}

void qv_matrix::TransformVectors(qv_point* vectors, std::size_t count) const
{
    if (!vectors) ThrowError(Error::InvalidParam);
    for (std::size_t index = 0; index < count; ++index) TransformVector(vectors[index]);
}

void qv_matrix::TransformQuad(qv_quad& quad) const
{
    for (qv_point* corner : {&quad.p0, &quad.p1, &quad.p2, &quad.p3}) TransformPoint(*corner);
}

void qv_matrix::TransformRect(qv_rect& rect) const
{
    // Most only move and scale.
    if (b == 0 && c == 0) {
        const auto [left, right] = std::minmax({a * rect.x + e, a * rect.GetMaxX() + e});
        const auto [low, high] = std::minmax({d * rect.y + f, d * rect.GetMaxY() + f});
        rect = {left, low, right - left, high - low};
        return;
    }
    qv_quad corners(rect, true);
    TransformQuad(corners);
    rect = corners.GetBounds();
}

double qv_matrix::GetMaxScale() const
{
    const qv_point factors = GetScaleFactors();
    return std::max(factors.x, factors.y);
}

bool qv_matrix::IsRightAngleRotation() const
{
    if (!IsInvertible()) return false;
    // 0.001 degree. Relative, since a page's matrix may hold thousandths as well as thousands.
    const double nothing = 0.0000175 * std::max({std::fabs(a), std::fabs(b), std::fabs(c), std::fabs(d)});
    return (std::fabs(b) <= nothing && std::fabs(c) <= nothing) || (std::fabs(a) <= nothing && std::fabs(d) <= nothing);
}

bool qv_matrix::IsUpsideDown() const
{
    // The angle from (0, 1) to its image, 180 to 181 degrees; a turn by 180 may come out a rounding error below.
    double angle = std::atan2(-c, d) * 180 / std::numbers::pi;
    if (angle < 0) angle += 360;
    return angle > 180 - GeometryTolerance && angle < 181;
}

} // namespace QV
