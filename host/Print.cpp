#include "Commands.h"
#include "Errors.h"
#include "Output.h"
#include "XPS.h"

#include "composed/FragmentDocument.h"
#include "composed/sheets/Providers.h"
#include "platform/Application.h"
#include "platform/documents/DocumentProvider.h"
#include "platform/documents/PrintProvider.h"

#include <cstdio>

namespace Host {

using namespace QV;

namespace {

class CSheetProgress final : public IPrintProgress {
public:
    bool OnSheet(std::uint32_t, std::uint32_t sheet, std::uint32_t sheet_count) override
    {
        CProgressLine::TellPage(sheet + 1, sheet_count);
        return true;
    }
};

/// The document with the pages of "--pages" alone, in their order.
ISmartPtr<IBaseDocument> ChoosePrinted(const ISmartPtr<IBaseDocument>& document, const std::string& pages)
{
    const ISmartPtr<IFragmentDocument> chosen = EntryPoint()->GetFactory().CreateFragmentDocument();
    chosen->SetSource(document, DecodeName(pages));
    if (chosen->CreateViewable()->GetPageCount() == 0)
        throw CUsageError("--pages names nothing that is there: try 5-3,1");
    return chosen;
}

template<class Provider>
ISmartPtr<Provider> CreateProvider(Layout::IDocument& layout, Layout::ProviderType type)
{
    return QueryInterface<Provider>(layout.CreateProvider(type));
}

/// A4 paper on its side, to be printed on both sides and folded.
void LayOutBooklet(Layout::IDocument& layout)
{
    using Layout::Alignment;
    const auto booklet = CreateProvider<Layout::IBookletProvider>(layout, Layout::ProviderType::Booklet);
    booklet->SetSheet({841.89, 595.276}, {}, 0, 0);
    booklet->SetCollate(Layout::Collation::Booklet);
    booklet->SetAlignment(Layout::FitMode::Fit, Alignment::Center, Alignment::Center, Alignment::Center,
                          Alignment::Center);
    booklet->Layout(0);
}

void LayOutTable(Layout::IDocument& layout, std::uint32_t columns, std::uint32_t rows)
{
    using Layout::Alignment;
    const auto table = CreateProvider<Layout::ITableProvider>(layout, Layout::ProviderType::Table);
    table->SetGrid(columns, rows, Layout::FillOrder::Rows);
    for (std::uint32_t row = 0; row < rows; ++row)
        for (std::uint32_t column = 0; column < columns; ++column)
            table->SetCell(column, row, {Layout::FitMode::Fit, Alignment::Center, Alignment::Center});
    table->Layout(0);
}

/// The first page, so many times as large. Neighbouring sheets share a centimetre for the glue.
void LayOutPoster(Layout::IDocument& layout, double scale)
{
    constexpr double centimetre = 72 / 2.54;
    const auto poster = CreateProvider<Layout::IPosterProvider>(layout, Layout::ProviderType::Poster);
    poster->SetPage(0, scale, Layout::Alignment::Center, Layout::Alignment::Center);
    poster->SetGlueZone(centimetre, {}, true);
    poster->Layout(0);
}

/// Arranges the pages on sheets as "--sheets" says.
ISmartPtr<IBaseDocument> LayOut(const ISmartPtr<IBaseDocument>& document, const std::string& sheets)
{
    const ISmartPtr<Layout::IDocument> layout = EntryPoint()->GetFactory().CreateLayoutDocument();
    layout->SetSource(document);
    unsigned columns = 0, rows = 0;
    double scale = 0;
    char more = 0;
    if (sheets == "booklet")
        LayOutBooklet(*layout);
    else if (std::sscanf(sheets.c_str(), "%ux%u%c", &columns, &rows, &more) == 2 && columns - 1 < 100 && rows - 1 < 100)
        LayOutTable(*layout, columns, rows);
    else if (std::sscanf(sheets.c_str(), "poster=%lf%c", &scale, &more) == 1 && scale > 0.1 && scale <= 100)
        LayOutPoster(*layout, scale);
    else
        throw CUsageError("--sheets takes booklet, columns x rows such as 2x2, or poster=3");
    return layout;
}

ISmartPtr<IBaseDocument> OpenPrintable(const CArguments& arguments)
{
    if (const ISmartPtr<XPS::IPackageEx> package = OpenXPS(arguments.GetFile())) return package;
    ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments);
    // Only in its own place: what is printed has no signatures.
    if (IsSource(arguments, arguments.Require("-o"))) CheckSignatures(*document, arguments.GetFile());
    return document;
}

} // namespace

void PrintDocument(const CArguments& arguments)
{
    const std::string path = GetPDFTarget(arguments);
    ISmartPtr<IBaseDocument> document = OpenPrintable(arguments);
    if (arguments.Has("--pages")) document = ChoosePrinted(document, arguments.Get("--pages"));
    if (arguments.Has("--sheets")) document = LayOut(document, arguments.Get("--sheets"));
    const StreamPtr output = EntryPoint()->GetFactory().CreateMemoryStream();
    const ISmartPtr<IPrintProvider> printing =
        document->CreatePrintProvider({DecodeName(arguments.GetFile()), {}, {}, output});
    // Those that are meant for paper.
    printing->SetRenderFlags(PDF::IPage::AllAnnotations);
    CSheetProgress progress;
    try {
        printing->Print(&progress);
    } catch (const CException& error) {
        if (error.GetCode() != Error::BreakProcessing) throw;
        TellMissing(arguments.GetFile(), "some of the sheets are cut off or have faults");
    }
    output->Rewind();
    ReplaceFile(path, [&](const StreamPtr& file) { output->CopyTo(*file, output->GetSize()); });
}

} // namespace Host
