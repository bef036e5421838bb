/*
 * Stateless functions on points, vectors, polygons and circles. Dot products give lengths, shares
 * along a line and unsigned angles; cross products give areas and the side on which a point lies.
 * The larger functions build on the smaller ones: the polyline hit test picks the nearest segment
 * by distance and then checks its band, and snapping a line measures its angle, rounds it and
 * projects the end.
 */
#include "platform/graphics/GeometryFunctions.h"

#include "platform/graphics/Region.h"

namespace QV::Graphics {

qv_point NormalizeVector(const qv_point& vector)
{
    const double length = vector.GetLength();
    return length == 0 ? vector : qv_point(vector.x / length, vector.y / length);
}

double GetSlope(const qv_point& a, const qv_point& b)
{
    return (a.y - b.y) / (a.x - b.x);
}

qv_point ProjectPointOnLine(const qv_point& point, const qv_point& a, const qv_point& b)
{
    const qv_point line = b - a;
    // The quotient is 0 at `a` and 1 at `b`, which must differ, or it divides by 0. For (3, 4) and
    // the line from (0, 0) to (10, 0) it is 30 / 100, so the foot is (3, 0).
    return a + line * (GetDotProduct(point - a, line) / GetDotProduct(line, line));
}

double NormalizeAngle360(double angle)
{
    // `fmod` keeps the sign of the angle: -90 stays -90 and then becomes 270, while 725 becomes 5.
    const double rest = std::fmod(angle, 360);
    return rest < 0 ? rest + 360 : rest;
}

double GetUnsignedAngle(const qv_point& a, const qv_point& b)
{
    const double lengths = std::sqrt(GetDotProduct(a, a) * GetDotProduct(b, b));
    if (lengths == 0) return 0;
    // Rounding can push the quotient just past 1, where `acos` would give NaN.
    return std::acos(std::clamp(GetDotProduct(a, b) / lengths, -1.0, 1.0)) * 180 / std::numbers::pi;
}

double GetAngleBetweenVectors(const qv_point& a, const qv_point& b)
{
    const double angle = GetUnsignedAngle(a, b);
    // Swapping the vectors doesn't change this sum. With (1, 0) as one of them it is the y of the
    // other, so (0, -1), which is 90 degrees away, gives 270.
    return a.x * b.y + a.y * b.x >= 0 ? angle : 360 - angle;
}

double GetMatrixRotationAngle(const qv_matrix& matrix)
{
    return GetAngleBetweenVectors({matrix.a, matrix.b}, {1, 0});
}

// Sums the cross products of neighbours but leaves out the closing edge, which `GetPolygonArea`
// adds. Fewer than two points give 0.
static double GetSignedArea(std::span<const qv_point> points)
{
    double sum = 0;
    for (std::size_t index = 1; index < points.size(); ++index)
        sum += points[index - 1].x * points[index].y - points[index - 1].y * points[index].x;
    return sum / 2;
}

double GetPolygonArea(std::span<const qv_point> points)
{
    if (points.empty()) return 0;
    const qv_point ends[] = {points.back(), points.front()};
    return std::fabs(GetSignedArea(points) + GetSignedArea(ends));
}

bool IsPositiveOrientation(std::span<const qv_point> points)
{
    return GetSignedArea(points) >= 0;
}

bool IsPointInPolygon(std::span<const qv_point> points, const qv_point& point)
{
    // Counts the edges that cross the ray from the point towards growing x, upwards as 1 and
    // downwards as -1. Where an outline overlaps itself in the same direction, the inside still
    // counts as inside.
    int winding = 0;
    for (std::size_t index = 0; index < points.size(); ++index) {
        const qv_point from = points[index] - point, to = points[(index + 1) % points.size()] - point;
        // Corners level with the point count as below it, so a corner on the ray is counted once
        // and level edges not at all.
        if ((from.y <= 0) == (to.y <= 0)) continue;
        const double side = from.x * to.y - from.y * to.x;
        if (from.y <= 0 ? side > 0 : side < 0) winding += from.y <= 0 ? 1 : -1;
    }
    return winding != 0;
}

SegmentSide ClassifyPointToSegment(const qv_point& a, const qv_point& b, const qv_point& point)
{
    const double side = (point.y - a.y) * (b.x - a.x) - (point.x - a.x) * (b.y - a.y);
    if (side != 0) return side < 0 ? SegmentSide::Negative : SegmentSide::Positive;
    // These compare with the smaller and larger coordinates of the ends. Swapping `a` and `b`
    // therefore exchanges Positive and Negative, but not Before and Beyond.
    if (point.x < std::min(a.x, b.x) || point.y < std::min(a.y, b.y)) return SegmentSide::Before;
    if (point.x > std::max(a.x, b.x) || point.y > std::max(a.y, b.y)) return SegmentSide::Beyond;
    return SegmentSide::Within;
}

RectEdge ClassifyPointToRect(const qv_rect& rect, const qv_point& point)
{
    using enum SegmentSide;
    // The sides of both diagonals together name the triangle. In a 10 by 10 rectangle at (0, 0),
    // the point (5, 1) is Positive for the first and Negative for the second, which is LowY. The
    // centre is Within both and goes to LowX.
    const SegmentSide falling = ClassifyPointToSegment(rect.GetBottomRight(), rect.GetTopLeft(), point);
    const SegmentSide rising = ClassifyPointToSegment(rect.GetOrigin(), rect.GetTopRight(), point);
    switch (falling) {
    case Positive: return rising == Before || rising == Negative ? RectEdge::LowY : RectEdge::LowX;
    case Negative:
        if (rising == Within || rising == Negative) return RectEdge::HighX;
        return rising == Beyond || rising == Positive ? RectEdge::HighY : RectEdge::LowX;
    case Within:
        if (rising == Negative) return RectEdge::LowY;
        return rising == Positive ? RectEdge::HighY : RectEdge::LowX;
    case Beyond: return RectEdge::HighY;
    case Before: return RectEdge::LowY;
    }
    return RectEdge::LowX;
}

qv_point SnapPointToRectEdge(const qv_point& point, const qv_rect& rect)
{
    switch (ClassifyPointToRect(rect, point)) {
    case RectEdge::LowX: return {rect.x, point.y};
    case RectEdge::HighX: return {rect.GetMaxX(), point.y};
    case RectEdge::HighY: return {point.x, rect.GetMaxY()};
    case RectEdge::LowY: return {point.x, rect.y};
    }
    return point;
}

bool IsPointNearSegment(const qv_point& a, const qv_point& b, const qv_point& point, double distance)
{
    const qv_point foot = a == b ? a : ProjectPointOnLine(point, a, b);
    if ((foot - point).GetLength() > distance) return false;
    const double length = (b - a).GetLength(), from_a = (foot - a).GetLength(), from_b = (foot - b).GetLength();
    // The foot may pass an end by `distance`, which gives the area square corners: around (0, 0)
    // to (10, 0) with distance 2, the point (12, 2) is near, though 2.83 away from the end.
    return (length >= from_a && length >= from_b) || from_a <= distance || from_b <= distance;
}

double GetSegmentDistance(const qv_point& point, const qv_point& a, const qv_point& b)
{
    const qv_point line = b - a;
    const double square = GetDotProduct(line, line), share = square > 0 ? GetDotProduct(point - a, line) / square : 0;
    return (a + line * std::clamp(share, 0.0, 1.0) - point).GetLength();
}

std::int32_t HitTestPolylineSegment(const qv_point& point, std::span<const qv_point> points, double width, bool closed)
{
    const double reach = width / 2;
    // With two points the way back would be the same segment again. The `min` keeps the count of
    // an empty list from wrapping below 0.
    const std::size_t count = points.size(), segments = closed && count >= 3 ? count : count - std::min(count, 1ul);
    std::int32_t found = -1;
    double nearest = reach;
    for (std::size_t index = 0; index < segments; ++index) {
        const double distance = GetSegmentDistance(point, points[index], points[(index + 1) % count]);
        // A distance of exactly half the width still hits, and of equally near segments the first
        // one wins.
        if (distance > nearest || (found >= 0 && distance == nearest)) continue;
        nearest = distance;
        found = std::int32_t(index);
    }
    if (found < 0) return -1;
    // The caps of the segment don't count.
    const qv_point a = points[std::size_t(found)], b = points[std::size_t(found + 1) % count];
    const qv_point unit = NormalizeVector(b - a), side(-unit.y * reach, unit.x * reach);
    return IsPointInQuad({a + side, b + side, a - side, b - side}, point) ? found : -1;
}

std::optional<PointPair> CircleIntersections(const qv_point& center1, double radius1, const qv_point& center2,
                                             double radius2)
{
    const qv_point line = center2 - center1;
    const double distance = line.GetLength();
    if (distance == 0 || distance > radius1 + radius2 || distance < std::fabs(radius1 - radius2)) return std::nullopt;
    const double along = (radius1 * radius1 - radius2 * radius2 + distance * distance) / (2 * distance);
    // Half the common chord, divided by the distance because `line` is that long. With radii 5 and
    // centres (0, 0) and (6, 0), `along` is 3 and half the chord 4, so the circles meet at (3, 4)
    // and (3, -4). For touching circles rounding can make the square negative, hence the `max`.
    const double across = std::sqrt(std::max(radius1 * radius1 - along * along, 0.0)) / distance;
    const qv_point middle = center1 + line * (along / distance), side(-line.y * across, line.x * across);
    return PointPair{middle + side, middle - side};
}

qv_point SnapLineToAngleStep(const qv_point& start, const qv_point& end, double step)
{
    const double angle = GetAngleBetweenVectors(end - start, {1, 0});
    // Adding a half before `floor` gives the nearest multiple; `step` must not be 0. The end is
    // projected, not turned: from (0, 0) to (10, 1) with step 45, the angle of 5.7 snaps to 0 and
    // the end becomes (10, 0).
    const qv_point direction = qv_point(1, 0).Transformed(qv_matrix::Rotation(std::floor(angle / step + 0.5) * step));
    return start + direction * GetDotProduct(end - start, direction);
}

} // namespace QV::Graphics
