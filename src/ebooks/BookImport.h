// What all packages of books do with the document that they are imported into.
#pragma once

#include "html/RichTextDocument.h"
#include "platform/documents/DocLoader.h"
#include "system/CodePages.h"

namespace QV::Books {

/// Puts a package in the place of a document's loader while it imports itself. The loader of before hears whether to go
/// on, and comes back at the end, whatever happened. Code 0x4007 without a document, 0x4008 while it has an import
/// provider, or while the package is imported already.
class CImportScope {
public:
    /// `size`: of the book's file. `current` is this object for as long as it lives, then null.
    CImportScope(XHTML::IRichTextDocumentEx* document, IDocLoader& package, std::uint64_t size,
                 std::uint32_t layout_flags, CImportScope*& current);
    ~CImportScope();
    CImportScope(const CImportScope&) = delete;
    CImportScope& operator=(const CImportScope&) = delete;

    XHTML::IRichTextDocumentEx& GetDocument() const { return *document_; }
    CRCDocProvider& GetPages() const;
    std::uint32_t GetFirstPage() const { return first_page_; }
    std::uint32_t GetAddedPages() const { return document_->GetPageCount() - first_page_; }
    /// False once, and from then on, the loader of before wants no more pages.
    bool Continue(std::uint32_t page_count);
    bool IsStopped() const { return is_stopped_; }
    /// Several books in one document may call their parts the same.
    std::u16string MakeId(std::u16string_view id) const;

private:
    /// Hosts may let go of it while they are asked.
    const ISmartPtr<XHTML::IRichTextDocumentEx> document_;
    CImportScope*& current_;
    IDocLoader* const loader_;
    const std::uint32_t layout_flags_;
    const std::uint32_t first_page_;
    bool is_stopped_ = false;
};

/// Before a book comes into a document: those that it has keep their links and pictures to themselves.
void CloseEarlierBooks(XHTML::IRichTextDocumentEx& document);

/// A page of its own for the cover. False, with a line in the log, for what can't be shown.
bool ImportCover(XHTML::IRichTextDocumentEx& document, const StreamPtr& cover, std::uint32_t import_flags);
/// Null for what is no picture, and for drawings.
ISmartPtr<Graphics::IBitmapData> DecodeCover(const StreamPtr& cover);

/// Of the pages of books, whatever these say: the programs that make books leave the lines of their sources standing.
constexpr std::uint32_t PageEncoding = OS::Utf8;

/// A text, and what `IRichTextDocumentEx::ImportSource` has to know about it.
struct SText {
    StreamPtr stream;
    XHTML::SourceKind kind = XHTML::SourceKind::Markup;
    std::uint32_t import_flags = 0;
    std::uint32_t code_page = 0;
};

/// The start of a text on an A4 page, as a picture whose longer side has `size` pixels. Code 0x4007 for 20 and less.
/// Null for a text that gives no page, or isn't there.
ISmartPtr<Graphics::IBitmapData> CreateFirstPage(const SText& text, IDocLoader* loader, std::uint32_t layout_flags,
                                                 std::uint32_t size);

/// Whether the words in the markup hold a term; for the flags see `platform/documents/TextSearch.h`.
bool ContainsTerm(IStream& markup, bool is_xml, std::u16string_view term, std::uint32_t search_flags,
                  std::uint32_t code_page = 0);

} // namespace QV::Books
