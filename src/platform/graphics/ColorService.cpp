/*
 * Converts a colour to another kind by way of four floats. `Convert` first turns away the pairs it
 * can't serve, then spreads the source's bytes or floats over `Components`, lets `ToRGB` or
 * `ToCMYK` change the model, and writes as many components as the target's kind has. The service
 * object holds no state, so one instance is shared by its callers.
 */
#include "platform/graphics/ColorValue.h"

#include "base/Exception.h"

#include <algorithm>

namespace QV {

namespace {

enum class Model { None, Gray, RGB, CMYK };

Model GetModel(ColorKind kind)
{
    switch (kind) {
    case ColorKind::Gray8:
    case ColorKind::Gray: return Model::Gray;
    case ColorKind::RGB8:
    case ColorKind::RGBA8:
    case ColorKind::RGB:
    case ColorKind::RGBA: return Model::RGB;
    case ColorKind::CMYK8:
    case ColorKind::CMYK: return Model::CMYK;
    default: return Model::None;
    }
}

bool HasAlpha(ColorKind kind)
{
    return kind == ColorKind::RGBA8 || kind == ColorKind::RGBA;
}

/// What is a whole byte but for the rounding of floats keeps its value. Not a number gives 0.
std::uint8_t ToByte(float component, float rounding = 0)
{
    return component >= 1 ? 255 : component > 0 ? std::uint8_t(component * 255 + rounding + 0.001f) : 0;
}

struct Components {
    // The last one starts at 1, so that RGB, which fills only three, comes out opaque as RGBA.
    float values[4] = {0, 0, 0, 1};
};

Components ToRGB(const Components& from, Model model)
{
    const auto& [c, m, y, k] = from.values;
    if (model == Model::Gray) return {{c, c, c, 1}};
    if (model == Model::RGB) return from;
    // Ink and black add up, and a sum above 1 leaves no light: with black 0.75, cyan 0.125 gives
    // red 0.125, but cyan 0.5 gives 0.
    const float light = 1 - k;
    return {{std::max(light - c, 0.0f), std::max(light - m, 0.0f), std::max(light - y, 0.0f), 1}};
}

/// Black is what the three inks have in common. Bytes are made before that, so that they add up.
Components ToCMYK(const Components& from, Model model, bool to_bytes)
{
    if (model == Model::CMYK) return from;
    if (model == Model::Gray) return {{0, 0, 0, 1 - from.values[0]}};
    float inks[3];
    for (std::size_t index = 0; index < 3; ++index) {
        inks[index] = 1 - from.values[index];
        // For RGB 0.5, 0.25, 0 the ink bytes are 127, 191 and 255. Less the black of 127 they
        // leave 0, 64 and 128, and 64 + 127 is 191 again.
        if (to_bytes) inks[index] = float(ToByte(inks[index])) / 255;
    }
    const float black = std::min({inks[0], inks[1], inks[2]});
    return {{inks[0] - black, inks[1] - black, inks[2] - black, black}};
}

class CColor final : public Graphics::IColor {
public:
    void Convert(const CColorValue& source, CColorValue& target) const override
    {
        const ColorKind kind = target.GetKind();
        const Model from = GetModel(source.GetKind()), to = GetModel(kind);
        // This stands before any write, so that a failed call leaves the target as it was. Alpha
        // has no place in CMYK, while RGB and grey just drop it.
        if (from == Model::None || to == Model::None || (HasAlpha(source.GetKind()) && to == Model::CMYK))
            ThrowError(Error::InvalidParam);
        if (source.GetKind() == kind) {
            target = source;
            return;
        }
        Components components;
        // One of the two spans is empty, so only one of these copies does anything.
        for (std::size_t index = 0; index < source.GetBytes().size(); ++index)
            components.values[index] = float(source.GetBytes()[index]) / 255;
        std::ranges::copy(source.GetFloats(), components.values);

        const std::span<std::uint8_t> bytes = target.GetBytes();
        if (to == Model::CMYK) {
            components = ToCMYK(components, from, !bytes.empty());
        } else if (to == Model::RGB) {
            components = ToRGB(components, from);
        } else if (from != Model::Gray) {
            const auto [r, g, b, alpha] = ToRGB(components, from).values;
            components.values[0] = 0.3f * r + 0.59f * g + 0.11f * b;
        }
        // Pure red as a grey byte is 0.3 * 255 = 76.5 and rounds to 77. A grey source gets no
        // rounding: 0.5 becomes 127.
        const float rounding = to == Model::Gray && from != Model::Gray ? 0.5f : 0;
        for (std::size_t index = 0; index < bytes.size(); ++index)
            bytes[index] = ToByte(components.values[index], rounding);
        std::copy_n(components.values, target.GetFloats().size(), target.GetFloats().begin());
    }
};

} // namespace

Graphics::IColor& Graphics::GetColorService()
{
    static CColor service;
    return service;
}

} // namespace QV
