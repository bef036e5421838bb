#include "content/paint/FigureShape.h"

#include <vector>

namespace QV::Content {

namespace {

/// Figures with more are nobody's to edit point by point.
constexpr std::uint32_t MostSegments = 8;
/// How far the control points of a quarter of a circle lie from its ends.
constexpr double QuarterControl = 0.5522848;

bool IsNear(double a, double b)
{
    return IsNearZero(a - b);
}

bool IsAllOf(const std::vector<SSegment>& segments, SegmentKind kind)
{
    return std::all_of(segments.begin(), segments.end(), [kind](const SSegment& part) { return part.kind == kind; });
}

/// Of straight lines: three that are closed, or four that lead back.
bool IsRectangle(const qv_point& start, const std::vector<SSegment>& lines)
{
    std::vector<qv_point> corners;
    if (lines.size() == 3) corners.push_back(start);
    for (const SSegment& line : lines) corners.push_back(line.GetEnd());
    const auto is_corner = [&](std::size_t at, std::size_t before, std::size_t after) {
        const qv_point &corner = corners[at], &previous = corners[before], &next = corners[after];
        return (IsNear(corner.y, next.y) && IsNear(corner.x, previous.x)) ||
               (IsNear(corner.x, next.x) && IsNear(corner.y, previous.y));
    };
    return is_corner(0, 3, 1) && is_corner(2, 1, 3);
}

/// Quarters of one upright ellipse, one after the other.
bool IsEllipse(const qv_point& start, const std::vector<SSegment>& curves)
{
    qv_point from = start;
    qv_point to = curves[0].points[2];
    if (IsNear(from.x, to.x) || IsNear(from.y, to.y)) return false;
    // It leaves an uppermost or lowest point to the side, and others upwards or downwards.
    const bool leaves_level = IsNear(curves[0].points[0].y, from.y);
    const qv_point center = leaves_level ? qv_point(from.x, to.y) : qv_point(to.x, from.y);
    for (const SSegment& curve : curves) {
        const auto reach = [&](const qv_point& end, const qv_point& other) {
            return end + qv_point(QuarterControl * (other.x - center.x), QuarterControl * (other.y - center.y));
        };
        if (!AreNear(curve.points[0], reach(from, to)) || !AreNear(curve.points[1], reach(to, from)) ||
            !AreNear(curve.points[2], to))
            return false;
        const qv_point next = center + center - from;
        from = to;
        to = next;
    }
    return true;
}

} // namespace

FigureShape ClassifyFigure(const IFigure& figure)
{
    const std::uint32_t count = figure.GetSegmentCount();
    if (count == 0) return FigureShape::Empty;
    if (count > MostSegments) return FigureShape::Other;
    std::vector<SSegment> segments;
    for (std::uint32_t index = 0; index < count; ++index) segments.push_back(figure.GetSegment(index));

    const qv_point start = figure.GetStartPoint();
    if (IsAllOf(segments, SegmentKind::Line)) {
        if (count == 1) return FigureShape::Line;
        const bool is_box = (count == 3 && figure.IsClosed()) || (count == 4 && AreNear(segments[3].GetEnd(), start));
        if (is_box && IsRectangle(start, segments)) return FigureShape::Rectangle;
        return figure.IsClosed() ? FigureShape::Polygon : FigureShape::Polyline;
    }
    if (count <= 2 && IsAllOf(segments, SegmentKind::Arc)) return FigureShape::Arc;
    const bool has_quarters = count == 1 || count == 4;
    if (!has_quarters || !IsAllOf(segments, SegmentKind::Curve) || !IsEllipse(start, segments))
        return FigureShape::Other;
    return count == 4 ? FigureShape::Ellipse : FigureShape::Arc;
}

} // namespace QV::Content
