// Basic shapes: lines, rectangles, paths and so on.
#include "graphics/shapes/PathHelper.h"
#include "import/vector/svg/Importer.h"

namespace QV::PDF {

/// Numbers that a file can't hold, such as products of large ones.
static bool IsFinite(const qv_rect& box)
{
    // The far corner is tested too, as the sum can overflow where its parts don't: 1e308 + 1e308
    // is infinite.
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
        // Control points count like corners: a curve whose points all lie on one line is straight.
        for (int count = verb == Drawing::Verb::CubicTo ? 3 : 1; count > 0; --count, ++point) {
            const qv_point next = qv_point(point->x, point->y) - start;
            if (side == qv_point()) side = next;
            // Compares the sine of the angle between the first side and the line from the start to
            // this point. With 10 0 and then 20 1 the product is 10, far above 1e-5 * 10 * 20, so
            // there is an area; with 20 0 it is 0.
            if (std::abs(side.x * next.y - side.y * next.x) > straight * side.GetLength() * next.GetLength())
                return true;
        }
    }
    return false;
}

/// Lines without a length, which have square ends in drawings but none in PDF, as very short ones.
static Drawing::GeometryPtr LengthenDots(const Drawing::GeometryPtr& outline, double length)
{
    const Drawing::PathData& path = outline->GetPath();
    Drawing::GeometryBuilder dots;
    auto point = path.points.begin();
    for (auto verb = path.verbs.begin(); verb != path.verbs.end();) {
        const qv_pointf start = *point++;
        // A move with nothing after it is no dot; one followed by Close alone is.
        bool is_dot = ++verb != path.verbs.end() && *verb != Drawing::Verb::MoveTo;
        // Runs on to the next move even once is_dot is false, so that point stays in step with the
        // verbs.
        for (; verb != path.verbs.end() && *verb != Drawing::Verb::MoveTo; ++verb)
            for (int count = *verb == Drawing::Verb::CubicTo ? 3 : *verb != Drawing::Verb::Close; count > 0;
                 --count, ++point)
                is_dot = is_dot && point->x == start.x && point->y == start.y;
        if (!is_dot) continue;
        // Centered on the dot, so the square ends lie evenly around it.
        dots.MoveTo(start.x - length / 2, start.y);
        dots.LineTo(start.x + length / 2, start.y);
    }
    if (dots.IsEmpty()) return outline;
    dots.Append(*outline, {});
    return dots.Finish();
}

static bool HasMarkers(const SVG::CStyle& style)
{
    return style.GetMarkerStart() != "none" || style.GetMarkerMid() != "none" || style.GetMarkerEnd() != "none";
}

// Works out the outline, leaves early where nothing can be drawn, and then paints and marks it
// under clip and mask. The early returns come before SaveState, so that it stays paired with
// RestoreState.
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
    // A matrix such as a scale of 0 leaves no area to draw on.
    if (!matrix.IsInvertible()) return;
    // Groups are as large as with their hidden parts.
    if (!style->IsVisible()) return context.surface.AddBox(outline->GetBounds(matrix));

    const bool is_filled = shape.is_filled && HasArea(*outline);
    constexpr int square = 2;
    const double width = GetLengths(context, *style).Read(style->GetStrokeWidth(), SVG::Axis::None).value_or(1);
    const Drawing::GeometryPtr line =
        style->GetStrokeLineCap() == square ? LengthenDots(outline, width / 100) : outline;
    Content::CPDFGraphics& graphics = context.GetGraphics();
    graphics.SaveState();
    graphics.ConcatTransform(matrix);
    ApplyClipAndMask({context.surface, context.viewport, context.opacity, style}, *style, box,
                     [&](const SElementContext& inner) {
                         const SPainting painting = ApplyPaint(inner, *style, box, is_filled);
                         Content::CPDFGraphics& target = inner.GetGraphics();
                         for (const Graphics::PathEnd mode : {painting.mode, painting.second}) {
                             if (mode == Graphics::PathEnd::Discard) continue;
                             // Each mode needs the path again, as EndPath uses it up. The dots
                             // added to line matter to strokes alone.
                             ReplayGeometry(mode == Graphics::PathEnd::Fill ? *outline : *line, {}, target);
                             target.BeginPath(painting.is_even_odd);
                             target.EndPath(mode);
                         }
                         // Markers come last, so they lie on top of fill and stroke.
                         if (!shape.send || !HasMarkers(*style)) return;
                         SVG::CVertexCollector vertices;
                         // The result can be ignored: had it been false, build would have returned
                         // null above.
                         shape.send(element, GetLengths(context, *style), vertices);
                         DrawMarkers(vertices.Finish(), inner, *style);
                     });
    graphics.RestoreState();
}

} // namespace QV::PDF
