// Colour gradients of PDF, as lists of colours.
#pragma once

#include "pdf/content/ColorSpace.h"

#include <vector>

namespace QV::PDF {

struct GradientColorStop {
    float position = 0;
    float rgb[3] = {};
};

/// The colours along an axial or radial shading, `count` of them unless its function needs others. Empty without a
/// function.
std::vector<GradientColorStop> ReadShadingColorStops(IDictionary& shading, const ICSTransformer& space,
                                                     RenderingIntent intent, std::uint32_t count);

} // namespace QV::PDF
