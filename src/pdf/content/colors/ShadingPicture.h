// Shadings that are no gradients for a brush: functions of the place, and meshes. They are drawn on pixels.
#pragma once

#include "base/Guards.h"
#include "base/Matrix.h"
#include "pdf/content/colors/ColorSpace.h"
#include "system/drawing/Bitmap.h"

namespace QV::PDF {

/// By the number of its type.
bool IsDrawnShading(std::int32_t type);
/// Where such a shading lies in its own space, whatever its "BBox" says. Empty for one that can't be read.
qv_rect GetShadingBounds(IDictionary& shading, const ICSTransformer& space);
/// Draws it over what the bitmap holds; `matrix` leads to pixels. With `spreads`, a function of the place goes on
/// beyond its domain. Takes a step for each pixel, more where that takes longer, and ends when there are none left.
void DrawShading(IDictionary& shading, const ICSTransformer& space, RenderingIntent intent, const qv_matrix& matrix,
                 bool spreads, Drawing::Bitmap& bitmap, CStepBudget& steps);

} // namespace QV::PDF
