/*
 * Checks that carets and laid out text agree. CheckCarets asks a layout for the caret at each
 * character, hits that place again and expects the same position back; it runs over plain text,
 * rich text objects and the texts of a PDF page. The other tests pin down single rules: carets at
 * line ends, alignment, when a text counts as too large, when lines are laid out anew and how far
 * apart they stand.
 */
#include "graphics/appearance/controls/TextLayout.h"

#include "graphics/appearance/controls/ControlLook.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/core/Doc.h"
#include "platform/App.h"

#include "content/ContentTools.h"
#include "pdf/PDFFiles.h"

#include <gtest/gtest.h>

using namespace QV;
using namespace QV::Controls;

namespace {

double GetX(const CaretPlace& place)
{
    return place.is_at_right ? place.box.GetMaxX() : place.box.x;
}

/// Each place where a caret may stand leads back to its position; answers how many there are.
std::uint32_t CheckCarets(ITextLayout& layout, const qv_point& origin)
{
    const std::u16string text = layout.GetText();
    const std::vector<Text::Boundary> boundaries = Text::GetBoundaries(text);
    std::uint32_t count = 0;
    for (std::uint32_t position = 0; position <= text.size(); ++position) {
        // The loop includes the size itself, as a caret may also stand behind the last letter. The
        // size is compared first so that boundaries isn't read there. Positions inside a
        // character, such as that of a combining accent, are passed over.
        if (position < text.size() && !boundaries[position].begins_character) continue;
        const std::optional<CaretPlace> place = layout.GetCaretRect(position);
        EXPECT_TRUE(place);
        // A count of 0 fails the comparison of the caller as well.
        if (!place) return 0;
        // Caret places include the origin of the rectangle and hit tests don't, so it is taken off
        // before the layout's matrix is applied.
        const qv_point middle(GetX(*place) - origin.x, place->box.GetCenter().y - origin.y);
        EXPECT_EQ(layout.HitTest(middle.Transformed(layout.GetMatrix()), true), position);
        ++count;
    }
    return count;
}

struct MixedText {
    const char* name;
    const char16_t* text;
};
const MixedText MixedTexts[] = {
    {"Latin with accents", u"Cafe\u0301 fi"},
    {"Hebrew", u"\u05E9\u05DC\u05D5\u05DD \u05E2\u05D5\u05DC\u05DD"},
    {"Hebrew in Latin", u"abc \u05E9\u05DC\u05D5\u05DD def"},
    {"Hebrew at both ends", u"\u05D0\u05D1\u05D2 ab 12 \u05D3\u05D4"},
    {"Hebrew behind Latin", u"ab \u05D3\u05D4"},
    {"Arabic with marks", u"\u0645\u064E\u0631\u0652\u062D\u064E\u0628\u064B\u0627 2024"},
    {"emoji", u"a\U0001F44D\U0001F3FD b"},
    {"lines", u"one\r\r\u05D0\u05D1\r"},
};

TEST(TextLayout, EachCaretIsFoundWhereItStands)
{
    const qv_rect rect(30, 50, 300, 100);
    for (const MixedText& mixed : MixedTexts)
        for (const TextAlignment alignment : {TextAlignment::Left, TextAlignment::Center, TextAlignment::Right})
            for (const double width : {300.0, 40.0}) {
                SCOPED_TRACE(testing::Message() << mixed.name << ", " << std::uint32_t(alignment) << ", " << width);
                const TextLayoutPtr layout = CreateTextLayout(true, alignment);
                layout->SetTextFormat({rect.x, rect.y, width, rect.height}, 12, u"DejaVu Sans", {});
                layout->LayoutPlainText(mixed.text, 1);
                // The emoji text has the fewest characters: a, the thumb with its skin tone, a
                // blank and b make four of them and five carets.
                EXPECT_GT(CheckCarets(*layout, rect.GetOrigin()), 4u);
            }
}

TEST(TextLayout, EachCaretInTextOfPagesIsFoundWhereItStands)
{
    CRCHolder holder;
    const auto content = holder.CreateRichContent(500, 500, 0);
    for (const MixedText& mixed : MixedTexts) {
        SCOPED_TRACE(mixed.name);
        auto& text = Tools::Add<Content::CRichText>(content->GetObjects());
        std::u16string letters = mixed.text;
        std::ranges::replace(letters, u'\r', u'\n');
        text.InsertText(0, letters, nullptr);
        const TextLayoutPtr layout = CreateRichContentTextLayout(text.CreateTrunk());
        // A quarter turn at double size: (x, y) becomes (100 - 2y, 50 + 2x), so (10, 5) goes to
        // (90, 70).
        layout->SetMatrix({0, 2, -2, 0, 100, 50});
        EXPECT_GT(CheckCarets(*layout, {}), 4u);
    }
}

/// Turned labels, letters set tightly, and columns.
TEST(TextLayout, CaretsGoAlongTheTextThatPagesShow)
{
    // Six texts of five glyphs each, so six carets each. Tc outlives ET, so the last text has to
    // set it back to 0 before its vertical column.
    const std::string texts =
        "BT /F 20 Tf 1 0 0 1 20 20 Tm (label) Tj ET BT 0 1 -1 0 50 50 Tm (label) Tj ET "
        "BT .8 -.6 .6 .8 60 90 Tm (label) Tj ET BT -1 0 0 -1 90 90 Tm (label) Tj ET "
        "BT -3 Tc 1 0 0 1 20 60 Tm (label) Tj ET BT /V 20 Tf 0 Tc 150 150 Td <00010002000300040005> Tj ET";
    const auto document = Tools::LoadPDF(Tools::MakePDF(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R/Resources<</Font<</F 5 0 R/V 6 0 R>>>>>>",
         Tools::MakeStreamObject("", texts), "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
         "<</Type/Font/Subtype/Type0/BaseFont/A/Encoding/Identity-V/DescendantFonts[<</Type/Font/Subtype/CIDFontType0"
         "/BaseFont/A/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 0>>>>]>>"}));
    const auto content = QueryInterface<Content::CRichContent>(document->GetPages()->GetPage(0)->CreateRichContent(0));
    Content::IRichCollection& objects = content->GetObjects();
    ASSERT_EQ(objects.GetCount(), 6u);
    for (std::uint32_t index = 0; index < objects.GetCount(); ++index) {
        SCOPED_TRACE(index);
        EXPECT_EQ(CheckCarets(*CreateRichContentTextLayout(objects.GetItem(index).CreateTrunk()), {}), 6u);
    }
}

TEST(TextLayout, CaretsStayOnTheirLine)
{
    const TextLayoutPtr layout = CreateTextLayout(true, TextAlignment::Left);
    layout->SetTextFormat({0, 0, 200, 100}, 12, u"DejaVu Sans", {});
    // The first line has 13 letters and its break at 13, so the second holds a at 14, b at 15 and
    // its break at 16. A height of 1.5 lines is the middle of that second line.
    layout->LayoutPlainText(u"a longer line\rab\ra longer line", 1);
    const double height = layout->GetScaledValue();
    EXPECT_EQ(layout->HitTest({190, height * 1.5}, true), 16u) << "right of a short line";
    EXPECT_EQ(layout->MoveCaret(13, CaretMove::Down), 16u) << "to the end of a shorter line";
    EXPECT_EQ(layout->MoveCaret(15, CaretMove::Up), 1u);
    EXPECT_EQ(layout->MoveCaret(16, CaretMove::LineStart), 14u);
    EXPECT_EQ(layout->MoveCaret(14, CaretMove::LineEnd), 16u);

    // Behind the last blank of a broken line the caret would stand in the next one.
    layout->SetRect({0, 0, 60, 100});
    layout->LayoutPlainText(u"several words", 1);
    // Position 7 is before the blank; 8 would already be the start of the second line.
    EXPECT_EQ(layout->MoveCaret(2, CaretMove::LineEnd), 7u);
    EXPECT_EQ(layout->HitTest({55, 2}, true), 7u);
    // Where there is none, whoever goes to the end of a line writes behind its last letter.
    layout->LayoutPlainText(u"incomprehensible", 1);
    // The position carries more than its index, since the same index is both the end of this line
    // and the start of the next. Passing on end.index alone loses that and puts the caret at x =
    // 0.
    const CaretPosition end = layout->MoveCaret(0, CaretMove::LineEnd);
    EXPECT_EQ(layout->HitTest({59, 2}, true), end);
    EXPECT_GT(layout->GetCaretRect(end)->box.x, 30);
    EXPECT_EQ(layout->GetCaretRect(end.index)->box.x, 0) << "the next line begins there, too";
    EXPECT_EQ(layout->MoveCaret(end, CaretMove::LineStart), 0u);
}

TEST(TextLayout, EqualAlignmentsStandOnOneSide)
{
    for (const TextAlignment alignment : {TextAlignment::Left, TextAlignment::Right})
        for (const std::u16string_view letters : {u"abc", u"\u05D0\u05D1\u05D2", u"\uFB01nal"})
            for (const bool is_rich : {false, true}) {
                const TextLayoutPtr layout = CreateTextLayout(true, alignment);
                layout->SetTextFormat({0, 0, 200, 100}, is_rich ? 1 : 12, u"DejaVu Sans", {});
                const ISmartPtr<XHTML::IRichTextEx> text = CApp::Instance().CreateRichText();
                text->GetEndStyle()->SetAlign(alignment);
                text->InsertText(0, letters, nullptr);
                is_rich ? layout->LayoutRichText(*text, false) : layout->LayoutPlainText(letters, 1);
                // The range of 5 reaches beyond each of these texts, so it takes in the whole
                // line.
                const std::vector<qv_rect> ink = layout->GetTextLayout()->GetRangeRectangles(0, 5);
                ASSERT_EQ(ink.size(), 1u);
                const bool is_left = alignment == TextAlignment::Left;
                EXPECT_NEAR(is_left ? ink[0].x : ink[0].GetMaxX(), is_left ? 0 : 200, 1e-3);
            }
}

TEST(TextLayout, OnlyWhatGrowsOutgrowsItsRectangle)
{
    const TextLayoutPtr layout = CreateTextLayout(true, TextAlignment::Left);
    layout->SetTextFormat({0, 0, 100, 20}, 12, u"DejaVu Sans", {});
    // The first layout sets the height that later ones are measured by. Three lines answer false
    // although they don't fit into 20, a fourth answers true, and going back to three answers
    // false again.
    EXPECT_FALSE(layout->LayoutPlainText(u"a\rb\rc", 1)) << "it was too high from the beginning";
    EXPECT_FALSE(layout->LayoutPlainText(u"a\rb\rcd", 1));
    EXPECT_TRUE(layout->LayoutPlainText(u"a\rb\rc\rd", 1));
    EXPECT_TRUE(layout->LayoutPlainText(u"a\rb\rc\rd", 1)) << "asked again it is still too high";
    EXPECT_FALSE(layout->LayoutPlainText(u"a\rb\rc", 1));

    const TextLayoutPtr line = CreateTextLayout(false, TextAlignment::Left);
    line->SetTextFormat({0, 0, 100, 20}, 12, u"DejaVu Sans", {});
    EXPECT_FALSE(line->LayoutPlainText(u"short", 1));
    EXPECT_TRUE(line->LayoutPlainText(u"much longer than the line", 1));
}

/// Controls are placed at each repaint.
TEST(TextLayout, KeepsItsLinesAsLongAsNothingChanges)
{
    const TextLayoutPtr layout = CreateTextLayout(true, TextAlignment::Left);
    const ISmartPtr<XHTML::IRichTextEx> text = CApp::Instance().CreateRichText();
    text->InsertText(0, u"some words", nullptr);
    // The smart pointer keeps the earlier layout alive, so a new one can't get the same address
    // and pass for the old.
    const auto place = [&](const qv_rect& rect) {
        layout->SetTextFormat(rect, 1, {}, {});
        layout->LayoutRichText(*text, true);
        return ISmartPtr(layout->GetTextLayout());
    };
    const auto first = place({0, 0, 100, 20});
    EXPECT_EQ(place({50, 0, 100, 30}), first);
    // Changed in the text itself, without a word to the layout, which has to notice it at the next
    // call. A move and a greater height alone kept the lines.
    text->GetStyleAt(2)->SetWeight(700);
    const auto bold = place({50, 0, 100, 30});
    EXPECT_NE(bold, first);
    EXPECT_NE(place({50, 0, 60, 30}), bold);
}

TEST(TextLayout, LinesAreAsFarApartAsOnTheFinishedPage)
{
    const TextLayoutPtr layout = CreateTextLayout(true, TextAlignment::Left);
    layout->SetStyledLines(true);
    layout->SetTextFormat({0, 0, 100, 100}, 1, {}, {});
    for (const XHTML::SLineHeight height : {XHTML::SLineHeight{1}, XHTML::SLineHeight{25, XHTML::SLineHeight::Points}}) {
        const ISmartPtr<XHTML::IRichTextEx> text = CApp::Instance().CreateRichText();
        text->GetEndStyle()->SetFontSize(10);
        text->GetEndStyle()->SetLineHeight(height);
        text->InsertText(0, u"a\rb", nullptr);
        layout->LayoutRichText(*text, false);
        // Position 0 is the a and 2 the b behind the break, so the difference is the distance
        // between two neighbouring lines.
        EXPECT_NEAR(layout->GetCaretRect(2)->box.y - layout->GetCaretRect(0)->box.y, height.ToPoints(10), 0.01);
    }
}

} // namespace
