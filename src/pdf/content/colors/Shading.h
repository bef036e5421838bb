// Colour gradients of PDF, as lists of colours.
#pragma once

#include "pdf/content/colors/ColorSpace.h"

#include <vector>

namespace QV::PDF {

struct GradientColorStop {
    /// 0 at the start of a gradient, 1 at its end.
    float position = 0;
    float rgb[3] = {};
    float alpha = 1;
};
using GradientStops = std::vector<GradientColorStop>;

/// The colours along an axial or radial shading, `count` of them unless its function needs others. Empty without a
/// function.
GradientStops ReadShadingColorStops(IDictionary& shading, const ICSTransformer& space, RenderingIntent intent,
                                    std::uint32_t count);

/// From one colour to the other, bent by the exponent.
IDictionary* WriteExponentialFunction(CObjectStorage& storage, const GradientColorStop& start,
                                      const GradientColorStop& end, double exponent = 1);
/// Through all stops, whatever their order. Null for fewer than two.
IDictionary* WriteStitchingFunction(CObjectStorage& storage, GradientStops stops);
/// A pattern that paints with these colours; `type` is 2 for an axial gradient, 3 for a radial one. Its shading still
/// lacks "Coords". Less than full opacity stands in the pattern's own graphics state.
IDictionary* WriteShadingPattern(IDictionary& function, int type, double opacity, bool extends);

/// The gradient `count` more times behind itself, all within 0 to 1. At most 1,000 copies.
void RepeatGradientStops(GradientStops& stops, std::uint32_t count);
/// The same with every other copy turned round, some of them before the gradient itself.
void ReflectGradientStops(GradientStops& stops, std::uint32_t before, std::uint32_t after);

} // namespace QV::PDF
