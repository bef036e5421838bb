/*
 * Checks text objects on a page: editing, undo, fonts, line breaking and where each letter stands.
 * The fixture makes one content, adds text to it and gives the box of each character, so an edit
 * can be judged by letters, styles and places. Undo needs a stack set on the content before the
 * edits; each edit is one step unless a transaction joins several. BreakLines is checked by itself
 * with made-up widths, while FormatLines and the line builder work on real text.
 */
#include "base/Unicode.h"

#include "content/ContentTools.h"
#include "content/text/LineBuilder.h"

#include <fstream>
#include <malloc.h>
#include <random>

using namespace QV;
using namespace QV::Content;

namespace {

class RichTextTest : public testing::Test {
protected:
    // A new style object for each call, so keep the reference where runs are to share a style and
    // merge.
    ITextStyle& MakeStyle(double size, std::u16string_view face = u"Liberation Sans")
    {
        ITextStyle& style = content->CreateDefaultTextStyle();
        style.SetFontByName(face, size, 400, false, 5);
        return style;
    }
    CRichText& AddText(std::u16string_view letters = {}, double size = 10)
    {
        auto& text = Tools::Add<CRichText>(content->GetObjects());
        if (!letters.empty()) text.InsertText(0, letters, &MakeStyle(size));
        return text;
    }
    /// In the order of the text.
    static std::vector<qv_rect> GetBoxes(CRichText& text)
    {
        std::vector<qv_rect> boxes;
        // One box for each character, with line feeds included: box 3 of "ab\ncd" is the c. The
        // two units of a surrogate pair share one.
        const ISmartPtr<CTextRegion> region = text.CreateTextRegion();
        for (const qv_quad& quad : region->GetQuads()) boxes.push_back(quad.GetBounds());
        return boxes;
    }

    // Declared before the content made from it and so destroyed after it.
    CRCHolder holder;
    ISmartPtr<CRichContent> content = holder.CreateRichContent(500, 500, 0);
};

} // namespace

TEST_F(RichTextTest, EveryEditKeepsEachLetterWithItsStyleAndGoesBackAndForth)
{
    Tools::CSteps steps;
    content->SetUndoStack(&steps);
    CRichText& text = AddText();
    // Three different sizes, so the font size alone tells which style a letter has.
    ITextStyle* const styles[] = {&MakeStyle(8), &MakeStyle(12), &MakeStyle(20)};
    using Letters = std::vector<std::pair<char16_t, double>>;
    const auto read = [&] {
        Letters letters;
        for (std::uint32_t unit = 0; unit < text.GetLength(); ++unit)
            letters.push_back({text.GetText()[unit], text.GetStyleAt(unit).GetFontSize()});
        return letters;
    };
    std::mt19937 random(7);
    // The lower limit of 1 avoids a division by zero while the text is empty.
    const auto pick = [&](std::uint32_t below) { return std::uint32_t(random() % std::max(below, 1u)); };
    Letters expected;
    std::vector<Letters> states{expected};
    for (int edit = 0; edit < 400; ++edit) {
        const auto length = std::uint32_t(expected.size());
        // The range begins at an existing letter and ends within the text: with 10 letters and
        // first = 7 the count is 1 to 3.
        const std::uint32_t first = pick(length), count = 1 + pick(length - first);
        ITextStyle& style = *styles[pick(3)];
        if (length == 0 || pick(5) < 3) {
            // One piece in six is a line feed, so edits also cross lines.
            const std::u16string piece = pick(6) ? u"ab c" : u"\n";
            text.InsertText(first, piece, &style);
            for (std::size_t unit = 0; unit < piece.size(); ++unit)
                expected.insert(expected.begin() + first + unit, {piece[unit], style.GetFontSize()});
        } else if (pick(2)) {
            // At most nine letters go at once, so the text isn't emptied all the time.
            text.DeleteText(first, std::min(count, 9u));
            expected.erase(expected.begin() + first, expected.begin() + first + std::min(count, 9u));
        } else {
            text.SetStyle(first, count, style);
            for (std::uint32_t unit = first; unit < first + count; ++unit) expected[unit].second = style.GetFontSize();
        }
        ASSERT_EQ(read(), expected) << "edit " << edit;
        // states[n] is the text after n edits, with the empty text at 0.
        states.push_back(expected);
    }
    // The last state is the present one, so the first undo is compared with the one before it.
    // Going down to 0 needs exactly one undo for each edit.
    for (std::size_t state = states.size() - 1; state-- > 0;) {
        steps.Undo();
        ASSERT_EQ(read(), states[state]);
    }
    for (std::size_t state = 1; state < states.size(); ++state) {
        steps.Redo();
        ASSERT_EQ(read(), states[state]);
    }
}

TEST_F(RichTextTest, TypingInOneTransactionIsOneStep)
{
    Tools::CSteps steps;
    content->SetUndoStack(&steps);
    CRichText& text = AddText(u"start ");
    // Counted after the text was added, because that may be recorded as well.
    const std::uint32_t before = steps.GetUndoCount();
    for (const std::uint32_t letters : {5'000u, 3u}) {
        const auto transaction = steps.BeginTransaction();
        // Unit 6 is the end of "start " at first, then the front of the x's. Without a style the
        // letters take that of their neighbour, so everything stays one run.
        for (std::uint32_t letter = 0; letter < letters; ++letter) text.InsertText(6, u"x", nullptr);
    }
    EXPECT_EQ(steps.GetUndoCount(), before + 2);
    EXPECT_EQ(text.GetRuns().GetCount(), 1u);
    steps.Undo();
    // 6 + 5,000 + 3 letters; undoing the second transaction takes away just the last three.
    EXPECT_EQ(text.GetLength(), 5'006u);
    steps.Undo();
    EXPECT_EQ(text.GetText(), u"start ");
    steps.Redo();
    EXPECT_EQ(text.GetLength(), 5'006u);
}

TEST_F(RichTextTest, StepsOfLongTextsAreSmall)
{
    Tools::CSteps steps;
    content->SetUndoStack(&steps);
    CRichText& text = AddText(std::u16string(20'000, u'x'));
    const auto type = [&] { text.InsertText(7'000, u"y", nullptr); };
    // One edit before measuring, so that what is set up once doesn't count.
    type();
    const std::size_t before = mallinfo2().uordblks;
    for (int letter = 0; letter < 500; ++letter) type();
    // Allows about 4,000 bytes for each of the 500 steps. Keeping the whole text in each would
    // take 40,000, as it has 20,000 letters of two bytes.
    EXPECT_LT(mallinfo2().uordblks, before + 2'000'000);
}

TEST_F(RichTextTest, RunsMergeSplitAndKeepTheirPlace)
{
    CRichText& text = AddText(u"abcdef");
    ITextStyle& style = text.GetStyleAt(0);
    // The same style object as the letters before it, so the new ones join their run.
    text.InsertText(6, u"gh", &style);
    text.InsertText(3, u"-", nullptr);
    EXPECT_EQ(text.GetRuns().GetCount(), 1u);
    // A style in the middle splits the run into three, and giving back the old one joins them
    // again.
    text.SetStyle(2, 3, MakeStyle(20));
    EXPECT_EQ(text.GetRuns().GetCount(), 3u);
    text.SetStyle(2, 3, style);
    EXPECT_EQ(text.GetRuns().GetCount(), 1u);

    // What is left of a line stands where the line began.
    text.SetRunOffsets(std::vector<std::uint32_t>{0}, 30);
    EXPECT_NEAR(GetBoxes(text)[0].x, 30, 1e-6);
    // Makes the first two letters a run of their own. When they go, the c behind them has to move
    // to 30, not stay where it stood.
    text.SetStyle(0, 2, MakeStyle(20));
    text.DeleteText(0, 2);
    EXPECT_NEAR(GetBoxes(text)[0].x, 30, 1e-6);
    text.InsertText(0, u"x", &MakeStyle(5));
    EXPECT_EQ(text.GetText(), u"xc-defgh");
    EXPECT_GT(GetBoxes(text)[1].x, GetBoxes(text)[0].x);

    // Without any letter the text keeps look and place for the next one.
    text.DeleteText(0, 100);
    // Eight letters were left and 100 were to be deleted: a count that is too large is cut at the
    // end of the text.
    EXPECT_EQ(text.GetText(), u"");
    // The last letter decides, and "defgh" had this style, not the small x in front.
    EXPECT_EQ(&text.GetLastStyle(), &style);
}

TEST_F(RichTextTest, NewLinesBeginBelowTheirOwn)
{
    // The second line stands further to the right, with a wide gap in it.
    CRichText& text = AddText(u"ab\ncd ef");
    text.SetRunOffsets(std::vector<std::uint32_t>{3, 6}, 30);
    // Box 3 is the c, the first letter of the second line. A new line made within or behind that
    // line must begin here and not at the left edge of the text.
    const double start = GetBoxes(text)[3].x;
    // Rounded to thousandths, so that the lists can be compared with ==.
    const auto get_places = [&] {
        std::vector<double> places;
        for (const qv_rect& box : GetBoxes(text)) places.push_back(std::round(box.x * 1000));
        return places;
    };
    const std::vector<double> before = get_places();
    // Before the c, at the very end, and before the e where the wide gap is.
    for (const std::uint32_t position : {3u, 8u, 6u}) {
        text.InsertText(position, u"\n", nullptr);
        // At the end no letter follows the break, so one is added to have a box to look at.
        if (position == 8) text.InsertText(9, u"x", nullptr);
        EXPECT_NEAR(GetBoxes(text)[position + 1].x, start, 1e-6) << position;
        text.DeleteText(position, position == 8 ? 2 : 1);
        // The break at 6 falls on the gap, so the places after its removal aren't compared with
        // the old ones.
        if (position == 6) continue;
        EXPECT_EQ(get_places(), before) << position;
    }
    // So do several at once, as they are pasted.
    text.InsertText(3, u"x\r\ny\r\rz", nullptr);
    // The pasted \r\n counts as one unit, so x is at 3, y at 5, the feed of the empty line at 7
    // and z at 8.
    for (const std::uint32_t position : {3, 5, 7, 8}) EXPECT_NEAR(GetBoxes(text)[position].x, start, 1e-6) << position;
}

TEST_F(RichTextTest, LettersThatTheFontLacksGetAnotherOneAndStayOneRun)
{
    CRichText& text = AddText();
    ITextStyle& style = MakeStyle(10);
    // Added one by one, so each new kana has to join the run of the one before, although its font
    // was replaced.
    for (const std::u16string_view letter : {u"a", u"あ", u"い", u"う", u"b"})
        text.InsertText(text.GetLength(), letter, &style);
    EXPECT_EQ(text.GetText(), u"aあいうb");
    // "a", the three kana and "b": the chosen font lacks the kana, and they share one other font.
    EXPECT_EQ(text.GetRuns().GetCount(), 3u);
    EXPECT_EQ(&text.GetStyleAt(0), &style);
    for (std::size_t run = 0; run < 3; ++run)
        EXPECT_TRUE(text.GetRuns().Get(run).style->GetTextFont().CanShow(text.GetRuns().Get(run).text));
}

TEST_F(RichTextTest, SignsThatNeverHaveInkLeaveWordsInTheirFontFile)
{
    std::ifstream file("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", std::ios::binary);
    // The test needs this very font file and is skipped where it is missing.
    if (!file) GTEST_SKIP() << "the font isn't installed";
    const std::string program(std::istreambuf_iterator<char>(file), {});
    ITextStyle& style = MakeStyle(10);
    // The style now holds the font file itself instead of naming an installed font.
    style.LoadFontProgram(CreateMemoryStream(program.data(), program.size()));
    CRichText& text = AddText();
    // U+034F, the combining grapheme joiner, and U+2800, the Braille pattern without dots, have
    // nothing to draw. Neither may send part of a word to another font, so all stays one run in
    // the given style.
    text.InsertText(0, u"Auf\u034Flage \u2813\u2800\u2811", &style);
    EXPECT_EQ(text.GetRuns().GetCount(), 1u);
    EXPECT_EQ(&text.GetStyleAt(0), &style);
}

TEST_F(RichTextTest, WordsInSeveralScriptsGetTheirOwnFonts)
{
    CRichText& text = AddText(u"Дом あい שלום हिन्दी ไทย あไd");
    // However the text is split, the font of each run must have the letters of that run.
    for (std::size_t run = 0; run < text.GetRuns().GetCount(); ++run)
        EXPECT_TRUE(text.GetRuns().Get(run).style->GetTextFont().CanShow(text.GetRuns().Get(run).text)) << run;
    // A sign between them leaves words alone.
    CRichText& ticked = AddText(u"done ✓ \U0001F600 well");
    EXPECT_EQ(ticked.GetRuns().Get(0).text, u"done ");
    // After the signs the words go back to the same style object, not just to a similar one.
    EXPECT_EQ(ticked.GetRuns().Get(0).style, ticked.GetRuns().Get(ticked.GetRuns().GetCount() - 1).style);
}

TEST_F(RichTextTest, CharactersOfTwoUnitsStayWhole)
{
    CRichText& text = AddText(u"a\U0001F600b");
    // Unit 2 lies inside the pair, which takes units 1 and 2. The x goes in front of it and the
    // pair moves to 2 and 3.
    text.InsertText(2, u"x", nullptr);
    EXPECT_EQ(text.GetText(), u"ax\U0001F600b");
    // Naming one half means the whole character: styling unit 3 changes unit 2, and deleting unit
    // 2 also removes 3.
    text.SetStyle(3, 1, MakeStyle(20));
    EXPECT_EQ(text.GetStyleAt(2).GetFontSize(), 20);
    text.DeleteText(2, 1);
    EXPECT_EQ(text.GetText(), u"axb");
}

TEST_F(RichTextTest, WrongRangesAreRefusedAndChangeNothing)
{
    CRichText& text = AddText(u"abc");
    // Gives the code of the exception, or 0 if nothing was thrown.
    const auto code = [](auto action) {
        try {
            action();
        } catch (const CException& error) {
            return error.GetCode();
        }
        return std::uint32_t(0);
    };
    EXPECT_EQ(code([&] { text.InsertText(4, u"x", nullptr); }), Error::OutOfRange);
    EXPECT_EQ(code([&] { text.InsertText(0, u"", nullptr); }), Error::InvalidParam);
    // The end of the text is no place to delete from, though letters can be inserted there.
    EXPECT_EQ(code([&] { text.DeleteText(3, 1); }), Error::OutOfRange);
    EXPECT_EQ(code([&] { text.DeleteText(0, 0); }), Error::InvalidParam);
    EXPECT_EQ(code([&] { text.GetStyleAt(3); }), Error::OutOfRange);
    const ISmartPtr<CRichContent> other = holder.CreateRichContent(10, 10, 0);
    // The style belongs to another content and is refused even though the range is right.
    EXPECT_EQ(code([&] { text.SetStyle(0, 1, other->CreateDefaultTextStyle()); }), Error::InvalidUse);
    EXPECT_EQ(text.GetText(), u"abc");
}

TEST(BreakLinesTest, LinesEndWhereTextAllowsIt)
{
    struct Case {
        std::u16string_view text;
        double width;
        std::vector<std::u16string_view> lines;
        std::vector<double> widths;
    };
    // Letters are 10 wide. A line has to be narrower than the limit: "aa bb" is 50 and breaks at
    // 50, but not at 51. Blanks at the end of a line don't count, so "aa " is 20. A no-break space
    // keeps its words together, Japanese text may break between letters, and a word that is too
    // long is cut, with at least one letter on each line.
    const Case cases[] = {
        {u"aa bb", 41, {u"aa ", u"bb"}, {20, 20}},
        {u"aa bb", 50, {u"aa ", u"bb"}, {20, 20}},
        {u"aa bb", 51, {u"aa bb"}, {50}},
        {u"aa\u00A0bb cc", 61, {u"aa\u00A0bb ", u"cc"}, {50, 20}},
        {u"aaaaaa", 31, {u"aaa", u"aaa"}, {30, 30}},
        {u"ab", 5, {u"a", u"b"}, {10, 10}},
        {u"ab  \ncd", 4e20, {u"ab  \n", u"cd"}, {20, 20}},
        // The blanks hang over the edge, and the line feed behind them makes no empty line.
        {u"abc  \ncd", 35, {u"abc  \n", u"cd"}, {30, 20}},
        {u"a\n\nb", 100, {u"a\n", u"\n", u"b"}, {10, 0, 10}},
        {u"日本語の本", 31, {u"日本語", u"の本"}, {30, 20}},
        {u"x\U0001F600\U0001F600", 21, {u"x\U0001F600", u"\U0001F600"}, {20, 10}},
    };
    for (const Case& one : cases) {
        std::vector<RCCharRecord> records;
        // Line feeds and the second half of a surrogate pair have no width of their own, so a pair
        // is 10 wide like a letter.
        for (const char16_t unit : one.text)
            records.push_back({unit, unit == u'\n' || (unit & 0xFC00) == 0xDC00 ? 0. : 10., 8, 2});
        const std::vector<RCWrapLine> lines = BreakLines(one.width, records);
        ASSERT_EQ(lines.size(), one.lines.size()) << ToUtf8(one.text);
        for (std::size_t line = 0; line < lines.size(); ++line) {
            // A line knows just where it begins; it ends where the next one begins, or with the
            // text.
            const std::size_t end = line + 1 < lines.size() ? lines[line + 1].first : one.text.size();
            EXPECT_EQ(one.text.substr(lines[line].first, end - lines[line].first), one.lines[line]);
            EXPECT_NEAR(lines[line].width, one.widths[line], 1e-9) << ToUtf8(one.text);
        }
    }
}

TEST_F(RichTextTest, FormattedLinesHoldTheWholeTextAndEndAtOneEdge)
{
    std::mt19937 random(3);
    const std::u16string_view words[] = {u"lorem", u"ipsum", u"a", u"dolor-sit", u"unbelievably", u"日本語", u"12,5"};
    for (int round = 0; round < 30; ++round) {
        std::u16string source;
        for (int word = 0; word < 40; ++word) (source += words[random() % std::size(words)]) += u' ';
        CRichText& text = AddText(source);
        // A second size in the first lines makes them mix letters of different widths.
        text.SetStyle(5, 30, MakeStyle(14));
        const double width = 100 + double(random() % 200);
        text.FormatLines(width, LineFormat::Break | LineFormat::Align, LineAlignment::Right);
        std::u16string joined = text.GetText();
        std::erase(joined, u'\n');
        // Formatting may add line feeds but must not lose or move anything else, not even the
        // blanks at the line ends.
        EXPECT_EQ(joined, source);

        std::vector<RCLine> lines;
        text.MakeLineBuilder(nullptr, &lines).Layout(true);
        ASSERT_GT(lines.size(), 3u);
        for (const RCLine& line : lines) {
            double right = 0, left = width;
            for (const RCLineItem& item : line.items) {
                // Blanks and line feeds may hang over the right edge, so only words are measured.
                if (item.text.empty() || item.text == u" " || item.text == u"\n") continue;
                right = std::max(right, item.rect.GetMaxX());
                left = std::min(left, item.rect.x);
            }
            // For right alignment the last word must end at the width, and no word may stick out
            // on the left.
            EXPECT_NEAR(right, width, 0.01);
            EXPECT_GE(left, -0.01);
        }
        // Made one line again, the words stay apart.
        text.FormatLines(0, LineFormat::Join, LineAlignment::Left);
        // Join takes the breaks out again and gives back the exact source with its blanks.
        EXPECT_EQ(text.GetText(), source);
    }
}

TEST_F(RichTextTest, EveryCharacterStandsInTheMiddleOfItsCell)
{
    CRichText& text = AddText(u"W1i\U0001F600");
    // Four characters, as the pair takes one cell. Four cells of 20 with three gaps of 2 are 86
    // wide.
    EXPECT_DOUBLE_EQ(text.SpreadToCells(20, 2), 4 * 20 + 3 * 2);
    const std::vector<qv_rect> boxes = GetBoxes(text);
    // Cells begin 22 apart, so the middles lie at 10, 32, 54 and 76.
    for (std::size_t cell = 0; cell < 4; ++cell)
        EXPECT_NEAR(boxes[cell].GetCenter().x, 10 + 22 * double(cell), 1e-6) << cell;

    // What is no number would throw the letters about in the saved page.
    constexpr double nan = std::numeric_limits<double>::quiet_NaN();
    EXPECT_EQ(Tools::CodeOf([&] { text.SpreadToCells(nan, 0); }), Error::InvalidParam);
    EXPECT_EQ(Tools::CodeOf([&] { text.SetRunOffsets(std::vector<std::uint32_t>{1}, nan); }), Error::InvalidParam);
    // Both calls were refused before anything moved.
    EXPECT_EQ(GetBoxes(text), boxes);
}

TEST_F(RichTextTest, LineFeedsCountForUnderlinesAndLines)
{
    CRichText& text = AddText(u"ab\ncd ef");
    auto& path = static_cast<CPath&>(content->CreatePath());
    // The range ends before unit 5, so it covers b, the line feed, c and d. The line feed splits
    // it into two figures, one for each line.
    path.AddUnderline(text, 1, 5);
    ASSERT_EQ(path.GetFigureCount(), 2u);
    const std::vector<qv_rect> boxes = GetBoxes(text);
    const auto get_line = [&](std::uint32_t index) {
        const auto figure = path.GetFigure(index);
        return std::pair(figure->GetStartPoint().x, figure->GetSegment(0).GetEnd().x);
    };
    // The first figure runs below b alone, the second from the left of c to the right of d.
    EXPECT_NEAR(get_line(0).first, boxes[1].x, 1e-4);
    EXPECT_NEAR(get_line(0).second, boxes[1].GetMaxX(), 1e-4);
    EXPECT_NEAR(get_line(1).first, boxes[3].x, 1e-4);
    EXPECT_NEAR(get_line(1).second, boxes[4].GetMaxX(), 1e-4);

    std::vector<RCLine> lines;
    text.MakeLineBuilder(nullptr, &lines).Layout(true);
    ASSERT_EQ(lines.size(), 2u);
    // The line feed belongs to the line it ends, so the first line has three units and the second
    // begins at 3.
    EXPECT_EQ(lines[0].count, 3u);
    EXPECT_EQ(lines[1].first, 3u);
    // The last line has no line feed and closes with an item without text.
    EXPECT_EQ(lines[1].items.back().text, u"");
    EXPECT_GT(lines[1].items[0].rect.y, lines[0].items[0].rect.y) << "the y axis points down";
}

TEST_F(RichTextTest, GlyphsOfXPSKeepTheirCharacters)
{
    auto& style = static_cast<CTextStyle&>(MakeStyle(10));
    std::ifstream file("/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf", std::ios::binary);
    if (!file) GTEST_SKIP();
    // The glyph numbers below refer to this font file, so the style has to hold it first.
    style.LoadFontProgram(Tools::MakeStream(std::string(std::istreambuf_iterator<char>(file), {})));
    auto& text = Tools::Add<CRichText>(content->GetObjects());
    // Two letters with one glyph, one that is two em wide, and one that shows its own.
    text.AppendRun(MakeGlyphRun(style, u"fiab", "(2:1)100;101,200"));
    const std::vector<qv_rect> boxes = GetBoxes(text);
    // One glyph stands for f and i, yet each has its own box, and the boxes meet without a gap.
    EXPECT_NEAR(boxes[0].GetMaxX(), boxes[1].x, 1e-6);
    // XPS gives advances in hundredths of an em, so 200 at size 10 is 20.
    EXPECT_NEAR(boxes[2].width, 20, 1e-6);
    EXPECT_GT(boxes[3].width, 0);

    // Half a cluster can't keep its glyph; the others do.
    text.DeleteText(1, 1);
    EXPECT_EQ(text.GetText(), u"fab");
    EXPECT_NEAR(GetBoxes(text)[1].width, 20, 1e-6);
    text.InsertText(1, u"xy", nullptr);
    EXPECT_EQ(text.GetText(), u"fxyab");
    // The a is now at index 3 behind the two new letters and still 20 wide.
    EXPECT_NEAR(GetBoxes(text)[3].width, 20, 1e-6);
}

TEST_F(RichTextTest, RunsOfOneWordStandInTheOrderOfItsScript)
{
    // Replaces the content of the fixture, because this one needs the option for complex text.
    content = holder.CreateRichContent(500, 500, ContentOption::ComplexText);
    for (const bool is_right_to_left : {false, true}) {
        CRichText& text = AddText();
        ITextStyle& style = MakeStyle(10, u"DejaVu Sans");
        text.InsertText(0, u"אבגד xyz", &style);
        // Set after the letters were inserted with this style, but before it is cloned, so the
        // larger style has the same direction.
        style.SetRightToLeft(is_right_to_left);
        ITextStyle& large = style.Clone();
        large.SetFontSize(15);
        // The larger letters split both words: units 1 and 2 of the Hebrew one and the y of the
        // Latin one. The parts must still join up in the order of their script.
        text.SetStyle(1, 2, large);
        text.SetStyle(6, 1, large);
        const std::vector<qv_rect> boxes = GetBoxes(text);
        // Hebrew runs to the left whatever the main direction is: each letter ends where the one
        // before it begins. The Latin letters below run to the right.
        for (const int letter : {1, 2, 3}) EXPECT_NEAR(boxes[letter].GetMaxX(), boxes[letter - 1].x, 1e-3) << letter;
        for (const int letter : {6, 7}) EXPECT_NEAR(boxes[letter].x, boxes[letter - 1].GetMaxX(), 1e-3) << letter;
        // The main direction decides just the order of the two words. From right to left, the x
        // stands to the left of the Hebrew word.
        EXPECT_EQ(boxes[5].x < boxes[3].x, is_right_to_left);
        // One begins where the text stands, the other ends there.
        EXPECT_NEAR(is_right_to_left ? boxes[0].GetMaxX() : boxes[3].x, 0, 1e-3);
    }
}
