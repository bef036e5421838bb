// EPUB books, as hosts see them.
//
// `IAppFactory::CreateEPUBPackage` makes an empty package. Opened on a file, it adds the book to any document of texts:
//
//     package->Open(stream);
//     if (package->GetOpenState() != OCF::OpenState::Closed) package->Import(document, import_flags);
//     document->ResolveLinks();
#pragma once

#include "ebooks/Book.h"

#include <vector>

namespace QV::OCF {

enum class OpenState : std::uint32_t {
    /// Before `Open`, and after it when the file is no EPUB book, or a protected one.
    Closed = 0,
    Opened = 1,
    /// The archive doesn't say where the book begins; it was found by a search.
    Repaired = 2
};

class IPackage : public IBook {
public:
    virtual OpenState GetOpenState() const = 0;
    /// The stream stays in use. Codes: 0x4007 without one, 0x4008 when a book is open.
    virtual void Open(const StreamPtr& stream) = 0;
    /// Adds the book's pages, contents and properties to a document, and answers the number of pages. Parts that are
    /// damaged are left out, with a line in the log. For the flags see `XHTML::ImportFlag`. The document's own loader
    /// is asked before each page whether to go on.
    virtual std::uint32_t Import(XHTML::IRichTextDocumentEx* document, std::uint32_t import_flags) = 0;
    /// The chapters that the last import left out as a whole or in part: the names of their files.
    virtual const std::vector<std::u16string>& GetDamagedChapters() const = 0;
    /// The same for those that are not damaged, but too large.
    virtual const std::vector<std::u16string>& GetLargeChapters() const = 0;

protected:
    ~IPackage() = default;
};

} // namespace QV::OCF
