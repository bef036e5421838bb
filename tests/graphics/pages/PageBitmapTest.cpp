#include "pdf/PDFFiles.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/Doc.h"
#include "platform/graphics/BitmapData.h"

using namespace QV;

TEST(PageBitmap, DrawnBandByBandItLooksTheSame)
{
    const ISmartPtr<PDF::CDoc> document = PDF::CDoc::Create();
    document->LoadFromFile(u"" TEST_FOLDER "/../samples/welcome.pdf", 0);
    const auto page = document->GetPages()->GetPage(0);
    // Large enough for two bands.
    const qv_matrix matrix = page->GetDisplayMatrix(1, 0, 0, 0, 280);
    const auto render = [&](std::uint32_t flags) { return page->RenderToBitmap({}, &matrix, flags, 0); };
    const ISmartPtr<Graphics::IBitmapData> whole = render(0), bands = render(PDF::IPage::DrawWhenRead);
    EXPECT_TRUE(whole->GetPixelBuffer());
    EXPECT_FALSE(bands->GetPixelBuffer());
    ASSERT_EQ(whole->GetHeight(), bands->GetHeight());
    const std::size_t stride = std::size_t(whole->GetWidth()) * 3;
    // Where a band cuts a shape, rounding may change its edges a little.
    int largest = 0;
    for (std::uint32_t row = whole->GetHeight(); row-- > 0;) {
        const std::uint8_t *expected = whole->GetRow(row), *found = bands->GetRow(row);
        for (std::size_t index = 0; index < stride; ++index)
            largest = std::max(largest, std::abs(int(expected[index]) - int(found[index])));
    }
    EXPECT_LE(largest, 2);
}

TEST(PageBitmap, BackgroundsReachTheEdgeOfThePage)
{
    const std::string content = "0 0 20.2 20.2 re f";
    const ISmartPtr<PDF::CDoc> document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 20.2 20.2]/Contents 4 0 R>>", Tools::MakeStreamObject("", content)}));
    const auto picture =
        document->GetPages()->GetPage(0)->RenderToBitmap({}, nullptr, PDF::IPage::KeepPartialPixels, 0);
    ASSERT_EQ(picture->GetHeight(), 21u);
    for (const std::uint32_t row : {0u, 20u})
        for (const std::uint32_t column : {0u, 20u}) EXPECT_EQ(picture->GetRow(row)[column * 3], 0);
}

TEST(PageBitmap, FilesGetThePixelsThatTheyTake)
{
    using namespace Graphics;
    struct Case {
        const char* content;
        std::uint32_t flags;
        PixelFormat format;
        /// At (10, 50), in the order of the format.
        std::vector<std::uint8_t> pixel;
    };
    constexpr std::uint32_t as_file = PDF::IPage::GreyWithoutColor | PDF::IPage::BlueFirst;
    const Case cases[] = {
        {"1 0 0 rg 0 0 20 80 re f", 0, PixelRGB24, {255, 0, 0}},
        {"1 0 0 rg 0 0 20 80 re f", as_file, PixelBGR24, {0, 0, 255}},
        {"1 0 0 rg 0 0 20 80 re f", as_file | PDF::IPage::KeepAlpha, PixelBGRA32, {0, 0, 255, 255}},
        {".2 g 0 0 20 80 re f", as_file, PixelGrey8, {51}},
        {".2 g 0 0 20 80 re f", PDF::IPage::BlueFirst, PixelBGR24, {51, 51, 51}},
        // Colours of layers and pictures count, too.
        {"/Half gs .2 g 0 0 20 80 re f /Fm Do", as_file, PixelBGR24, {153, 153, 153}},
        {".2 g 0 0 20 80 re f 5 0 0 5 50 50 cm BI/W 1/H 1/BPC 8/CS/RGB ID \1\2\77 EI",
         as_file,
         PixelBGR24,
         {51, 51, 51}},
        // Printer's black is no colour, until something makes one of it.
        {"0 0 0 1 k 0 0 20 80 re f", as_file, PixelGrey8, {}},
        {"0 0 0 1 k 0 0 20 80 re f /Dodge gs .8 g 0 0 20 80 re f", as_file, PixelBGR24, {}},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.content);
        const std::string content = test.content, form = "0 0 1 rg 40 40 5 5 re f";
        const ISmartPtr<PDF::CDoc> document = Tools::LoadPDF(Tools::MakePDF(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Contents 4 0 R/Resources<</XObject<</Fm 5 0 R>>"
             "/ExtGState<</Half<</ca .5>>/Dodge<</BM/ColorDodge>>>>>>>>",
             Tools::MakeStreamObject("", content),
             Tools::MakeStreamObject("/Subtype/Form/BBox[0 0 100 100]/Group<</S/Transparency>>", form)}));
        const auto page = document->GetPages()->GetPage(0);
        const ISmartPtr<IBitmapData> picture = page->RenderToBitmap({}, nullptr, test.flags, 0);
        const ISmartPtr<IBitmapData> read = page->RenderToBitmap({}, nullptr, test.flags | PDF::IPage::DrawWhenRead, 0);
        ASSERT_EQ(picture->GetPixelFormat(), test.format);
        ASSERT_EQ(read->GetPixelFormat(), test.format);
        const std::size_t pixel = GetBitsPerPixel(test.format) / 8;
        EXPECT_TRUE(std::equal(test.pixel.begin(), test.pixel.end(), picture->GetRow(50) + 10 * pixel));
        for (std::uint32_t row = 0; row < picture->GetHeight(); ++row) {
            const std::uint8_t* expected = picture->GetRow(row);
            ASSERT_TRUE(std::equal(expected, expected + pixel * picture->GetWidth(), read->GetRow(row))) << row;
        }
    }
}
