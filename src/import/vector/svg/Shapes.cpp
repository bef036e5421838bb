// Basic shapes: lines, rectangles, paths and so on.
#include "graphics/shapes/PathHelper.h"
#include "import/vector/svg/Importer.h"

namespace QV::PDF {

/// Numbers that a file can't hold, such as products of large ones.
static bool IsFinite(const qv_rect& box)
{
    return std::isfinite(box.x) && std::isfinite(box.y) && std::isfinite(box.GetMaxX()) && std::isfinite(box.GetMaxY());
}

/// Straight lines have none, but PDF fills them as thin as it can.
static bool HasArea(const Drawing::Geometry& shape)
{
    constexpr double straight = 1e-5;
    const Drawing::PathData& path = shape.GetPath();
    auto point = path.points.begin();
    qv_point start, side;
    for (const Drawing::Verb verb : path.verbs) {
        if (verb == Drawing::Verb::Close) continue;
        if (verb == Drawing::Verb::MoveTo || verb == Drawing::Verb::MoveToHollow) {
            start = qv_point(point->x, point->y);
            side = {};
            ++point;
            continue;
        }
        for (int count = verb == Drawing::Verb::CubicTo ? 3 : 1; count > 0; --count, ++point) {
            const qv_point next = qv_point(point->x, point->y) - start;
            if (side == qv_point()) side = next;
            if (std::abs(side.x * next.y - side.y * next.x) > straight * side.GetLength() * next.GetLength())
                return true;
        }
    }
    return false;
}

static bool HasMarkers(const SVG::CStyle& style)
{
    return style.GetMarkerStart() != "none" || style.GetMarkerMid() != "none" || style.GetMarkerEnd() != "none";
}

void CSVGImporter::DrawShape(XML::Node& element, const SElementContext& context, const SVG::SShape& shape)
{
    const SVG::StylePtr style = tree_.MakeElementStyle(context.style, element);
    if (!style->IsDisplayed()) return;
    const Drawing::GeometryPtr outline = shape.build(element, GetLengths(context, *style));
    if (!outline) return;
    TakePoints(*outline);
    const qv_rect box = outline->GetBounds();
    if (!IsFinite(box)) return;
    const qv_matrix matrix = SVG::ReadTransformAttribute(element);
    // Groups are as large as with their hidden parts.
    if (!style->IsVisible()) return context.surface.AddBox(outline->GetBounds(matrix));

    const bool is_filled = shape.is_filled && HasArea(*outline);
    Content::CPDFGraphics& graphics = context.GetGraphics();
    graphics.SaveState();
    graphics.ConcatTransform(matrix);
    ApplyClipAndMask({context.surface, context.viewport, context.opacity, style}, *style, box,
                     [&](const SElementContext& inner) {
                         const SPainting painting = ApplyPaint(inner, *style, box, is_filled);
                         Content::CPDFGraphics& target = inner.GetGraphics();
                         if (painting.mode != Graphics::PathEnd::Discard) {
                             ReplayGeometry(*outline, {}, target);
                             target.BeginPath(painting.is_even_odd);
                             target.EndPath(painting.mode);
                         }
                         if (!shape.send || !HasMarkers(*style)) return;
                         SVG::CVertexCollector vertices;
                         shape.send(element, GetLengths(context, *style), vertices);
                         DrawMarkers(vertices.Finish(), inner, *style);
                     });
    graphics.RestoreState();
}

} // namespace QV::PDF
