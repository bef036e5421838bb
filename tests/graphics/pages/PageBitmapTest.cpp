#include "pdf/content/pages/Pages.h"
#include "pdf/core/Doc.h"
#include "platform/graphics/BitmapData.h"

#include "TestTools.h"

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
