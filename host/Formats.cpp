#include "Formats.h"

#include "Errors.h"
#include "base/Ascii.h"
#include "base/Unicode.h"
#include "composed/ImageDocument.h"
#include "pdf/content/PagesEx.h"
#include "pdf/transform/combining/ConvertFlags.h"
#include "platform/Application.h"
#include "platform/documents/DocumentProvider.h"
#include "platform/graphics/BitmapData.h"
#include "platform/xml/XmlDocument.h"

#include <algorithm>
#include <filesystem>
#include <stdexcept>

namespace Host {

using namespace QV;

namespace {

struct Format {
    const char* name;
    bool (*is_met)(const CFileLook& look);
    /// Null for formats that are known, but can't be shown.
    PDFDocumentPtr (*open)(const CArguments& arguments, const std::string& file);
};

/// The first that is met counts.
const Format formats[] = {
    // Mail programs and web servers put lines in front.
    {"PDF files", [](const CFileLook& look) { return look.GetStart().find("%PDF-") < 1024; }, &OpenPDF},
    {"Metafiles",
     [](const CFileLook& look) {
         return look.BeginsWith({"\1\0\0\0", 4}) && look.BeginsWith(" EMF", 40);
     },
     &OpenMetafile},
    // Before others, whose short names may turn up among its pictures.
    {"XPS packages",
     [](const CFileLook& look) {
         const std::string ending = look.GetNameEnding();
         return look.BeginsWith("PK") && (ending == "xps" || ending == "oxps" || look.HasEntry(".fpage"));
     },
     &OpenXPSAsPDF},
    {"office documents",
     [](const CFileLook& look) {
         // The second is how protected ones begin.
         if (look.BeginsWith("\xD0\xCF\x11\xE0")) return true;
         return look.HasEntry("[Content_Types].xml") &&
                (look.HasEntry("word/") || look.HasEntry("xl/") || look.HasEntry("ppt/"));
     },
     &OpenOfficeDocument},
    {"EPUB books",
     [](const CFileLook& look) {
         return look.BeginsWith("PK") && (look.HasEntry("META-INF/container.xml") || look.HasEntry(".opf"));
     },
     &OpenEPUB},
    {"FB2 books",
     [](const CFileLook& look) {
         std::string start = look.GetStart();
         std::erase(start, '\0');
         return look.IsMarkup() && start.find("<FictionBook") != std::string::npos;
     },
     &OpenFB2},
    {"MOBI books", [](const CFileLook& look) { return look.BeginsWith("BOOKMOBI", 60) || look.BeginsWith("TEXt", 60); },
     &OpenMOBI},
    {"SVG drawings", [](const CFileLook& look) { return look.GetXmlRoot() == u"svg"; }, &OpenSVG},
    {"Formulas", [](const CFileLook& look) { return look.GetXmlRoot() == u"math"; }, &OpenFormula},
    {"Drawings of CAD programs", [](const CFileLook& look) { return look.IsDxf(); }, &OpenDXF},
    // These stay last: other formats are text, too.
    {"Text files", [](const CFileLook& look) { return !look.IsAddress() && look.GetNameEnding() == "txt"; },
     &OpenPlainText},
    {"Web pages",
     [](const CFileLook& look) {
         const std::string ending = look.GetNameEnding();
         return look.IsAddress() || look.IsMarkup() || (look.IsText() && (ending == "html" || ending == "htm"));
     },
     &OpenWebPage},
    // What is called a PDF file and is none should say so.
    {"Text files", [](const CFileLook& look) { return look.IsText() && look.GetNameEnding() != "pdf"; },
     &OpenPlainText},
};

std::string ReadBytes(IStream& stream, std::uint64_t from, std::uint64_t to)
{
    std::string bytes(to - from, '\0');
    stream.Seek(from);
    bytes.resize(stream.Read(bytes.data(), std::uint32_t(bytes.size())));
    return bytes;
}

/// Null for what is no picture.
ISmartPtr<IBaseDocument> OpenPicture(const std::string& file)
{
    IAppFactory& factory = EntryPoint()->GetFactory();
    ISmartPtr<Graphics::IBitmapDataEx> picture;
    try {
        picture = factory.CreateWICObject(factory.OpenFileForReading(DecodePath(file)));
    } catch (const CException& error) {
        if (error.GetCode() != Error::InvalidFormat) throw;
        return nullptr;
    }
    constexpr std::uint32_t usual = 96;
    std::vector<std::pair<ISmartPtr<Graphics::IBitmapDataEx>, double>> frames;
    for (auto frame = picture; frame; frame = QueryInterface<Graphics::IBitmapDataEx>(frame->GetAttachment()))
        if (const double resolution = frame->GetResolution(); resolution >= 16 && resolution <= 65536)
            frames.emplace_back(frame, resolution);
    const ISmartPtr<IImageDocument> document = factory.CreateImageDocument();
    document->SetImage(picture, usual);
    // That was for all of them, but each has a size of its own.
    for (const auto& [frame, resolution] : frames) frame->SetResolutionFrom(resolution);
    return document;
}

} // namespace

CFileLook::CFileLook(const std::string& file)
    : file_(file),
      is_address_(file.starts_with("http://") || file.starts_with("https://"))
{
    // What a pipe has given is gone.
    if (is_address_ || !std::filesystem::is_regular_file(file)) return;
    constexpr std::uint64_t longest_start = 4096, longest_end = 4 << 20;
    const StreamPtr stream = EntryPoint()->GetFactory().OpenFileForReading(DecodePath(file));
    const std::uint64_t size = stream->GetSize();
    start_ = ReadBytes(*stream, 0, std::min(size, longest_start));
    if (!BeginsWith("PK")) return;
    end_ = Ascii::ToLower(ReadBytes(*stream, size - std::min(size, longest_end), size));
    std::replace(end_.begin(), end_.end(), '\\', '/');
}

bool CFileLook::BeginsWith(std::string_view bytes, std::size_t offset) const
{
    return start_.size() >= offset && std::string_view(start_).substr(offset).starts_with(bytes);
}

bool CFileLook::HasEntry(std::string_view name) const
{
    return end_.find(Ascii::ToLower(std::string(name))) != std::string::npos;
}

bool CFileLook::IsMarkup() const
{
    const bool is_utf16 = BeginsWith("\xFF\xFE") || BeginsWith("\xFE\xFF");
    if (!is_utf16 && start_.find('\0') != std::string::npos) return false;
    for (std::size_t tag = start_.find('<'); tag != std::string::npos; tag = start_.find('<', tag + 1)) {
        const std::size_t name = start_.find_first_not_of('\0', tag + 1);
        if (name != std::string::npos && (Ascii::IsLetter(start_[name]) || start_[name] == '!' || start_[name] == '?'))
            return true;
    }
    return false;
}

bool CFileLook::IsText() const
{
    // Such as what is left of a damaged PDF file.
    for (const std::string_view word : {"endobj", "startxref"})
        if (start_.find(word) != std::string::npos) return false;
    const auto is_control = [](char byte) {
        return std::uint8_t(byte) < 0x20 && std::string_view("\t\n\v\f\r\x1B").find(byte) == std::string_view::npos;
    };
    const bool is_utf16 = BeginsWith("\xFF\xFE") || BeginsWith("\xFE\xFF");
    return !start_.empty() && (is_utf16 || std::ranges::none_of(start_, is_control));
}

std::u16string CFileLook::GetXmlRoot() const
{
    // Behind a byte-order mark, in any encoding.
    if (is_address_ || start_.substr(0, 64).find('<') == std::string::npos) return {};
    try {
        const ISmartPtr<XML::Document> document = EntryPoint()->CreateXmlDocument();
        document->Load(*EntryPoint()->GetFactory().OpenFileForReading(DecodePath(file_)), true);
        const XML::Node* root = document->GetRoot();
        return root ? std::u16string(root->GetLocalName()) : std::u16string();
    } catch (const CException&) {
        return {};
    }
}

bool CFileLook::IsDxf() const
{
    if (BeginsWith("AutoCAD Binary DXF")) return true;
    // A number in the first line, perhaps of comments, and the first section.
    const std::size_t number = start_.find_first_not_of("\xEF\xBB\xBF ");
    if (number == std::string::npos || (start_[number] != '0' && start_.compare(number, 3, "999"))) return false;
    const std::size_t section = start_.find("\nSECTION");
    return section != std::string::npos && start_.find("\n", section + 1) != std::string::npos;
}

std::string GetNameEnding(const std::string& file)
{
    const std::size_t dot = file.find_last_of("./");
    return dot == std::string::npos || file[dot] == '/' ? "" : Ascii::ToLower(file.substr(dot + 1));
}

PDFDocumentPtr OpenAnyFormat(const CArguments& arguments, const std::string& file)
{
    const CFileLook look(file);
    for (const Format& format : formats) {
        if (!format.is_met(look)) continue;
        if (!format.open) throw CFileError{file, std::string(format.name) + " can't be shown yet"};
        try {
            return format.open(arguments, file);
        } catch (const CException& error) {
            if (error.GetCode() != Error::InvalidFormat || format.open == &OpenPDF) throw;
            throw CFileError{file, "too much of it is damaged, or it would grow beyond all measure"};
        }
    }
    // Not from a pipe: what it has given is gone.
    if (!look.GetStart().empty())
        if (const ISmartPtr<IBaseDocument> picture = OpenPicture(file)) return ConvertToPDF(*picture);
    // Damaged ones may lack their beginning.
    return OpenPDF(arguments, file);
}

PDFDocumentPtr ConvertToPDF(IBaseDocument& document)
{
    PDFDocumentPtr target = EntryPoint()->GetFactory().CreatePDFDocument();
    const ISmartPtr<Viewer::IDocumentProvider> pages = document.CreateViewable();
    if (!pages || !pages->GetPageCount()) throw std::runtime_error("the file gives no page");
    using namespace PDF::ConvertFlag;
    const ISmartPtr<ICombiner> combiner =
        pages->CreateCombinerToPDF(*target, NamedPlaces | Outline | Links | EmbedUnknownFonts | EmbedKnownFonts);
    combiner->AddPages(0, PDF::IPage::AllAnnotations, nullptr);
    combiner->Finish();
    return target;
}

} // namespace Host
