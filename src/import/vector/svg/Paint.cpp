// How shapes and texts are filled and stroked.
#include "import/vector/svg/Importer.h"

#include <numeric>

namespace QV::PDF {

using Graphics::PathEnd;
using SVG::Axis;

// The paint and the color it goes with. Context paints are held with the fill first and the stroke
// second, and a marker may fill with the stroke of its line. The flag tells GetMarker to keep the
// marker for these paints alone.
CSVGImporter::SPaint CSVGImporter::FindPaint(const SVG::CStyle& style, bool stroking)
{
    const std::string& paint = stroking ? style.GetStroke() : style.GetFill();
    const bool is_stroke = paint == "context-stroke";
    if (!is_stroke && paint != "context-fill") return {paint, style.GetColor()};
    uses_context_paints_ = true;
    return context_paints_[is_stroke];
}

// Sets the paint and returns its own opacity, before the opacities of the style; 0 means there is
// nothing to paint.
double CSVGImporter::SetPaint(const SElementContext& context, const SVG::CStyle& style, const SShapeBox& box,
                              bool stroking)
{
    const SPaint source = FindPaint(style, stroking);
    std::string_view paint = source.text;
    if (XML::Node* server = tree_.ResolveUrlReference(paint, &paint)) {
        const std::u16string_view name = server->GetLocalName();
        std::optional<double> opacity;
        if (name == u"pattern")
            opacity = ApplyPattern(*server, context, box, stroking);
        else if (name == u"linearGradient" || name == u"radialGradient")
            opacity = ApplyGradient(*server, context, box, stroking);
        // A server that gives no opacity, or is of another kind, leaves the color that paint names
        // by now.
        if (opacity) return *opacity;
    }
    const std::optional<SVG::SColor> color = SVG::ParsePaintColor(paint, source.color);
    if (!color) return 0;
    context.GetGraphics().SetColor({ColorKind::RGB, {color->rgb[0], color->rgb[1], color->rgb[2]}}, stroking);
    return color->alpha;
}

void CSVGImporter::SetPen(const SElementContext& context, const SVG::CStyle& style)
{
    const SVG::SLengths lengths = GetLengths(context, style);
    Content::CPDFGraphics& graphics = context.GetGraphics();
    graphics.SetLineWidth(float(lengths.Read(style.GetStrokeWidth(), Axis::None).value_or(1)));
    graphics.SetLineCap(style.GetStrokeLineCap());
    graphics.SetLineJoin(style.GetStrokeLineJoin());
    graphics.SetMiterLimit(float(style.GetStrokeMiterLimit()));
    const std::vector<double> dashes = SVG::ParseLengthList(style.GetStrokeDashArray(), lengths.GetUnits(Axis::None));
    // PDF draws nothing with these, where a solid line is meant.
    const bool is_solid = std::accumulate(dashes.begin(), dashes.end(), 0.) <= 0 ||
                          std::ranges::any_of(dashes, [](double dash) { return dash < 0; });
    // An empty list adds up to 0 and is solid too, and so is "5 -2", whose sum is positive but
    // which has a negative part.
    if (is_solid) return graphics.SetDash({}, 0);
    graphics.SetDash(std::vector<float>(dashes.begin(), dashes.end()),
                     float(lengths.Read(style.GetStrokeDashOffset(), Axis::None).value_or(0)));
}

CSVGImporter::SPainting CSVGImporter::ApplyPaint(const SElementContext& context, const SVG::CStyle& style,
                                                 const qv_rect& box, bool is_filled)
{
    const double width = GetLengths(context, style).Read(style.GetStrokeWidth(), Axis::None).value_or(1);
    const bool has_stroke = width > 0 && style.GetStroke() != "none";
    SShapeBox boxes{box, box};
    // As far as corners and square ends reach.
    const double reach = style.GetStrokeLineJoin() == 0 ? std::max(style.GetStrokeMiterLimit(), 1.5) : 1.5;
    // With a width of 4, a miter limit of 4 and mitered joins (0) the box grows by 4 / 2 * 4 = 8
    // on each side. For other joins it is 3: the corner of a square end is about 1.41 half widths
    // away, so 1.5 covers it.
    if (has_stroke) boxes.painted.InflateXY(width / 2 * reach, width / 2 * reach);

    const double fill = is_filled ? SetPaint(context, style, boxes, false) : 0;
    const double stroke = has_stroke ? SetPaint(context, style, boxes, true) : 0;
    if (stroke > 0) SetPen(context, style);
    // Counted for the size of groups even when nothing is painted.
    context.surface.AddBox(boxes.shape);
    if (fill <= 0 && stroke <= 0) return {};
    context.surface.AddPainted(boxes.painted);
    const double opacity = style.GetOpacity() * context.opacity;
    const double stroke_opacity = stroke * style.GetStrokeOpacity();
    context.GetGraphics().SetOpacity(fill > 0 ? float(fill * style.GetFillOpacity() * opacity) : -1,
                                     stroke > 0 ? float(stroke_opacity * opacity) : -1);
    if (!(fill > 0)) return {PathEnd::Stroke};
    const bool is_even_odd = style.IsFillEvenOdd();
    if (!(stroke > 0)) return {PathEnd::Fill, is_even_odd};
    if (style.IsStrokeFirst()) return {PathEnd::Stroke, is_even_odd, PathEnd::Fill};
    // Gradients and patterns may have clear parts. What makes the whole shape clear shows no area through its line.
    const bool is_clear = stroke_opacity < 1 || style.GetStroke().starts_with("url");
    // The inner half of the line lies on the fill. A stroke opacity of 0.5 takes two steps, so
    // that the fill shows through; an opacity of 0.5 for the whole shape is left out of
    // stroke_opacity and takes one.
    return is_clear ? SPainting{PathEnd::Fill, is_even_odd, PathEnd::Stroke}
                    : SPainting{PathEnd::FillAndStroke, is_even_odd};
}

} // namespace QV::PDF
