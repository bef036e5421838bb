// Basic shapes: lines, rectangles, paths and so on.
#include "graphics/shapes/PathHelper.h"
#include "import/vector/svg/Importer.h"

namespace QV::PDF {

/// Numbers that a file can't hold, such as products of large ones.
static bool IsFinite(const qv_rect& box)
{
    return std::isfinite(box.x) && std::isfinite(box.y) && std::isfinite(box.GetMaxX()) && std::isfinite(box.GetMaxY());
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
    const qv_rect box = outline->GetBounds();
    if (!IsFinite(box)) return;
    const qv_matrix matrix = SVG::ReadTransformAttribute(element);
    // Groups are as large as with their hidden parts.
    if (!style->IsVisible()) return context.surface.AddBox(outline->GetBounds(matrix));

    Content::CPDFGraphics& graphics = context.GetGraphics();
    graphics.SaveState();
    graphics.ConcatTransform(matrix);
    ApplyClipAndMask({context.surface, context.viewport, context.opacity, style}, *style, box,
                     [&](const SElementContext& inner) {
                         const SPainting painting = ApplyPaint(inner, *style, box, shape.is_filled);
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
