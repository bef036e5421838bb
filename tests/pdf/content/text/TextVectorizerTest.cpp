#include "pdf/content/Page.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/content/text/VectorizerContext.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"
#include "platform/graphics/BitmapData.h"

#include "pdf/PDFFiles.h"

using namespace QV;
using namespace QV::PDF;
using Tools::MakeStreamObject;

namespace {

constexpr std::uint32_t EveryFont = 0x1F;

/// Two pages that share their resources: F1 is Helvetica, F2 Courier, F3 has a square and two frames as glyphs A to C,
/// F4 no blanks. The form X has no resources of its own.
ISmartPtr<CDoc> Load(const std::string& content)
{
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 120 60]/Resources 5 0 R/Contents ";
    return Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>", page + "6 0 R>>",
         page + "7 0 R>>",
         "<</Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>/F2<</Type/Font/Subtype/Type1/BaseFont/Courier>>"
         "/F3 8 0 R/F4<</Type/Font/Subtype/TrueType/BaseFont/Arial/Encoding<</Differences[32/.notdef]>>>>>>"
         "/XObject<</X 9 0 R>>>>",
         MakeStreamObject("", content), MakeStreamObject("", "BT /F1 20 Tf 5 20 Td (second) Tj ET"),
         "<</Type/Font/Subtype/Type3/FontBBox[0 0 0 0]/FontMatrix[.1 0 0 .1 0 0]/FirstChar 65/LastChar 67"
         "/Widths[10 10 10]"
         "/Encoding<</Differences[65/a/b/c]>>/CharProcs<</a 10 0 R/b 11 0 R/c 12 0 R>>>>",
         MakeStreamObject("/Subtype/Form/BBox[0 0 120 60]", "BT /F1 20 Tf 5 5 Td (form) Tj ET"),
         MakeStreamObject("", "10 0 0 0 8 8 d1 1 0 0 rg 0 0 8 8 re f"),
         MakeStreamObject("", "10 0 d0 0 0 1 RG 1 1 6 6 re S"), MakeStreamObject("", "10 0 0 0 8 8 d1 1 1 6 6 re S")}));
}

/// How much light two pictures of a page differ in, from 0 to 1. They are large, since small letters are moved to whole
/// pixels.
double GetDifference(IPageEx& page, const std::vector<std::uint8_t>& before, std::vector<std::uint8_t>& now)
{
    const qv_matrix matrix = page.GetDisplayMatrix(8, 0, 0, 0, 72);
    const auto picture =
        QueryInterface<Graphics::IBitmapDataEx>(page.RenderToBitmap({}, &matrix, 0, IPage::AllAnnotations));
    now.clear();
    for (std::uint32_t y = 0; y < picture->GetHeight(); ++y)
        now.insert(now.end(), picture->GetRow(y), picture->GetRow(y) + 3 * picture->GetWidth());
    double sum = 0;
    for (std::size_t index = 0; index < before.size(); ++index) sum += std::abs(before[index] - now[index]);
    return sum / 255 / double(now.size());
}

} // namespace

TEST(TextVectorizer, PageLooksAsBeforeWithoutItsFonts)
{
    const char* const contents[] = {
        "BT /F1 20 Tf 5 30 Td (Hello) Tj 0 -20 Td (World) Tj ET",
        // Moves, spacings and quotes count for what stays text.
        "BT /F1 12 Tf 14 TL 5 45 Td (ab) Tj /F2 12 Tf (cd) Tj (ef) ' /F1 12 Tf 3 1 (g h) \" /F2 12 Tf (ij) Tj T* [(k) "
        "-500 (l)] TJ ET BT 60 5 Td (m n) Tj ET",
        // Outlines, alone and around the letters.
        "1 0 0 RG .5 w BT /F1 40 Tf 1 Tr 5 15 Td (ab) Tj 2 Tr (c) Tj ET",
        // The letters are windows onto a red page.
        "q BT /F1 60 Tf 7 Tr 5 10 Td (a) Tj 0 -5 Td (b) Tj ET 1 0 0 rg 0 0 120 60 re f Q 0 0 5 5 re f",
        // Invisible text moves what follows.
        "BT /F1 20 Tf 3 Tr 5 20 Td (ab) Tj 0 Tr (cd) Tj ET",
        "0 1 0 rg BT /F3 20 Tf 1 0 .3 1 5 5 Tm (ABA) Tj ET",
        "1 0 0 RG 0 0 1 rg BT /F3 20 Tf 5 5 Td (CBC) Tj ET",
        "BT /F4 20 Tf 5 5 Td (a b) Tj ET",
        "/X Do",
        // A path may wait for its operator while text is shown.
        "10 10 80 30 re BT /F1 20 Tf 20 15 Td (box) Tj 2 Tr (es) Tj ET S",
    };
    for (const char* content : contents) {
        const ISmartPtr<CDoc> document = Load(content);
        const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0), other = document->GetPages()->GetPage(1);
        std::vector<std::uint8_t> before, after, other_before, other_after;
        GetDifference(*page, {}, before);
        GetDifference(*other, {}, other_before);
        page->VectorizeText(EveryFont, nullptr, true, false);
        EXPECT_LT(GetDifference(*page, before, after), 0.004)
            << content << Tools::ReadAll(*page->GetContentStream()->Write());
        EXPECT_EQ(page->GetText(0), u"") << content;
        EXPECT_FALSE(page->GetResourceDictionary()->GetRaw("Font")) << content;
        // The other page has its own view of what they shared.
        EXPECT_EQ(other->GetText(0), u"second");
        EXPECT_EQ(GetDifference(*other, other_before, other_after), 0);

        const std::string mixed = Tools::ReadAll(*page->GetContentStream()->Write());
        page->VectorizeText(EveryFont, nullptr, true, false);
        EXPECT_EQ(Tools::ReadAll(*page->GetContentStream()->Write()), mixed);
    }
}

// Viewers widen rectangles to whole pixels, and some letters are just that.
TEST(TextVectorizer, NarrowLettersStayThin)
{
    const ISmartPtr<CDoc> document = Load("BT /F1 8 Tf 5.3 20.4 Td (l-I|.ill) Tj ET");
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    const auto count_ink = [&] {
        const auto picture = QueryInterface<Graphics::IBitmapDataEx>(page->RenderToBitmap({}, nullptr, 0, 0));
        double ink = 0;
        for (std::uint32_t y = 0; y < picture->GetHeight(); ++y)
            for (std::uint32_t x = 0; x < picture->GetWidth(); ++x) ink += 255 - picture->GetRow(y)[3 * x];
        return ink;
    };
    const double before = count_ink();
    page->VectorizeText(EveryFont, nullptr, false, false);
    EXPECT_NEAR(count_ink() / before, 1, 0.05);
}

TEST(TextVectorizer, OtherFontsStayText)
{
    const ISmartPtr<CDoc> document = Load(
        "BT /F1 12 Tf 14 TL 5 45 Td (ab) Tj /F2 12 Tf (cd) Tj (ef) ' /F1 12 Tf (gh) ' /F2 9 Tf (ij) Tj T* (kl) Tj ET");
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    std::vector<std::uint8_t> before, after;
    GetDifference(*page, {}, before);
    const ISmartPtr<IFontEx> font =
        IFontEx::FromObject(page->GetResourceDictionary()->GetDictionary("Font")->GetDictionary("F1"));
    page->VectorizeText(0, font.Get(), false, false);
    EXPECT_LT(GetDifference(*page, before, after), 0.004);
    EXPECT_EQ(page->GetText(0), u"cdefijkl");
    // The form borrows the page's fonts and still has its text.
    EXPECT_TRUE(page->GetResourceDictionary()->GetDictionary("Font")->GetRaw("F1"));
}

TEST(TextVectorizer, RefusesDamagedContent)
{
    const ISmartPtr<CDoc> document = Load("BT /F1 12 Tf (ab) Tj ET [ > BT (cd) Tj ET");
    const ISmartPtr<IPageEx> page = document->GetPages()->GetPage(0);
    EXPECT_EQ(Tools::CodeOf([&] { page->VectorizeText(EveryFont, nullptr, true, true); }), Error::InvalidFormat);
    EXPECT_FALSE(document->GetProperties().IsModified());
}
