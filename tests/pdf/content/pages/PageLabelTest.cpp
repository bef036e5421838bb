#include "pdf/content/pages/PageLabel.h"
#include "pdf/core/Dom.h"

#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"

using namespace QV;
using namespace QV::PDF;

namespace {

/// Two leaves, so that limits have to follow.
std::string MakeLabels(const std::string& first, const std::string& second)
{
    const std::string filler(200, ' ');
    return Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R/PageLabels<</Kids[3 0 R 4 0 R]>>>>",
                           "<</Type/Pages/Count 0/Kids[]>>" + filler, "<</Nums[" + first + "]>>",
                           "<</Limits[7 9]/Nums[" + second + "]>>"});
}

std::string GetLabels(IDictionary& catalog)
{
    std::string labels;
    for (std::uint32_t page = 0; page < 11; ++page) {
        const std::u16string label = GetPageLabel(catalog, page);
        labels.append(label.begin(), label.end()) += ' ';
    }
    return labels;
}

} // namespace

TEST(PageLabels, FollowTheirPages)
{
    const std::string labels = MakeLabels("0<</S/r>>3<</S/D>>4<</S/A>>", "7<</S/D/P(x)>>9<</S/a>>");
    struct {
        std::uint32_t page, pages_left;
        const char* expected;
    } const cases[] = {
        // Inserted where a range begins, and inside one.
        {3, 0, "i ii iii 1 2 A B C x1 x2 a "},
        {1, 0, "i ii iii iv 1 A B C x1 x2 a "},
        // Removed: the only page of a range, the first of several, the last page of the document.
        {3, 10, "i ii iii A B C x1 x2 a b c "},
        {7, 10, "i ii iii 1 A B C x1 a b c "},
        {9, 9, "i ii iii 1 A B C x1 x2 x3 x4 "},
    };
    for (const auto& [page, pages_left, expected] : cases) {
        CDom dom;
        dom.Load(Tools::MakeStream(labels));
        IDictionary& catalog = *dom.GetCatalog();
        const std::string before = GetLabels(catalog);
        Tools::CUndoStack stack(dom);
        {
            const auto transaction = stack.BeginPDFTransaction();
            pages_left ? MoveLabelsForRemoval(catalog, page, pages_left) : MoveLabelsForInsertion(catalog, page);
        }
        EXPECT_EQ(GetLabels(catalog), expected) << page;
        stack.Undo();
        EXPECT_EQ(GetLabels(catalog), before) << page;
    }
}
