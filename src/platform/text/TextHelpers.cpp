#include "platform/text/TextHelpers.h"

#include "platform/Limits.h"
#include "system/CodePages.h"

#include <algorithm>

namespace QV {

namespace {

/// What regular expressions of scripts take for white space.
bool IsSpace(char16_t character)
{
    return (character >= 9 && character <= 13) || character == ' ' || character == 0xA0 || character == 0x1680 ||
           (character >= 0x2000 && character <= 0x200A) || character == 0x2028 || character == 0x2029 ||
           character == 0x202F || character == 0x205F || character == 0x3000 || character == 0xFEFF;
}

std::u16string ToLower(std::u16string_view text)
{
    std::u16string lower(text);
    OS::ChangeCase(lower, false);
    return lower;
}

/// Takes the part up to the separator, which goes too, from the front of `text`.
std::u16string_view TakePart(std::u16string_view& text, char16_t separator)
{
    const std::u16string_view part = text.substr(0, text.find(separator));
    text.remove_prefix(std::min(text.size(), part.size() + 1));
    return part;
}

} // namespace

std::u16string_view TrimLeft(std::u16string_view text, std::u16string_view characters)
{
    while (!text.empty() && (IsSpace(text.front()) || characters.find(text.front()) != characters.npos))
        text.remove_prefix(1);
    return text;
}

std::u16string_view TrimRight(std::u16string_view text, std::u16string_view characters)
{
    while (!text.empty() && (IsSpace(text.back()) || characters.find(text.back()) != characters.npos))
        text.remove_suffix(1);
    return text;
}

bool MatchMimeType(std::u16string_view list, std::u16string_view type)
{
    const std::u16string lower = ToLower(TrimLeft(TrimRight(type.substr(0, type.find(u';')))));
    std::u16string_view subtype = lower;
    if (subtype.find(u'/') == subtype.npos) return false;
    const std::u16string_view main = TakePart(subtype, u'/');
    const std::u16string accepted = ToLower(list);
    for (std::u16string_view rest = accepted; !rest.empty();) {
        std::u16string_view entry = TrimLeft(TrimRight(TakePart(rest, u',')));
        if (entry.find(u'/') == entry.npos) continue;
        const std::u16string_view entry_main = TakePart(entry, u'/');
        if ((entry_main == u"*" || entry_main == main) && (entry == u"*" || entry == subtype)) return true;
    }
    return false;
}

std::u16string FormatRomanNumeral(std::uint32_t number, bool upper)
{
    // Beyond this the letters would fill the page.
    constexpr std::uint32_t largest = 99'999;
    if (number > largest) return WidenString(std::to_string(number));
    static constexpr std::pair<std::uint32_t, std::u16string_view> parts[] = {
        {1000, u"m"}, {999, u"im"}, {995, u"vm"}, {990, u"xm"}, {900, u"cm"}, {500, u"d"}, {499, u"id"}, {495, u"vd"},
        {490, u"xd"}, {400, u"cd"}, {100, u"c"},  {99, u"ic"},  {95, u"vc"},  {90, u"xc"}, {50, u"l"},   {49, u"il"},
        {45, u"vl"},  {40, u"xl"},  {10, u"x"},   {9, u"ix"},   {5, u"v"},    {4, u"iv"},  {1, u"i"}};
    std::u16string text;
    for (const auto& [value, letters] : parts)
        for (; number >= value; number -= value) text += letters;
    if (upper)
        for (char16_t& letter : text) letter -= 'a' - 'A';
    return text;
}

std::u16string WidenString(std::string_view bytes)
{
    std::u16string text;
    text.reserve(bytes.size());
    for (const unsigned char byte : bytes) text += char16_t(byte);
    return text;
}

std::string NarrowString(std::u16string_view text)
{
    std::string bytes;
    bytes.reserve(text.size());
    for (const char16_t unit : text) bytes += char(unit);
    return bytes;
}

std::u16string ReplaceLineEnds(std::u16string_view text, std::u16string_view end)
{
    std::u16string result;
    result.reserve(text.size());
    for (std::size_t index = 0; index < text.size(); ++index) {
        if (text[index] != '\r' && text[index] != '\n') {
            result += text[index];
            continue;
        }
        result += end;
        if (text[index] == '\r' && index + 1 < text.size() && text[index + 1] == '\n') ++index;
    }
    return result;
}

bool EqualsIgnoringNbsp(std::u16string_view a, std::u16string_view b)
{
    const auto unify = [](char16_t unit) { return unit == 0xA0 ? u' ' : unit; };
    return std::ranges::equal(a, b, {}, unify, unify);
}

bool IsWordSeparator(char16_t character)
{
    return character < 34 || (character >= 40 && character <= 47) || (character >= 58 && character <= 63) ||
           (character >= 91 && character <= 94) || (character >= 123 && character <= 126);
}

std::uint32_t GetCodePageFromBOM(std::string_view bytes)
{
    if (bytes.starts_with("\xFE\xFF")) return OS::Utf16BigEndian;
    if (bytes.starts_with("\xFF\xFE")) return OS::Utf16LittleEndian;
    return bytes.starts_with("\xEF\xBB\xBF") ? OS::Utf8 : 0;
}

std::u16string ReadStreamText(IStream& stream, std::uint32_t code_page)
{
    const std::string bytes = ReadWholeStream(stream);
    if (bytes.empty()) ThrowError(Error::InvalidUse);
    const std::uint32_t marked = GetCodePageFromBOM(bytes);
    if (marked)
        code_page = marked;
    else if (!code_page)
        code_page = OS::DetectCodePage(bytes);
    const std::size_t mark = !marked ? 0 : marked == OS::Utf8 ? 3 : 2;
    return OS::MultiByteToWide(std::string_view(bytes).substr(mark), code_page);
}

} // namespace QV
