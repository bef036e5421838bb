/*
 * Builds, compares, converts and stores colour values whose bytes and floats share the same
 * memory, with kind and count telling what is in use. `ToComponents` brings bytes and floats to
 * one form, `ToRGB` works on that list, and `ToRGBA`, `ToRGB8` and `ScaleRGB` start from its
 * result.
 */
#include "platform/graphics/ColorValue.h"

#include <algorithm>

namespace QV {

CColorValue CColorValue::FromComponents(std::span<const float> components) noexcept
{
    CColorValue value(ColorKind::Components);
    value.count_ = std::uint8_t(std::min<std::size_t>(components.size(), MostComponents));
    std::copy_n(components.begin(), value.count_, value.floats_);
    return value;
}

bool CColorValue::IsEqual(const CColorValue& other) const noexcept
{
    // Floats are compared by value, so a colour that holds NaN differs even from itself.
    return kind_ == other.kind_ && std::ranges::equal(GetBytes(), other.GetBytes()) &&
           std::ranges::equal(GetFloats(), other.GetFloats());
}

CColorValue CColorValue::ToComponents() const noexcept
{
    const std::uint8_t count = kind_ == ColorKind::RGBA || kind_ == ColorKind::RGBA8 ? 3 : count_;
    CColorValue list(ColorKind::Components);
    list.count_ = count;
    for (std::size_t index = 0; index < count; ++index)
        list.floats_[index] = HasBytes() ? float(bytes_[index]) / 255 : floats_[index];
    return list;
}

CColorValue CColorValue::ToRGB() const noexcept
{
    CColorValue rgb(ColorKind::RGB);
    if (kind_ == ColorKind::None || kind_ == ColorKind::Components) return rgb;
    const CColorValue list = ToComponents();
    // Four components can only be CMYK here, since alpha is gone already. Cyan 0.5 with black 0.5
    // gives red 0.25.
    for (std::size_t index = 0; index < 3; ++index)
        rgb.floats_[index] = list.count_ == 4   ? (1 - list.floats_[index]) * (1 - list.floats_[3])
                             : list.count_ == 3 ? list.floats_[index]
                             : list.count_ == 1 ? list.floats_[0]
                                                : 0;
    return rgb;
}

CColorValue CColorValue::ToRGBA() const noexcept
{
    CColorValue rgba = ToRGB();
    rgba.kind_ = ColorKind::RGBA;
    rgba.count_ = 4;
    const bool has_color = kind_ != ColorKind::Components && count_ != 0;
    // The count has just grown to 4, so this slot must be written: a copy of an RGB value carries
    // only three floats.
    rgba.floats_[3] = kind_ == ColorKind::RGBA    ? floats_[3]
                      : kind_ == ColorKind::RGBA8 ? float(bytes_[3]) / 255
                                                  : float(has_color);
    return rgba;
}

CColorValue CColorValue::ToRGB8() const noexcept
{
    CColorValue bytes(ColorKind::RGB8);
    // `ToRGB` has multiplied the inks by now, so the service only cuts floats to bytes, such as
    // 0.5 to 127. It can't refuse these two kinds.
    Graphics::GetColorService().Convert(ToRGB(), bytes);
    return bytes;
}

CColorValue CColorValue::ScaleRGB(float low, float high) const noexcept
{
    CColorValue rgb = ToRGB();
    for (float& component : rgb.GetFloats()) component = component * (high - low) + low;
    return rgb;
}

std::string CColorValue::Pack() const
{
    if (kind_ == ColorKind::None || kind_ == ColorKind::Components) return {};
    // The floats start where `bytes_` does, so this serves both: RGB takes 1 + 12 bytes, RGB8
    // takes 1 + 3.
    return std::string(1, char(kind_)).append(reinterpret_cast<const char*>(bytes_), GetSize());
}

std::optional<CColorValue> CColorValue::Unpack(std::string_view packed) noexcept
{
    if (packed.empty()) return std::nullopt;
    CColorValue value{ColorKind(packed[0])};
    // A count of 0 turns away unknown kinds as well as None and component lists. The length check
    // keeps the copy below within `packed`.
    if (value.count_ == 0 || packed.size() < 1 + value.GetSize()) return std::nullopt;
    std::memcpy(value.floats_, packed.data() + 1, value.GetSize());
    return value;
}

} // namespace QV
