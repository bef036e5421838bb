/*
 * Turns gradients from markup into brushes for drawing. The stops are sorted and brought to the
 * range 0 to 1, then they go with the spread into a linear or radial brush. A gradient without
 * extent, or with a matrix that can't be inverted, becomes one solid colour. The opacity is set at
 * the end, on whichever brush was made.
 */
#include "xps/pages/GradientBrushes.h"

#include <algorithm>

namespace QV::XPS {

using Drawing::Brush;
using Drawing::GradientStop;

Drawing::Color ToDrawingColor(const SColor& color)
{
    const CColorValue rgb = color.ToRGB();
    return {rgb.GetFloats()[0], rgb.GetFloats()[1], rgb.GetFloats()[2], color.alpha};
}

std::vector<GradientStop> MakeGradientStops(const SBrush& brush)
{
    std::vector<GradientStop> stops;
    for (const SBrushStop& stop : brush.stops) stops.push_back({float(stop.offset), ToDrawingColor(stop.color)});
    // Stable, so that two stops in one place, a hard edge, keep their order from the markup.
    std::stable_sort(stops.begin(), stops.end(),
                     [](const GradientStop& a, const GradientStop& b) { return a.position < b.position; });
    // The colour in a place between stops. Of several stops exactly there the last one counts,
    // since the search looks for a greater position. Needs at least one stop.
    const auto get_color = [&](float position) {
        const auto above = std::find_if(stops.begin(), stops.end(),
                                        [&](const GradientStop& stop) { return stop.position > position; });
        if (above == stops.begin()) return stops.front().color;
        if (above == stops.end()) return stops.back().color;
        return MixStops(*(above - 1), *above, position, brush.mixes_light);
    };
    // Taken before stops outside the range go, as these still shape the colours at the ends: with
    // stops at -0.5 and 0.5, place 0 lies midway between both.
    const GradientStop first{0, get_color(0)}, last{1, get_color(1)};
    // Written as a negation, so that a position that is not a number goes too.
    std::erase_if(stops, [](const GradientStop& stop) { return !(stop.position >= 0 && stop.position <= 1); });
    // Stops at 0.2 and 0.8 become 0, 0.2, 0.8 and 1. If none were left, this one makes back()
    // valid below.
    if (stops.empty() || stops.front().position > 0) stops.insert(stops.begin(), first);
    if (stops.back().position < 1) stops.push_back(last);
    return stops;
}

namespace {

Drawing::Extend GetExtend(SpreadMethod spread)
{
    switch (spread) {
    case SpreadMethod::Reflect: return Drawing::Extend::Mirror;
    case SpreadMethod::Repeat: return Drawing::Extend::Wrap;
    case SpreadMethod::Pad: break;
    }
    return Drawing::Extend::Clamp;
}

Drawing::BrushPtr MakeRadial(const SBrush& brush, std::vector<GradientStop> stops)
{
    // A circle of the first radius, seen through a matrix that gives it the second one.
    const double squeeze = brush.radii.y / brush.radii.x;
    // The matrix below squeezes heights around the centre, so the origin is stretched beforehand.
    // With radii 10 and 5, centre 20 and start 22, it is 20 + 2 / 0.5 = 24, which is seen at 22
    // again.
    const qv_point origin(brush.start.x, brush.end.y + (brush.start.y - brush.end.y) / squeeze);
    const Drawing::BrushPtr made = Brush::CreateRadial(origin, 0, brush.end, brush.radii.x, std::move(stops),
                                                       GetExtend(brush.spread), brush.mixes_light);
    made->SetTransform(qv_matrix::ScalingAt(brush.end, 1, squeeze) * brush.matrix);
    return made;
}

Drawing::BrushPtr MakeLinear(const SBrush& brush, std::vector<GradientStop> stops)
{
    const Drawing::BrushPtr made =
        Brush::CreateLinear(brush.start, brush.end, std::move(stops), GetExtend(brush.spread), brush.mixes_light);
    made->SetTransform(brush.matrix);
    return made;
}

} // namespace

Drawing::BrushPtr MakeGradientBrush(const SBrush& brush)
{
    std::vector<GradientStop> stops = MakeGradientStops(brush);
    const bool is_linear = brush.kind == BrushKind::Linear;
    // Also keeps MakeRadial from dividing by a radius of zero.
    const bool has_length = is_linear ? brush.start != brush.end : brush.radii.x > 0 && brush.radii.y > 0;
    const Drawing::BrushPtr made = !has_length || !brush.matrix.IsInvertible() ? Brush::CreateSolid(stops.back().color)
                                   : is_linear                                 ? MakeLinear(brush, std::move(stops))
                                                                               : MakeRadial(brush, std::move(stops));
    made->SetOpacity(float(brush.opacity));
    return made;
}

} // namespace QV::XPS
