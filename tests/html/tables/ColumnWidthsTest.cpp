#include "html/tables/ColumnWidths.h"

#include <gmock/gmock.h>

#include <numeric>

namespace QV::XHTML {
namespace {

using testing::ElementsAre;

SColumnWish Text(std::uint32_t characters, double word, double short_text = 0)
{
    return {0, 0, {characters, short_text, word}};
}

TEST(HtmlColumnWidths, SharesByText)
{
    // A few numbers beside a long text get what they need.
    const std::vector<double> widths = ShareWidth({Text(20, 15, 20), Text(2000, 60)}, 500, true, false);
    EXPECT_THAT(widths, ElementsAre(20, 480));
    EXPECT_THAT(ShareWidth({Text(100, 10), Text(300, 10)}, 400, true, false), ElementsAre(100, 300));
    EXPECT_THAT(ShareWidth({Text(100, 10), Text(300, 10)}, 400, false, false), ElementsAre(200, 200));
}

TEST(HtmlColumnWidths, WordsStayWhole)
{
    // Long texts in few letters, but with a long word.
    EXPECT_THAT(ShareWidth({Text(20, 80), Text(2000, 60)}, 500, true, false), ElementsAre(80, 420));
    // "100%" leaves the words of the others.
    EXPECT_THAT(ShareWidth({{0, 1, {5, 0, 30}}, Text(5, 40, 40), Text(0, 10)}, 300, true, false),
                ElementsAre(250, 40, 10));
    // No room for them: the longest give way.
    EXPECT_THAT(ShareWidth({Text(5, 300), Text(5, 50), Text(5, 200)}, 200, true, false), ElementsAre(75, 50, 75));
}

TEST(HtmlColumnWidths, KeepsWidthsWhereItCan)
{
    const SColumnWish fixed{100, 0, {}};
    EXPECT_THAT(ShareWidth({fixed, fixed}, 400, true, false), ElementsAre(100, 100));
    EXPECT_THAT(ShareWidth({fixed, fixed}, 400, true, true), ElementsAre(200, 200));
    EXPECT_THAT(ShareWidth({fixed, {0, 0.5, {}}, Text(5, 10)}, 200, true, true), ElementsAre(100, 90, 10));
    EXPECT_THAT(ShareWidth({{300, 0, {}}, {100, 0, {}}}, 200, true, false), ElementsAre(150, 50));
    EXPECT_THAT(ShareWidth({}, 200, true, true), ElementsAre());
    // Too many of them for any page.
    const std::vector<double> many = ShareWidth(std::vector<SColumnWish>(100, Text(5, 30)), 200, true, false);
    EXPECT_EQ(std::accumulate(many.begin(), many.end(), 0.0), 1000);
}

} // namespace
} // namespace QV::XHTML
