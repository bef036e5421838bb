// FB2 books, as hosts see them. They are used as `EPUBPackage.h` shows.
#pragma once

#include "html/RichTextDocument.h"

namespace QV::FB {

/// Closed before `Open`, and after it when the file is no such book.
enum class OpenState : std::uint32_t { Closed = 0, Opened = 1 };

/// Before a successful `Open` the texts are empty, and the operations behind it raise 0x4005.
class IPackage : public IRefObject {
public:
    virtual OpenState GetOpenState() const = 0;
    virtual std::u16string GetTitle() const = 0;
    /// All of them, with ", " between.
    virtual std::u16string GetAuthor() const = 0;
    /// In the place of the book of before. The stream stays in use. Code 0x4007 without one.
    virtual void Open(const StreamPtr& stream) = 0;
    /// The cover at its own size, or the first page of the text with a longer side of `size` pixels, more than 20. Null
    /// when the book has none.
    virtual ISmartPtr<Graphics::IBitmapData> CreateThumbnail(bool from_content, std::uint32_t size) = 0;
    /// For the flags see `platform/documents/TextSearch.h`.
    virtual bool ContainsText(std::u16string_view term, std::uint32_t search_flags) = 0;
    /// Adds the book's pages, contents and properties to a document, and answers the number of pages. For the flags see
    /// `XHTML::ImportFlag`. The document's own loader is asked before each page whether to go on.
    virtual std::uint32_t Import(XHTML::IRichTextDocumentEx* document, std::uint32_t import_flags) = 0;

protected:
    ~IPackage() = default;
};

} // namespace QV::FB
