// Gradients of markup as brushes for drawing.
#pragma once

#include "system/drawing/Brush.h"
#include "xps/markup/Brushes.h"

namespace QV::XPS {

Drawing::Color ToDrawingColor(const SColor& color);
/// Sorted, from 0 to 1: a gradient that repeats does so over this whole length.
std::vector<Drawing::GradientStop> MakeGradientStops(const SBrush& brush);
/// In the element's space, with the brush's own opacity.
Drawing::BrushPtr MakeGradientBrush(const SBrush& brush);

} // namespace QV::XPS
