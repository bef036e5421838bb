/*
 * Lays out small HTML documents and checks on which page and at which point their texts end up.
 * Layout imports the markup into a fresh document, walks through its pages in order and has
 * Collect gather the texts, so the result is sorted by page first and not by the order in the
 * markup. Lengths are in points and y grows downwards. The font decides how far a baseline lies
 * below the top of its line, so many tests compare a text with the first one instead of with the
 * page.
 */
#include "TestTools.h"
#include "base/Unicode.h"
#include "content/documents/DocProvider.h"
#include "content/objects/RichGroup.h"
#include "content/objects/RichText.h"
#include "html/RichTextDocument.h"
#include "platform/App.h"

#include <gtest/gtest.h>

#include <map>
#include <set>
#include <sstream>

namespace QV::XHTML {
namespace {

struct SPlacedText {
    std::string text;
    std::uint32_t page;
    /// Where it begins on its baseline.
    qv_point place;
};

// Goes down into groups, whose children are placed by the matrix of their own collection. Objects
// that are neither groups nor texts, such as lines, are passed over.
void Collect(const Content::CRichCollection& objects, std::uint32_t page, std::vector<SPlacedText>& texts)
{
    for (Content::CBaseObject* object : objects.GetList()) {
        if (const auto* group = dynamic_cast<Content::CRichGroup*>(object))
            Collect(group->GetChildList(), page, texts);
        else if (const auto* text = dynamic_cast<Content::CRichText*>(object))
            texts.push_back({ToUtf8(text->GetRuns().GetText()), page,
                             qv_point().Transformed(text->GetOwnMatrix() * objects.GetContentMatrix())});
    }
}

/// On pages of 200 by 100 points, with letters and lines of ten points and without room between cells.
std::vector<SPlacedText> Layout(const std::string& body, std::uint32_t* page_count = nullptr)
{
    const auto document = CApp::Instance().GetFactory().CreateRichTextDocument();
    document->SetPageSetup({0, 0, 0, 0, 200, 100}, -1);
    const std::string style = "<style>body, table {margin: 0; font: 10pt/10pt Arial; border-spacing: 0}"
                              "td {padding: 0; vertical-align: top}</style>";
    document->ImportMarkup(Tools::MakeStream(style + body), 0);
    // The cast to a reference throws std::bad_cast if the document lacks this interface, so a test
    // fails here and not on a null pointer.
    CRCDocProvider& provider = dynamic_cast<IRCDocExtension&>(*document).GetProvider();
    std::vector<SPlacedText> texts;
    for (std::uint32_t page = 0; page < provider.GetPageCount(); ++page)
        Collect(provider.GetPageContent(page)->GetCollection(), page, texts);
    if (page_count) *page_count = provider.GetPageCount();
    return texts;
}

std::string Repeat(std::string_view text, int count)
{
    std::string all;
    while (count-- > 0) all += text;
    return all;
}

// "x" is the text looked for and "b" other text that may keep its box alive. A box goes when it
// names "hidden" itself and nothing in it is visible again; where it merely inherits "hidden", x
// is still there. Since visibility is inherited, "unset" takes the value of the parent: hidden
// inside a hidden box, visible directly in the body. "initial" is visible anywhere.
TEST(HtmlTablePlacement, PositionedBoxesAreLeftOutOnlyWhenTheyHideAllThatIsInThem)
{
    const std::string box = "<div style='position: absolute; top: 20pt; ", hidden = box + "visibility: hidden'>";
    const std::pair<std::string, bool> cases[] = {
        {hidden + "<p>x</div>", false},
        {"<div style='visibility: hidden'>" + hidden + "x</div></div>", false},
        {hidden + "<p style='visibility: visible'>b</div>" + hidden + "x</div>", false},
        {hidden + "<p style='visibility: visible'>b</p>" + hidden + "x</div></div>", false},
        {hidden + "<p style='visibility: visible'>x</div>", true},
        {hidden + "<table><tr style='visibility: visible'><td>x</table></div>", true},
        {hidden + box + "visibility: visible'>x</div>" + hidden + "b</div></div>", true},
        {"<div style='visibility: hidden'>" + box + "'>x</div></div>", true},
        {box + "opacity: 0'>x</div>", true},
        {box + "visibility: hidden; visibility: unset'>x</div>", true},
        {hidden + "<p style='visibility: initial'>x</div>", true},
        {hidden + "<p style='visibility: unset'>x</div>", false},
    };
    for (const auto& [markup, is_shown] : cases)
        EXPECT_EQ(std::ranges::count(Layout("a" + markup), "x", &SPlacedText::text), is_shown ? 1 : 0) << markup;
}

// The line "a" puts the outer box at y 10, and its margin at x 20. So left 30 and top 5 give (50,
// 15), while right 0 and bottom 0 with a width of 30 give 20 + 100 - 30 = 90 and 10 + 40 - 10 =
// 40. In the nested case the plain div between the boxes doesn't count: x stands 10 from the inner
// positioned one, at (30, 20).
TEST(HtmlTablePlacement, PositionedBoxesCountFromWhatIsPositionedAroundThem)
{
    const std::string box = "<div style='position: absolute; ";
    const std::string outer = "a<div style='position: relative; margin-left: 20pt; width: 100pt; height: 40pt'>b";
    const std::pair<std::string, qv_point> cases[] = {
        {"a" + box + "left: 30pt; top: 50pt'>x</div>", {30, 50}},
        {outer + box + "left: 30pt; top: 5pt'>x</div></div>", {50, 15}},
        {outer + box + "right: 0; width: 30pt; bottom: 0'>x</div></div>", {90, 40}},
        {outer + box + "top: 0'><div>" + box + "top: 10pt; left: 10pt'>x</div></div></div></div>", {30, 20}},
        // Without offsets they stand where the text is.
        {outer + box + "'>x</div></div>", {20, 20}},
        {"a<br>b" + box + "'>x</div>c", {0, 20}},
        // It begins on the page of what it counts from, however late it comes.
        {outer + "</div>" + Repeat("c<br>", 20) + box + "top: 0'>x</div>", {0, 0}},
        {"a<table><tr><td><td style='position: relative; width: 50pt'>b" + box + "top: 5pt; left: 2pt'>x</div></table>",
         {152, 15}},
    };
    for (const auto& [markup, place] : cases) {
        const std::vector<SPlacedText> texts = Layout(markup);
        const auto found = std::ranges::find(texts, "x", &SPlacedText::text);
        ASSERT_NE(found, texts.end()) << markup;
        EXPECT_EQ(found->page, 0u) << markup;
        EXPECT_NEAR(found->place.x, place.x, 0.1) << markup;
        EXPECT_NEAR(found->place.y - texts.front().place.y, place.y, 0.1) << markup;
    }
    // It goes on to the next page with nothing else in its line.
    EXPECT_EQ(Layout(Repeat("a<br>", 9) + "<p style='margin: 15pt 0'></p>" + "<div>b<p style='margin: 0 0 20pt'>c</p>" +
                     box + "'>x</div></div>d")
                  .size(),
              13u);
    // Tables stay in the text, and boxes on the page.
    EXPECT_NEAR(Layout("a<table style='position: absolute; right: 50%'><tr><td>x</table>").back().place.x, 0, 10);
    // Its right edge at 20 would put the left one of this box at 20 - 100 = -80; it is moved to 0
    // to stay on the page.
    EXPECT_NEAR(
        Layout("a<div style='position: relative; width: 20pt'>b" + box + "right: 0; width: 100pt'>x</div></div>")
            .back()
            .place.x,
        0, 0.1);
    // What follows doesn't stand on it.
    const std::vector<SPlacedText> texts =
        Layout("a<div style='position: relative; height: 40pt'>" + box + "top: 5pt'>b</div></div>x");
    // The line "a" takes 10 and the box 40, whatever stands in it.
    EXPECT_NEAR(std::ranges::find(texts, "x", &SPlacedText::text)->place.y - texts.front().place.y, 50, 0.1);
}

// Each text is one letter of a 10-point font, so both fit within 20 points. If the box took the
// whole width of the page, the text floating to the right would stand near 200.
TEST(HtmlTablePlacement, WhatFloatsStaysInABoxAsWideAsItsContent)
{
    for (const char* style : {"display: inline-block", "display: block; position: absolute; left: 0", "float: left"}) {
        const auto texts =
            Layout("<span style='" + std::string(style) + "'>a<span style='float: right'>b</span></span>");
        ASSERT_EQ(texts.size(), 2u);
        EXPECT_LT(std::max(texts[0].place.x, texts[1].place.x), 20) << style;
    }
}

// The width and height attributes are in pixels, so 40 of them are 30 points. In the second table
// the text "a" begins after a border of 1, spacing of 2, and the cell's own border of 3 and
// padding of 4: at 10 on both axes. Its row is 3 + 4 + 10 + 4 + 3 = 24 high, so "b" begins at 1 +
// 2 + 24 + 2 = 29, which is 19 below "a".
TEST(HtmlTablePlacement, GivesCellsTheirPlaces)
{
    const auto check = [](const std::string& table, std::vector<qv_point> places) {
        const std::vector<SPlacedText> texts = Layout(table);
        // ASSERT_EQ leaves this lambda but not the test, so the tables after a failed one are
        // still checked.
        ASSERT_EQ(texts.size(), places.size()) << table;
        // From the baseline of the first one, which the font decides.
        for (std::size_t index = 0; index < places.size(); ++index) {
            EXPECT_NEAR(texts[index].place.x, places[index].x, 0.01) << table << texts[index].text;
            EXPECT_NEAR(texts[index].place.y - texts[0].place.y, places[index].y, 0.01) << table << texts[index].text;
        }
    };
    // Cells over two rows and two columns; the caption above.
    check("<table><caption>c</caption><tr><td width=40 rowspan=2>a<td>b<tr><td>d<tr><td colspan=2>e</table>",
          {{0, 0}, {0, 10}, {30, 10}, {30, 20}, {0, 30}});
    // Borders and padding of a cell count for the whole column and the whole row.
    check("<table style='border: 1pt solid; border-spacing: 2pt'><tr><td style='border: 3pt solid; padding: 4pt'>a"
          "<tr><td>b</table>",
          {{10, 0}, {3, 19}});
    // Neighbours share one line, as wide as its widest border.
    check("<table style='border-collapse: collapse'><tr><td style='width: 40pt; border: 2pt solid'>a"
          "<td style='border: 4pt solid'>b<tr><td>c</table>",
          {{2, 0}, {46, 0}, {2, 14}});
    // The row is 30 points high, so the line of "a" begins 20 below its top. The others are
    // measured from there: "b" at the top is at -20 and "c" in the middle at -10.
    check("<table><tr><td width=40 height=40 style='vertical-align: bottom'>a<td width=40>b"
          "<td style='vertical-align: middle'>c</table>",
          {{0, 0}, {30, -20}, {60, -10}});
}

// Ten lines of "a" fill the first page and two are left. The lines of "b" end at 50, and 80 more
// would pass 100, so "high" has to wait. Its letters stand in the middle of their line, about 35
// below its top, hence the wider limit for it.
TEST(HtmlTablePlacement, ContentGoesOnAtTheTopOfTheNextPage)
{
    // The second cell ends its page in the middle, since its next line is too high for the rest.
    const std::vector<SPlacedText> texts =
        Layout("<table><tr><td width=100>" + Repeat("a<br>", 12) + "<td>" + Repeat("b<br>", 5) +
               "<p style='margin: 0; line-height: 80pt'>high</table><p style='margin: 0'>end");
    std::map<std::string, std::vector<std::uint32_t>> pages;
    std::map<std::string, double> first_on_second;
    for (const SPlacedText& text : texts) {
        pages[text.text].push_back(text.page);
        // emplace keeps the first entry, so later texts of the same name on this page don't
        // replace the topmost.
        if (text.page == 1) first_on_second.emplace(text.text, text.place.y);
    }
    EXPECT_EQ(pages["a"], (std::vector<std::uint32_t>{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1}));
    EXPECT_EQ(pages["high"], std::vector<std::uint32_t>{1});
    EXPECT_LT(first_on_second["a"], 10);
    EXPECT_LT(first_on_second["high"], 50);
    EXPECT_EQ(pages["end"].size(), 1u);
}

// 200 pixels are 150 points, so the cell ends 50 points down the second page and its bottom line
// lies just above that. "low" comes first in the markup but second in the list, because the list
// goes by pages.
TEST(HtmlTablePlacement, CellsOverPagesHaveTheirContentWhereItBelongs)
{
    const auto texts = Layout("<table><tr><td height=200 style='vertical-align: bottom'>low<td>x</table>");
    ASSERT_EQ(texts.size(), 2u);
    EXPECT_EQ(texts[1].page, 1u);
    EXPECT_NEAR(texts[1].place.y, 50, 5);
}

// Nine rows take 90 points, and the last one needs 3 + 10 + 3 = 16 where 10 are left. In the
// second table the text ends at 1 + 80 + 10 = 91; the padding of 9 and the border of 1 bring it to
// 101, but that alone doesn't begin a page.
TEST(HtmlTablePlacement, RowsThatDontFitWaitForTheNextPage)
{
    const std::vector<SPlacedText> texts =
        Layout("<table>" + Repeat("<tr><td>a", 9) + "<tr><td style='padding: 3pt'>b</table>");
    ASSERT_EQ(texts.size(), 10u);
    EXPECT_EQ(texts[8].page, 0u);
    EXPECT_EQ(texts[9].page, 1u);
    std::uint32_t count = 0;
    // Nothing but padding is left: no page for that.
    Layout("<table style='border: 1pt solid'>" + Repeat("<tr><td>a", 8) +
               "<tr><td style='padding-bottom: 9pt'>b</table>",
           &count);
    EXPECT_EQ(count, 1u);
}

// The table is 150 points high and so reaches the second page. The three lines beside it must
// still stand at the top of the first one, within 30 points.
TEST(HtmlTablePlacement, TextGoesOnBesideFloatingTablesThatEndOnTheNextPage)
{
    const std::string table = "<table style='float: left; width: 50px'><tr><td>" + Repeat("a<br>", 15) + "</table>";
    for (const SPlacedText& text : Layout("<div>" + table + "one</div>two<div>three</div>")) {
        if (text.text == "a") continue;
        EXPECT_EQ(text.page, 0u) << text.text;
        EXPECT_LT(text.place.y, 35) << text.text;
    }
}

// The table takes 350 points, more than three pages. The forced break leads to the second page,
// which the table covers too, and not to one after the table.
TEST(HtmlTablePlacement, PagesBeginOnceBesideFloatingTables)
{
    const std::string table = "<table style='float: left; width: 50px'><tr><td>" + Repeat("a<br>", 35) + "</table>";
    std::string page = "<div style='border: 1px solid'>" + table + "one<p style='page-break-before: always'>two</div>";
    const auto texts = Layout(page);
    const auto two = std::ranges::find(texts, "two", &SPlacedText::text);
    ASSERT_NE(two, texts.end());
    EXPECT_EQ(two->page, 1u);
    EXPECT_GT(two->place.y, 0);
}

// 80 pixels are 60 points, so three tables fit side by side and a fourth would reach 240. One that
// begins at 150 or beyond would stick out of the page. Ten different places show that no table
// lies on another.
TEST(HtmlTablePlacement, FloatingTablesThatDontFitStandBelow)
{
    const std::string table = "<table style='float: left; width: 80px'><tr><td>a</table>";
    const auto texts = Layout(Repeat(table + "t ", 10));
    std::set<std::pair<int, int>> places;
    for (const SPlacedText& text : texts) {
        if (text.text != "a") continue;
        EXPECT_LT(text.place.x, 150);
        places.emplace(int(text.place.x), int(text.place.y));
    }
    EXPECT_EQ(places.size(), 10u);
}

// The size of the map shows whether words are missing, and the counts whether one was drawn twice,
// for example on both sides of a page break. The tables are higher or wider than a page in
// different ways, yet each text has to begin within one.
TEST(HtmlTablePlacement, EveryWordComesOnce)
{
    const std::string long_text = Repeat("# ", 150);
    const std::string tables[] = {
        "<table><tr><td rowspan=3>" + long_text +
            "<td>#<td>#<tr><td height=300 valign=bottom>#<tr><td colspan=9>#</table>",
        "<table border=1 style='border-collapse:collapse'><tr><td rowspan=9>#" + Repeat("<tr><td>#", 40) + "</table>",
        "<table><tr><td><table><tr><td>" + long_text + "<td>#</table>#<td>" + long_text + "</table>",
        "<table><tr><td height=1500 valign=bottom>" + long_text + "<td>#<tr><td>#</table>",
        "<table width=1000 style='margin: 5pt; border: 3pt solid'><caption>" + long_text +
            "</caption><tr><td>#</table>",
    };
    for (const std::string& table : tables) {
        std::string page;
        int count = 0;
        // Each "#" becomes a numbered word, the last of them after the table. The closing "x"
        // shows up torn words: "w12x" cut after the 1 leaves "w1", which can't pass for the word
        // "w1x".
        for (const char unit : table + "#")
            page += unit == '#' ? 'w' + std::to_string(++count) + 'x' : std::string(1, unit);
        std::map<std::string, int> words;
        for (const SPlacedText& text : Layout(page)) {
            std::istringstream stream(text.text);
            for (std::string word; stream >> word;) ++words[word];
            EXPECT_TRUE(text.place.x >= 0 && text.place.x < 200 && text.place.y > 0 && text.place.y <= 100)
                << table.substr(0, 60) << " " << text.text;
        }
        EXPECT_EQ(int(words.size()), count) << table.substr(0, 60);
        for (const auto& [word, times] : words) EXPECT_EQ(times, 1) << word << " " << table.substr(0, 60);
    }
}

} // namespace
} // namespace QV::XHTML
