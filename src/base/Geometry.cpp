/*
 * Computes with points, rectangles and quadrilaterals held as plain doubles. Mapping is left to
 * the matrix, and bounding boxes of points are all grown by UnionPoints. A rectangle stores an
 * origin and an extent, so methods that move the low edge must work out the high edge or the new
 * extent first. Many comparisons take the extents as they are, so a rectangle with negative ones
 * should go through Normalize before.
 */
#include "base/Geometry.h"

#include "base/Matrix.h"

namespace QV {

qv_point qv_point::Transformed(const qv_matrix& matrix) const
{
    qv_point result = *this;
    matrix.TransformPoint(result);
    return result;
}

qv_size qv_size::Transformed(const qv_matrix& matrix) const
{
    const qv_point result = qv_point(width, height).Transformed(matrix);
    return {result.x, result.y};
}

qv_quad::qv_quad(const qv_rect& rect, bool low_edge_first)
    : p0(rect.x, rect.y),
      p1(rect.GetBottomRight()),
      p2(rect.GetTopLeft()),
      p3(rect.GetTopRight())
{
    // Swaps the two edges, not their ends, so both still run from x to x + width: p0 of a 10 by 5
    // rectangle at the origin becomes (0, 5), p1 (10, 5).
    if (!low_edge_first) {
        std::swap(p0, p2);
        std::swap(p1, p3);
    }
}

qv_rect qv_quad::GetBounds() const
{
    const qv_point corners[] = {p0, p1, p2, p3};
    return qv_rect::FromPoints(corners, 4);
}

qv_quad& qv_quad::Transform(const qv_matrix& matrix)
{
    matrix.TransformQuad(*this);
    return *this;
}

double qv_quad::GetAngle() const
{
    // When p0-p1 has no length, the side p0-p2 stands in, turned back by a right angle: (0, 0) to
    // (0, 5) gives 90 - 90 = 0.
    if (!AreNear(p0, p1)) return GetLineDirection(p0, p1);
    return AreNear(p0, p2) ? 0 : GetLineDirection(p0, p2) - 90;
}

qv_rect GetBounds(const qv_quad_list& quads)
{
    std::vector<qv_point> corners;
    corners.reserve(quads.size() * 4);
    for (const qv_quad& quad : quads) corners.insert(corners.end(), {quad.p0, quad.p1, quad.p2, quad.p3});
    // An empty list gives the all-zero rectangle.
    return qv_rect::FromPoints(corners.data(), corners.size());
}

double GetLineDirection(const qv_point& from, const qv_point& to)
{
    const qv_point direction = to - from;
    if (direction.GetLength() < GeometryTolerance) return 0;
    return std::atan2(direction.y, direction.x) * 180 / std::numbers::pi;
}

qv_rect qv_rect::FromPoints(const qv_point* points, std::size_t count)
{
    if (!points || count == 0) return {};
    // Starts at the first point, since a default rectangle would draw (0, 0) into the box.
    qv_rect box(points[0], 0, 0);
    box.UnionPoints(points + 1, count - 1);
    return box;
}

bool qv_rect::IsEqual(const qv_rect& other, double tolerance) const
{
    // The test below is strict and would fail even for equal numbers with a tolerance of 0.
    if (tolerance <= 0) return *this == other;
    return IsNearZero(x - other.x, tolerance) && IsNearZero(y - other.y, tolerance) &&
           IsNearZero(width - other.width, tolerance) && IsNearZero(height - other.height, tolerance);
}

// Takes the edges in either order, so negative extents work too, and accepts values just outside
// by less than the tolerance.
static bool IsBetween(double value, double edge1, double edge2)
{
    const auto [low, high] = std::minmax(edge1, edge2);
    return (value >= low && value <= high) || IsNearZero(value - low) || IsNearZero(value - high);
}

bool qv_rect::ContainsXY(double px, double py) const
{
    return IsBetween(px, x, x + width) && IsBetween(py, y, y + height);
}

bool qv_rect::ContainsRect(const qv_rect& other) const
{
    // Two opposite corners are enough, as everything else of the other rectangle lies between
    // them.
    return ContainsXY(other.x, other.y) && ContainsXY(other.GetMaxX(), other.GetMaxY());
}

bool qv_rect::Intersects(const qv_rect& other) const
{
    // Strict comparisons without a tolerance, so that a shared edge or corner counts.
    return !(other.GetMaxX() < x || GetMaxY() < other.y || GetMaxX() < other.x || other.GetMaxY() < y);
}

bool qv_rect::OverlapsMoreThan(const qv_rect& other, double ratio) const
{
    qv_rect overlap = *this;
    overlap.Intersect(other);
    // Measured against this rectangle's size, so swapping the two may change the answer. An extent
    // of 0 gives 0 / 0, which compares as false.
    return overlap.width / width > ratio && overlap.height / height > ratio;
}

qv_point qv_rect::GetEdgeDistances(const qv_point& point) const
{
    return {std::min(std::fabs(point.x - x), std::fabs(point.x - GetMaxX())),
            std::min(std::fabs(point.y - y), std::fabs(point.y - GetMaxY()))};
}

void qv_rect::GetMarginsTo(const qv_rect& inner, double& left, double& top, double& right, double& bottom) const
{
    // Negative for an edge where the inner rectangle sticks out.
    left = inner.x - x;
    top = GetMaxY() - inner.GetMaxY();
    right = GetMaxX() - inner.GetMaxX();
    bottom = inner.y - y;
}

void qv_rect::Normalize()
{
    // The origin moves before the sign flips: x 10 with width -4 becomes x 6 with width 4.
    if (width < 0) {
        x += width;
        width = -width;
    }
    if (height < 0) {
        y += height;
        height = -height;
    }
}

void qv_rect::InflateXY(double dx, double dy)
{
    InflateByMargins(dx, dy, dx, dy);
}

void qv_rect::InflateByMargins(double left, double top, double right, double bottom)
{
    // Negative margins shrink, and may leave negative extents.
    x -= left;
    width += left + right;
    y -= bottom;
    height += top + bottom;
}

void qv_rect::Scale(double kx, double ky)
{
    x *= kx;
    width *= kx;
    y *= ky;
    height *= ky;
}

void qv_rect::SetMinX(double value)
{
    // Needs the old x, so it comes first: x 2 and width 8 with a new edge at 5 give width 5, and
    // the high edge stays at 10.
    width = x + width - value;
    x = value;
}

void qv_rect::SetMinY(double value)
{
    height = y + height - value;
    y = value;
}

void qv_rect::IntersectInPlace(const qv_rect& other)
{
    // The high edges are read before x and y change. For 0 to 4 and 6 to 9 the result is x 6 with
    // width -2.
    const double max_x = std::min(GetMaxX(), other.GetMaxX());
    const double max_y = std::min(GetMaxY(), other.GetMaxY());
    x = std::max(x, other.x);
    y = std::max(y, other.y);
    width = max_x - x;
    height = max_y - y;
}

qv_rect& qv_rect::Intersect(const qv_rect& other)
{
    if (Intersects(other))
        IntersectInPlace(other);
    else
        *this = {};
    return *this;
}

void qv_rect::UnionInPlace(const qv_rect& other)
{
    const qv_point corners[] = {other.GetOrigin(), other.GetTopRight()};
    UnionPoints(corners, 2);
}

void qv_rect::UnionNonEmpty(const qv_rect& other)
{
    // One extent near zero is enough to count as empty, so a mere line is replaced, not united.
    if (IsEmpty())
        *this = other;
    else
        UnionInPlace(other);
}

void qv_rect::UnionPoints(const qv_point* points, std::size_t count)
{
    // Kept apart from the extents, which would go stale as x and y move. With a count of 0 the
    // points aren't read.
    double max_x = GetMaxX(), max_y = GetMaxY();
    for (std::size_t index = 0; index < count; ++index) {
        x = std::min(x, points[index].x);
        y = std::min(y, points[index].y);
        max_x = std::max(max_x, points[index].x);
        max_y = std::max(max_y, points[index].y);
    }
    width = max_x - x;
    height = max_y - y;
}

void qv_rect::ClampPoint(qv_point& point) const
{
    point.x = std::min(std::max(point.x, x), GetMaxX());
    point.y = std::min(std::max(point.y, y), GetMaxY());
}

static void FitInside(double start, double extent, double& inner_start, double& inner_extent)
{
    // Cut to size first, so that the shift below has room: within 0 to 10, a span from 8 to 14
    // keeps its length 6 and moves to 4.
    if (inner_extent > extent) {
        inner_extent = extent;
        inner_start = start;
    }
    inner_start = std::max(inner_start, start);
    if (inner_start + inner_extent > start + extent) inner_start = start + extent - inner_extent;
}

void qv_rect::FitRectInside(qv_rect& inner) const
{
    FitInside(x, width, inner.x, inner.width);
    FitInside(y, height, inner.y, inner.height);
}

void qv_rect::Transform(const qv_matrix& matrix)
{
    matrix.TransformRect(*this);
}

void SplitCubicBezier(const qv_point (&curve)[4], double t, qv_point (&first)[4], qv_point (&second)[4])
{
    const auto between = [t](const qv_point& a, const qv_point& b) { return a + (b - a) * t; };
    // Every point is worked out before the first write, so either result may be the array of the
    // curve itself. With t = 0.5, x values 0, 0, 10, 10 split into 0, 0, 2.5, 5 and 5, 7.5, 10,
    // 10.
    const qv_point start = curve[0], end = curve[3];
    const qv_point ab = between(curve[0], curve[1]), bc = between(curve[1], curve[2]), cd = between(curve[2], curve[3]);
    const qv_point abc = between(ab, bc), bcd = between(bc, cd);
    const qv_point middle = between(abc, bcd);
    first[0] = start, first[1] = ab, first[2] = abc, first[3] = middle;
    second[0] = middle, second[1] = bcd, second[2] = cd, second[3] = end;
}

} // namespace QV
