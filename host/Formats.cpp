/*
 * Finds out what a file is and has the matching function make a PDF document of it. OpenAnyFormat
 * takes one CFileLook and asks the rows of a table in their order; the first that agrees decides,
 * even if its function then fails. What no row wants is tried as a picture, then as a web page by
 * its name, and at last as a damaged PDF file. ConvertToPDF serves formats that can show laid-out
 * pages and copies these into a new document.
 */
#include "Formats.h"

#include "Errors.h"
#include "pdf/content/PagesEx.h"
#include "pdf/transform/combining/ConvertFlags.h"
#include "platform/Application.h"
#include "platform/documents/DocumentProvider.h"

#include <algorithm>
#include <filesystem>
#include <stdexcept>

namespace Host {

using namespace QV;

namespace {

// A row of the table. The test must not throw for files with nothing to look at, since
// OpenAnyFormat calls it outside of its try block; the functions that open may throw.
struct Format {
    const char* name;
    bool (*is_met)(const CFileLook& look);
    /// Null for formats that are known, but can't be shown.
    PDFDocumentPtr (*open)(const CArguments& arguments, const std::string& file);
};

/// Elements of web pages that their beginnings may leave first.
constexpr std::string_view page_elements[] = {
    "a",      "address", "article", "b",        "base",   "blockquote", "body",     "br",     "center",  "div",
    "dl",     "em",      "figure",  "font",     "footer", "form",       "frameset", "h1",     "h2",      "h3",
    "h4",     "h5",      "h6",      "head",     "header", "hr",         "html",     "i",      "img",     "link",
    "main",   "meta",    "nav",     "noscript", "ol",     "p",          "pre",      "script", "section", "span",
    "strong", "style",   "table",   "title",    "u",      "ul"};

// Wide on purpose: any XML that no earlier row has claimed counts, and so does every address. That
// is why it has to stay behind FB2, SVG and formulas, which may begin with "?xml" as well.
bool IsWebPage(const CFileLook& look)
{
    const std::string tag = look.GetFirstTag();
    return look.IsAddress() || tag.starts_with("?xml") || tag == "!doctype html" ||
           std::ranges::find(page_elements, tag) != std::end(page_elements) ||
           (look.IsText() && look.IsCalledWebPage());
}

/// The first that is met counts.
const Format formats[] = {
    // Mail programs and web servers put lines in front.
    {"PDF files", [](const CFileLook& look) { return look.GetStart().find("%PDF-") < 1024; }, &OpenPDF},
    {"Metafiles",
     [](const CFileLook& look) {
         // The length is given because the bytes hold zeros: made from the literal alone, the view
         // would end after its first byte.
         return look.BeginsWith({"\1\0\0\0", 4}) && look.BeginsWith(" EMF", 40);
     },
     &OpenMetafile},
    // Before others, whose short names may turn up among its pictures.
    {"XPS packages",
     [](const CFileLook& look) {
         const std::string ending = look.GetNameEnding();
         // The name alone isn't enough, as a file called .xps may hold anything. With the bytes of
         // an archive, either the name or an entry for a page decides.
         return look.BeginsWith("PK") && (ending == "xps" || ending == "oxps" || look.HasEntry(".fpage"));
     },
     &OpenXPSAsPDF},
    {"office documents",
     [](const CFileLook& look) {
         // The second is how protected ones begin.
         return look.BeginsWith("\xD0\xCF\x11\xE0") || look.HasEntry("[Content_Types].xml");
     },
     &OpenOfficeDocument},
    {"EPUB books",
     [](const CFileLook& look) {
         return look.BeginsWith("PK") && (look.HasEntry("META-INF/container.xml") || look.HasEntry(".opf"));
     },
     &OpenEPUB},
    {"OpenDocument files",
     [](const CFileLook& look) { return look.BeginsWith("mimetypeapplication/vnd.oasis.opendocument", 30); }, nullptr},
    {"FB2 books",
     [](const CFileLook& look) {
         // GetFirstTag drops zero bytes for itself, but GetStart gives the bytes as they are; in
         // UTF-16 the search below would find nothing without this. Behind an XML declaration, the
         // element must begin within the 4096 bytes that were read.
         std::string start = look.GetStart();
         std::erase(start, '\0');
         const std::string tag = look.GetFirstTag();
         return (tag.starts_with("?xml") || tag == "fictionbook") && start.find("<FictionBook") != std::string::npos;
     },
     &OpenFB2},
    {"MOBI books", [](const CFileLook& look) { return look.BeginsWith("BOOKMOBI", 60) || look.BeginsWith("TEXt", 60); },
     &OpenMOBI},
    {"WebP pictures", [](const CFileLook& look) { return look.BeginsWith("RIFF") && look.BeginsWith("WEBP", 8); },
     nullptr},
    {"HEIC and AVIF pictures",
     [](const CFileLook& look) {
         // The four letters behind "ftyp" tell the kind. Other files have "ftyp" there, too, such
         // as MP4 films, so it doesn't suffice.
         const auto is_kind = [&](const char* kind) { return look.BeginsWith(kind, 8); };
         return look.BeginsWith("ftyp", 4) &&
                (is_kind("heic") || is_kind("heix") || is_kind("mif1") || is_kind("avif"));
     },
     nullptr},
    {"SVG drawings", [](const CFileLook& look) { return look.GetXmlRoot() == u"svg"; }, &OpenSVG},
    {"Formulas", [](const CFileLook& look) { return look.GetXmlRoot() == u"math"; }, &OpenFormula},
    {"Drawings of CAD programs", [](const CFileLook& look) { return look.IsDxf(); }, &OpenDXF},
    // These stay last: other formats are text, too.
    {"Text files", [](const CFileLook& look) { return !look.IsAddress() && look.GetNameEnding() == "txt"; },
     &OpenPlainText},
    {"Web pages", &IsWebPage, &OpenWebPage},
    // What is called a PDF file and is none should say so.
    {"Text files", [](const CFileLook& look) { return look.IsText() && look.GetNameEnding() != "pdf"; },
     &OpenPlainText},
};

} // namespace

/// PDF files and what may be left of one: damaged ones may lack their beginning. Pipes have given away what there was
/// to look at.
static PDFDocumentPtr OpenAsPDF(const CArguments& arguments, const std::string& file, const CFileLook& look)
{
    try {
        return OpenPDF(arguments, file);
    } catch (const CException& error) {
        // An empty start means that there was nothing to look at, as with a pipe, so it may have
        // been a PDF file. Otherwise the name or an " obj" among the first bytes has to speak for
        // it; a "data.bin" without one gets the second message.
        const std::string& start = look.GetStart();
        const bool may_be_pdf = start.empty() || look.GetNameEnding() == "pdf" || start.find(" obj") != start.npos;
        // Only a wrong format gets new words; other errors go on with the code that they have.
        if (error.GetCode() != Error::InvalidFormat) throw;
        throw CFileError{file, may_be_pdf ? "this is no PDF file, or too much of it is damaged"
                                          : "files of this kind can't be opened, or too much of it is damaged, or it "
                                            "would grow beyond all measure"};
    }
}

PDFDocumentPtr OpenAnyFormat(const CArguments& arguments, const std::string& file)
{
    // With an error code, the two questions to the file system don't throw: a path that can't be
    // examined counts as neither folder nor regular file and goes on to the functions that open
    // it.
    std::error_code error;
    if (std::filesystem::is_directory(file, error)) throw CFileError{file, "this is a folder"};
    const CFileLook look(file);
    if (look.GetStart().empty() && std::filesystem::is_regular_file(file, error))
        throw CFileError{file, "the file is empty"};
    for (const Format& format : formats) {
        if (!format.is_met(look)) continue;
        // The user learns the name of the format here; going on would let a later row or the
        // attempt as a PDF file fail with a message that says less.
        if (!format.open) throw CFileError{file, std::string(format.name) + " can't be opened"};
        try {
            return format.open(arguments, file);
        } catch (const CException& error) {
            // The test was met, so the format itself is right and the contents must be at fault.
            // Errors of OpenPDF keep their code. A CFileError is no CException and passes by this
            // handler with its own words.
            if (error.GetCode() != Error::InvalidFormat || format.open == &OpenPDF) throw;
            throw CFileError{file, "too much of it is damaged, or it would grow beyond all measure"};
        }
    }
    // Not from a pipe: what it has given is gone.
    if (!look.GetStart().empty())
        if (PDFDocumentPtr picture = OpenPicture(file)) return picture;
    // In an encoding that looks like anything but text.
    if (look.IsCalledWebPage()) return OpenWebPage(arguments, file);
    // Pipes and paths that don't exist come here as well, unless their names end like those of
    // texts or web pages.
    return OpenAsPDF(arguments, file, look);
}

void TellAbridged(const IBaseDocument& document, const std::string& file)
{
    // The document is still used, but TellMissing makes the program end with 1 instead of 0.
    if (document.IsAbridged())
        TellMissing(file,
                    "parts such as pictures, headers, style sheets, or the end of the text or of a page, are left out: "
                    "with all of them, so small a file would take too long");
}

PDFDocumentPtr ConvertToPDF(IBaseDocument& document, const std::string& file)
{
    PDFDocumentPtr target = EntryPoint()->GetFactory().CreatePDFDocument();
    const ISmartPtr<Viewer::IDocumentProvider> pages = document.CreateViewable();
    // This is no CException, so OpenAnyFormat doesn't replace it with its message about damage.
    if (!pages || !pages->GetPageCount()) throw std::runtime_error("the file gives no page");
    using namespace PDF::ConvertFlag;
    // Both kinds of fonts are embedded, so that the result doesn't depend on the fonts of the
    // computer that shows it.
    const ISmartPtr<ICombiner> combiner =
        pages->CreateCombinerToPDF(*target, NamedPlaces | Outline | Links | EmbedUnknownFonts | EmbedKnownFonts);
    combiner->AddPages(0, PDF::IPage::AllAnnotations, nullptr);
    combiner->Finish();
    // Asked after Finish, so that the answer also covers what was read while the pages were being
    // combined.
    TellAbridged(document, file);
    return target;
}

} // namespace Host
