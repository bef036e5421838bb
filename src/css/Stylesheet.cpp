/*
 * Makes style sheets from streams or text of various encodings, bringing the text to UTF-8 before
 * it is parsed.
 */
#include "css/Stylesheet.h"

#include "base/Ascii.h"
#include "base/Unicode.h"
#include "platform/text/TextHelpers.h"
#include "system/CodePages.h"

namespace QV::CSS {

namespace {

/// Files that were cut out of web pages begin with the tag of the style element.
std::string_view SkipStyleTag(std::string_view text)
{
    static constexpr std::string_view Tag = "<style";
    // Text of blanks alone gives the size here, which `substr` accepts; `npos` would make it
    // throw.
    const std::size_t start = std::min(text.find_first_not_of(" \t\r\n"), text.size());
    if (Ascii::ToLower(std::string(text.substr(start, Tag.size()))) != Tag) return text;
    const std::size_t end = text.find('>', start);
    return end == std::string_view::npos ? text : text.substr(end + 1);
}

std::string PrepareText(std::string_view text)
{
    // Everything from the first zero byte on is dropped.
    text = SkipStyleTag(text.substr(0, text.find('\0')));
    return IsValidUtf8(text) ? std::string(text) : ToUtf8(DecodeName(text));
}

} // namespace

// Parses `text_` rather than `text`, because the selectors keep views of what they were read from.
// `text_` must therefore be declared before `sheet_`.
CStylesheet::CStylesheet(std::string_view text, std::u16string_view address)
    : address_(address),
      text_(PrepareText(text)),
      sheet_(ParseSheet(text_, CUri(address).GetParent()))
{}

ISmartPtr<CStylesheet> CreateStylesheetFromStream(IStream& stream, std::u16string_view address)
{
    const std::string bytes = ReadWholeStream(stream);
    if (bytes.empty()) return nullptr;
    const std::string_view text = bytes;
    switch (const std::uint32_t code_page = GetCodePageFromBOM(bytes)) {
    case 0: return MakeRef<CStylesheet>(text, address);
    case OS::Utf8: return MakeRef<CStylesheet>(text.substr(3), address);
    // Converted before the constructor sees it: in UTF-16 every ASCII letter has a zero byte, at
    // which `PrepareText` would cut.
    default: return MakeRef<CStylesheet>(ToUtf8(OS::MultiByteToWide(text.substr(2), code_page)), address);
    }
}

} // namespace QV::CSS
