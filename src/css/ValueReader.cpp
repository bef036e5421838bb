/*
 * Steps through the value of a property and splits lists of names. `Next` looks for the end of the
 * value at `start_`, and `Classify` tries the readers one after the other, with plain text as the
 * last resort. `position_` tells where the following call goes on; for the start or end of a list
 * it stays in front of the value, which that call then reads. `SplitAtCommas` and
 * `ReadFontFamilies` need no reader, but find the ends of pieces by the same rules for quotes and
 * parentheses.
 */
#include "css/ValueReader.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "css/ColorText.h"
#include "css/Tokenizer.h"

namespace QV::CSS {

namespace {

bool IsQuote(char character)
{
    return character == '"' || character == '\'';
}

/// Where a value that starts at `position` ends: in front of the first blank or separator outside of parentheses and
/// quotes. Parentheses don't nest, but quotes inside of them count.
template<class Ends>
std::size_t FindEnd(std::string_view text, std::size_t position, Ends ends)
{
    bool in_parentheses = false;
    char quote = 0;
    for (; position < text.size(); ++position) {
        const char character = text[position];
        // Quotes are looked at before parentheses, so the bracket in url("a)b") doesn't close
        // anything. A quote or parenthesis that stays open runs to the end of the text.
        if (quote) {
            if (character == quote) quote = 0;
        } else if (IsQuote(character)) {
            quote = character;
        } else if (in_parentheses) {
            in_parentheses = character != ')';
        } else if (character == '(') {
            in_parentheses = true;
        } else if (ends(character)) {
            break;
        }
    }
    return position;
}

// The caller says what counts as blank, as `ReadFormat` takes quotes off this way too.
std::string_view Trim(std::string_view text, bool (*is_blank)(char))
{
    while (!text.empty() && is_blank(text.front())) text.remove_prefix(1);
    while (!text.empty() && is_blank(text.back())) text.remove_suffix(1);
    return text;
}

std::string_view TrimBlanks(std::string_view text)
{
    return Trim(text, [](char character) { return IsBlank(character); });
}

/// Without the quotes around it; a missing one at the end doesn't matter.
std::string_view TakeQuotesOff(std::string_view text)
{
    // The text must not be empty; the callers have looked at its first character already.
    const char quote = text.front();
    text.remove_prefix(1);
    // The first quote is gone by now, so a text of a single quote becomes empty and isn't
    // shortened twice.
    if (text.ends_with(quote)) text.remove_suffix(1);
    return text;
}

// "Foo", a line end, two spaces and "Bar" become "Foo Bar". A blank at either end would stay as
// one space, so the text should come trimmed.
std::string CollapseBlanks(std::string_view text)
{
    std::string result;
    for (const char character : text) {
        if (!IsBlank(character))
            result += character;
        else if (!result.ends_with(' '))
            result += ' ';
    }
    return result;
}

} // namespace

CValueReader::CValueReader(std::string_view text) : text_(text)
{
    // Reads the first value at once, which lets a loop ask `HasValue` before its first step.
    Next();
}

// False past the end, so `Next` can pass on what `SkipBlanks` returns without a test.
bool CValueReader::IsSeparator(std::size_t position) const
{
    return position < text_.size() && (text_[position] == ',' || text_[position] == '/');
}

std::size_t CValueReader::SkipBlanks(std::size_t position) const
{
    while (position < text_.size() && IsBlank(text_[position])) ++position;
    return position;
}

// Parentheses hold a value together: "rgb(1, 2, 3)" is one value and no list.
std::size_t CValueReader::FindValueEnd(std::size_t position) const
{
    return FindEnd(text_, position,
                   [](char character) { return IsBlank(character) || character == ',' || character == '/'; });
}

// With "12px/1.5 Arial" the first call finds "/" at 4 and reports a list with `position_` still at
// 0. The second reads 12px, the third steps over "/" and reads 1.5. The fourth finds "A" at 9
// instead of a separator and ends the list, and the fifth reads Arial.
bool CValueReader::Next()
{
    if (kind_ == ValueKind::End) return false;
    start_ = SkipBlanks(position_);
    // The count matters: right behind the start of a list no separator stands in front of the
    // first value, and the list would end before it began. Several separators in a row count as
    // one.
    if (in_list_ && list_count_ > 0 && start_ < text_.size()) {
        if (!IsSeparator(start_)) {
            in_list_ = false;
            list_count_ = 0;
            kind_ = ValueKind::ListEnd;
            position_ = start_;
            return true;
        }
        while (IsSeparator(start_)) start_ = SkipBlanks(start_ + 1);
    }
    // Also reached behind a trailing separator: "a," has one value, then the end.
    if (start_ == text_.size()) {
        kind_ = ValueKind::End;
        return false;
    }
    const std::size_t end = FindValueEnd(start_);
    // Blanks are passed over before the test, so "a , b" is a list as well.
    const std::size_t next = SkipBlanks(end);
    if (!in_list_ && IsSeparator(next)) {
        in_list_ = true;
        kind_ = ValueKind::ListStart;
        position_ = start_;
        return true;
    }
    Classify(std::string_view(text_).substr(start_, end - start_));
    // The empty value in front of a leading comma counts too. Otherwise the next call would stop
    // at the same comma again and never get past it.
    if (in_list_) ++list_count_;
    position_ = next;
    return true;
}

void CValueReader::Classify(std::string_view value)
{
    // Nothing stands in front of the first separator.
    if (value.empty()) return;
    // Words in quotes are never looked up: "auto" in quotes is text and no keyword.
    if (IsQuote(value.front())) {
        value_ = TakeQuotesOff(value);
        kind_ = ValueKind::String;
        return;
    }
    // Set before the readers run: keywords, numbers and colours keep the text as written, while
    // `ReadUrl` and `ReadFormat` put the inside in its place.
    value_ = value;
    // The first reader that accepts the value wins. Each sets its fields only when it succeeds, so
    // a refusal leaves nothing behind for the next one.
    if (!ReadKeyword(value) && !ReadNumber(value) && !ReadColor(value) && !ReadUrl(value) && !ReadFormat(value))
        kind_ = ValueKind::String;
}

bool CValueReader::ReadKeyword(std::string_view value)
{
    const SKeyword* keyword = FindKeyword(value);
    if (!keyword) return false;
    group_ = keyword->group;
    id_ = keyword->id;
    kind_ = ValueKind::Keyword;
    return true;
}

bool CValueReader::ReadNumber(std::string_view value)
{
    // For "1.5em" this is 3, which leaves "em" as the unit. Exponents aren't known here: their "e"
    // would begin the unit.
    const std::size_t length = std::min(value.find_first_not_of(".-0123456789"), value.size());
    const std::optional<double> number = ParseNumber<double>(value.substr(0, length));
    if (!number) return false;
    const std::string_view unit = value.substr(length);
    if (unit.empty()) {
        kind_ = ValueKind::Number;
        number_ = *number;
    } else if (unit == "%") {
        kind_ = ValueKind::Percentage;
        number_ = *number / 100;
    } else {
        const SKeyword* keyword = FindKeyword(unit);
        // With an unknown unit the whole value goes on to the other readers and may end as text.
        if (!keyword) return false;
        kind_ = ValueKind::Dimension;
        number_ = *number;
        group_ = keyword->group;
        id_ = keyword->id;
    }
    return true;
}

bool CValueReader::ReadColor(std::string_view value)
{
    const std::optional<CColorValue> color = ParseColor(value);
    if (!color) return false;
    color_ = *color;
    kind_ = ValueKind::Color;
    return true;
}

bool CValueReader::ReadUrl(std::string_view value)
{
    // The last bracket counts, because an address in quotes may hold others. In "url(a.png)" it
    // stands at 9, and 9 - 4 = 5 characters are the address.
    const std::size_t end = value.rfind(')');
    if (end == std::string_view::npos || end < 4 || Ascii::ToLower(std::string(value.substr(0, 4))) != "url(")
        return false;
    const std::string_view address = value.substr(4, end - 4);
    value_ = !address.empty() && IsQuote(address.front()) ? TakeQuotesOff(address) : address;
    kind_ = ValueKind::Url;
    return true;
}

bool CValueReader::ReadFormat(std::string_view value)
{
    // "format()" has 8 characters, the fewest that keep the length below from going under zero.
    if (value.size() < 8 || !value.ends_with(')') || Ascii::ToLower(std::string(value.substr(0, 7))) != "format(")
        return false;
    value_ =
        Trim(value.substr(7, value.size() - 8), [](char character) { return character == '"' || character == ' '; });
    kind_ = ValueKind::Format;
    return true;
}

double CValueReader::GetPoints() const
{
    // An id means something only together with its group, so both are checked before the units are
    // told apart.
    if (kind_ != ValueKind::Dimension || group_ != Group::General) return number_;
    switch (id_) {
    // An inch has 72 points and 2.54 centimetres: 5.08cm are 144 points.
    case General::Centimetres: return number_ * 72 / 2.54;
    case General::Millimetres: return number_ * 72 / 25.4;
    case General::Inches: return number_ * 72;
    case General::Picas: return number_ * 12;
    default: return number_;
    }
}

std::u16string CValueReader::GetWideString() const
{
    return FromUtf8(value_);
}

// The pieces point into `text`, which must outlive them. A comma in quotes doesn't split, and
// empty pieces are left out: "a,,b" gives two.
std::vector<std::string_view> SplitAtCommas(std::string_view text)
{
    std::vector<std::string_view> pieces;
    for (std::size_t start = 0; start < text.size();) {
        const std::size_t end = FindEnd(text, start, [](char character) { return character == ','; });
        const std::string_view piece = TrimBlanks(text.substr(start, end - start));
        if (!piece.empty()) pieces.push_back(piece);
        // At the end of the text this goes one beyond its size, which ends the loop.
        start = end + 1;
    }
    return pieces;
}

std::u16string ReadFontFamilies(std::string_view text)
{
    // The id of a keyword in the font family group is the index, so the order has to follow those
    // ids.
    static constexpr std::u16string_view GenericFonts[] = {u"Times New Roman", u"Arial", u"Lucida Calligraphy",
                                                           u"Comic Sans MS", u"Courier New"};
    std::u16string families;
    for (const std::string_view piece : SplitAtCommas(text)) {
        // Looks up the whole piece: a generic word inside a longer name doesn't count.
        const SKeyword* keyword = FindKeyword(piece);
        std::u16string name;
        if (keyword && keyword->group == Group::FontFamily)
            name = GenericFonts[keyword->id];
        else if (IsQuote(piece.front()))
            name = FromUtf8(TakeQuotesOff(piece));
        else if (!piece.ends_with(')') && (!keyword || keyword->group != Group::General))
            name = FromUtf8(CollapseBlanks(piece));
        // Words of the general group and terms such as "f(x)" name no font. Leaving them out here
        // also avoids commas with nothing between.
        if (name.empty()) continue;
        if (!families.empty()) families += u',';
        families += name;
    }
    return families;
}

} // namespace QV::CSS
