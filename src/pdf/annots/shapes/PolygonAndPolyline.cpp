#include "pdf/annots/shapes/PolygonAndPolyline.h"

namespace QV::PDF {

static SDrawnBox GetBoxAround(const std::vector<qv_point>& points, double reach)
{
    qv_rect box = qv_rect::FromPoints(points.data(), points.size());
    box.InflateXY(reach, reach);
    return {box, {}};
}

std::optional<SDrawnBox> CPolygon::Draw(CAppearanceBuilder& builder, AppearanceKind kind)
{
    const std::vector<qv_point> points = ArrayToPoints(GetObject().GetArray("Vertices"));
    if (kind != AppearanceKind::Normal || points.size() < 2) return {};
    const double reach = SetShapePen(builder, GetObject(), false);
    // Pointed corners would reach beyond the box.
    builder.GetGraphics().SetLineJoin(1);
    const double radius = CloudyBorder::GetRadius(GetObject());
    builder.AddCloudPolygon(points, radius);
    builder.PaintPath();
    return GetBoxAround(points, reach + radius);
}

std::optional<SDrawnBox> CPolyline::Draw(CAppearanceBuilder& builder, AppearanceKind kind)
{
    std::vector<qv_point> points = ArrayToPoints(GetObject().GetArray("Vertices"));
    if (kind != AppearanceKind::Normal || points.size() < 2) return {};
    const double reach = SetShapePen(builder, GetObject(), true);
    builder.GetGraphics().SetLineJoin(1);
    builder.GetGraphics().MoveTo(points[0]);
    builder.GetGraphics().LineTo(std::span(points).subspan(1));
    builder.PaintPath(false);
    builder.GetGraphics().SetLineJoin(0);
    const double width = std::max(GetBorderWidth(), 0.0);
    const std::size_t last = points.size() - 1;
    const double start_direction = GetLineDirection(points[1], points[0]);
    const double end_direction = GetLineDirection(points[last - 1], points[last]);
    const qv_point start = points[0], end = points[last];
    DrawLineEnding(builder, start, start_direction, width, GetStartEnding(), points);
    DrawLineEnding(builder, end, end_direction, width, GetEndEnding(), points);
    return GetBoxAround(points, reach);
}

} // namespace QV::PDF
