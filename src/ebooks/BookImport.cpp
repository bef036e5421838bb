/*
 * Holds the steps that packages of e-books share when they fill a document. `CImportScope` lends
 * the document to a package: the constructor clears what earlier books left and puts in the
 * package as loader with its layout flags, the destructor brings back the former ones. The
 * functions beside it add a cover as a page, decode it, draw the first page of a text in a
 * document of its own, or search a text. A cover that fails is logged and doesn't stop the book.
 */
#include "ebooks/BookImport.h"

#include "codecs/images/ImageFiles.h"
#include "content/documents/DocProvider.h"
#include "ebooks/SinglePageLoader.h"
#include "html/source/BodyTextExtractor.h"
#include "platform/App.h"
#include "platform/Log.h"
#include "platform/documents/TextSearch.h"
#include "platform/streams/StreamReaders.h"
#include "platform/text/TextHelpers.h"

namespace QV::Books {

using namespace XHTML;

namespace {

bool IsDrawing(IStream& stream)
{
    const std::string start = ReadStreamPart(stream, 0, 4096);
    // A page of HTML may hold a drawing as well, so "<html" within the same 4096 bytes rules it
    // out.
    return start.find("<svg") != start.npos && start.find("<html") == start.npos;
}

// Raises its errors before the scope has changed anything in the document.
IRichTextDocumentEx* CheckDocument(IRichTextDocumentEx* document)
{
    if (!document) ThrowError(Error::InvalidParam);
    // It would stand between the package and the layout.
    if (dynamic_cast<IImportProvider*>(document->GetLoader())) ThrowError(Error::InvalidUse);
    return document;
}

CRCDocProvider& GetPages(IRichTextDocumentEx& document)
{
    return dynamic_cast<IRCDocExtension&>(document).GetProvider();
}

/// Its start, which fills more than one page. An FB2 book is one element; the package cuts it itself.
StreamPtr CutText(const SText& text)
{
    constexpr std::uint32_t enough = 200'000;
    if (text.kind == SourceKind::FB2 || text.stream->GetSize() <= enough) return text.stream;
    std::string start = ReadStreamPart(*text.stream, 0, enough);
    // Goes back to the last "<", so that no tag is cut in half: "<p>one</p><p cla" becomes
    // "<p>one</p>". Without any "<" the text keeps its length.
    if (text.kind == SourceKind::Markup) start.resize(std::min(start.rfind('<'), start.size()));
    return CreateMemoryStream(start.data(), start.size());
}

} // namespace

// Call it before a further book is read into the document: a picture left in the cache could
// otherwise turn up in place of one with the same name.
void CloseEarlierBooks(IRichTextDocumentEx& document)
{
    CRCDocProvider& pages = GetPages(document);
    pages.CloseNames();
    // Books of one format call their pictures alike.
    std::erase_if(pages.GetResourceCache(), [](const auto& resource) {
        return resource.first.find(u" \\\\qv\\") != std::u16string::npos || resource.first.starts_with(u"image #");
    });
}

// The document refers to `package` until the scope ends, so the package must live that long.
// `current` belongs to the caller and shows that an import is running.
CImportScope::CImportScope(IRichTextDocumentEx* document, IDocLoader& package, std::uint64_t size,
                           std::uint32_t layout_flags, CImportScope*& current)
    : document_(CheckDocument(document)),
      current_(current),
      loader_(document->GetLoader()),
      layout_flags_(document->GetLayoutFlags()),
      first_page_(document->GetPageCount())
{
    // Refuses an import within another. As the constructor fails, no destructor runs, and
    // `current` still names the outer scope.
    if (current) ThrowError(Error::InvalidUse);
    CloseEarlierBooks(*document);
    GetPages().GetBudget().AddPackage(size);
    document->SetLoader(&package);
    document->SetLayoutFlags(layout_flags);
    // Comes last: if a step above raises an error, no destructor would clear it, and it would
    // point to a scope that is gone.
    current = this;
}

CImportScope::~CImportScope()
{
    current_ = nullptr;
    GetPages().GetBudget().is_packed = false;
    document_->SetLoader(loader_);
    document_->SetLayoutFlags(layout_flags_);
}

CRCDocProvider& CImportScope::GetPages() const
{
    // Needs the namespace, because inside the class the method hides the function of the same
    // name.
    return Books::GetPages(*document_);
}

// Asks the former loader, if there is one. Once it has said no it isn't asked again, and the
// answer stays no.
bool CImportScope::Continue(std::uint32_t page_count)
{
    if (!is_stopped_ && loader_ && !loader_->Continue(page_count)) is_stopped_ = true;
    return !is_stopped_;
}

// Keeps the ids of several books in one document apart: "ch1" stays so in an empty document and
// becomes "12/ch1" behind 12 pages.
std::u16string CImportScope::MakeId(std::u16string_view id) const
{
    return first_page_ == 0 ? std::u16string(id) : WidenString(std::to_string(first_page_)) + u'/' + std::u16string(id);
}

bool ImportCover(IRichTextDocumentEx& document, const StreamPtr& cover, std::uint32_t import_flags)
{
    const std::uint32_t before = document.GetPageCount();
    // Shrinking only would leave a small one in the corner.
    const std::uint32_t cover_flags = (import_flags & ~ImportFlag::ShrinkPictures) | ImportFlag::FitPictures;
    try {
        document.ImportSource(cover, cover_flags, IsDrawing(*cover) ? SourceKind::SVG : SourceKind::Image);
    } catch (const CException&) {
        Log::WriteLine(2, "The cover of a book can't be shown");
    }
    // Compares pages instead of trusting the call, which may fail or add nothing without an error.
    return document.GetPageCount() != before;
}

// Null both for a missing cover and for one that can't be decoded.
ISmartPtr<Graphics::IBitmapData> DecodeCover(const StreamPtr& cover)
{
    try {
        if (cover) return Graphics::DecodeImage(cover);
    } catch (const CException&) {
        Log::WriteLine(4, "The cover of a book is no picture");
    }
    return nullptr;
}

ISmartPtr<Graphics::IBitmapData> CreateFirstPage(const SText& text, IDocLoader* loader, std::uint32_t layout_flags,
                                                 std::uint32_t size)
{
    constexpr std::uint32_t smallest = 20;
    constexpr double margin = 15;
    // Checked before the text, so a bad size is an error even for a book without one.
    if (size <= smallest) ThrowError(Error::InvalidParam);
    if (!text.stream) return nullptr;
    const ISmartPtr<IRichTextDocumentEx> document = CApp::Instance().GetFactory().CreateRichTextDocument();
    CSinglePageLoader single(loader);
    document->SetLoader(&single);
    document->SetLayoutFlags(layout_flags);
    document->SetPageSetup({margin, margin, margin, margin, 595.2755905511812, 841.8897637795276}, -1);
    // Only one page is wanted, so the start of a long text is enough.
    document->ImportSource(CutText(text), text.import_flags, text.kind, text.code_page);
    // A text that fills no page gives null, like a missing one.
    return document->GetPageCount() ? document->CreateThumbnail(0, size) : nullptr;
}

bool ContainsTerm(IStream& markup, bool is_xml, std::u16string_view term, std::uint32_t search_flags,
                  std::uint32_t code_page)
{
    // Searches the extracted text of the body, so that the names of tags don't count as hits.
    return !FindInText(CBodyTextExtractor(is_xml).Extract(markup, code_page), term, search_flags).empty();
}

} // namespace QV::Books
