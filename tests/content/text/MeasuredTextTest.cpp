/*
 * Checks that text measured before it is placed takes up the same room afterwards. Styled pieces
 * go into a CMeasuredText, which answers questions about ranges of units; CloneTo then turns a
 * range into runs for another content, where the laid-out width is compared with the measured one.
 */
#include "content/text/MeasuredText.h"

#include "content/ContentTools.h"

#include <gtest/gtest.h>

using namespace QV;
using namespace QV::Content;

namespace {

class MeasuredTextTest : public testing::Test {
protected:
    CTextStyle& MakeStyle(double size)
    {
        auto& style = static_cast<CTextStyle&>(content->CreateDefaultTextStyle());
        style.SetFontByName(u"DejaVu Sans", size, 400, false, 5);
        return style;
    }

    CRCHolder holder;
    ISmartPtr<CRichContent> content = holder.CreateRichContent(100, 100, ContentOption::ComplexText);
    ISmartPtr<CRichContent> page = holder.CreateRichContent(500, 500, ContentOption::ComplexText);
};

TEST_F(MeasuredTextTest, LinesAreAsWideOnThePageAsMeasured)
{
    CMeasuredText text(*content);
    // Kerned pairs, an accent of its own and joined letters: only some lines have them.
    text.Append(MakeStyle(10), u"AVATAR AV Te\u0301 office ");
    text.Append(MakeStyle(20), u"AVA \u0633\u0644\u0627\u0645 \U0001F600 AV");
    const std::u16string letters = text.GetText();
    const CCopyScope scope(*page, {});
    for (std::size_t first = 0; first < letters.size();) {
        // A line ends behind its next blank. If none is left, find gives npos, which the minimum
        // cuts to the last unit.
        const std::size_t end = std::min(letters.find(u' ', first), letters.size() - 1) + 1;
        auto& line = Tools::Add<CRichText>(page->GetObjects());
        const CTextRuns runs = text.CloneTo(*page, std::uint32_t(first), std::uint32_t(end));
        for (const TextRunPtr& run : runs.GetList()) line.AppendRun(run);
        EXPECT_EQ(line.GetText(), letters.substr(first, end - first));
        EXPECT_NEAR(line.GetLayoutBounds().width, text.GetAdvance(std::uint32_t(first), std::uint32_t(end)), 1e-4)
            << first;
        first = end;
    }
}

TEST_F(MeasuredTextTest, TellsWhatFitsAndHowHighItIs)
{
    CMeasuredText text(*content);
    text.Append(MakeStyle(10), u"aaaa");
    text.Append(MakeStyle(30), u"b");
    const double letter = text.GetAdvance(0, 1);
    // The result is the first unit that no longer fits: three widths from 0 give 3, one and a half
    // from 2 also give 3. Without room it is the start, and if the rest fits, the length.
    EXPECT_EQ(text.FindOverflow(0, letter * 3), 3u);
    EXPECT_EQ(text.FindOverflow(2, letter * 1.5), 3u);
    EXPECT_EQ(text.FindOverflow(1, 0), 1u);
    EXPECT_EQ(text.FindOverflow(0, 1000), 5u);
    // The largest size in the range counts, here 30 against 10.
    EXPECT_NEAR(text.GetAscent(0, 5), text.GetAscent(0, 4) * 3, 1e-9);
    EXPECT_GT(text.GetDescent(0, 1), 0);
    EXPECT_EQ(text.GetAscent(2, 2), 0);
}

} // namespace
