// Web pages, books and plain text, laid out on A4.
#include "Console.h"
#include "Errors.h"
#include "Formats.h"

#include "base/Unicode.h"
#include "ebooks/EPUBPackage.h"
#include "ebooks/FB2Package.h"
#include "ebooks/MOBIPackage.h"
#include "html/RichTextDocument.h"
#include "html/TextDocument.h"
#include "platform/Application.h"

namespace Host {

using namespace QV;

namespace {

/// Large pictures shrink, and links find what has an "id".
constexpr std::uint32_t import_flags = XHTML::ImportFlag::ShrinkPictures | XHTML::ImportFlag::IdTargets;

// Told when a book is still closed after Open or, for MOBI, has no format: in both cases nothing
// is imported.
constexpr const char* unreadable_book = "this book is damaged or protected";

/// 20 mm on each side.
XHTML::SPageSetup GetPaper()
{
    // An inch has 25.4 mm and 72 points, so 20 mm are about 56.7 points. A4 is about 595.3 points
    // wide, which leaves 481.9 for the text.
    constexpr double margin = 20 / 25.4 * 72;
    return {margin, margin, margin, margin};
}

ISmartPtr<XHTML::IRichTextDocumentEx> CreatePages()
{
    ISmartPtr<XHTML::IRichTextDocumentEx> document = EntryPoint()->GetFactory().CreateRichTextDocument();
    document->SetPageSetup(GetPaper(), -1);
    return document;
}

StreamPtr OpenFile(const std::string& file)
{
    return EntryPoint()->GetFactory().OpenFileForReading(DecodePath(file));
}

} // namespace

// Import, links, conversion: the books below keep the same order. Links can be resolved only when
// the whole text is in the document, because their targets arrive with the import, and
// ConvertToPDF has to find them resolved.
PDFDocumentPtr OpenWebPage(const CArguments&, const std::string& file)
{
    const ISmartPtr<XHTML::IRichTextDocumentEx> document = CreatePages();
    XHTML::IImportProvider& provider = *document->GetImportProvider(true);
    provider.SetImportFlags(import_flags);
    if (CFileLook(file).IsAddress()) {
        try {
            provider.ImportUrl(DecodePath(file), {}, {});
        } catch (const CException& error) {
            // Just this one code gets words of its own, together with the address. Other errors go
            // on unchanged to the caller.
            if (error.GetCode() != Error::InvalidParam) throw;
            throw CFileError{file, "this address gives no page"};
        }
    } else {
        provider.ImportFile(DecodePath(file));
    }
    document->ResolveLinks();
    return ConvertToPDF(*document, file);
}

PDFDocumentPtr OpenEPUB(const CArguments&, const std::string& file)
{
    const ISmartPtr<OCF::IPackage> book = EntryPoint()->GetFactory().CreateEPUBPackage();
    book->Open(OpenFile(file));
    // That Open has returned doesn't yet mean that there is a book to read. The state decides, and
    // it is asked before any pages are made.
    if (book->GetOpenState() == OCF::OpenState::Closed) throw CFileError{file, unreadable_book};
    const ISmartPtr<XHTML::IRichTextDocumentEx> document = CreatePages();
    book->Import(document.Get(), import_flags);
    // Losses are told chapter by chapter and don't end the work: what the import did bring in is
    // still converted.
    for (const std::u16string& chapter : book->GetDamagedChapters())
        TellMissing(file, "the chapter " + ToLine(chapter) + " is damaged");
    for (const std::u16string& chapter : book->GetLargeChapters())
        TellMissing(file, "the chapter " + ToLine(chapter) + " is too large to be shown whole");
    document->ResolveLinks();
    return ConvertToPDF(*document, file);
}

// Goes the way of OpenEPUB, but has no lists of chapters to report on.
PDFDocumentPtr OpenFB2(const CArguments&, const std::string& file)
{
    const ISmartPtr<FB::IPackage> book = EntryPoint()->GetFactory().CreateFB2Package();
    book->Open(OpenFile(file));
    if (book->GetOpenState() == FB::OpenState::Closed) throw CFileError{file, unreadable_book};
    const ISmartPtr<XHTML::IRichTextDocumentEx> document = CreatePages();
    book->Import(document.Get(), import_flags);
    document->ResolveLinks();
    return ConvertToPDF(*document, file);
}

PDFDocumentPtr OpenMOBI(const CArguments&, const std::string& file)
{
    const ISmartPtr<PALM::IPackage> book = EntryPoint()->GetFactory().CreateMOBIPackage();
    book->Open(OpenFile(file));
    // Here the format takes the part that the open state has for the other books.
    if (book->GetFormat() == PALM::BookFormat::None) throw CFileError{file, unreadable_book};
    const ISmartPtr<XHTML::IRichTextDocumentEx> document = CreatePages();
    book->Import(document.Get(), import_flags, PALM::ImportOption::Kf8);
    document->ResolveLinks();
    return ConvertToPDF(*document, file);
}

// Plain text brings no links to resolve and no pictures to shrink, so it does without CreatePages
// and the import flags. It has a document type of its own, which gets the same margins as the
// other pages and goes straight to ConvertToPDF.
PDFDocumentPtr OpenPlainText(const CArguments&, const std::string& file)
{
    const ISmartPtr<ITextDocument> document = EntryPoint()->GetFactory().CreateTextDocument();
    // Eighty letters fill a line.
    document->SetFont(u"Courier New", 400, 0, 5, 10);
    document->LoadText(OpenFile(file), GetPaper(), false, 0);
    return ConvertToPDF(*document, file);
}

} // namespace Host
