// Drawings and formulas that stand in the text of a page.
#include "html/RichTextDocument.h"

#include "TestTools.h"
#include "content/documents/DocProvider.h"
#include "platform/App.h"
#include "platform/graphics/BitmapData.h"

#include <gtest/gtest.h>

using namespace QV;

TEST(DrawingsInPages, LookAsThePageSays)
{
    constexpr const char *red = "red", *green = "green";
    const std::pair<std::string, std::string> cases[] = {
        {"<style>.bars rect {fill: red}</style><svg class=bars width=50 height=50><rect width=50 height=50 /></svg>",
         red},
        {"<style>rect {fill: red}</style><svg width=50 height=50><rect width=50 height=50 style='fill:lime'/></svg>",
         green},
        {"<style>.icon {fill: currentColor}</style><div style='color:lime'><svg class=icon width=50 height=50>"
         "<rect width=50 height=50 /></svg></div>",
         green},
        // Icons in one drawing for all others.
        {"<svg style='display:none'><symbol id=i viewBox='0 0 1 1'><path d='M0 0H1V1H0'/></symbol></svg>"
         "<svg width=50 height=50 fill=red><use href='#i'/></svg>",
         red},
        {"<svg style='display:none'><symbol id=i viewBox='0 0 1 1'><path d='M0 0H1V1H0'/></symbol></svg>"
         "<svg style='width:50px;height:50px' fill=red><use href='#i'/></svg>",
         red},
        // The size is no scale.
        {"<svg style='width:100px;height:100px'><rect width=20 height=20 /></svg>", "white"},
        {"<svg style='height:auto' width=50 height=10><rect width=1 height=1 /></svg><br>"
         "<svg width=50 height=50><rect width=50 height=50 fill=red /></svg>",
         red},
        // Unless it has a view box.
        {"<svg style='width:100px;height:auto' width=20 height=20 viewBox='0 0 20 20'><rect width=10 height=10 "
         "fill=red /></svg>",
         red},
    };
    for (const auto& [content, color] : cases) {
        const auto document = CApp::Instance().GetFactory().CreateRichTextDocument();
        document->SetPageSetup({0, 0, 0, 0, 300, 300}, -1);
        document->ImportMarkup(Tools::MakeStream("<style>body {margin: 0}</style><body>" + content), 0);
        const auto page = document->RenderPages(CColorValue(ColorKind::RGB, {1.f, 1.f, 1.f}), 96, 0, 0);
        std::uint8_t pixel[4];
        dynamic_cast<Graphics::IBitmapDataEx&>(*page).ReadBGRA(25, 25, 1, 1, pixel);
        const char* seen = pixel[0] > 100 ? "white" : pixel[1] > 100 ? green : pixel[2] > 100 ? red : "black";
        EXPECT_EQ(seen, color) << content;
    }
}

TEST(DrawingsInPages, FormulasStandOnTheLineOfTheText)
{
    const auto document = CApp::Instance().GetFactory().CreateRichTextDocument();
    document->ImportMarkup(
        Tools::MakeStream("<table><tr><td style='font-size:30pt'><a href='http://a'>x</a> <a href='http://b'>"
                          "<math><mfrac><mi>x</mi><mi>y</mi></mfrac></math></a>"),
        0);
    document->ResolveLinks();
    const auto& links = dynamic_cast<IRCDocExtension&>(*document).GetProvider().GetPageLinks(0);
    ASSERT_EQ(links.size(), 2u);
    const qv_rect text = Viewer::GetLinkArea(*links[0]), formula = Viewer::GetLinkArea(*links[1]);
    EXPECT_NEAR(formula.y + formula.height / 2, text.y + text.height / 2, 5);
    EXPECT_GT(formula.height, 30) << "as large as the text";
}

TEST(DrawingsInPages, ShareWhatTheyMayTake)
{
    // Each draws a hundred thousand rectangles.
    std::string slow = "<svg width=9 height=9><defs><rect id=u0 width=1 height=1 />";
    for (int level = 1; level <= 5; ++level) {
        slow += "<g id=u" + std::to_string(level) + ">";
        for (int use = 0; use < 10; ++use) slow += "<use href='#u" + std::to_string(level - 1) + "'/>";
        slow += "</g>";
    }
    slow += "</defs><use href='#u5'/></svg>";
    std::string page;
    for (int drawing = 0; drawing < 20; ++drawing) page += slow;
    const auto document = CApp::Instance().GetFactory().CreateRichTextDocument();
    document->SetPageSetup({0, 0, 0, 0, 300, 300}, -1);
    document->ImportMarkup(Tools::MakeStream("<style>body {margin: 0}</style><body>" + page +
                                             "<div><svg width=300 height=200><rect width=300 height=200 /></svg>"),
                           0);
    EXPECT_LT(dynamic_cast<IRCDocExtension&>(*document).GetProvider().GetBudget().drawing.GetLeft(), 200'000u);
    const auto shown = document->RenderPages(CColorValue(ColorKind::RGB, {1.f, 1.f, 1.f}), 96, 0, 0);
    std::uint8_t pixel[4];
    dynamic_cast<Graphics::IBitmapDataEx&>(*shown).ReadBGRA(150, 150, 1, 1, pixel);
    EXPECT_EQ(pixel[0], 0) << "a plain drawing is there, though others were left out";
}
