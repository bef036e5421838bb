// The blend modes of PDF.
#pragma once

#include "system/drawing/Bitmap.h"

namespace QV::Drawing {

/// Numbers as settings and callers know them.
enum class BlendMode : std::int8_t {
    Normal = -1,
    Multiply = 0,
    Screen = 1,
    Darken = 2,
    Lighten = 3,
    ColorBurn = 5,
    ColorDodge = 9,
    Overlay = 11,
    SoftLight = 12,
    HardLight = 13,
    Difference = 18,
    Exclusion = 19,
    Hue = 20,
    Saturation = 21,
    Color = 22,
    Luminosity = 23
};

/// Blends a row of pixels with what lies there.
void BlendPixels(const Pixel* source, Pixel* backdrop, std::int32_t count, BlendMode mode);

} // namespace QV::Drawing
