// What a web page or a part of a book says, without laying it out.
#pragma once

#include "platform/streams/Stream.h"

#include <string>
#include <string_view>

namespace QV::XHTML {

/// The text inside of all "body" elements. Paragraphs, cells and line ends are one blank apart, letters of one word
/// never, however they are marked up.
class CBodyTextExtractor {
public:
    /// `is_xml`: FB2 books and other well-formed sources.
    explicit CBodyTextExtractor(bool is_xml) : is_xml_(is_xml) {}

    /// Code 0x4005 for a source without any element. For the code page see `CHTMLDocument::ParseStream`.
    std::u16string Extract(IStream& stream, std::uint32_t code_page = 0) const;

private:
    const bool is_xml_;
};

/// White space of any length as one blank.
std::u16string JoinBlanks(std::u16string_view text);

} // namespace QV::XHTML
