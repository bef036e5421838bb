// Drawings on a page of their own.
#include "Errors.h"
#include "Formats.h"

#include "base/Unicode.h"
#include "pdf/content/PagesEx.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/document/DocCollections.h"
#include "platform/Application.h"
#include "platform/documents/DocLoader.h"

#include <filesystem>
#include <list>

namespace Host {

using namespace QV;

PDFDocumentPtr ShowOnPage(const std::string& file,
                          const std::function<ISmartPtr<PDF::IXOForm>(PDF::IDocResources& document)>& import,
                          double scale)
{
    PDFDocumentPtr document = EntryPoint()->GetFactory().CreatePDFDocument();
    PDF::IDocCollections& collections = document->GetCollections();
    const ISmartPtr<PDF::IXOForm> form = import(collections);
    collections.GetPages()->AddPage()->PlaceXObject(*form, qv_matrix::Scaling(scale, scale), false);
    TellAbridged(*document, file);
    return document;
}

namespace {

/// The files that a drawing names from where it lies.
class CFilesBeside final : public ILoadProvider {
public:
    explicit CFilesBeside(const std::filesystem::path& file) : folder_(file.parent_path()) {}

    StreamPtr OpenFile(std::u16string_view path, std::u16string_view) override
    {
        // Neither addresses nor other places of this machine.
        const std::filesystem::path name = EncodePath(path);
        if (name.is_absolute() || path.find(u':') != path.npos) return nullptr;
        try {
            return EntryPoint()->GetFactory().OpenFileForReading(DecodePath((folder_ / name).string()));
        } catch (const CException&) {
            return nullptr;
        }
    }
    ILoadProvider* FindFile(std::u16string_view path) override
    {
        return &folders_.emplace_back(folder_ / EncodePath(path));
    }

private:
    std::filesystem::path folder_;
    /// For what those files name themselves.
    std::list<CFilesBeside> folders_;
};

} // namespace

PDFDocumentPtr OpenSVG(const CArguments&, const std::string& file)
{
    constexpr std::int32_t units_an_inch = 96;
    const StreamPtr source = EntryPoint()->GetFactory().OpenFileForReading(DecodePath(file));
    CFilesBeside files(file);
    const auto import = [&](PDF::IDocResources& document) {
        return document.ImportSVGStream(source, units_an_inch, {}, 0, &files);
    };
    return ShowOnPage(file, import, 72. / units_an_inch);
}

PDFDocumentPtr OpenFormula(const CArguments&, const std::string& file)
{
    const StreamPtr source = EntryPoint()->GetFactory().OpenFileForReading(DecodePath(file));
    return ShowOnPage(file, [&](PDF::IDocResources& document) { return document.ImportMathMLXml(source); });
}

PDFDocumentPtr OpenDXF(const CArguments&, const std::string& file)
{
    constexpr double millimetre = 72 / 25.4, margin = 20 * millimetre;
    constexpr qv_size upright(210 * millimetre, 297 * millimetre), across(upright.height, upright.width);
    PDFDocumentPtr document = EntryPoint()->GetFactory().CreatePDFDocument();
    PDF::IDocCollections& collections = document->GetCollections();
    const StreamPtr source = EntryPoint()->GetFactory().OpenFileForReading(DecodePath(file));
    ISmartPtr<PDF::IXOForm> form;
    try {
        form = collections.ImportDXF(source, 0);
    } catch (const CException&) {
        throw CFileError{file, "the drawing is damaged, or has no lines: texts, blocks and areas aren't shown"};
    }
    const qv_size size = form->GetBBox().GetSize();
    const qv_size& sheet = size.width > size.height ? across : upright;
    const double scale = std::min((sheet.width - 2 * margin) / size.width, (sheet.height - 2 * margin) / size.height);
    const ISmartPtr<PDF::IPageEx> page = collections.GetPages()->AddPage();
    page->SetMediaBox({0, 0, sheet});
    page->PlaceXObject(*form, qv_matrix::Scaling(scale, scale), false);
    TellAbridged(*document, file);
    return document;
}

} // namespace Host
