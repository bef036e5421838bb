// Gradients of markup as brushes for drawing.
#pragma once

#include "system/drawing/Brush.h"
#include "xps/markup/Brushes.h"

namespace QV::XPS {

Drawing::Color ToDrawingColor(const SColor& color);
/// In the element's space, with the brush's own opacity.
Drawing::BrushPtr MakeGradientBrush(const SBrush& brush);

} // namespace QV::XPS
