/*
 * Reads single values out of attributes, and puts them together into borders, shadings and
 * colours. The small helpers return nothing for a missing attribute, so the structs can tell it
 * from a written 0 or black. Lengths may carry a unit or be bare numbers; GetPoints turns both
 * into points, while GetLength gives whole numbers in the unit of the attribute.
 */
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "ooxml/Values.h"
#include "ooxml/word/PropertyReader.h"

#include <algorithm>
#include <cmath>

namespace QV::OOXML::Word {

namespace {

// "nil" and "none" both mean no line. ReadBorder takes styles that are not listed as Single, so
// that an unusual border still shows as a line.
const SWord<BorderStyle> border_styles[] = {
    {u"none", BorderStyle::None},     {u"nil", BorderStyle::None},        {u"single", BorderStyle::Single},
    {u"thick", BorderStyle::Thick},   {u"double", BorderStyle::Double},   {u"dotted", BorderStyle::Dotted},
    {u"dashed", BorderStyle::Dashed}, {u"dotDash", BorderStyle::DotDash}, {u"dotDotDash", BorderStyle::DotDotDash},
    {u"wave", BorderStyle::Wave},
};
// A name that is not listed becomes Other, which still shows that a theme colour was asked for.
const SWord<ThemeColor> theme_colors[] = {
    {u"dark1", ThemeColor::Dark1},
    {u"light1", ThemeColor::Light1},
    {u"dark2", ThemeColor::Dark2},
    {u"light2", ThemeColor::Light2},
    {u"accent1", ThemeColor::Accent1},
    {u"accent2", ThemeColor::Accent2},
    {u"accent3", ThemeColor::Accent3},
    {u"accent4", ThemeColor::Accent4},
    {u"accent5", ThemeColor::Accent5},
    {u"accent6", ThemeColor::Accent6},
    {u"hyperlink", ThemeColor::Hyperlink},
    {u"followedHyperlink", ThemeColor::FollowedHyperlink},
    {u"background1", ThemeColor::Background1},
    {u"text1", ThemeColor::Text1},
    {u"background2", ThemeColor::Background2},
    {u"text2", ThemeColor::Text2},
};

std::optional<ThemeColor> GetThemeColor(const XML::Node& element, std::u16string_view attribute)
{
    return GetWord(element, attribute, theme_colors, ThemeColor::Other);
}

// `automatic` is what "auto" stands for: black for borders and text, nothing for shadings. A
// missing attribute gives nothing in either case.
std::optional<SHexColor> GetColor(const XML::Node& element, std::u16string_view attribute,
                                  std::optional<SHexColor> automatic)
{
    const auto text = GetAttribute(&element, attribute);
    if (!text) return std::nullopt;
    return *text == u"auto" ? automatic : ParseHexColorRGB(*text);
}

/// Two hexadecimal digits; anything else is 0.
std::optional<std::uint8_t> GetHexByte(const XML::Node& element, std::u16string_view attribute)
{
    const auto text = GetAttribute(&element, attribute);
    if (!text) return std::nullopt;
    std::uint8_t value = 0;
    // "BF" gives 191. The span has room for a single byte.
    ParseHexBytes(*text, {&value, 1});
    return value;
}

/// "solid", or "pct20". Stripes and the like count as the fill alone.
std::optional<std::uint8_t> GetPattern(const XML::Node& element)
{
    const auto text = GetAttribute(&element, u"val");
    if (!text) return std::nullopt;
    if (text == u"solid") return 100;
    // "pct20" gives 20, and "pct150" is cut to 100 below. A word without "pct" in front, such as
    // "clear", ends as 0.
    const auto share = text->starts_with(u"pct") ? ParseNumber<std::uint8_t>(ToUtf8(text->substr(3))) : std::nullopt;
    return std::min<std::uint8_t>(share.value_or(0), 100);
}

constexpr SHexColor black;

} // namespace

// "12pt" gives 12. A bare number counts as twips, so "240" gives 12 as well, and a missing
// attribute gives 0.
double GetPoints(const XML::Node& element, std::u16string_view attribute)
{
    const auto points = ParseLengthWithUnit(GetAttribute(&element, attribute).value_or(u""));
    return points ? *points : TwipsToPoints(GetDoubleAttribute(&element, attribute).value_or(0));
}

std::optional<std::int32_t> GetLength(const XML::Node& element, std::u16string_view attribute, double unit)
{
    const auto points = ParseLengthWithUnit(GetAttribute(&element, attribute).value_or(u""));
    return points ? ClampTo<std::int32_t>(std::round(*points / unit)) : GetIntAttribute(&element, attribute);
}

// "auto" and unknown words both end as Auto.
LineRule ParseLineRule(std::u16string_view text)
{
    return text == u"exact" ? LineRule::Exact : text == u"atLeast" ? LineRule::AtLeast : LineRule::Auto;
}

// The numbers stay as the file has them: "sz" in eighths of a point, "space" in whole points.
CBorder ReadBorder(const XML::Node& element)
{
    return {.color = GetColor(element, u"color", black),
            .space = GetIntAttribute(&element, u"space"),
            .size = GetIntAttribute(&element, u"sz"),
            .style = GetWord(element, u"val", border_styles, BorderStyle::Single)};
}

// An automatic colour comes out unset here, just like a missing one.
CShading ReadShading(const XML::Node& element)
{
    return {.color = GetColor(element, u"color", std::nullopt),
            .fill = GetColor(element, u"fill", std::nullopt),
            .theme_color = GetThemeColor(element, u"themeColor"),
            .theme_fill = GetThemeColor(element, u"themeFill"),
            .theme_fill_shade = GetHexByte(element, u"themeFillShade"),
            .theme_fill_tint = GetHexByte(element, u"themeFillTint"),
            .theme_shade = GetHexByte(element, u"themeShade"),
            .theme_tint = GetHexByte(element, u"themeTint"),
            .pattern = GetPattern(element)};
}

// `attribute` names the place of the plain colour, which is "val" for text and "color" for
// underlines. The theme attributes have the same names in both.
CColor ReadColor(const XML::Node& element, std::u16string_view attribute)
{
    const auto text = GetAttribute(&element, attribute);
    return {.color = GetColor(element, attribute, black),
            .is_automatic = text ? std::optional(*text == u"auto") : std::nullopt,
            .theme_color = GetThemeColor(element, u"themeColor"),
            .theme_shade = GetHexByte(element, u"themeShade"),
            .theme_tint = GetHexByte(element, u"themeTint")};
}

} // namespace QV::OOXML::Word
