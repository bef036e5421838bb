#include "html/style/ComputedStyle.h"

#include "base/Unicode.h"
#include "css/Declarations.h"
#include "css/Parser.h"
#include "html/ImportProps.h"

#include <gtest/gtest.h>

namespace QV::XHTML {
namespace {

StylePtr MakeRoot(std::uint32_t options = 0)
{
    CImportProps props;
    props.GetLetters()->SetFontSize(10);
    return MakeRef<CXHTMLStyle>(props, options);
}

/// A child with these declarations, as the cascade gives them.
StylePtr MakeChild(const StylePtr& parent, std::string_view declarations)
{
    const StylePtr style = parent->CreateStyle();
    for (const CSS::SDeclaration& declaration : CSS::ParseDeclarations(declarations))
        style->SetProperty(declaration.name, declaration.value);
    return style;
}
StylePtr Make(std::string_view declarations)
{
    return MakeChild(MakeRoot(), declarations);
}

std::string DescribeFont(const IStyle& style)
{
    return std::to_string(style.GetFontStyle()) + " " + std::to_string(style.GetFontWeight()) + " " +
           std::to_string(std::lround(style.GetFontSize() * 100)) + "/" +
           std::to_string(std::lround(style.GetLineHeight() * 100)) + " " + ToUtf8(style.GetFontFamily());
}

TEST(HtmlStyle, ReadsFonts)
{
    const std::pair<const char*, const char*> cases[] = {
        {"", "0 400 1000/1200 Arial"},
        {"font-size: 150%", "0 400 1500/1800 Arial"},
        {"font-size: 2em; line-height: 15pt", "0 400 2000/1500 Arial"},
        {"font-size: larger", "0 400 1200/1440 Arial"},
        {"font-size: small; line-height: 1.5", "0 400 900/1350 Arial"},
        {"font-size: 12; font-size: -3px; font-weight: 1000; font-weight: x", "0 900 1000/1200 Arial"},
        {"font: italic bold 12px/30px Georgia, serif", "2 700 900/2250 Georgia,Times New Roman"},
        {"font: bold italic 12px Times New Roman", "2 700 900/1080 Times New Roman"},
        {"font: small-caps medium 'A B', C", "0 400 1200/1440 A B,C"},
        {"FONT: caption", "0 400 1000/1200 Arial"},
        {"font-size: 1e30px; font-size: 99999999999999999999em", "0 400 10000000/10000000 Arial"},
    };
    for (const auto& [text, font] : cases) EXPECT_EQ(DescribeFont(*Make(text)), font) << text;
    const StylePtr outer = Make("font: italic bold 20pt/2 Georgia");
    EXPECT_EQ(DescribeFont(*MakeChild(outer, "font-size: 50%; font-weight: bolder")), "2 800 1000/2000 Georgia");
    EXPECT_EQ(DescribeFont(*MakeChild(outer, "font: 5pt x; font: inherit")), "2 700 2000/4000 Georgia");
}

TEST(HtmlStyle, ReadsLengths)
{
    const auto width = [](const char* value) { return Make(std::string("width: ") + value); };
    EXPECT_EQ(width("50%")->GetWidth(400), 200);
    EXPECT_EQ(width("50%")->GetWidth(0), 0);
    EXPECT_EQ(width("50%")->GetWidthFraction(), 0.5);
    EXPECT_EQ(width("1.9px")->GetWidth(0), 0.75);
    EXPECT_EQ(width("100")->GetWidth(0), 75);
    EXPECT_EQ(width("100")->GetWidthFraction(), 0);
    EXPECT_EQ(width("2em")->GetWidth(0), 20);
    const StylePtr fine = MakeChild(MakeRoot(StyleOption::FinePixels), "width: 100px");
    EXPECT_EQ(fine->GetWidth(0, true), 50);
    EXPECT_EQ(fine->GetWidth(0, false), 75);

    const StylePtr filling = Make("margin: 10pt; padding: 25%; border: 5pt solid");
    EXPECT_EQ(filling->GetContentWidth(100, true), 20);
    EXPECT_EQ(filling->GetContentWidth(100, false), 0);
    EXPECT_EQ(Make("width: 80pt; max-width: 50%")->GetContentWidth(100, true), 50);
    const StylePtr inner = MakeChild(MakeChild(Make("height: 400pt"), "height: 50%"), "height: 10%");
    EXPECT_EQ(inner->GetHeightBase(1000), 200);
}

TEST(HtmlStyle, ReadsSidesInTheirOrder)
{
    const auto margins = [](const char* text) {
        const StylePtr style = Make(text);
        return std::vector<double>{style->GetMarginTop(0), style->GetMarginRight(0), style->GetMarginBottom(0),
                                   style->GetMarginLeft(0)};
    };
    EXPECT_EQ(margins("margin: 1pt 2pt 3pt"), (std::vector<double>{1, 2, 3, 2}));
    EXPECT_EQ(margins("margin: 20pt auto"), (std::vector<double>{20, 0, 20, 0}));
    EXPECT_EQ(margins("margin: 1pt; margin-left: 4pt"), (std::vector<double>{1, 1, 1, 4}));
    const StylePtr placed = Make("top: 50%; left: auto");
    EXPECT_EQ(placed->GetTop(50), 25);
    EXPECT_EQ(placed->GetLeft(50), std::nullopt);
}

TEST(HtmlStyle, ReadsBorders)
{
    const StylePtr style = Make("color: red; border: 4px dashed #00f; border-left: solid; border-top-width: thick;"
                                "border-width: 1pt 2pt; border-style: solid solid none; border-bottom-color: lime");
    EXPECT_EQ(style->GetBorderTopWidth(), 1);
    EXPECT_EQ(style->GetBorderLeftWidth(), 2);
    EXPECT_EQ(style->GetBorderBottomWidth(), 0);
    EXPECT_EQ(style->GetBorderBottomStyle(), 0u);
    EXPECT_EQ(style->GetBorderLeftColor().GetFloats()[0], 1);
    EXPECT_EQ(style->GetBorderRightColor().GetFloats()[2], 1);
    EXPECT_EQ(style->GetBorderBottomColor().GetFloats()[1], 1);
    EXPECT_FALSE(style->HasUniformBorder());

    EXPECT_TRUE(Make("border: solid")->HasUniformBorder());
    EXPECT_EQ(Make("border: solid")->GetBorderTopWidth(), 2.25);
    EXPECT_FALSE(Make("border: solid 0")->HasBorder());
    const StylePtr hidden = Make("border: hidden 0");
    EXPECT_EQ(hidden->GetBorderTopStyle(), 1u);
    EXPECT_EQ(hidden->GetBorderTopWidth(), 0);
}

TEST(HtmlStyle, ReadsBackgrounds)
{
    const StylePtr style = Make("background: #fff url('a b.png') no-repeat right 25%");
    EXPECT_EQ(style->GetBackgroundImage(), u"a b.png");
    EXPECT_EQ(style->GetBackgroundRepeat(), BackgroundRepeat::None);
    EXPECT_EQ(style->GetBackgroundPosition({10, 8}), qv_point(10, 2));
    EXPECT_EQ(style->GetBackgroundColor().GetFloats()[3], 1);
    EXPECT_EQ(MakeChild(style, "")->GetBackgroundImage(), u"");

    struct Case {
        const char* declarations;
        CColorValue color;
    };
    const CColorValue none(ColorKind::RGBA, {0, 0, 0, 0}), blue(ColorKind::RGBA, {0, 0, 1, 1});
    for (const auto& [declarations, color] : {
             Case{"background: red; background: none", none},
             Case{"background: blue none", blue},
             // White letters on it have to be read.
             Case{"background: linear-gradient(to right, rgb(0, 0, 255) 0%, red)", blue},
             Case{"background-color: blue; background-image: linear-gradient(red, green)", blue},
         }) {
        const CColorValue found = Make(declarations)->GetBackgroundColor();
        EXPECT_TRUE(std::ranges::equal(found.GetFloats(), color.GetFloats())) << declarations;
    }
}

TEST(HtmlStyle, ChildrenInheritTextAndBeginBoxesAnew)
{
    const StylePtr outer = Make("color: red; text-align: center; text-decoration: underline overline; white-space: pre;"
                                "display: block; float: left; vertical-align: 3pt; border-collapse: collapse");
    const StylePtr inner =
        MakeChild(outer, "text-decoration: line-through; vertical-align: super; text-align: justify");
    EXPECT_EQ(inner->GetColor().GetFloats()[0], 1);
    EXPECT_EQ(inner->GetWhiteSpace(), WhiteSpace::Pre);
    EXPECT_TRUE(inner->IsUnderline() && inner->IsOverline() && inner->IsLineThrough() && inner->IsJustified());
    EXPECT_EQ(inner->GetDisplay(), Display::Inline);
    EXPECT_EQ(inner->GetFloat(), FloatSide::None);
    EXPECT_FALSE(inner->IsBorderCollapse());
    EXPECT_EQ(inner->GetBaselineShift(), -5);
    // What the child changed is its own.
    EXPECT_FALSE(outer->IsLineThrough());
    EXPECT_EQ(outer->GetBaselineShift(), -3);
    EXPECT_EQ(MakeChild(outer, "float: inherit; display: inherit")->GetFloat(), FloatSide::Left);
}

TEST(HtmlStyle, KeepsWhatTheImportWants)
{
    const StylePtr style =
        MakeChild(MakeRoot(StyleOption::KeepFontFamily | StyleOption::KeepBackground | StyleOption::KeepColor |
                           StyleOption::KeepBorderColors),
                  "font: bold 12pt Georgia; background: red; background-color: red; color: red; border: solid red");
    EXPECT_EQ(DescribeFont(*style), "0 700 1200/1440 Arial");
    EXPECT_EQ(style->GetBackgroundColor().GetFloats()[3], 0);
    EXPECT_EQ(style->GetColor().GetFloats()[0], 0);
    EXPECT_EQ(style->GetBorderTopColor().GetFloats()[0], 0);
    EXPECT_EQ(style->GetBorderTopWidth(), 2.25);
}

} // namespace
} // namespace QV::XHTML
