/*
 * Checks that UpdateAutoText replaces the text between qvautotext marks with the number of the
 * page. The documents are built in memory with the marks in the page, in a form it draws or in
 * both. After the update the tests read the operators or the extracted text, partly from a
 * reopened copy, and one takes the change back through an undo stack.
 */
#include "pdf/content/Page.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/Doc.h"

#include "pdf/PDFFiles.h"
#include "pdf/UndoStacks.h"

using namespace QV;
using namespace QV::PDF;

TEST(AutoText, NamesThePageInEveryOperator)
{
    // The pattern is the mark for the page's number in UTF-16, the second one has an unknown mark.
    const std::string number = "/qvautotext<</pattern<FEFFE001>",
                      content = "/F 10 Tf BT (1) Tj " + number + ">>BDC (old) Tj (old) ' EMC " + number +
                                "/align 2>>BDC [(o) 9 (ld)] TJ EMC " + number +
                                "/align 3>>BDC [(old)] TJ EMC "
                                "/qvautotext<</pattern<FEFFEFFF>>>BDC (kept) Tj EMC ET /X Do";
    // The page draws this form as X, so the update has to follow the content into its forms too.
    const std::string form = number + ">>BDC /F 10 Tf (old) Tj EMC /X Do";
    const ISmartPtr<CDoc> document = Tools::LoadPDF(
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 4 0 R/Resources 5 0 R>>",
                        Tools::MakeStreamObject("", content),
                        "<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>/XObject<</X 6 0 R>>>>",
                        Tools::MakeStreamObject("/Subtype/Form/BBox[0 0 9 9]", form)}));
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    EXPECT_TRUE(page->UpdateAutoText());
    const ISmartPtr<CDoc> reloaded = Tools::Reopen(*document);
    const std::string text = Tools::ReadAll(*reloaded->GetPages()->GetPage(0)->GetContentStream()->Write());
    EXPECT_EQ(text.find("old"), text.npos) << text;
    // The first operator of a mark takes the number and the next one stays with an empty string,
    // since ' also moves to the next line. Numbers in TJ shift to the left by thousandths of the
    // font size. A Courier digit is 600 wide, so align 2 shifts by half of it, 300, and align 3 by
    // all of it.
    for (const char* part : {"(1)Tj\n()'\n", "[300(1)]TJ", "[600(1)]TJ", "(kept)Tj"})
        EXPECT_NE(text.find(part), text.npos) << part << "\n" << text;
    IDictionary* resources = reloaded->GetPages()->GetPage(0)->GetResourceDictionary();
    const std::string drawn = Tools::ReadAll(*resources->GetDictionary("XObject")->GetStream("X")->GetDecodedData());
    EXPECT_NE(drawn.find("(1)Tj"), drawn.npos) << drawn;
}

TEST(AutoText, EachPageHasItsOwnFooter)
{
    // Programs cut the text into pieces, with marks of their own around them.
    const std::string footer = "/qvautotext<</pattern<FEFFE001>>>BDC /F 10 Tf /Span BMC (Page ) Tj EMC [(1)] TJ (!) Tj "
                               "EMC (kept) Tj";
    const ISmartPtr<CDoc> document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>",
         "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 9 9]/Resources<</XObject<</X 6 0 R>>"
         "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>>>",
         "<</Type/Page/Parent 2 0 R/Contents 5 0 R>>", "<</Type/Page/Parent 2 0 R/Contents 5 0 R>>",
         "<</Length 5>>stream\n/X Do\nendstream", Tools::MakeStreamObject("/Subtype/Form/BBox[0 0 9 9]", footer)}));
    // Both pages share one content stream and one form. All updates come before the first reading,
    // because a form changed in place would then show the number 2 on the first page as well.
    for (const std::uint32_t page : {0, 1}) EXPECT_TRUE(document->GetPages()->GetPage(page)->UpdateAutoText());
    for (const std::uint32_t page : {0, 1})
        EXPECT_EQ(document->GetPages()->GetPage(page)->GetText(0), page ? u"2kept" : u"1kept");
}

TEST(AutoText, UpdatesCanBeUndone)
{
    const std::string number = "BT /F 10 Tf /qvautotext<</pattern<FEFFE001>>>BDC (old) Tj EMC ET ";
    const ISmartPtr<CDoc> document = Tools::LoadPDF(
        Tools::MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 4 0 R/Resources<</XObject<</X 5 0 R>>"
                        "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>>>",
                        Tools::MakeStreamObject("", number + "1 0 0 1 0 50 cm /X Do"),
                        Tools::MakeStreamObject("/Subtype/Form/BBox[0 0 99 99]", number)}));
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    const std::u16string before = page->GetText(0);
    Tools::CUndoStack stack(document->GetDOMService());
    {
        // Lives until the end of the block, so the changes to the page and to its form make up one
        // step, and a single Undo has to bring back both texts.
        const auto transaction = stack.BeginPDFTransaction();
        EXPECT_TRUE(page->UpdateAutoText());
    }
    EXPECT_EQ(page->GetText(0).find(u"old"), std::u16string::npos);
    stack.Undo();
    EXPECT_EQ(page->GetText(0), before);
}
