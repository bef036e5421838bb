// Books of the MOBI family, as hosts see them. They are used as `EPUBPackage.h` shows.
#pragma once

#include "ebooks/Book.h"
#include "ebooks/BookFormat.h"

namespace QV::PALM {

namespace ImportOption {
/// The newer book, with links and styles, of those files that hold two.
constexpr std::uint32_t Kf8 = 1;
} // namespace ImportOption

enum class ExportMode : std::uint32_t {
    /// The archive that the book was made of, if it is in there.
    Sources = 0,
    /// An archive of its parts, style sheets and resources.
    Parts = 1
};

class IPackage : public IBook {
public:
    /// None before `Open`, and after it when the file is no such book, or an encrypted one.
    virtual BookFormat GetFormat() const = 0;
    /// 0 for all books that open.
    virtual std::uint16_t GetEncryptionType() const = 0;
    /// The stream stays in use. Codes: 0x4007 without one, 0x4008 when a book is open.
    virtual void Open(const StreamPtr& stream) = 0;
    /// Adds the book's pages, contents and properties to a document, and answers the number of pages. For the flags see
    /// `XHTML::ImportFlag`, for the options `ImportOption`. The document's own loader is asked before each page whether
    /// to go on.
    virtual std::uint32_t Import(XHTML::IRichTextDocumentEx* document, std::uint32_t import_flags,
                                 std::uint32_t options) = 0;
    /// Of PalmDOC books; code 0x4005 for others.
    virtual StreamPtr GetTextStream() = 0;
    /// Null when there is nothing to write; code 0x4005 for PalmDOC books.
    virtual StreamPtr Export(ExportMode mode) = 0;

protected:
    ~IPackage() = default;
};

} // namespace QV::PALM
