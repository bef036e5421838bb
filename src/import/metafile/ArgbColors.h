// Colours of EMF+.
#pragma once

#include "pdf/content/colors/Shading.h"
#include "platform/graphics/ColorValue.h"

#include <algorithm>

namespace QV::GDIPlus {

/// Blue in the lowest byte, alpha in the highest.
using ArgbColor = std::uint32_t;

inline float GetAlpha(ArgbColor color)
{
    return float(color >> 24) / 255;
}
inline CColorValue ToColorValue(ArgbColor color)
{
    return CColorValue::FromBytes(ColorKind::RGB8,
                                  {std::uint8_t(color >> 16), std::uint8_t(color >> 8), std::uint8_t(color)});
}
inline PDF::GradientColorStop MakeStop(float position, ArgbColor color)
{
    return {std::clamp(position, 0.f, 1.f),
            {float(color >> 16 & 0xFF) / 255, float(color >> 8 & 0xFF) / 255, float(color & 0xFF) / 255},
            GetAlpha(color)};
}
/// With a share of 0 the first one, with 1 the second.
inline ArgbColor Blend(ArgbColor from, ArgbColor to, float share)
{
    share = std::clamp(share, 0.f, 1.f);
    ArgbColor color = 0;
    for (int shift = 0; shift < 32; shift += 8)
        color |= ArgbColor(float(from >> shift & 0xFF) * (1 - share) + float(to >> shift & 0xFF) * share + 0.5f)
                 << shift;
    return color;
}

} // namespace QV::GDIPlus
