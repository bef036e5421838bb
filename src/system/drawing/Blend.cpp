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

float HardLight(float b, float s)
{
    return s <= 0.5f ? b * 2 * s : b + (2 * s - 1) - b * (2 * s - 1);
}

float SoftLight(float b, float s)
{
    if (s <= 0.5f) return b - (1 - 2 * s) * b * (1 - b);
    const float d = b <= 0.25f ? ((16 * b - 12) * b + 4) * b : std::sqrt(b);
    return b + (2 * s - 1) * (d - b);
}

float BlendChannel(float b, float s, BlendMode mode)
{
    switch (mode) {
    case BlendMode::Multiply: return b * s;
    case BlendMode::Screen: return b + s - b * s;
    case BlendMode::Overlay: return HardLight(s, b);
    case BlendMode::Darken: return std::min(b, s);
    case BlendMode::Lighten: return std::max(b, s);
    case BlendMode::ColorDodge: return b <= 0 ? 0 : s >= 1 ? 1 : std::min(1.0f, b / (1 - s));
    case BlendMode::ColorBurn: return b >= 1 ? 1 : s <= 0 ? 0 : 1 - std::min(1.0f, (1 - b) / s);
    case BlendMode::HardLight: return HardLight(b, s);
    case BlendMode::SoftLight: return SoftLight(b, s);
    case BlendMode::Difference: return std::fabs(b - s);
    case BlendMode::Exclusion: return b + s - 2 * b * s;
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

} // namespace

Pixel BlendPixel(Pixel source, Pixel backdrop, BlendMode mode)
{
    if (mode == BlendMode::Normal || backdrop >> 24 == 0) return Over(source, backdrop);
    if (source >> 24 == 0) return backdrop;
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

} // namespace QV::Drawing
