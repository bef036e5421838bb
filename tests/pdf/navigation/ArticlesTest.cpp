#include "pdf/navigation/Articles.h"

#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/Doc.h"

#include <random>

using namespace QV;
using namespace QV::PDF;
using Tools::CodeOf;

namespace {

ISmartPtr<CDoc> MakeDocument(const std::string& catalog = "", const std::vector<std::string>& more = {})
{
    std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R" + catalog + ">>",
                                        "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>", "<</Type/Page/Parent 2 0 R>>",
                                        "<</Type/Page/Parent 2 0 R>>"};
    objects.insert(objects.end(), more.begin(), more.end());
    return Tools::LoadPDF(Tools::MakePDF(objects));
}

/// The chain as the file has it, both ways: each bead by the x of its rectangle.
std::vector<double> ReadChain(CDoc& document)
{
    const IDictionary& thread = *document.GetDOMService().GetCatalog()->GetArray("Threads")->GetDictionary(0);
    std::vector<double> chain, backwards;
    IDictionary* first = thread.GetDictionary("F");
    if (!first) return chain;
    EXPECT_EQ(first->GetDictionary("T"), &thread);
    const auto follow = [&](std::vector<double>& found, std::string_view key) {
        IDictionary* bead = first;
        do {
            found.push_back(bead->GetArray("R")->GetNumeric(0)->GetValue());
            bead = bead->GetDictionary(key);
        } while (bead && bead != first && found.size() < 1000);
        EXPECT_EQ(bead, first);
    };
    follow(chain, "N");
    follow(backwards, "V");
    std::reverse(backwards.begin() + 1, backwards.end());
    EXPECT_EQ(chain, backwards);
    return chain;
}

} // namespace

TEST(Articles, RunOnceThroughTheirBeadsBothWays)
{
    const ISmartPtr<CDoc> document = MakeDocument();
    Tools::CUndoStack undo(document->GetDOMService());
    const ISmartPtr<IArticle> article = document->GetArticles()->AddThread(u"Story");
    std::vector<double> expected;
    std::mt19937 random(3);
    double number = 0;
    for (int step = 0; step < 300; ++step) {
        const std::vector<double> before = expected;
        const auto count = std::uint32_t(expected.size());
        const std::uint32_t place = random() % (count + 1), other = random() % (count + 1);
        {
            const auto transaction = undo.BeginPDFTransaction();
            if (place == count || random() % 3 == 0) {
                const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(random() % 2);
                const ISmartPtr<IArticlePage> bead = article->InsertBead(*page, place);
                bead->SetRect({++number, 0, 5, 5});
                expected.insert(expected.begin() + place, number);
                EXPECT_EQ(article->IndexOfBead(*bead), std::int32_t(place));
                EXPECT_EQ(bead->GetArticle(), article);
                EXPECT_EQ(bead->GetPage(), page);
            } else if (other < count && random() % 2) {
                article->MoveBead(place, other);
                const double moved = expected[place];
                expected.erase(expected.begin() + place);
                expected.insert(expected.begin() + (place < other ? other - 1 : other), moved);
            } else {
                article->RemoveBead(place);
                expected.erase(expected.begin() + place);
            }
        }
        if (random() % 4 == 0) {
            undo.Undo();
            expected = before;
        }
        ASSERT_EQ(ReadChain(*document), expected) << step;
        ASSERT_EQ(article->GetBeadCount(), expected.size());
        for (std::uint32_t index = 0; index < expected.size(); ++index)
            ASSERT_EQ(article->GetBead(index)->GetRect().x, expected[index]);
    }
    std::size_t on_pages = 0;
    for (IDictionary* page : document->GetPages()->GetPageList())
        on_pages += page->GetArray("B") ? page->GetArray("B")->GetCount() : 0;
    EXPECT_EQ(on_pages, expected.size());

    const StreamPtr saved = CreateMemoryStream();
    document->SaveToStream(saved);
    const ISmartPtr<CDoc> again = Tools::LoadPDF(saved);
    EXPECT_EQ(ReadChain(*again), expected);
    IArticleProperties& properties = again->GetArticles()->GetThread(0)->GetProperties();
    EXPECT_EQ(properties.GetText(u"Title"), u"Story");
    EXPECT_TRUE(properties.GetCreationDate());
    EXPECT_TRUE(properties.GetModDate());
}

TEST(Articles, AreListed)
{
    const ISmartPtr<CDoc> document = MakeDocument();
    const ISmartPtr<IArticles> articles = document->GetArticles();
    EXPECT_EQ(articles->GetCount(), 0u);
    EXPECT_EQ(CodeOf([&] { articles->GetThread(0); }), Error::OutOfRange);
    EXPECT_FALSE(document->GetProperties().IsModified());
    const ISmartPtr<IArticle> article = articles->AddThread({});
    EXPECT_EQ(article->GetProperties().GetText(u"Title"), std::nullopt);
    EXPECT_EQ(article->GetBeadCount(), 0u);
    EXPECT_EQ(CodeOf([&] { article->InsertBead(*document->GetPages()->GetPage(0), 1); }), Error::OutOfRange);
    EXPECT_EQ(CodeOf([&] { article->AppendBead(*MakeDocument()->GetPages()->GetPage(0)); }), Error::InvalidParam);
    EXPECT_EQ(article->IndexOfBead(*article), -1);
    articles->RemoveThread(0);
    EXPECT_EQ(articles->GetCount(), 0u);
}

TEST(Articles, WithoutAnEndAreReadOnce)
{
    // The last bead leads back to the second one, and none knows the thread.
    const ISmartPtr<CDoc> document =
        MakeDocument("/Threads[5 0 R 4 0]", {"<</Type/Thread/F 6 0 R>>", "<</N 7 0 R/V 7 0 R>>", "<</N 8 0 R/V 8 0 R>>",
                                             "<</N 7 0 R/V 7 0 R>>"});
    const ISmartPtr<IArticle> article = document->GetArticles()->GetThread(0);
    ASSERT_EQ(article->GetBeadCount(), 3u);
    EXPECT_EQ(article->GetBead(2)->GetArticle(), nullptr);
    EXPECT_EQ(document->GetArticles()->GetThread(1), nullptr);
    EXPECT_FALSE(document->GetProperties().IsModified());
}
