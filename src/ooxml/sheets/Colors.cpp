#include "ooxml/sheets/Colors.h"

#include <algorithm>
#include <cmath>

namespace QV::OOXML::Excel {

namespace {

constexpr std::uint32_t DefaultPalette[] = {
    0x000000, 0xFFFFFF, 0xFF0000, 0x00FF00, 0x0000FF, 0xFFFF00, 0xFF00FF, 0x00FFFF, 0x000000, 0xFFFFFF, 0xFF0000,
    0x00FF00, 0x0000FF, 0xFFFF00, 0xFF00FF, 0x00FFFF, 0x800000, 0x008000, 0x000080, 0x808000, 0x800080, 0x008080,
    0xC0C0C0, 0x808080, 0x9999FF, 0x993366, 0xFFFFCC, 0xCCFFFF, 0x660066, 0xFF8080, 0x0066CC, 0xCCCCFF, 0x0000CC,
    0xFF00FF, 0xFFFF00, 0x00FFFF, 0x800080, 0x800000, 0x008080, 0x0000FF, 0x00CCFF, 0xCCFFFF, 0xCCFFCC, 0xFFFF99,
    0x99CCFF, 0xFF99CC, 0xCC99FF, 0xFFCC99, 0x3366FF, 0x33CCCC, 0x99CC00, 0xFFCC00, 0xFF9900, 0xFF6600, 0x666699,
    0x969696, 0x003366, 0x339966, 0x003300, 0x333300, 0x993300, 0x993366, 0x333399, 0x333333,
};

struct SThemeColor {
    std::u16string_view name;
    /// For workbooks whose theme is missing.
    std::uint32_t value;
};
constexpr SThemeColor ThemeColors[] = {
    {u"lt1", 0xFFFFFF},     {u"dk1", 0x000000},     {u"lt2", 0xEEECE1},     {u"dk2", 0x1F497D},
    {u"accent1", 0x4F81BD}, {u"accent2", 0xC0504D}, {u"accent3", 0x9BBB59}, {u"accent4", 0x8064A2},
    {u"accent5", 0x4BACC6}, {u"accent6", 0xF79646}, {u"hlink", 0x0000FF},   {u"folHlink", 0x800080},
};

constexpr SHexColor MakeColor(std::uint32_t value)
{
    return {std::uint8_t(value >> 16), std::uint8_t(value >> 8), std::uint8_t(value)};
}

/// "AARRGGBB", or without the first pair.
SHexColor ParseColor(std::u16string_view text)
{
    constexpr std::size_t whole = 8;
    return ParseHexColorRGB(text.size() < whole ? text : text.substr(2));
}

/// Lighter for a tint above 0, up to white at 1, and darker below. The hue and its strength stay.
SHexColor ApplyTint(const SHexColor& color, double tint)
{
    tint = std::clamp(tint, -1.0, 1.0);
    const auto [least, most] = std::minmax({color.red, color.green, color.blue});
    const double lightness = (least + most) / 510.0;
    const double changed = tint < 0 ? lightness * (1 + tint) : lightness + (1 - lightness) * tint;
    // How far the parts may lie apart depends on how near black or white is.
    const double room = std::min(lightness, 1 - lightness), changed_room = std::min(changed, 1 - changed);
    const auto change = [&](std::uint8_t part) {
        const double distance = room > 0 ? (part / 255.0 - lightness) * changed_room / room : 0;
        return std::uint8_t(std::lround(std::clamp(changed + distance, 0.0, 1.0) * 255));
    };
    return {change(color.red), change(color.green), change(color.blue)};
}

} // namespace

CPalette::CPalette(const XML::Node* theme, const XML::Node* colors)
{
    std::ranges::transform(ThemeColors, theme_.begin(),
                           [](const SThemeColor& color) { return MakeColor(color.value); });
    if (const XML::Node* scheme = FindChild(FindChild(theme, u"themeElements"), u"clrScheme")) ReadTheme(*scheme);
    if (const XML::Node* indexed = FindChild(colors, u"indexedColors"))
        for (const XML::Node& color : CElements(indexed))
            indexed_.push_back(ParseColor(GetAttribute(&color, u"rgb").value_or(u"")));
    else
        std::ranges::transform(DefaultPalette, std::back_inserter(indexed_), MakeColor);
}

void CPalette::ReadTheme(const XML::Node& scheme)
{
    for (std::size_t index = 0; index < theme_.size(); ++index) {
        const XML::Node* color = FindChild(&scheme, ThemeColors[index].name);
        auto value = GetAttribute(FindChild(color, u"srgbClr"), u"val");
        if (!value) value = GetAttribute(FindChild(color, u"sysClr"), u"lastClr");
        if (value) theme_[index] = ParseHexColorRGB(*value);
    }
}

std::optional<SHexColor> CPalette::Read(const XML::Node* element) const
{
    const auto index = GetIntAttribute(element, u"indexed"), theme = GetIntAttribute(element, u"theme");
    std::optional<SHexColor> color;
    if (const auto rgb = GetAttribute(element, u"rgb"))
        color = ParseColor(*rgb);
    else if (index && std::size_t(*index) < indexed_.size())
        color = indexed_[std::size_t(*index)];
    else if (theme && std::size_t(*theme) < theme_.size())
        color = theme_[std::size_t(*theme)];
    const double tint = GetDoubleAttribute(element, u"tint").value_or(0);
    return color && tint != 0 ? ApplyTint(*color, tint) : color;
}

} // namespace QV::OOXML::Excel
