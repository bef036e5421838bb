#include "html/source/BookXml.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "html/source/HtmlDocument.h"
#include "platform/Log.h"

#include <algorithm>
#include <charconv>

namespace QV::XHTML {

namespace {

/// The length of "&amp;", "&#65;" and the like at the start of a text; 0 for an "&" that stands for itself.
std::size_t GetReferenceLength(std::string_view text)
{
    constexpr std::size_t longest = 40;
    const std::size_t end = text.substr(0, longest).find(';');
    if (end == text.npos || end < 2) return 0;
    const std::string_view name = text.substr(text[1] == '#' ? 2 : 1, end - (text[1] == '#' ? 2 : 1));
    const auto is_part = [](char unit) {
        return Ascii::IsLetter(unit) || Ascii::IsDigit(unit) || unit == '.' || unit == '-' || unit == '_';
    };
    const bool is_name = !name.empty() && std::ranges::all_of(name, is_part);
    return is_name && (text[1] == '#' || Ascii::IsLetter(text[1])) ? end + 1 : 0;
}

/// No reference may mean a character that XML doesn't have.
bool MeansCharacter(std::string_view reference)
{
    if (reference[1] != '#') return true;
    const bool is_hexadecimal = reference[2] == 'x';
    const char *first = reference.data() + (is_hexadecimal ? 3 : 2), *last = reference.data() + reference.size() - 1;
    std::uint32_t character = 0;
    const auto [end, error] = std::from_chars(first, last, character, is_hexadecimal ? 16 : 10);
    const bool is_control = character < ' ' && character != '\t' && character != '\n' && character != '\r';
    const bool is_none = (character >= 0xD800 && character < 0xE000) || character == 0xFFFE || character == 0xFFFF;
    return error == std::errc() && end == last && !is_control && !is_none && character < 0x110000;
}

/// Comments and CDATA sections, where "&" is no more than that; 0 elsewhere.
std::size_t GetPlainLength(std::string_view text)
{
    const std::string_view end = text.starts_with("<![CDATA[") ? "]]>" : text.starts_with("<!--") ? "-->" : "";
    if (end.empty()) return 0;
    const std::size_t found = text.find(end);
    return found == text.npos ? text.size() : found + end.size();
}

/// It begins no tag, comment or the like, as in "a < b" and "<3".
bool IsLessSign(std::string_view text)
{
    if (!text.starts_with('<')) return false;
    const char next = text.size() > 1 ? text[1] : ' ';
    const bool is_name = Ascii::IsLetter(next) || next == '_' || next == ':' || std::uint8_t(next) >= 0x80;
    return !is_name && next != '/' && next != '!' && next != '?';
}

std::string MendXml(std::string_view text)
{
    // Says that it is UTF-8 by now, whatever the declaration names.
    std::string mended = "\xEF\xBB\xBF";
    mended.reserve(text.size() + text.size() / 16);
    const auto is_lost = [](char unit) {
        return std::uint8_t(unit) < ' ' && unit != '\t' && unit != '\n' && unit != '\r';
    };
    for (text.remove_prefix(std::min(text.find('<'), text.size())); !text.empty();) {
        const bool is_sign = text.front() == '&';
        const std::size_t reference = is_sign ? GetReferenceLength(text) : 0;
        std::size_t length = is_sign ? std::max<std::size_t>(reference, 1) : GetPlainLength(text);
        if (!length) length = IsLessSign(text) ? 1 : std::min(text.find_first_of("&<", 1), text.size());
        const std::string_view part = text.substr(0, length);
        if (is_sign && !reference)
            mended += "&amp;";
        else if (IsLessSign(part))
            mended += "&lt;";
        else if (!is_sign || MeansCharacter(part))
            std::ranges::remove_copy_if(part, std::back_inserter(mended), is_lost);
        text.remove_prefix(length);
    }
    return mended;
}

} // namespace

XML::DocumentPtr LoadBookXml(IStream& stream, std::uint8_t options)
{
    auto document = MakeRef<XML::Document>();
    document->SetLoadOptions(options);
    try {
        document->Load(stream);
        return document;
    } catch (const CException& error) {
        if (error.GetCode() != Error::InvalidFormat) throw;
    }
    Log::WriteLine(4, "Mending the XML of a book");
    stream.Rewind();
    // Wrong bytes become signs that say so.
    const std::string mended = MendXml(ToUtf8(FromUtf8(ReadPageText(stream, 0))));
    document = MakeRef<XML::Document>();
    document->SetLoadOptions(options);
    document->LoadFromMemory(mended.data(), mended.size());
    return document;
}

} // namespace QV::XHTML
