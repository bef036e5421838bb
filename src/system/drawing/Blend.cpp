#include "system/drawing/Blend.h"

#include "system/drawing/Pixels.h"

#include <algorithm>
#include <cmath>

namespace QV::Drawing {

namespace {

struct RGB {
    float r, g, b;
};

RGB Unmultiply(Pixel pixel, float alpha)
{
    const float factor = alpha > 0 ? 1 / (alpha * 255) : 0;
    return {float(pixel >> 16 & 255) * factor, float(pixel >> 8 & 255) * factor, float(pixel & 255) * factor};
}

float BlendChannel(float b, float s, BlendMode mode)
{
    switch (mode) {
    case BlendMode::ColorDodge: return b <= 0 ? 0 : s >= 1 ? 1 : std::min(1.0f, b / (1 - s));
    case BlendMode::ColorBurn: return b >= 1 ? 1 : s <= 0 ? 0 : 1 - std::min(1.0f, (1 - b) / s);
    case BlendMode::SoftLight: {
        if (s <= 0.5f) return b - (1 - 2 * s) * b * (1 - b);
        const float d = b <= 0.25f ? ((16 * b - 12) * b + 4) * b : std::sqrt(b);
        return b + (2 * s - 1) * (d - b);
    }
    default: return s;
    }
}

float Luminosity(const RGB& color)
{
    return 0.3f * color.r + 0.59f * color.g + 0.11f * color.b;
}

RGB WithLuminosity(RGB color, float luminosity)
{
    const float shift = luminosity - Luminosity(color);
    color = {color.r + shift, color.g + shift, color.b + shift};
    const float low = std::min({color.r, color.g, color.b}), high = std::max({color.r, color.g, color.b});
    const auto pull = [&](float factor) {
        const auto channel = [&](float value) { return luminosity + (value - luminosity) * factor; };
        color = {channel(color.r), channel(color.g), channel(color.b)};
    };
    if (low < 0) pull(luminosity / (luminosity - low));
    if (high > 1) pull((1 - luminosity) / (high - luminosity));
    return color;
}

float GetSaturation(const RGB& color)
{
    return std::max({color.r, color.g, color.b}) - std::min({color.r, color.g, color.b});
}

RGB WithSaturation(const RGB& color, float saturation)
{
    const float low = std::min({color.r, color.g, color.b}), range = GetSaturation(color);
    if (range <= 0) return {0, 0, 0};
    const auto channel = [&](float value) { return (value - low) * saturation / range; };
    return {channel(color.r), channel(color.g), channel(color.b)};
}

RGB BlendColors(const RGB& b, const RGB& s, BlendMode mode)
{
    switch (mode) {
    case BlendMode::Hue: return WithLuminosity(WithSaturation(s, GetSaturation(b)), Luminosity(b));
    case BlendMode::Saturation: return WithLuminosity(WithSaturation(b, GetSaturation(s)), Luminosity(b));
    case BlendMode::Color: return WithLuminosity(s, Luminosity(b));
    case BlendMode::Luminosity: return WithLuminosity(b, Luminosity(s));
    default: return {BlendChannel(b.r, s.r, mode), BlendChannel(b.g, s.g, mode), BlendChannel(b.b, s.b, mode)};
    }
}

Pixel BlendPixel(Pixel source, Pixel backdrop, BlendMode mode)
{
    const float as = float(source >> 24) / 255, ab = float(backdrop >> 24) / 255;
    const RGB mixed = BlendColors(Unmultiply(backdrop, ab), Unmultiply(source, as), mode);
    const auto channel = [&](int shift, float value) {
        const float sum =
            (1 - as) * float(backdrop >> shift & 255) + (1 - ab) * float(source >> shift & 255) + as * ab * value * 255;
        return Pixel(std::clamp(sum + 0.5f, 0.0f, 255.0f)) << shift;
    };
    const Pixel alpha = Pixel((as + ab - as * ab) * 255 + 0.5f) << 24;
    return alpha | channel(16, mixed.r) | channel(8, mixed.g) | channel(0, mixed.b);
}

/// Modes that need no division are worked out on the multiplied channels: `mix` (source, backdrop, their alphas)
/// answers the part where both overlap, times 255 as are its arguments.
template<class MixChannel>
void BlendSimply(const Pixel* source, Pixel* backdrop, std::int32_t count, MixChannel&& mix)
{
    for (std::int32_t index = 0; index < count; ++index) {
        const Pixel s = source[index], b = backdrop[index];
        const std::int32_t as = std::int32_t(s >> 24), ab = std::int32_t(b >> 24);
        if (as == 0) continue;
        const auto channel = [&](int shift) {
            const std::int32_t cs = std::int32_t(s >> shift & 255), cb = std::int32_t(b >> shift & 255);
            const std::int32_t sum = cs * (255 - ab) + cb * (255 - as) + mix(cs, cb, as, ab) + 128;
            return Pixel(std::clamp((sum + (sum >> 8)) >> 8, 0, 255)) << shift;
        };
        backdrop[index] = Over(s & 0xFF000000, b & 0xFF000000) | channel(16) | channel(8) | channel(0);
    }
}

std::int32_t HardLight(std::int32_t s, std::int32_t b, std::int32_t as, std::int32_t ab)
{
    return 2 * s <= as ? 2 * s * b : as * ab - 2 * (ab - b) * (as - s);
}

} // namespace

void BlendPixels(const Pixel* source, Pixel* backdrop, std::int32_t count, BlendMode mode)
{
    using Int = std::int32_t;
    const auto blend = [&](auto&& mix) { BlendSimply(source, backdrop, count, mix); };
    switch (mode) {
    case BlendMode::Normal:
        for (Int index = 0; index < count; ++index) backdrop[index] = Over(source[index], backdrop[index]);
        break;
    case BlendMode::Multiply: return blend([](Int s, Int b, Int, Int) { return s * b; });
    case BlendMode::Screen: return blend([](Int s, Int b, Int as, Int ab) { return s * ab + b * as - s * b; });
    case BlendMode::Darken: return blend([](Int s, Int b, Int as, Int ab) { return std::min(s * ab, b * as); });
    case BlendMode::Lighten: return blend([](Int s, Int b, Int as, Int ab) { return std::max(s * ab, b * as); });
    case BlendMode::Difference: return blend([](Int s, Int b, Int as, Int ab) { return std::abs(s * ab - b * as); });
    case BlendMode::Exclusion: return blend([](Int s, Int b, Int as, Int ab) { return s * ab + b * as - 2 * s * b; });
    case BlendMode::HardLight: return blend(HardLight);
    case BlendMode::Overlay: return blend([](Int s, Int b, Int as, Int ab) { return HardLight(b, s, ab, as); });
    default:
        for (Int index = 0; index < count; ++index) {
            if (source[index] >> 24 == 0) continue;
            backdrop[index] =
                backdrop[index] >> 24 == 0 ? source[index] : BlendPixel(source[index], backdrop[index], mode);
        }
    }
}

} // namespace QV::Drawing
