// Pages from their content and from their editable objects: the second must take no more than 1.2 times as long.
#include "graphics/contexts/BitmapContext.h"
#include "graphics/pages/PDFRendering.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/Doc.h"

#include <benchmark/benchmark.h>

#include <filesystem>

using namespace QV;

namespace {

// Keeps the document together with what was taken from it. Members go in reverse order, so objects
// and page are released before the document.
struct SPage {
    std::string name;
    ISmartPtr<PDF::CDoc> document;
    ISmartPtr<PDF::IPageEx> page;
    ISmartPtr<Content::IRichContentEx> objects;
};

// Makes a new bitmap for each call, so both ways bear that cost and differ only in the renderer.
void Draw(SPage& shown, bool from_objects)
{
    const qv_matrix matrix = shown.page->GetDisplayMatrix(1, 0, 0, 0, 96);
    qv_rect box = shown.page->GetBoxRect();
    box.Transform(matrix);
    // The casts cut off fractions of a pixel from the transformed box.
    const auto context =
        Graphics::CBitmapContext::Create(std::uint32_t(box.width), std::uint32_t(box.height), {96, 96}, false);
    context->StartRendering(from_objects ? Graphics::CreateRichContentRenderer(*context, *shown.objects)
                                         : Graphics::CreatePDFRenderer(*context, *shown.page, 0),
                            &matrix, nullptr, 0);
}

/// The first page of each file. What can't be opened or edited is left out.
const std::vector<SPage>& GetPages()
{
    static std::vector<SPage> pages;
    // Filled once and then reused. If no file could be used the list stays empty, and the next
    // call goes through the directory again.
    if (!pages.empty()) return pages;
    for (const auto& file : std::filesystem::directory_iterator(SHARED_CORPUS "/pdf")) {
        try {
            SPage one{file.path().filename(), PDF::CDoc::Create(), {}, {}};
            one.document->LoadFromFile(file.path().u16string(), 64 << 20);
            one.page = one.document->GetPages()->GetPage(0);
            one.objects = one.page->CreateRichContent(0);
            // A trial run from the objects. If it throws a CException the page isn't added, so the
            // timed loop only has pages that were drawn this way once.
            Draw(one, true);
            pages.push_back(one);
        } catch (const CException&) {
        }
    }
    return pages;
}

void AllPages(benchmark::State& state)
{
    // Draw takes a page that isn't const, so the list is copied. The smart pointers in the copy
    // still lead to the same documents.
    std::vector<SPage> pages = GetPages();
    for (auto _ : state)
        for (SPage& page : pages) Draw(page, state.range(0));
}
BENCHMARK(AllPages)->ArgName("objects")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

} // namespace
