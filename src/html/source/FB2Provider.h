// The content of FB2 books.
#pragma once

#include "html/source/Provider.h"

namespace QV {
class CRCOutline;
} // namespace QV

namespace QV::XHTML {

/// Walks the first body, then the others, which hold notes: these come as `ElementKind::BodyEx`. It also is the loader
/// of the book's pictures.
class CFB2Provider final : public CXHTMLProvider, public IDocLoader {
public:
    /// `book` is the root of the document; the ids and names that it gets here are for the layout alone. The outline
    /// gets the titles of the first body.
    CFB2Provider(XML::Node& book, const StylePtr& root_style, CSS::CManager& default_rules, CRCOutline& outline);

    SElementType FindElement(std::u16string_view name) const override { return FindFB2Element(name, IsInside()); }

    // IDocLoader

    StreamPtr OpenFile(std::u16string_view path, std::u16string_view mime_type) override;
    ILoadProvider* FindFile(std::u16string_view) override { return nullptr; }
    std::u16string GetDocumentPath() const override { return u"\\\\ebooks\\fb2\\book.fb2"; }
    std::u16string GetDocumentId() const override { return {}; }
    bool IsLocalLink(std::u16string_view) override { return true; }
    bool Continue(std::uint32_t) override { return true; }

private:
    /// By their links; of several with one id the last.
    std::map<std::u16string, const XML::Node*, std::less<>> binaries_;
};

} // namespace QV::XHTML
