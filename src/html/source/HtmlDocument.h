// Web pages as trees of elements.
#pragma once

#include "platform/xml/XmlDocument.h"

#include <cstdint>
#include <string_view>
#include <utility>
#include <vector>

namespace QV::XHTML {

/// Reads a page as browsers do, in whatever encoding it is. What comes out is an XML document, as from sources that are
/// well-formed: names of elements are in small letters, drawings and formulas have their namespace.
class CHTMLDocument {
public:
    /// `code_page`: what a server or the caller says of the encoding; 0 for nothing. Only a byte-order mark counts
    /// more. With `keep_offsets` the place of each start tag is kept, for books whose links are such places. Code
    /// 0x4005 for pages that would take too much memory.
    void ParseStream(IStream& stream, std::uint32_t code_page = 0, bool keep_offsets = false);
    /// UTF-8.
    void ParseText(std::string_view text, bool keep_offsets = false);

    /// There always is one after parsing, with a "head" and a "body".
    XML::Node* GetRoot() const { return document_ ? document_->GetRoot() : nullptr; }
    const XML::DocumentPtr& GetDocument() const { return document_; }
    /// Of the start tag in the UTF-8 text; 0 for what the page only implies.
    std::uint32_t GetSourceOffset(const XML::Node& element) const;

private:
    XML::DocumentPtr document_;
    std::vector<std::pair<const XML::Node*, std::uint32_t>> offsets_;
};

/// The encoding that the start of a page names, in a meta element or an XML declaration; 0 for none.
std::uint32_t FindDeclaredCodePage(std::string_view bytes);
/// The whole page as UTF-8, without byte-order mark.
std::string ReadPageText(IStream& stream, std::uint32_t code_page);

} // namespace QV::XHTML
