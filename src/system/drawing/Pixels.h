// Arithmetic on premultiplied pixels.
#pragma once

#include "base/PixelFormat.h"
#include "system/drawing/Bitmap.h"

#include <algorithm>
#include <cstring>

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

/// How light it looks, from 0 to 255.
inline std::uint8_t GetLightness(Pixel pixel)
{
    return Graphics::GetGrey(pixel >> 16 & 255, pixel >> 8 & 255, pixel & 255);
}

inline Pixel Over(Pixel source, Pixel backdrop)
{
    return source + ScalePixel(backdrop, 255 - (source >> 24));
}

/// What has to lie on the backdrop to look like `sum`; of the same alpha as the source that was put there.
inline Pixel TakeOut(Pixel sum, Pixel backdrop, std::uint32_t alpha)
{
    const Pixel below = ScalePixel(backdrop, 255 - alpha);
    Pixel rest = alpha << 24;
    for (int shift = 0; shift < 24; shift += 8) {
        const std::int32_t value = std::int32_t(sum >> shift & 255) - std::int32_t(below >> shift & 255);
        rest |= Pixel(std::clamp(value, 0, std::int32_t(alpha))) << shift;
    }
    return rest;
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

/// The four channels of a pixel with room between them, so that one multiplication does for all.
using WidePixel = std::uint64_t;

inline WidePixel Widen(Pixel pixel)
{
    return (WidePixel(pixel) | WidePixel(pixel) << 24) & 0x00FF00FF00FF00FF;
}
inline Pixel Narrow(WidePixel wide)
{
    return Pixel(wide | wide >> 24);
}
/// From `a` to `b` as `share` goes from 0 to 256.
inline WidePixel Mix(WidePixel a, WidePixel b, std::uint32_t share)
{
    return (a * (256 - share) + b * share) >> 8 & 0x00FF00FF00FF00FF;
}

/// Goes through a row of coverage: `whole` (first, count) gets what is covered completely, `part` (index, coverage)
/// each pixel that is covered in part.
template<class Whole, class Part>
void ForEachStretch(const std::uint8_t* coverage, std::int32_t count, Whole&& whole, Part&& part)
{
    const auto skip = [&](std::int32_t index, std::uint8_t value) {
        const std::uint64_t eight = value * 0x0101010101010101ull;
        for (std::uint64_t word; index + 8 <= count; index += 8) {
            std::memcpy(&word, coverage + index, 8);
            if (word != eight) break;
        }
        while (index < count && coverage[index] == value) ++index;
        return index;
    };
    for (std::int32_t index = 0; index < count;) {
        if (coverage[index] == 0) {
            index = skip(index, 0);
        } else if (coverage[index] == 255) {
            const std::int32_t first = index;
            index = skip(index, 255);
            whole(first, index - first);
        } else {
            part(index, coverage[index]);
            ++index;
        }
    }
}

} // namespace QV::Drawing
