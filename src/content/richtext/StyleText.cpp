#include "content/richtext/StyleText.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "platform/text/TextHelpers.h"

#include <algorithm>

namespace QV::XHTML {

namespace {

using Value = std::u16string_view;

constexpr std::string_view StretchNames[] = {"ultra-condensed", "extra-condensed", "condensed",
                                             "semi-condensed",  "normal",          "semi-expanded",
                                             "expanded",        "extra-expanded",  "ultra-expanded"};

/// In small letters. Some programs write "line_through" for "line-through" and the like.
std::string MakeKeyword(Value text)
{
    std::string keyword;
    for (const char16_t unit : text) keyword += unit == '_' ? '-' : unit < 0x80 ? char(Ascii::ToLower(unit)) : '?';
    return keyword;
}

struct Number {
    double value;
    std::string unit;
};

/// Nothing for words, "infinite" among them.
std::optional<Number> ReadNumber(Value text)
{
    const std::string keyword = MakeKeyword(text);
    std::size_t used = 0;
    const std::optional<double> value = ParseNumber<double>(keyword, &used);
    if (!value || !std::isfinite(*value)) return std::nullopt;
    return Number{*value, keyword.substr(used)};
}

/// The text between the quotes that `text` begins with, which it loses. Nothing when the second one is missing.
std::optional<std::u16string> TakeQuoted(Value& text)
{
    std::u16string quoted;
    for (std::size_t at = 1; at < text.size(); ++at) {
        if (text[at] == text[0]) {
            text.remove_prefix(at + 1);
            return quoted;
        }
        if (text[at] == '\\' && at + 1 < text.size()) ++at;
        quoted += text[at];
    }
    return std::nullopt;
}

bool IsQuote(char16_t unit)
{
    return unit == '\'' || unit == '"';
}

/// Takes what stands before the next `separator` outside of quotes from `text`, and the separator with it.
Value TakeUntil(Value& text, char16_t separator)
{
    Value rest = text;
    while (!rest.empty() && rest[0] != separator) {
        if (IsQuote(rest[0]) && TakeQuoted(rest)) continue;
        rest.remove_prefix(std::min<std::size_t>(rest.size(), rest[0] == '\\' ? 2 : 1));
    }
    const Value taken = text.substr(0, text.size() - rest.size());
    text = rest.substr(std::min<std::size_t>(rest.size(), 1));
    return TrimLeft(TrimRight(taken));
}

// One function for each property

void ReadSize(IRichTextStyle& style, double size)
{
    // Some programs turn the sign round with the text.
    constexpr double usual = 12;
    style.SetFontSize(size == 0 ? usual : std::max(std::abs(size), 1.0));
}

bool ReadWeight(IRichTextStyle& style, const std::string& keyword)
{
    const std::optional<int> number = ParseNumber<int>(keyword);
    const int weight = keyword == "bold" ? 700 : keyword == "normal" ? 400 : number.value_or(0);
    if (weight < 1 || weight > 1000) return false;
    style.SetWeight(std::uint32_t(weight));
    return true;
}

bool ReadSlant(IRichTextStyle& style, const std::string& keyword)
{
    const bool is_italic = keyword == "italic" || keyword == "oblique";
    if (!is_italic && keyword != "normal") return false;
    style.SetItalic(is_italic);
    return true;
}

void ReadFamily(IRichTextStyle& style, Value value)
{
    while (!value.empty()) {
        Value family = TakeUntil(value, ',');
        const std::optional<std::u16string> quoted =
            !family.empty() && IsQuote(family[0]) ? TakeQuoted(family) : std::nullopt;
        const std::u16string name = quoted.value_or(std::u16string(family));
        if (!name.empty()) return style.SetFontFamily(name);
    }
}

/// False for a word of the family's name.
bool ReadFontWord(IRichTextStyle& style, Value word)
{
    const std::string keyword = MakeKeyword(word);
    const std::optional<Number> number = ReadNumber(word);
    const bool is_size = number && (!number->unit.empty() || number->value < 100);
    if (is_size) ReadSize(style, number->value);
    return is_size || keyword == "normal" || ReadWeight(style, keyword) || ReadSlant(style, keyword);
}

/// The order is free, as real files have it: `bold 12pt Arial`, `'Arial' ,sans-serif 14.00pt`.
void ReadFont(IRichTextStyle& style, Value value)
{
    style.SetItalic(false);
    style.SetWeight(400);
    std::u16string family;
    // What comes behind the first family would only stand in for it.
    bool is_complete = false;
    while (!(value = TrimLeft(value)).empty()) {
        const std::optional<std::u16string> quoted = IsQuote(value[0]) ? TakeQuoted(value) : std::nullopt;
        if (quoted) {
            if (family.empty()) family = *quoted;
            is_complete = !family.empty();
        } else if (value[0] == ',') {
            value.remove_prefix(1);
            is_complete = !family.empty();
        } else {
            const Value word = value.substr(0, value.find_first_of(u" \t\r\n,", 1));
            value.remove_prefix(word.size());
            if (!ReadFontWord(style, word) && !is_complete) family.append(family.empty() ? u"" : u" ").append(word);
        }
    }
    if (!family.empty()) style.SetFontFamily(family);
}

/// From 0 to 255.
std::optional<double> TakeColorPart(Value& value, bool is_hexadecimal)
{
    if (!is_hexadecimal) {
        const std::optional<Number> number = ReadNumber(TakeUntil(value, ','));
        if (!number || number->unit.starts_with('%')) return std::nullopt;
        return std::clamp(number->value, 0.0, 255.0);
    }
    const std::string digits = MakeKeyword(value.substr(0, 2));
    value.remove_prefix(2);
    std::uint32_t part = 0;
    const char* end = digits.data() + 2;
    return std::from_chars(digits.data(), end, part, 16).ptr == end ? std::optional<double>(part) : std::nullopt;
}

/// `#rrggbb` and `rgb(r, g, b)`.
void ReadColor(IRichTextStyle& style, Value value)
{
    const bool is_hexadecimal = value.size() == 7 && value[0] == '#';
    if (!is_hexadecimal && !MakeKeyword(value).starts_with("rgb(")) return;
    value.remove_prefix(is_hexadecimal ? 1 : 4);
    CColorValue color(ColorKind::RGB);
    for (float& component : color.GetFloats()) {
        const std::optional<double> part = TakeColorPart(value, is_hexadecimal);
        if (!part) return;
        component = float(*part / 255);
    }
    style.SetColor(color);
}

void ReadStretch(IRichTextStyle& style, Value value)
{
    const auto found = std::find(std::begin(StretchNames), std::end(StretchNames), MakeKeyword(value));
    if (found != std::end(StretchNames)) style.SetStretch(std::uint32_t(found - std::begin(StretchNames) + 1));
}

void ReadLineHeight(IRichTextStyle& style, Value value)
{
    const std::optional<Number> number = ReadNumber(value);
    if (!number) return style.SetLineHeight({});
    const auto is = [&](std::string_view unit) { return number->unit.starts_with(unit); };
    const SLineHeight::Unit unit = number->unit.empty() ? SLineHeight::Number
                                   : is("%")            ? SLineHeight::Percent
                                   : is("e")            ? SLineHeight::Em
                                   : is("pc")           ? SLineHeight::Picas
                                                        : SLineHeight::Points;
    style.SetLineHeight({std::max(number->value, 0.0), unit});
}

void ReadAlign(IRichTextStyle& style, Value value)
{
    const std::string keyword = MakeKeyword(value);
    style.SetAlign(keyword == "center"    ? TextAlignment::Center
                   : keyword == "right"   ? TextAlignment::Right
                   : keyword == "justify" ? TextAlignment::Justify
                                          : TextAlignment::Left);
}

void ReadDecoration(IRichTextStyle& style, Value value)
{
    const std::string keyword = MakeKeyword(value);
    style.SetUnderline(keyword.find("underline") != keyword.npos);
    style.SetStrikeOut(keyword.find("line-through") != keyword.npos);
}

double ReadLength(Value value)
{
    const std::optional<Number> number = ReadNumber(value);
    return number ? number->value : 0;
}

struct Property {
    std::string_view name;
    void (*read)(IRichTextStyle& style, Value value);
};

constexpr Property Properties[] = {
    {"color", &ReadColor},
    {"font", &ReadFont},
    {"font-family", &ReadFamily},
    {"font-size",
     [](IRichTextStyle& style, Value value) {
         if (const std::optional<Number> number = ReadNumber(value)) ReadSize(style, number->value);
     }},
    {"font-stretch", &ReadStretch},
    {"font-style", [](IRichTextStyle& style, Value value) { ReadSlant(style, MakeKeyword(value)); }},
    {"font-weight", [](IRichTextStyle& style, Value value) { ReadWeight(style, MakeKeyword(value)); }},
    {"letter-spacing", [](IRichTextStyle& style, Value value) { style.SetLetterSpacing(ReadLength(value)); }},
    {"line-height", &ReadLineHeight},
    {"text-align", &ReadAlign},
    {"text-decoration", &ReadDecoration},
    {"vertical-align", [](IRichTextStyle& style, Value value) { style.SetVerticalAlign(ReadLength(value)); }},
};

// Writing

/// One decimal at least, three at most.
std::string FormatNumber(double value)
{
    std::string text = FormatFixed(value, 3);
    while (text.ends_with('0') && !text.ends_with(".0")) text.pop_back();
    return text;
}

std::string FormatColor(const CColorValue& color)
{
    std::string text = "#";
    for (const float part : color.GetFloats()) {
        const int byte = std::clamp(int(std::lround(part * 255)), 0, 255);
        Ascii::AppendHex(text, std::uint32_t(byte), 2, Ascii::SmallDigits);
    }
    return text;
}

std::string FormatFamily(const IRichTextStyle& style)
{
    std::string text = "'";
    for (const char unit : ToUtf8(style.GetFontFamily())) {
        if (unit == '\'' || unit == '\\') text += '\\';
        text += unit;
    }
    return text + "'";
}

std::string FormatWeight(std::uint32_t weight)
{
    return weight == 400 ? "normal" : weight == 700 ? "bold" : std::to_string(weight);
}

std::string FormatDecoration(const IRichTextStyle& style)
{
    if (style.IsUnderline()) return style.IsStrikeOut() ? "underline line-through" : "underline";
    return style.IsStrikeOut() ? "line-through" : "none";
}

std::string FormatAlign(TextAlignment alignment)
{
    switch (alignment) {
    case TextAlignment::Left: return "left";
    case TextAlignment::Center: return "center";
    case TextAlignment::Right: return "right";
    case TextAlignment::Justify: break;
    }
    return "justify";
}

std::string FormatLineHeight(const SLineHeight& height)
{
    constexpr const char* units[] = {"", "em", "%", "pt", "pc"};
    return FormatNumber(height.value) + units[height.unit];
}

} // namespace

void ApplyStyleText(IRichTextStyle& style, std::u16string_view css)
{
    while (!css.empty()) {
        Value value = TakeUntil(css, u';');
        const std::string name = MakeKeyword(TakeUntil(value, u':'));
        value = TrimLeft(value);
        const auto is_named = [&](const Property& property) { return property.name == name; };
        const auto property = std::find_if(std::begin(Properties), std::end(Properties), is_named);
        if (property != std::end(Properties) && !value.empty()) property->read(style, value);
    }
}

std::u16string FormatStyleText(const IRichTextStyle& style, std::uint32_t parts)
{
    std::string css;
    const auto add = [&](std::uint32_t part, std::string_view name, const std::string& value) {
        if (parts & part) css.append(name).append(":").append(value).append(";");
    };
    const std::size_t stretch = std::clamp(style.GetStretch(), 1u, 9u) - 1;
    add(StylePart::FontFamily, "font-family", FormatFamily(style));
    add(StylePart::FontSize, "font-size", FormatNumber(style.GetFontSize()) + "pt");
    add(StylePart::Weight, "font-weight", FormatWeight(style.GetWeight()));
    add(StylePart::Italic, "font-style", style.IsItalic() ? "italic" : "normal");
    add(StylePart::Stretch, "font-stretch", std::string(StretchNames[stretch]));
    add(StylePart::Color, "color", FormatColor(style.GetColor()));
    add(StylePart::Underline | StylePart::StrikeOut, "text-decoration", FormatDecoration(style));
    add(StylePart::Align, "text-align", FormatAlign(style.GetAlign()));
    add(StylePart::VerticalAlign, "vertical-align", FormatNumber(style.GetVerticalAlign()) + "pt");
    add(StylePart::LineHeight, "line-height", FormatLineHeight(style.GetLineHeight()));
    add(StylePart::LetterSpacing, "letter-spacing", FormatNumber(style.GetLetterSpacing()) + "pt");
    return FromUtf8(css);
}

} // namespace QV::XHTML
