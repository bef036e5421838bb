#include "system/drawing/Blend.h"

#include "system/drawing/Pixels.h"

#include <algorithm>
#include <cmath>

namespace QV::Drawing {

namespace {

// All loops go through their pixels without a branch, and become part of the function that is there for each kind of
// processor: so they take as many pixels at a time as it can.

using Int = std::int32_t;

template<class MakePixel>
void BlendEach(const Pixel* source, Pixel* backdrop, Int count, MakePixel&& make)
{
    for (Int index = 0; index < count; ++index) backdrop[index] = make(source[index], backdrop[index]);
}

/// Modes that need no division are worked out on the multiplied channels: `mix` (source, backdrop, their alphas)
/// answers the part where both overlap, times 255 as are its arguments.
template<class MixChannel>
void BlendSimply(const Pixel* source, Pixel* backdrop, Int count, MixChannel&& mix)
{
    BlendEach(source, backdrop, count, [&](Pixel s, Pixel b) {
        const Int as = Int(s >> 24), ab = Int(b >> 24);
        const auto channel = [&](int shift) {
            const Int cs = Int(s >> shift & 255), cb = Int(b >> shift & 255);
            const Int sum = cs * (255 - ab) + cb * (255 - as) + mix(cs, cb, as, ab) + 128;
            return Pixel(std::clamp((sum + (sum >> 8)) >> 8, 0, 255)) << shift;
        };
        return Over(s & 0xFF000000, b & 0xFF000000) | channel(16) | channel(8) | channel(0);
    });
}

inline Int HardLight(Int s, Int b, Int as, Int ab)
{
    return 2 * s <= as ? 2 * s * b : as * ab - 2 * (ab - b) * (as - s);
}

struct RGB {
    float r, g, b;

    float GetLowest() const { return std::min(std::min(r, g), b); }
    float GetHighest() const { return std::max(std::max(r, g), b); }
    float GetSaturation() const { return GetHighest() - GetLowest(); }
    float GetLuminosity() const { return 0.3f * r + 0.59f * g + 0.11f * b; }
};

/// The others count from 0 to `white`, the product of both alphas: so nothing is divided by these. `mix` (source,
/// backdrop, white) answers the part where both overlap.
template<class MixColors>
void BlendColors(const Pixel* source, Pixel* backdrop, Int count, MixColors&& mix)
{
    const auto read = [](Pixel pixel, Int alpha) {
        const auto channel = [&](int shift) { return float(Int(pixel >> shift & 255) * alpha); };
        return RGB{channel(16), channel(8), channel(0)};
    };
    BlendEach(source, backdrop, count, [&](Pixel s, Pixel b) {
        const Int as = Int(s >> 24), ab = Int(b >> 24);
        const RGB mixed = mix(read(s, ab), read(b, as), float(as * ab));
        const auto channel = [&](int shift, float value) {
            const Int apart = Int(s >> shift & 255) * (255 - ab) + Int(b >> shift & 255) * (255 - as);
            return Pixel(std::clamp(Int((float(apart) + value) * (1.0f / 255) + 0.5f), 0, 255)) << shift;
        };
        return Over(s & 0xFF000000, b & 0xFF000000) | channel(16, mixed.r) | channel(8, mixed.g) | channel(0, mixed.b);
    });
}

template<class MixChannel>
void BlendChannels(const Pixel* source, Pixel* backdrop, Int count, MixChannel&& mix)
{
    BlendColors(source, backdrop, count, [&](const RGB& s, const RGB& b, float white) {
        return RGB{mix(s.r, b.r, white), mix(s.g, b.g, white), mix(s.b, b.b, white)};
    });
}

/// Less than channels can differ by: where a divisor may be zero, this one does no harm.
constexpr float Least = 0.01f;

inline float Dodge(float s, float b, float white)
{
    return std::min(white, b * white / std::max(white - s, Least));
}

inline float Burn(float s, float b, float white)
{
    return white - std::min(white, (white - b) * white / std::max(s, Least));
}

inline float SoftLight(float s, float b, float white)
{
    const float whole = 1 / std::max(white, Least), below = b * whole, light = 2 * s * whole - 1;
    const float curve = ((16 * below - 12) * below + 4) * below, root = std::sqrt(below);
    const float lightest = below <= 0.25f ? curve : root;
    return b + light * (light <= 0 ? below * (1 - below) : lightest - below) * white;
}

/// Channels that would leave their range are pulled towards the luminosity.
inline RGB WithLuminosity(const RGB& color, float luminosity, float white)
{
    const float old = color.GetLuminosity();
    const float to_black = luminosity / std::max(old - color.GetLowest(), Least);
    const float to_white = (white - luminosity) / std::max(color.GetHighest() - old, Least);
    const float factor = std::min(std::min(to_black, to_white), 1.0f);
    const auto channel = [&](float value) { return luminosity + (value - old) * factor; };
    return {channel(color.r), channel(color.g), channel(color.b)};
}

inline RGB WithSaturation(const RGB& color, float saturation)
{
    const float low = color.GetLowest(), factor = saturation / std::max(color.GetSaturation(), Least);
    return {(color.r - low) * factor, (color.g - low) * factor, (color.b - low) * factor};
}

} // namespace

__attribute__((flatten, target_clones("avx2", "default"))) void BlendPixels(const Pixel* source, Pixel* backdrop,
                                                                            Int count, BlendMode mode)
{
    switch (mode) {
    case BlendMode::Multiply: return BlendSimply(source, backdrop, count, [](Int s, Int b, Int, Int) { return s * b; });
    case BlendMode::Screen:
        return BlendSimply(source, backdrop, count,
                           [](Int s, Int b, Int as, Int ab) { return s * ab + b * as - s * b; });
    case BlendMode::Darken:
        return BlendSimply(source, backdrop, count,
                           [](Int s, Int b, Int as, Int ab) { return std::min(s * ab, b * as); });
    case BlendMode::Lighten:
        return BlendSimply(source, backdrop, count,
                           [](Int s, Int b, Int as, Int ab) { return std::max(s * ab, b * as); });
    case BlendMode::Difference:
        return BlendSimply(source, backdrop, count,
                           [](Int s, Int b, Int as, Int ab) { return std::abs(s * ab - b * as); });
    case BlendMode::Exclusion:
        return BlendSimply(source, backdrop, count,
                           [](Int s, Int b, Int as, Int ab) { return s * ab + b * as - 2 * s * b; });
    case BlendMode::HardLight: return BlendSimply(source, backdrop, count, HardLight);
    case BlendMode::Overlay:
        return BlendSimply(source, backdrop, count,
                           [](Int s, Int b, Int as, Int ab) { return HardLight(b, s, ab, as); });
    case BlendMode::ColorDodge: return BlendChannels(source, backdrop, count, Dodge);
    case BlendMode::ColorBurn: return BlendChannels(source, backdrop, count, Burn);
    case BlendMode::SoftLight: return BlendChannels(source, backdrop, count, SoftLight);
    case BlendMode::Hue:
        return BlendColors(source, backdrop, count, [](const RGB& s, const RGB& b, float white) {
            return WithLuminosity(WithSaturation(s, b.GetSaturation()), b.GetLuminosity(), white);
        });
    case BlendMode::Saturation:
        return BlendColors(source, backdrop, count, [](const RGB& s, const RGB& b, float white) {
            return WithLuminosity(WithSaturation(b, s.GetSaturation()), b.GetLuminosity(), white);
        });
    case BlendMode::Color:
        return BlendColors(source, backdrop, count, [](const RGB& s, const RGB& b, float white) {
            return WithLuminosity(s, b.GetLuminosity(), white);
        });
    case BlendMode::Luminosity:
        return BlendColors(source, backdrop, count, [](const RGB& s, const RGB& b, float white) {
            return WithLuminosity(b, s.GetLuminosity(), white);
        });
    default: return BlendEach(source, backdrop, count, [](Pixel s, Pixel b) { return Over(s, b); });
    }
}

} // namespace QV::Drawing
