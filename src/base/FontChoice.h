// A face by its family and its style, as all who look for fonts name it.
#pragma once

#include <cstdint>
#include <string>

namespace QV {

/// Bits 0 to 7 hold the weight divided by 50, bits 8 to 11 the stretch class from 1 to 9, bits 12 and 13 the slant: 0
/// upright, 1 oblique, 2 italic.
using StyleWord = std::uint32_t;

constexpr StyleWord RegularStyle = 0x508;
constexpr StyleWord BoldStyle = 0x50E;
constexpr StyleWord ItalicStyle = 0x2508;

constexpr StyleWord MakeStyleWord(std::uint32_t weight, std::uint32_t stretch, std::uint32_t slant)
{
    return (weight / 50 & 0xFF) | (stretch & 15) << 8 | (slant & 3) << 12;
}
/// What names without further words mean.
constexpr StyleWord MakeSimpleStyle(bool is_bold, bool is_italic)
{
    return MakeStyleWord(is_bold ? 700 : 400, 5, is_italic ? 2 : 0);
}
constexpr std::uint32_t GetWeight(StyleWord style)
{
    return (style & 0xFF) * 50;
}
constexpr std::uint32_t GetStretch(StyleWord style)
{
    return style >> 8 & 15;
}
constexpr std::uint32_t GetSlant(StyleWord style)
{
    return style >> 12 & 3;
}

struct SFontChoice {
    std::u16string family;
    StyleWord style = RegularStyle;

    auto operator<=>(const SFontChoice&) const = default;
};

} // namespace QV
