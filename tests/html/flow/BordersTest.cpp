/*
 * Renders a box for each border style and compares its top and bottom border with a pattern of
 * letters. Describe turns a column of pixels into such a pattern, read from the outer edge
 * inwards, so top and bottom can be written the same way.
 */
#include "html/RichTextDocument.h"

#include "TestTools.h"
#include "platform/App.h"
#include "platform/graphics/BitmapData.h"

#include <gtest/gtest.h>

using namespace QV;

/// The red of the pixels from a box's outer edge inwards, one letter for two pixels: the colour itself, its shade, or
/// white.
static std::string Describe(Graphics::IBitmapData& picture, bool at_bottom, const std::string& style)
{
    auto& page = dynamic_cast<Graphics::IBitmapDataEx&>(picture);
    constexpr std::uint32_t width = 12, height = 60;
    std::string seen;
    // Samples at depths 1, 3, 5, 7, 9 and 11 give six letters. From the bottom these are rows 58
    // down to 48 of the 60.
    for (std::uint32_t depth = 1; depth < width; depth += 2) {
        std::uint8_t pixel[4];
        page.ReadBGRA(100, at_bottom ? height - 1 - depth : depth, 1, 1, pixel);
        // The colour has hardly any green, so much green means white. Its red is 200, and a darker
        // red is the shade.
        seen += pixel[1] > 200 ? '.' : pixel[2] > 180 ? 'C' : 's';
    }
    return seen + " " + style;
}

TEST(Borders, LookAsTheirStyleSays)
{
    const std::tuple<std::string, std::string, std::string> cases[] = {
        {"solid", "CCCCCC", "CCCCCC"},  {"double", "CC..CC", "CC..CC"}, {"groove", "sssCCC", "CCCsss"},
        {"ridge", "CCCsss", "sssCCC"},  {"outset", "CCCCCC", "ssssss"}, {"inset", "CCCCCC", "CCCCCC"},
        {"hidden", "......", "......"},
    };
    for (const auto& [style, top, bottom] : cases) {
        const auto document = CApp::Instance().GetFactory().CreateRichTextDocument();
        document->SetPageSetup({0, 0, 0, 0, 300, 300}, -1);
        // 36 pixels of text between borders of 12.
        document->ImportMarkup(Tools::MakeStream("<body style='margin:0'><div style='line-height:36px;border:12px " + style + " #c80000'>x"),
                               0);
        const auto page = document->RenderPages(CColorValue(ColorKind::RGB, {1.f, 1.f, 1.f}), 96, 0, 0);
        EXPECT_EQ(Describe(*page, false, style), top + " " + style);
        EXPECT_EQ(Describe(*page, true, style), bottom + " " + style);
    }
}
