/*
 * Checks how page label ranges follow pages that are inserted and removed, how they are stored,
 * and how they are read back. The long test makes random edits to a document and to a plain vector
 * that models it, undoes some of them, and compares the two after each step. At the end qpdf reads
 * the saved file, so the result doesn't rest on this library's own reader alone. The shorter tests
 * cover the label text of each style and two ranges that share one object.
 */
#include "pdf/navigation/PageLabels.h"

#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"
#include "pdf/content/PagesEx.h"
#include "pdf/core/Doc.h"

#include <filesystem>
#include <random>

using namespace QV;
using namespace QV::PDF;

TEST(PageLabels, RangesFollowTheirPages)
{
    std::string kids;
    std::vector<std::string> objects(2);
    objects[0] = "<</Type/Catalog/Pages 2 0 R/PageLabels<</Nums[0<</S/r>>3<</S/D/St 5>>]>>>>";
    for (int page = 0; page < 8; ++page) {
        objects.emplace_back("<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>");
        // The catalog and the page tree are objects 1 and 2, so page 0 is object 3 and page 7 is
        // object 10.
        kids += std::to_string(page + 3) + " 0 R ";
    }
    objects[1] = "<</Type/Pages/Count 8/Kids[" + kids + "]>>";
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(objects));
    const ISmartPtr<IPagesEx> pages = document->GetPages();
    const ISmartPtr<ILabelsTreeEx> labels = document->GetCollections().GetPageLabels();
    // Page 1 is the second page of the Roman range from page 0, hence "ii". Page 4 is one behind
    // page 3, whose range starts counting at 5, hence "6".
    EXPECT_EQ(pages->GetPage(1)->GetLabel(), u"ii");
    EXPECT_EQ(pages->GetPage(4)->GetLabel(), u"6");

    // For each page the prefix of the range that begins there; "-" for none.
    const std::string none = "-";
    std::vector<std::string> starts(8, none);
    // An empty string is a range without a prefix, which differs from "-". Page 0 begins a range
    // here, and no step below takes that away.
    starts[0].clear();
    starts[3].clear();
    Tools::CUndoStack undo(document->GetDOMService());
    // The fixed seed gives the same steps in each run, so a step number in a failure message can
    // be found again.
    std::mt19937 random(11);
    for (int step = 0; step < 400; ++step) {
        const std::vector<std::string> before = starts;
        const std::uint32_t page = std::uint32_t(random() % starts.size());
        {
            const auto transaction = undo.BeginPDFTransaction();
            switch (random() % 4) {
            case 0:
                // If a range begins at this page, the new page becomes its first one. With a range
                // at 3, inserting at 3 leaves its start at 3, the old page 3 becomes page 4 within
                // it, and later ranges move up by one.
                pages->InsertPage(page)->SetMediaBox({0, 0, 9, 9});
                // Ranges start at the page that they had, except for those behind the new one.
                starts.insert(starts.begin() + page + (starts[page] == "-" ? 0 : 1), none);
                break;
            case 1:
                // At least two pages stay, so the modulo above has pages to choose from.
                if (starts.size() < 3) break;
                pages->RemovePage(page);
                // A range outlives its first page by passing to the next page, unless that page
                // begins a range of its own or there is none. This also keeps a range at page 0
                // when page 0 is removed.
                if (starts[page] != "-" && page + 1 < starts.size() && starts[page + 1] == "-")
                    starts[page + 1] = starts[page];
                starts.erase(starts.begin() + page);
                break;
            case 2: {
                // The step number serves as a prefix that no other step uses, so a range that ends
                // up at the wrong page shows. A range that already begins here just gets the new
                // prefix in the model.
                starts[page] = std::to_string(step);
                labels->AddRange(page)->SetPrefix(std::u16string(starts[page].begin(), starts[page].end()));
                break;
            }
            default:
                // The range of page 0 stays, as labels need one from the first page on.
                if (page == 0 || starts[page] == "-") break;
                labels->RemoveRange(*labels->GetLabel(page));
                starts[page] = none;
            }
        }
        // The transaction has ended with its block, so this undoes the whole step. A step that
        // changed nothing must undo to nothing as well.
        if (random() % 4 == 0) undo.Undo(), starts = before;
        ASSERT_EQ(pages->GetCount(), starts.size());
        // Ranges are walked in page order next to the model. One too few ends the walk early, and
        // one too many is left over behind the loop.
        ISmartPtr<IPageLabels> range = labels->GetNextRange(nullptr);
        for (std::uint32_t index = 0; index < starts.size(); ++index) {
            if (starts[index] == "-") continue;
            ASSERT_TRUE(range) << step;
            ASSERT_EQ(labels->GetRangeStart(index), index) << step;
            EXPECT_EQ(range->GetPrefix().value_or(u""), std::u16string(starts[index].begin(), starts[index].end()));
            range = labels->GetNextRange(range.Get());
        }
        ASSERT_FALSE(range) << step;
    }

    const Tools::CTempFolder folder;
    const StreamPtr saved = CreateMemoryStream();
    document->SaveToStream(saved);
    folder.Write("out.pdf", Tools::ReadAll(*saved));
    std::string expected;
    for (std::size_t index = 0; index < starts.size(); ++index)
        if (starts[index] != "-") expected += std::to_string(index) + "\n";
    // The sed expression keeps the number of each "index" line, which gives one range start per
    // line, as in the expected text.
    ASSERT_TRUE(folder.Run("qpdf --json --json-key=pagelabels out.pdf | sed -n 's/.*\"index\": \\([0-9]*\\).*/\\1/p'"));
    EXPECT_EQ(folder.output, expected);
}

TEST(PageLabels, AreWrittenAsTheyAreRead)
{
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePageFile());
    const ISmartPtr<ILabelsTreeEx> labels = document->GetCollections().GetPageLabels();
    EXPECT_FALSE(labels->GetRangeStart(0));
    const ISmartPtr<IPageLabels> range = labels->AddRange(0);
    range->SetStart(27);
    range->SetPrefix(u"p-");
    // With 27, letters have to go past Z: 26 is Z, so 27 is AA.
    const std::pair<PageLabelStyle, const char16_t*> cases[] = {
        {PageLabelStyle::Decimal, u"p-27"},       {PageLabelStyle::UpperRoman, u"p-XXVII"},
        {PageLabelStyle::LowerRoman, u"p-xxvii"}, {PageLabelStyle::UpperLetters, u"p-AA"},
        {PageLabelStyle::LowerLetters, u"p-aa"},  {PageLabelStyle::None, u"p-"},
    };
    for (const auto& [style, label] : cases) {
        range->SetStyle(style);
        EXPECT_EQ(range->GetStyle(), style);
        EXPECT_EQ(document->GetPages()->GetPage(0)->GetLabel(), label);
    }
    // Removing the last range takes the whole entry out of the catalog, not just its contents.
    labels->RemoveRange(*range);
    EXPECT_FALSE(document->GetCollections().GetCatalog().Get("PageLabels"));
}

// Both ranges refer to object 5, so a prefix set for one must not reach the other.
TEST(PageLabels, OfOneObjectAreChangedOneByOne)
{
    const ISmartPtr<CDoc> document =
        Tools::LoadPDF(Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/PageLabels<</Nums[0 5 0 R 1 5 0 R]>>>>",
                                       "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>", "<</Type/Page/MediaBox[0 0 9 9]>>",
                                       "<</Type/Page/MediaBox[0 0 9 9]>>", "<</S/D>>"}));
    const ISmartPtr<ILabelsTreeEx> labels = document->GetCollections().GetPageLabels();
    const ISmartPtr<IPageLabels> first = labels->GetNextRange(nullptr), second = labels->GetNextRange(first.Get());
    EXPECT_FALSE(labels->GetNextRange(second.Get()));
    // Giving each range an object of its own has to wait for a change; walking over them is no
    // change.
    EXPECT_FALSE(document->GetProperties().IsModified());
    second->SetPrefix(u"x");
    const ISmartPtr<CDoc> again = Tools::Reopen(*document);
    EXPECT_EQ(again->GetPages()->GetPage(0)->GetLabel(), u"1");
    EXPECT_EQ(again->GetPages()->GetPage(1)->GetLabel(), u"x1");
}
