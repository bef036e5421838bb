// FB2 books, as hosts see them. They are used as `EPUBPackage.h` shows.
#pragma once

#include "ebooks/Book.h"

namespace QV::FB {

/// Closed before `Open`, and after it when the file is no such book.
enum class OpenState : std::uint32_t { Closed = 0, Opened = 1 };

class IPackage : public IBook {
public:
    virtual OpenState GetOpenState() const = 0;
    /// In the place of the book of before. The stream stays in use. Code 0x4007 without one.
    virtual void Open(const StreamPtr& stream) = 0;
    /// Adds the book's pages, contents and properties to a document, and answers the number of pages. For the flags see
    /// `XHTML::ImportFlag`. The document's own loader is asked before each page whether to go on.
    virtual std::uint32_t Import(XHTML::IRichTextDocumentEx* document, std::uint32_t import_flags) = 0;

protected:
    ~IPackage() = default;
};

} // namespace QV::FB
