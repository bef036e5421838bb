#include "graphics/text/TextDrawer.h"

#include "fonts/matching/FontMetrics.h"
#include "fonts/matching/SystemFaces.h"

#include <gtest/gtest.h>

using namespace QV;
using namespace QV::Graphics;

namespace {

double GetWidth(const ISmartPtr<CFontMetrics>& font, std::u16string_view text)
{
    double width = 0;
    for (const char16_t unit : text) width += font->GetAdvance(unit);
    return width;
}

Drawing::PixelRect FindInk(const Drawing::Bitmap& bitmap)
{
    Drawing::PixelRect ink;
    for (std::int32_t y = 0; y < bitmap.GetSize().height; ++y)
        for (std::int32_t x = 0; x < bitmap.GetSize().width; ++x)
            if (bitmap.GetPixels(y)[x]) ink = ink.United({x, y, x + 1, y + 1});
    return ink;
}

TEST(TextDrawer, MeasuresWhatItDraws)
{
    const auto drawer = MakeRef<CTextDrawer>();
    TextDrawStyle style;
    style.font_size = 20;
    style.family = u"Nobody has this font";
    style.flags = TextFlag::Bold | TextFlag::Italic;
    const auto font = CFontMetrics::CreateFromSystemFont({u"Arial", 0x250E});
    qv_rect result;
    ASSERT_TRUE(drawer->Measure(u"nice home ", {500, 100}, style, result));
    EXPECT_NEAR(result.width, 20 * GetWidth(font, u"nice home "), 1e-3);
    EXPECT_NEAR(result.height, 20 * (font->GetAscent() + font->GetDescent() + font->GetLineGap()), 1e-6);
    EXPECT_NEAR(result.y, -20 * font->GetDescent(), 1e-6);

    const auto bitmap = Drawing::Bitmap::Create({200, 60});
    const Drawing::TargetPtr target = Drawing::Target::CreateForBitmap(bitmap);
    drawer->Draw(*target, {50, 10}, {1, 0, 0, 1});
    const Drawing::PixelRect ink = FindInk(*bitmap);
    EXPECT_NEAR(ink.left, 50, 3);
    EXPECT_NEAR(ink.right, 50 + 20 * GetWidth(font, u"nice home"), 5);
    EXPECT_NEAR(ink.bottom, 10 + result.height + result.y, 2);

    // What was measured fits into its own size again, also when that was rounded.
    ASSERT_TRUE(
        drawer->Measure(u"nice home", {std::floor(20 * GetWidth(font, u"nice home") + 0.5), 100}, style, result));
    EXPECT_LT(result.height, 30);
    ASSERT_TRUE(drawer->Measure(u"nice home", {60, 100}, style, result));
    EXPECT_GT(result.height, 40);
    style.flags = TextFlag::NoWrapping;
    ASSERT_TRUE(drawer->Measure(u"nice home", {60, 100}, style, result));
    EXPECT_LT(result.height, 30);

    // Lines are aligned among themselves; where the text stands is up to who draws it.
    for (const std::uint32_t alignment : {0, 1, 2}) {
        style.text_alignment = alignment;
        ASSERT_TRUE(drawer->Measure(u"nice home\nis", {500, 100}, style, result));
        const auto aligned = Drawing::Bitmap::Create({500, 60});
        drawer->Draw(*Drawing::Target::CreateForBitmap(aligned), {50, 0}, {1, 0, 0, 1});
        EXPECT_NEAR(FindInk(*aligned).left, 50, 3) << alignment;
        EXPECT_NEAR(FindInk(*aligned).right, 50 + result.width, 3) << alignment;
    }
}

TEST(FontMetrics, TellsEverythingInEm)
{
    const auto arial = CFontMetrics::CreateFromSystemFont({u"Arial"});
    ASSERT_TRUE(arial->IsValid());
    EXPECT_EQ(arial, CFontMetrics::CreateFromSystemFont({u"Arial"}));
    EXPECT_NEAR(arial->GetAscent(), 1854 / 2048.0, 1e-9);
    EXPECT_NEAR(arial->GetDescentShare(), 434 / 2288.0, 1e-9);
    EXPECT_NEAR(arial->GetExtraHeight(), 2288 / 2048.0 - 1, 1e-9);
    EXPECT_TRUE(arial->HasCharacter('A'));
    EXPECT_FALSE(arial->HasCharacter(0x1F600));
    EXPECT_EQ(arial->GetAdvance(0x1F600), arial->GetGlyphAdvance(0));
    EXPECT_NEAR(arial->GetInkHeight(u"H"), 1409 / 2048.0, 1e-9);
    EXPECT_GT(arial->GetInkHeight(u"Hg"), arial->GetInkHeight(u"H") + 0.1);

    const auto none = CFontMetrics::CreateFromFont(CreateMemoryStream());
    EXPECT_FALSE(none->IsValid());
    EXPECT_EQ(none->GetAscent() + none->GetDescentShare() + none->GetAdvance('A') + none->GetInkHeight(u"A"), 0);
}

} // namespace
