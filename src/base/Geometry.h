// Points, sizes, rectangles and quadrilaterals. Plain values in doubles; in page space the y axis points up, so that a
// rectangle's "top" is y + height.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <numbers>
#include <vector>

namespace QV {

/// How near is "at the edge", "empty" or "the same corner".
constexpr double GeometryTolerance = 0.001;

inline bool IsNearZero(double value, double tolerance = GeometryTolerance)
{
    return value > -tolerance && value < tolerance;
}

struct qv_matrix;

struct qv_point {
    double x = 0;
    double y = 0;

    constexpr qv_point() = default;
    constexpr qv_point(double px, double py) : x(px), y(py) {}

    qv_point Assign(const qv_point& other) { return *this = other; }
    constexpr qv_point operator+(const qv_point& other) const { return {x + other.x, y + other.y}; }
    constexpr qv_point operator-(const qv_point& other) const { return {x - other.x, y - other.y}; }
    constexpr qv_point operator*(double factor) const { return {x * factor, y * factor}; }
    qv_point operator+=(const qv_point& other) { return *this = *this + other; }
    void Offset(const qv_point& by) { *this += by; }
    void Offset(double dx, double dy) { *this += {dx, dy}; }
    qv_point Abs() const { return {std::fabs(x), std::fabs(y)}; }
    double GetLength() const { return std::sqrt(x * x + y * y); }
    qv_point Transformed(const qv_matrix& matrix) const;
    constexpr bool operator==(const qv_point&) const = default;
};

/// At the same place, but for the tolerance.
inline bool AreNear(const qv_point& a, const qv_point& b)
{
    return IsNearZero(a.x - b.x) && IsNearZero(a.y - b.y);
}

/// 0 for vectors with a right angle between them.
constexpr double GetDotProduct(const qv_point& a, const qv_point& b)
{
    return a.x * b.x + a.y * b.y;
}

struct qv_size {
    double width = 0;
    double height = 0;

    constexpr qv_size() = default;
    constexpr qv_size(double w, double h) : width(w), height(h) {}

    qv_size Assign(const qv_size& other) { return *this = other; }
    constexpr qv_size operator+(const qv_size& other) const { return {width + other.width, height + other.height}; }
    constexpr qv_size operator-(const qv_size& other) const { return {width - other.width, height - other.height}; }
    qv_size operator+=(const qv_size& other) { return *this = *this + other; }
    void Offset(const qv_size& by) { *this += by; }
    void Offset(double dx, double dy) { *this += {dx, dy}; }
    qv_size Abs() const { return {std::fabs(width), std::fabs(height)}; }
    double GetLength() const { return std::sqrt(width * width + height * height); }
    qv_size Transformed(const qv_matrix& matrix) const;
    constexpr bool operator==(const qv_size&) const = default;
};

struct qv_rect;

/// Four corners of a rectangle that may be turned, in "Z" order as in PDF QuadPoints: p0-p1 is one edge, p2-p3 the
/// opposite one in the same direction.
struct qv_quad {
    qv_point p0, p1, p2, p3;

    constexpr qv_quad() = default;
    constexpr qv_quad(qv_point a, qv_point b, qv_point c, qv_point d) : p0(a), p1(b), p2(c), p3(d) {}
    /// With `low_edge_first` p0-p1 is the edge at y, else the one at y + height.
    qv_quad(const qv_rect& rect, bool low_edge_first);

    qv_rect GetBounds() const;
    qv_quad& Transform(const qv_matrix& matrix);
    /// Direction of the text line in degrees, -180 to 180.
    double GetAngle() const;
    constexpr bool operator==(const qv_quad&) const = default;
};

using qv_quad_list = std::vector<qv_quad>;

/// An origin and an extent. Normalised when neither width nor height is negative; most operations expect that.
struct qv_rect {
    double x = 0;
    double y = 0;
    double width = 0;
    double height = 0;

    constexpr qv_rect() = default;
    constexpr qv_rect(double left, double low, double w, double h) : x(left), y(low), width(w), height(h) {}
    constexpr qv_rect(double left, double low, const qv_size& size) : qv_rect(left, low, size.width, size.height) {}
    constexpr qv_rect(const qv_point& origin, double w, double h) : qv_rect(origin.x, origin.y, w, h) {}
    qv_rect(const qv_point& origin, const qv_size& size) : qv_rect(origin.x, origin.y, size.width, size.height)
    {
        Normalize();
    }
    qv_rect(const qv_point& corner1, const qv_point& corner2)
        : qv_rect(corner1.x, corner1.y, corner2.x - corner1.x, corner2.y - corner1.y)
    {
        Normalize();
    }
    /// Bounding box; all zero without points.
    static qv_rect FromPoints(const qv_point* points, std::size_t count);

    qv_rect Assign(const qv_rect& other) { return *this = other; }
    constexpr bool operator==(const qv_rect&) const = default;
    /// Each number differs by less than a positive tolerance; exact without one.
    bool IsEqual(const qv_rect& other, double tolerance = 0) const;
    bool IsEmpty() const { return IsNearZero(width) || IsNearZero(height); }
    double GetArea() const { return width * height; }
    qv_point GetOrigin() const { return {x, y}; }
    qv_size GetSize() const { return {width, height}; }
    qv_point GetCenter() const { return {x + width / 2, y + height / 2}; }
    double GetMaxX() const { return x + width; }
    double GetMaxY() const { return y + height; }
    qv_point GetTopLeft() const { return {x, y + height}; }
    qv_point GetTopRight() const { return {x + width, y + height}; }
    qv_point GetBottomRight() const { return {x + width, y}; }

    bool ContainsXY(double px, double py) const;
    bool ContainsPoint(const qv_point& point) const { return ContainsXY(point.x, point.y); }
    bool ContainsRect(const qv_rect& other) const;
    /// Overlapping or touching.
    bool Intersects(const qv_rect& other) const;
    /// The overlap takes more than this share of the width, and of the height.
    bool OverlapsMoreThan(const qv_rect& other, double ratio) const;
    /// Distance to the nearer vertical edge, and to the nearer horizontal one.
    qv_point GetEdgeDistances(const qv_point& point) const;
    /// How far each edge of an inner rectangle lies inside this one: left, top (high y), right, bottom (low y).
    void GetMarginsTo(const qv_rect& inner, double& left, double& top, double& right, double& bottom) const;

    void Normalize();
    void InflateXY(double dx, double dy);
    void Deflate(double dx, double dy) { InflateXY(-dx, -dy); }
    /// Grows by left, top (towards high y), right and bottom (towards low y): the inverse of `GetMarginsTo`.
    void InflateByMargins(double left, double top, double right, double bottom);
    void Scale(double kx, double ky);
    void ScaleBy(double factor) { Scale(factor, factor); }
    /// These move one edge and keep the opposite one.
    void SetMinX(double value);
    void SetMaxX(double value) { width = value - x; }
    void SetMinY(double value);
    void SetMaxY(double value) { height = value - y; }

    /// Becomes the overlap, with negative extents where there is none.
    void IntersectInPlace(const qv_rect& other);
    /// Becomes the overlap, all zero where there is none. Touching rectangles leave one without width or height.
    qv_rect& Intersect(const qv_rect& other);
    void UnionInPlace(const qv_rect& other);
    /// As `UnionInPlace`, but an empty rectangle becomes the other one.
    void UnionNonEmpty(const qv_rect& other);
    void UnionPoints(const qv_point* points, std::size_t count);
    void SetFromQuad(const qv_quad& quad) { *this = quad.GetBounds(); }
    void ClampPoint(qv_point& point) const;
    /// Shrinks and moves another rectangle until it lies inside this one.
    void FitRectInside(qv_rect& inner) const;
    /// Becomes the bounding box of its mapped corners.
    void Transform(const qv_matrix& matrix);
    /// The corners; with `high_edge_first` p0-p1 is the edge at y + height. (The constructor of `qv_quad` counts the
    /// other way round.)
    void GetCorners(qv_quad& quad, bool high_edge_first) const { quad = qv_quad(*this, !high_edge_first); }
};

qv_rect GetBounds(const qv_quad_list& quads);

/// Direction of a line in degrees, -180 to 180; 0 for a line shorter than the tolerance.
double GetLineDirection(const qv_point& from, const qv_point& to);

/// Splits a cubic Bézier curve at `t`; `first` and `second` each get its four points.
void SplitCubicBezier(const qv_point (&curve)[4], double t, qv_point (&first)[4], qv_point (&second)[4]);

using CPoint = qv_point;
using CSize = qv_size;
using CRect = qv_rect;
using CQuad = qv_quad;

} // namespace QV
