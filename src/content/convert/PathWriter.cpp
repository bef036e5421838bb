// Paths of objects as page content.
#include "content/convert/ObjectWriter.h"
#include "content/paint/Path.h"

namespace QV::Content {

namespace {

/// Rectangles have an operator of their own.
std::optional<qv_rect> GetRectangle(const CPath::FigureStart& start, const std::vector<SSegment>& segments)
{
    const bool ends_at_start = segments.size() == 4 && segments[3].GetEnd() == start.point;
    if (!(segments.size() == 3 && start.is_closed) && !ends_at_start) return std::nullopt;
    for (const SSegment& segment : segments)
        if (segment.kind != SegmentKind::Line) return std::nullopt;
    const qv_point &from = start.point, &across = segments[0].points[0], &corner = segments[1].points[0],
                   &up = segments[2].points[0];
    const bool is_upright = across.y == from.y && across.x != from.x && corner.x == across.x && corner.y != across.y &&
                            up.y == corner.y && up.x == from.x;
    if (!is_upright) return std::nullopt;
    return qv_rect(from.x, from.y, across.x - from.x, corner.y - from.y);
}

/// The shortest length that leads from one stored coordinate to the other.
double Shorten(double from, double length)
{
    for (const double digits : {1.0, 100.0, 1000.0, 10'000.0, 100'000.0}) {
        const double rounded = std::round(length * digits) / digits;
        if (float(from + double(float(rounded))) == float(from + length)) return rounded;
    }
    return length;
}

void WriteSegment(const SSegment& segment, PDF::Content::CPDFGraphics& graphics)
{
    const std::span<const qv_point> points(segment.points, segment.GetPointCount());
    switch (segment.kind) {
    case SegmentKind::Line: graphics.LineTo(points); break;
    case SegmentKind::SmoothCurve: graphics.SmoothCurveTo(points); break;
    case SegmentKind::Curve: graphics.CurveTo(points); break;
    case SegmentKind::QuadraticCurve: graphics.QuadTo(points); break;
    case SegmentKind::Arc:
        graphics.ArcTo(segment.radii, segment.rotation, segment.GetEnd(), segment.is_large, segment.is_positive);
        break;
    }
}

} // namespace

bool WritePath(const CPath& path, PDF::Content::CPDFGraphics& graphics, bool& has_area)
{
    CPath::FigureStart start;
    std::vector<SSegment> segments;
    bool is_written = false;
    has_area = false;
    const auto finish_figure = [&] {
        if (segments.empty()) return;
        is_written = true;
        has_area = has_area || start.is_filled;
        if (const std::optional<qv_rect> rect = GetRectangle(start, segments)) {
            graphics.AddRectangle({rect->x, rect->y, Shorten(rect->x, rect->width), Shorten(rect->y, rect->height)});
        } else {
            graphics.MoveTo(start.point);
            for (const SSegment& segment : segments) WriteSegment(segment, graphics);
            if (start.is_closed) graphics.ClosePath();
        }
        segments.clear();
    };
    path.Walk(
        [&](const CPath::FigureStart& figure) {
            finish_figure();
            start = figure;
        },
        [&](const SSegment& segment) { segments.push_back(segment); });
    finish_figure();
    return is_written;
}

} // namespace QV::Content
