/*
 * Reads CSS declarations into an IRichTextStyle and writes such a style as CSS again. Reading
 * turns the text into tokens, cuts them at semicolons and colons, and lets a table pick the
 * function that sets each property. Declarations are applied from front to back, so a later one
 * overrides an earlier one, and a property that the table lacks changes nothing. Writing goes
 * through the parts in a fixed order and puts out those whose bits were asked for.
 */
#include "content/richtext/StyleText.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "css/ColorText.h"
#include "css/Tokenizer.h"

#include <algorithm>
#include <span>

namespace QV::XHTML {

namespace {

using Tokens = std::span<const CSS::SToken>;

// The place in this list plus one is the stretch: "ultra-condensed" is 1, "normal" 5,
// "ultra-expanded" 9. ReadStretch and FormatStyleText both count on that order.
constexpr std::string_view StretchNames[] = {"ultra-condensed", "extra-condensed", "condensed",
                                             "semi-condensed",  "normal",          "semi-expanded",
                                             "expanded",        "extra-expanded",  "ultra-expanded"};

/// An apostrophe in a name, as in `font-family:O'Neil`, opens no string.
std::vector<CSS::SToken> ReadTokens(std::string_view css)
{
    std::vector<CSS::SToken> tokens;
    // Tokens count their start from where their tokenizer began; this is that place in the whole
    // text.
    std::size_t origin = 0;
    CSS::CTokenizer tokenizer(css);
    for (CSS::SToken token = tokenizer.Next(); token.kind != CSS::TokenKind::End; token = tokenizer.Next()) {
        const std::size_t start = origin + token.start;
        const bool is_bad = token.kind == CSS::TokenKind::Bad && (css[start] == '\'' || css[start] == '"');
        // Such a token may have swallowed all that follows. Only its first sign is kept, as a
        // mark, and a new tokenizer starts right behind it. In "font-family:O'Neil" the apostrophe
        // stands at 13, so reading goes on at 14 and finds "Neil". Each restart lies further on,
        // so the loop ends.
        if (is_bad || token.is_open) {
            token = {CSS::TokenKind::Mark, css[start]};
            origin = start + 1;
            tokenizer = CSS::CTokenizer(css.substr(origin));
        }
        tokens.push_back(std::move(token));
    }
    return tokens;
}

// Only narrows the view. Nothing but blanks becomes an empty span, which callers take for "no
// value".
Tokens TrimBlanks(Tokens tokens)
{
    while (!tokens.empty() && tokens.front().kind == CSS::TokenKind::Blank) tokens = tokens.subspan(1);
    while (!tokens.empty() && tokens.back().kind == CSS::TokenKind::Blank) tokens = tokens.first(tokens.size() - 1);
    return tokens;
}

/// Takes what stands before the next such mark from `tokens`, and the mark with it.
Tokens TakeUntil(Tokens& tokens, char mark)
{
    const auto end = std::ranges::find_if(tokens, [&](const CSS::SToken& token) { return token.IsMark(mark); });
    const Tokens taken(tokens.begin(), end);
    // Without the mark, everything is taken and nothing is left; the minimum keeps the step from
    // going one past the end. What is left keeps its blanks, so callers trim it when they need to.
    tokens = tokens.subspan(std::min(taken.size() + 1, tokens.size()));
    return TrimBlanks(taken);
}

/// In small letters. Some programs write "line_through" for "line-through" and the like.
std::string MakeKeyword(const CSS::SToken& token)
{
    // Tokens of other kinds give an empty string, which equals none of the keywords and names
    // compared here.
    if (token.kind != CSS::TokenKind::Word) return {};
    std::string keyword = Ascii::ToLower(token.text);
    std::ranges::replace(keyword, '_', '-');
    return keyword;
}

struct Number {
    double value;
    std::string unit;
};

// The number and its unit share one token: "9PT" with a number of one sign gives 9 and "pt".
std::optional<Number> ReadNumber(const CSS::SToken& token)
{
    const std::string_view text = token.text;
    const std::optional<double> value = ParseNumber<double>(text.substr(0, token.number_length));
    // Setters and comparisons further on count on finite numbers.
    if (!value || !std::isfinite(*value)) return std::nullopt;
    return Number{*value, Ascii::ToLower(std::string(text.substr(token.number_length)))};
}

// One function for each property. Values have at least one token, and no blanks around them.

void ReadSize(IRichTextStyle& style, double size)
{
    // Some programs turn the sign round with the text.
    constexpr double usual = 12;
    // A size of 0 becomes 12, -9 becomes 9, and 0.4 is raised to 1.
    style.SetFontSize(size == 0 ? usual : std::max(std::abs(size), 1.0));
}

bool ReadWeight(IRichTextStyle& style, const CSS::SToken& token)
{
    const std::string keyword = MakeKeyword(token);
    const std::optional<Number> number = ReadNumber(token);
    // Whatever is neither a known word nor a number becomes 0, which the next check refuses.
    const double weight = keyword == "bold" ? 700 : keyword == "normal" ? 400 : number ? number->value : 0;
    // False leaves the style untouched, and tells ReadFontWord that the token may mean something
    // else.
    if (weight < 1 || weight > 1000) return false;
    style.SetWeight(std::uint32_t(weight));
    return true;
}

// Both "italic" and "oblique" set the one italic flag. False means that the word is no slant and
// nothing was changed.
bool ReadSlant(IRichTextStyle& style, const CSS::SToken& token)
{
    const std::string keyword = MakeKeyword(token);
    const bool is_italic = keyword == "italic" || keyword == "oblique";
    if (!is_italic && keyword != "normal") return false;
    style.SetItalic(is_italic);
    return true;
}

/// A part of a name without quotes, which may hold any signs.
std::string WriteToken(const CSS::SToken& token)
{
    // Gives back the signs that the token's text lacks, so that a name or a color reads as it did
    // in the source. For the function "rgb" this is "rgb(", while a run of blanks shrinks to one.
    switch (token.kind) {
    case CSS::TokenKind::Blank: return " ";
    case CSS::TokenKind::Mark: return std::string(1, token.mark);
    case CSS::TokenKind::Hash: return '#' + token.text;
    case CSS::TokenKind::AtWord: return '@' + token.text;
    case CSS::TokenKind::Function: return token.text + '(';
    default: return token.text;
    }
}

std::string WriteTokens(Tokens tokens)
{
    std::string text;
    for (const CSS::SToken& token : tokens) text += WriteToken(token);
    return text;
}

// The first name that isn't empty wins and the others are ignored: ", Arial, Helvetica" sets
// Arial. With no name at all the style keeps its family.
void ReadFamily(IRichTextStyle& style, Tokens value)
{
    while (!value.empty()) {
        const Tokens family = TakeUntil(value, ',');
        const bool is_quoted = !family.empty() && family.front().kind == CSS::TokenKind::String;
        const std::string name = is_quoted ? family.front().text : WriteTokens(family);
        if (!name.empty()) return style.SetFontFamily(FromUtf8(name));
    }
}

/// False for a word of the family's name.
bool ReadFontWord(IRichTextStyle& style, Tokens word)
{
    // The line height may follow, as in "9pt/12pt".
    const std::optional<Number> number = ReadNumber(word.front());
    // A lone number without a unit can be a size or a weight; below 100 it is a size. So "14" sets
    // the size, "700" is left for ReadWeight, and "9pt/12pt" is a size of 9 whose second part is
    // skipped.
    const bool is_size = number && (word.size() > 1 || !number->unit.empty() || number->value < 100);
    if (is_size) ReadSize(style, number->value);
    // Several tokens that don't begin with a number, such as the three of "O'Neil", are part of a
    // name.
    if (is_size || word.size() > 1) return is_size;
    // "normal" is accepted here without a change, because ReadFont has set the defaults already.
    // ReadWeight would take it as 400 and undo the bold in "bold normal 12pt Arial".
    return MakeKeyword(word.front()) == "normal" || ReadWeight(style, word.front()) || ReadSlant(style, word.front());
}

/// The order is free, as real files have it: `bold 12pt Arial`, `'Arial' ,sans-serif 14.00pt`.
void ReadFont(IRichTextStyle& style, Tokens value)
{
    // The shorthand resets slant and weight even when it doesn't name them. Size and family stay
    // unless the value gives them.
    style.SetItalic(false);
    style.SetWeight(400);
    std::string family;
    // What comes behind the first family would only stand in for it.
    bool is_complete = false;
    // A slash doesn't end a word, so size and line height arrive together in ReadFontWord.
    const auto ends_word = [](const CSS::SToken& token) {
        return token.kind == CSS::TokenKind::Blank || token.IsMark(',');
    };
    while (!(value = TrimBlanks(value)).empty()) {
        const CSS::SToken& first = value.front();
        const bool is_quoted = first.kind == CSS::TokenKind::String;
        if (is_quoted || first.IsMark(',')) {
            if (is_quoted && family.empty()) family = first.text;
            // A quoted name or a comma closes the family once there is one. In `'Arial'
            // ,sans-serif 14.00pt` the quoted name closes it, "sans-serif" is dropped, and 14
            // still sets the size.
            is_complete = !family.empty();
            value = value.subspan(1);
            continue;
        }
        // Never empty, since blanks are trimmed and commas handled above. ReadFontWord needs a
        // first token, and the loop needs the progress.
        const Tokens word(value.begin(), std::ranges::find_if(value, ends_word));
        value = value.subspan(word.size());
        // ReadFontWord has to come first in this condition, as sizes and weights count behind a
        // complete family too. Words it refuses are joined by single blanks, so "Times New Roman"
        // grows in three rounds.
        if (!ReadFontWord(style, word) && !is_complete)
            family.append(family.empty() ? "" : " ").append(WriteTokens(word));
    }
    if (!family.empty()) style.SetFontFamily(FromUtf8(family));
}

void ReadColor(IRichTextStyle& style, Tokens value)
{
    // The parser wants text, so the tokens are put together again. A color it can't read leaves
    // the old one.
    if (const std::optional<CColorValue> color = CSS::ParseColor(WriteTokens(value))) style.SetColor(*color);
}

void ReadStretch(IRichTextStyle& style, Tokens value)
{
    const auto found = std::ranges::find(StretchNames, MakeKeyword(value.front()));
    if (found != std::end(StretchNames)) style.SetStretch(std::uint32_t(found - std::begin(StretchNames) + 1));
}

// The unit is judged by its beginning: "120%" is a percentage, "1.5em" counts in ems, "1.2" is a
// bare factor, and units that match none of the tests count as points.
void ReadLineHeight(IRichTextStyle& style, Tokens value)
{
    const std::optional<Number> number = ReadNumber(value.front());
    // A word such as "normal" goes back to the default line height instead of keeping the old one.
    if (!number) return style.SetLineHeight({});
    const auto is = [&](std::string_view unit) { return number->unit.starts_with(unit); };
    const SLineHeight::Unit unit = number->unit.empty() ? SLineHeight::Number
                                   : is("%")            ? SLineHeight::Percent
                                   : is("e")            ? SLineHeight::Em
                                   : is("pc")           ? SLineHeight::Picas
                                                        : SLineHeight::Points;
    style.SetLineHeight({std::max(number->value, 0.0), unit});
}

// Unlike most readers here, this one sets something for unknown words too: they align left.
void ReadAlign(IRichTextStyle& style, Tokens value)
{
    const std::string keyword = MakeKeyword(value.front());
    style.SetAlign(keyword == "center"    ? TextAlignment::Center
                   : keyword == "right"   ? TextAlignment::Right
                   : keyword == "justify" ? TextAlignment::Justify
                                          : TextAlignment::Left);
}

void ReadDecoration(IRichTextStyle& style, Tokens value)
{
    // Looks at every token, so "underline line-through" sets both flags. Both are written each
    // time, so "none" clears them.
    const auto has = [&](std::string_view keyword) {
        return std::ranges::find(value, keyword, MakeKeyword) != value.end();
    };
    style.SetUnderline(has("underline"));
    style.SetStrikeOut(has("line-through"));
}

// A word such as "normal" gives 0. Negative lengths are kept.
double ReadLength(Tokens value)
{
    const std::optional<Number> number = ReadNumber(value.front());
    return number ? number->value : 0;
}

struct Property {
    std::string_view name;
    void (*read)(IRichTextStyle& style, Tokens value);
};

// Names must be in small letters with hyphens, as MakeKeyword makes what they are compared with.
// The readers may use the first token of a value unchecked, because ApplyStyleText skips empty
// values.
constexpr Property Properties[] = {
    {"color", &ReadColor},
    {"font", &ReadFont},
    {"font-family", &ReadFamily},
    {"font-size",
     [](IRichTextStyle& style, Tokens value) {
         if (const std::optional<Number> number = ReadNumber(value.front())) ReadSize(style, number->value);
     }},
    {"font-stretch", &ReadStretch},
    {"font-style", [](IRichTextStyle& style, Tokens value) { ReadSlant(style, value.front()); }},
    {"font-weight", [](IRichTextStyle& style, Tokens value) { ReadWeight(style, value.front()); }},
    {"letter-spacing", [](IRichTextStyle& style, Tokens value) { style.SetLetterSpacing(ReadLength(value)); }},
    {"line-height", &ReadLineHeight},
    {"text-align", &ReadAlign},
    {"text-decoration", &ReadDecoration},
    {"vertical-align", [](IRichTextStyle& style, Tokens value) { style.SetVerticalAlign(ReadLength(value)); }},
};

// Writing

/// One decimal at least, three at most.
std::string FormatNumber(double value)
{
    // Three decimals are written first and zeros then taken off, down to ".0": 12 goes from
    // "12.000" to "12.0", and 1.25 from "1.250" to "1.25".
    std::string text = FormatFixed(value, 3);
    while (text.ends_with('0') && !text.ends_with(".0")) text.pop_back();
    return text;
}

std::string FormatColor(const CColorValue& color)
{
    std::string text = "#";
    for (const float part : color.GetFloats()) {
        // Rounded and held within a byte, so that two digits are enough: 0.5 gives 127.5, then
        // 128, written as "80".
        const int byte = std::clamp(int(std::lround(part * 255)), 0, 255);
        Ascii::AppendHex(text, std::uint32_t(byte), 2, Ascii::SmallDigits);
    }
    return text;
}

std::string FormatFamily(const IRichTextStyle& style)
{
    std::string text = "'";
    for (const char unit : ToUtf8(style.GetFontFamily())) {
        // A quote or backslash would end or change the string, so O'Neil becomes 'O\'Neil'. Going
        // byte by byte is fine, since no byte of a longer UTF-8 sequence equals either sign.
        if (unit == '\'' || unit == '\\') text += '\\';
        text += unit;
    }
    return text + "'";
}

std::string FormatWeight(std::uint32_t weight)
{
    return weight == 400 ? "normal" : weight == 700 ? "bold" : std::to_string(weight);
}

// One property carries two flags, so the value always tells about both; "none" clears them when it
// is read back.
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
    // Indexed by the unit, so the order must follow the values of SLineHeight::Unit. A bare number
    // has no unit, and ReadLineHeight takes it as a factor again.
    constexpr const char* units[] = {"", "em", "%", "pt", "pc"};
    return FormatNumber(height.value) + units[height.unit];
}

} // namespace

void ApplyStyleText(IRichTextStyle& style, std::u16string_view css)
{
    const std::string source = ToUtf8(css);
    // The spans in the loop look into this list, which must stay unchanged until the loop ends.
    const std::vector<CSS::SToken> tokens = ReadTokens(source);
    for (Tokens rest = tokens; !rest.empty();) {
        // Semicolons and colons inside a quoted string belong to its token and cut nothing.
        Tokens value = TakeUntil(rest, ';');
        const Tokens name = TakeUntil(value, ':');
        value = TrimBlanks(value);
        // A declaration without a colon lands wholly in the name and leaves no value, so it is
        // skipped here like "a b:c" and "color:".
        if (name.size() != 1 || value.empty()) continue;
        const auto property = std::ranges::find(Properties, MakeKeyword(name.front()), &Property::name);
        if (property != std::end(Properties)) property->read(style, value);
    }
}

std::u16string FormatStyleText(const IRichTextStyle& style, std::uint32_t parts)
{
    std::string css;
    const auto add = [&](std::uint32_t part, std::string_view name, const std::string& value) {
        // One shared bit is enough: asking for the underline alone still writes the whole
        // "text-decoration".
        if (parts & part) css.append(name).append(":").append(value).append(";");
    };
    // Held to 1 to 9 before it becomes an index, so 0 gives the first name and 12 the last.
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
