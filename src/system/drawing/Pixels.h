// Arithmetic on premultiplied pixels, two channels at a time.
#pragma once

#include "system/drawing/Bitmap.h"

namespace QV::Drawing {

/// All channels × alpha / 255, rounded.
inline Pixel ScalePixel(Pixel pixel, std::uint32_t alpha)
{
    std::uint32_t low = (pixel & 0x00FF00FF) * alpha + 0x00800080;
    std::uint32_t high = (pixel >> 8 & 0x00FF00FF) * alpha + 0x00800080;
    low = (low + (low >> 8 & 0x00FF00FF)) >> 8 & 0x00FF00FF;
    high = (high + (high >> 8 & 0x00FF00FF)) & 0xFF00FF00;
    return low | high;
}

inline Pixel Over(Pixel source, Pixel backdrop)
{
    return source + ScalePixel(backdrop, 255 - (source >> 24));
}

inline std::uint32_t MultiplyBytes(std::uint32_t a, std::uint32_t b)
{
    const std::uint32_t product = a * b + 128;
    return (product + (product >> 8)) >> 8;
}

/// From `a` to `b` as `share` goes from 0 to 255.
inline Pixel MixPixels(Pixel a, Pixel b, std::uint32_t share)
{
    return ScalePixel(a, 255 - share) + ScalePixel(b, share);
}

} // namespace QV::Drawing
