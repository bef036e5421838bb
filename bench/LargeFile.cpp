// A file of 10,000 pages, beside qpdf at the same work. Build the file once, then compare the lines in pairs.
#include "pdf/content/pages/Pages.h"
#include "pdf/core/Doc.h"
#include "pdf/core/objects/StreamData.h"
#include "platform/files/FileSystem.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <filesystem>

using namespace QV;
using namespace QV::PDF;

static constexpr int PageCount = 10'000;
// Must divide PageCount. The outer loop always adds whole nodes, so with a remainder there would
// be more pages than the root's Count says.
static constexpr int PagesOfNode = 50;

// Returns a reference, ready for the Kids of the node, while Parent leads back to that node.
// Resources and MediaBox stand in each page, so nothing has to be inherited from the tree.
static IObject* MakePage(CDom& dom, IDictionary& parent, IDictionary& resources, int number)
{
    CObjectStorage& storage = dom.GetObjectStorage();
    std::string content;
    // Lines go down by 30 from 700 to 700 - 570 = 130, so all are within the height of 792.
    for (int line = 0; line < 20; ++line)
        content +=
            "BT /F1 12 Tf 50 " + std::to_string(700 - 30 * line) + " Td (Page " + std::to_string(number) + ") Tj ET\n";
    IDictionary* page = storage.MakeDictionary();
    page->Set("Type", storage.MakeName("Page"));
    page->Set("Parent", storage.MakeReference(&parent));
    page->Set("Resources", storage.MakeReference(&resources));
    page->Set("Contents",
              storage.MakeReference(WriteStreamData(dom, CreateMemoryStream(content.data(), content.size()))));
    IArray* box = storage.MakeArray();
    for (const double value : {0, 0, 612, 792}) box->Add(storage.MakeNumber(value));
    page->Set("MediaBox", box);
    return storage.MakeReference(page);
}

static std::string MakeLargeFile(const char* version)
{
    const std::string path =
        std::filesystem::temp_directory_path() / (std::string("velantro-bench-") + version + ".pdf");
    CDom dom;
    // Has to be set before saving. It decides which of the two forms is written, as object streams
    // came only with PDF 1.5.
    dom.GetSaveOptions().version = version;
    CObjectStorage& storage = dom.GetObjectStorage();
    IDictionary& root = EnsureDictionary(dom.GetDocProps().GetCatalog(), "Pages", true, "Pages");
    // All pages refer to this one dictionary, so the font is in the file once and not 10,000
    // times.
    IDictionary& resources = *storage.MakeDictionary();
    IDictionary& font = EnsureDictionary(EnsureDictionary(resources, "Font", false), "F1", true, "Font");
    font.Set("Subtype", storage.MakeName("Type1"));
    font.Set("BaseFont", storage.MakeName("Helvetica"));
    IArray* nodes = storage.MakeArray();
    root.Set("Kids", nodes);
    // Count is the number of pages below, not of direct kids: 10,000 here and 50 in each node,
    // though the root has only 200 kids.
    root.Set("Count", storage.MakeNumber(PageCount));
    // Builds a tree of two levels, 200 nodes with 50 pages each.
    for (int first = 0; first < PageCount; first += PagesOfNode) {
        IDictionary* node = storage.MakeDictionary();
        IArray* pages = storage.MakeArray();
        for (int page = first; page < first + PagesOfNode; ++page) pages->Add(MakePage(dom, *node, resources, page));
        node->Set("Type", storage.MakeName("Pages"));
        node->Set("Parent", storage.MakeReference(&root));
        node->Set("Count", storage.MakeNumber(PagesOfNode));
        node->Set("Kids", pages);
        nodes->Add(storage.MakeReference(node));
    }
    dom.SaveToFile(OS::FromSystemPath(path), false);
    return path;
}

/// With a table (0) and with object streams (1).
static const std::string& GetLargeFile(const benchmark::State& state)
{
    // Both files are made at the first call, whichever is asked for. The callers ask before their
    // loops, so this isn't timed.
    static const std::string files[] = {MakeLargeFile("1.4"), MakeLargeFile("1.7")};
    return files[state.range(0)];
}

static ISmartPtr<CDoc> Open(const std::string& path)
{
    ISmartPtr<CDoc> document = CDoc::Create();
    document->LoadFromFile(OS::FromSystemPath(path), 0);
    return document;
}

// Each pass starts a shell and the program, and that is part of the time. Any exit status but 0
// counts as a failure, even the one that qpdf returns for mere warnings.
static void Run(benchmark::State& state, const std::string& command)
{
    for (auto _ : state)
        if (std::system((command + " > /dev/null").c_str()) != 0) state.SkipWithError("can't run it");
}

static void CountPages(benchmark::State& state)
{
    const std::string& path = GetLargeFile(state);
    for (auto _ : state) {
        const ISmartPtr<CDoc> document = Open(path);
        const ISmartPtr<IPagesEx> pages = document->GetPages();
        // Does more than count: page 5000 is fetched and its size asked, so that a page from the
        // middle of the tree has to be reached.
        benchmark::DoNotOptimize(pages->GetPage(pages->GetCount() / 2)->GetDisplaySize());
    }
}
static void CountPagesQpdf(benchmark::State& state)
{
    Run(state, "qpdf --show-npages " + GetLargeFile(state));
}

static void SaveWhole(benchmark::State& state)
{
    const std::string& path = GetLargeFile(state);
    // Opening is timed as well, because qpdf has to read the file for its copy too. The result
    // goes beside the input, which stays unchanged for the next pass.
    for (auto _ : state) Open(path)->SaveToFile(OS::FromSystemPath(path + ".out"));
}
static void SaveWholeQpdf(benchmark::State& state)
{
    Run(state, "qpdf " + GetLargeFile(state) + " " + GetLargeFile(state) + ".out");
}

static void SaveUpdate(benchmark::State& state)
{
    const std::string& path = GetLargeFile(state);
    for (auto _ : state) {
        // Opened again each time, so that every update is the first one on the original file and
        // doesn't carry earlier changes along.
        const ISmartPtr<CDoc> document = Open(path);
        // A small change in the catalog, so that there is something to write.
        document->GetCollections().GetCatalog().Set("Lang",
                                                    document->GetDOMService().GetObjectStorage().MakeString("en"));
        document->SaveIncrementalToFile(OS::FromSystemPath(path + ".out"));
    }
}

// Real time is needed for the comparison: qpdf runs in a process of its own, whose processor time
// isn't counted for this one.
#define BOTH_FORMS(name) BENCHMARK(name)->Arg(0)->Arg(1)->UseRealTime()->Unit(benchmark::kMillisecond)
BOTH_FORMS(CountPages);
BOTH_FORMS(CountPagesQpdf);
BOTH_FORMS(SaveWhole);
BOTH_FORMS(SaveWholeQpdf);
BOTH_FORMS(SaveUpdate);
