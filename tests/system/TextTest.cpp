/*
 * Follows text from the font to the painted letter. Faces are found by family or loaded from
 * bytes, and their measures are compared with known numbers or with sums of advances. On top of
 * them come the steps of a layout: direction and joining of letters, places where lines may end,
 * breaking into lines, and the way between points and positions. Two small sinks record what a
 * layout draws, so that fonts, effects and underlines can be checked without pixels. Many
 * expectations depend on the fonts installed, such as the one found for Arial.
 */
#include "base/Unicode.h"
#include "fonts/matching/SystemFaces.h"
#include "system/drawing/Shapes.h"
#include "system/text/MemoryFonts.h"

#include <gtest/gtest.h>

using namespace QV;
using namespace QV::Text;

namespace {

FacePtr FindFace(const char16_t* family, StyleWord style = RegularStyle)
{
    SFontChoice choice{family, style};
    return OS::FindSystemFont(choice);
}

// Adds up advances in font units and scales the sum at the end: 1024 units of 2048 at size 10 give
// a width of 5. It takes each UTF-16 unit for a character and knows no joining, so it suits only
// simple text without surrogate pairs.
double Measure(const FacePtr& face, std::u16string_view text, double size)
{
    double width = 0;
    for (const char16_t unit : text) width += face->GetAdvance(face->GetGlyph(unit));
    return width * size / face->GetMetrics().units_per_em;
}

// The height of 1000 leaves room for all lines used here, so only the width shapes the result.
ISmartPtr<Layout> MakeLayout(std::u16string text, double width, const Format& format = {{u"Arial"}, nullptr, 10})
{
    return MakeRef<Layout>(std::move(text), format, width, 1000, OS::GetSystemFaces());
}

TEST(Text, TellsTheMeasuresOfAFace)
{
    const FacePtr arial = FindFace(u"Arial");
    ASSERT_TRUE(arial);
    // The family is found whatever the case of its letters, and as the same face object, not an
    // equal one.
    EXPECT_EQ(arial, FindFace(u"arial"));
    const FontMetrics& metrics = arial->GetMetrics();
    EXPECT_EQ(metrics.units_per_em, 2048u);
    EXPECT_EQ(metrics.ascent, 1854);
    EXPECT_EQ(metrics.descent, 434);
    EXPECT_EQ(metrics.line_gap, 67);

    const GlyphMetrics h = arial->GetGlyphMetrics(arial->GetGlyph('H'));
    EXPECT_EQ(h.advance_width, arial->GetAdvance(arial->GetGlyph('H')));
    // For vertical text a letter takes the full height from ascent to descent, 1854 + 434 = 2288.
    // H stands on the baseline and is 1409 high, so the space below it is just the descent of 434.
    EXPECT_EQ(h.advance_height, 1854 + 434);
    EXPECT_EQ(h.vertical_origin - h.top_bearing, 1409);
    EXPECT_EQ(h.bottom_bearing, 434);
    const qv_rect outline = arial->GetOutline(arial->GetGlyph('H')).GetBounds();
    // Outlines are scaled to an em of 1 with y pointing up, so the top of H is at 1409 / 2048,
    // about 0.688.
    EXPECT_NEAR(outline.GetMaxY(), 1409 / 2048.0, 1e-6);
    EXPECT_NEAR(outline.x, h.left_bearing / 2048.0, 1e-6);
    // A simulated bold letter is 1 % of the em larger on each side, and its hole smaller.
    const FacePtr bold = Face::Create(arial->GetData(), 0, SimulatedBold);
    const std::uint16_t o = arial->GetGlyph('o');
    const Drawing::Geometry &thin = arial->GetOutline(o), &thick = bold->GetOutline(o);
    EXPECT_NEAR(thick.GetBounds().width, thin.GetBounds().width + 0.02, 0.001);
    EXPECT_GT(Drawing::GetArea(thick, 0.001), Drawing::GetArea(thin, 0.001) * 1.1);
    // The hole of the letter has to survive the thickening, so its middle stays unfilled.
    EXPECT_FALSE(Drawing::FillContainsPoint(thick, thin.GetBounds().GetCenter()));
    EXPECT_EQ(arial->GetGlyph(0x4E00), 0);
    EXPECT_FALSE(OS::CreateFontFaceFromStream(CreateMemoryStream()));

    const FacePtr mincho = FindFace(u"MS Mincho");
    // A corner bracket has a form of its own for vertical text, while an ideograph keeps its
    // glyph.
    const std::uint16_t bracket = mincho->GetGlyph(0x300C);
    EXPECT_NE(mincho->GetVerticalGlyph(bracket), bracket);
    EXPECT_EQ(mincho->GetVerticalGlyph(mincho->GetGlyph(0x4E00)), mincho->GetGlyph(0x4E00));
}

TEST(Text, KeepsFontsOfDocumentsApart)
{
    // Both collections use the same name for different fonts, and neither may answer with the font
    // of the other.
    const FontData sans = FindFace(u"Arial")->GetData(), serif = FindFace(u"Times New Roman")->GetData();
    const auto first = MakeRef<MemoryFonts>(), second = MakeRef<MemoryFonts>();
    EXPECT_FALSE(first->GetFontFace("F1"));
    first->AddFont("F1", sans);
    second->AddFont("F1", serif);
    const FacePtr face = first->GetFontFace("F1");
    ASSERT_TRUE(face);
    EXPECT_EQ(face, first->GetFontFace("F1"));
    EXPECT_NE(face, first->GetFontFace("F1", SimulatedOblique));
    EXPECT_NE(face->GetAdvance(face->GetGlyph('a')), second->GetFontFace("F1")->GetAdvance(face->GetGlyph('a')));
    // Adding under a name that is taken replaces the font for later requests. The face handed out
    // before keeps the bytes it was made from, as the last check shows.
    first->AddFont("F1", serif);
    EXPECT_EQ(first->GetFontFace("F1")->GetAdvance(5), second->GetFontFace("F1")->GetAdvance(5));
    EXPECT_EQ(face->GetData().bytes.data(), sans.bytes.data());
}

TEST(Text, ShapesWhatStandsBesideEachOther)
{
    const FacePtr face = FindFace(u"DejaVu Sans");
    std::vector<std::uint8_t> levels;
    // Hebrew between Latin letters; beh, alef: joined.
    const std::u16string text = u"ab \u05D0\u05D1 c \u0628\u0627";
    EXPECT_TRUE(OS::HasRightToLeft(text, false, &levels));
    // One level for each unit: even runs from left to right, odd from right to left. The space
    // between two runs takes the level of the surrounding text, 0.
    EXPECT_EQ(levels, (std::vector<std::uint8_t>{0, 0, 0, 1, 1, 0, 0, 0, 1, 1}));
    std::vector<std::uint32_t> clusters;
    for (const ShapedGlyph& glyph : ShapeText(*face, text, levels)) {
        clusters.push_back(glyph.cluster);
        const bool is_beh = glyph.cluster == 8;
        // Before alef, beh takes a joined form, so it must not come out as the glyph that the
        // character has by itself.
        EXPECT_FALSE(is_beh && glyph.glyph == face->GetGlyph(0x0628)) << "not joined";
    }
    // Glyphs come in the order in which they are seen, so units 3 and 4 and units 8 and 9 change
    // places, while the Latin letters stay.
    EXPECT_EQ(clusters, (std::vector<std::uint32_t>{0, 1, 2, 4, 3, 5, 6, 7, 9, 8}));
    EXPECT_FALSE(OS::HasRightToLeft(u"abc", true, &levels));
    // Within text that runs from right to left, at level 1, Latin letters rise to the next even
    // level, 2. The result is still false, as none of the text itself runs that way.
    EXPECT_EQ(levels, (std::vector<std::uint8_t>{2, 2, 2}));

    const std::uint8_t nested[] = {1, 2, 2, 1};
    // The highest level is turned round first, which gives 0, 2, 1, 3, and then everything from
    // level 1 up, which gives 3, 1, 2, 0. The inner pair is turned twice and so reads forwards.
    EXPECT_EQ(GetVisualOrder(nested), (std::vector<std::uint32_t>{3, 1, 2, 0}));
}

TEST(Text, LinesEndBetweenWords)
{
    // A stroke for each place where a line may end.
    const std::u16string cases[] = {u"ab  |cd",
                                    u"a-|b",
                                    u"a\t|b\n|c",
                                    u"for |1,299.50 |€ |on |24.12.2026 |at |10:30",
                                    u"now |25\u00A0km |far",
                                    u"你|好|吗",
                                    u"「東|京」|で、|す。",
                                    u"die |Straßenbahn-|Haltestelle, |„hier“",
                                    u"a |\U0001F600 |b",
                                    u"x |\xD83D"};
    // Each case is its own expectation: the strokes are taken out, and found puts one back before
    // each unit that may begin a line. The start of the text never gets one, whatever its flag
    // says.
    for (const std::u16string& shown : cases) {
        std::u16string text = shown, found;
        std::erase(text, u'|');
        const std::vector<Boundary> boundaries = GetBoundaries(text);
        for (std::size_t unit = 0; unit < text.size(); ++unit) {
            if (unit > 0 && boundaries[unit].may_break_line) found += u'|';
            found += text[unit];
        }
        EXPECT_EQ(found, shown);
    }
}

TEST(Text, BreaksLines)
{
    const FacePtr arial = FindFace(u"Arial");
    // The width fits the first two words exactly, so the two spaces after them hang over the edge
    // instead of pushing a word down.
    const auto layout = MakeLayout(u"Three short  words\nend\n", Measure(arial, u"Three short", 10));
    const auto& lines = layout->GetLines();
    ASSERT_EQ(lines.size(), 4u);
    const double line_height = 10 * (1854 + 434 + 67) / 2048.0;
    // First unit, length, trailing blanks and line break, where the break also counts as trailing.
    // The first line ends by wrapping and so has no break; the text ends with one, so an empty
    // fourth line starts at 23.
    const std::array<std::uint32_t, 4> expected[] = {{0, 13, 2, 0}, {13, 6, 1, 1}, {19, 4, 1, 1}, {23, 0, 0, 0}};
    for (std::size_t index = 0; index < lines.size(); ++index) {
        const Layout::Line& line = lines[index];
        EXPECT_EQ((std::array{line.first, line.length, line.trailing_length, line.break_length}), expected[index]);
        EXPECT_NEAR(line.top, line_height * double(index), 1e-6);
        // The baseline is measured from the top of its own line, not of the layout, and so is the
        // same for all four. The line gap lies above the letters: 10 * 1921 / 2048 is about 9.38.
        EXPECT_NEAR(line.baseline, 10 * (1854 + 67) / 2048.0, 1e-6);
    }
    EXPECT_NEAR(layout->GetMetrics().width, Measure(arial, u"Three short", 10), 1e-4);
    // Only the full width counts the blanks at the end of a line.
    EXPECT_NEAR(layout->GetMetrics().full_width, Measure(arial, u"Three short  ", 10), 1e-4);
    EXPECT_NEAR(layout->GetMetrics().height, 4 * line_height, 1e-6);

    // A word that is too long is broken where it must be, or cut.
    EXPECT_EQ(MakeLayout(u"mmmmmmmmmm", Measure(arial, u"mmm", 10))->GetLines().size(), 4u);
    Format cut{{u"Arial"}, nullptr, 10};
    cut.wraps = false;
    cut.has_ellipsis = true;
    // Six letters and the ellipsis fit into 60; a seventh letter would not.
    EXPECT_NEAR(MakeLayout(u"mmmmmmmmmm", 60, cut)->GetMetrics().width, Measure(arial, u"mmmmmm\u2026", 10), 1e-4);
    // Even an empty text has one line, where a caret can stand.
    EXPECT_EQ(MakeLayout(u"", 60)->GetMetrics().line_count, 1u);
}

TEST(Text, FindsCaretsByPointAndByPosition)
{
    Format right_to_left{{u"DejaVu Sans"}, nullptr, 10};
    right_to_left.is_right_to_left = true;
    const Format left_to_right{{u"DejaVu Sans"}, nullptr, 10};
    // A letter with an accent, a ligature, Hebrew with a number, an emoji, a line break.
    const std::u16string text = u"e\u0301fi \u05D0\u05D1 12 \u05D2 x\U0001F600y\n\u05D3 z";
    // The narrow width forces wrapping, so the same rules are tried on one long line and on
    // several, in both directions.
    for (const Format& format : {left_to_right, right_to_left})
        for (const double width : {1000.0, 40.0}) {
            const auto layout = MakeLayout(text, width, format);
            std::uint32_t position = 0;
            // Cells have to follow each other without gaps. A cell of length 0 would keep this
            // loop running for ever, hence the assertion.
            while (position < text.size()) {
                const Layout::Cell cell = layout->HitTestPosition(position);
                EXPECT_EQ(cell.first, position);
                ASSERT_GT(cell.length, 0u);
                position += cell.length;
                if (text[cell.first] == '\n') continue;
                const bool is_odd = cell.bidi_level & 1;
                const double quarter = cell.box.width / 4, y = cell.box.y + 1;
                // In a cell with an odd level the leading edge is on the right. With x = 20 and a
                // width of 8, the leading half is hit at 26, but at 22 in a cell that runs from
                // left to right.
                const Layout::Hit leading = layout->HitTestPoint({cell.box.x + quarter * (is_odd ? 3 : 1), y});
                EXPECT_EQ(leading.cell.first, cell.first);
                EXPECT_FALSE(leading.is_trailing);
                EXPECT_TRUE(leading.is_inside);
                EXPECT_TRUE(layout->HitTestPoint({cell.box.x + quarter * (is_odd ? 1 : 3), y}).is_trailing);
            }
            // The end of the text is a valid position too, with a cell of no width. Position 1 is
            // the accent, which belongs to the cell of its letter.
            EXPECT_EQ(layout->HitTestPosition(position).box.width, 0);
            EXPECT_EQ(layout->HitTestPosition(1).first, 0u);
        }
    // What is selected from Latin into Hebrew letters lies apart.
    EXPECT_EQ(MakeLayout(u"ab \u05D0\u05D1\u05D2", 1000, left_to_right)->GetRangeRectangles(1, 4).size(), 2u);
}

TEST(Text, FindsFontsForAllCharacters)
{
    struct Faces final : LayoutSink {
        void DrawRun(const qv_point&, const GlyphRun& run, IRefObject* effect) override
        {
            // Glyph 0 would mean that a character was left without a font.
            for (const std::uint16_t glyph : run.glyphs) has_missing |= glyph == 0;
            runs.emplace_back(run.face, effect);
        }
        void DrawLine(const qv_rect& line, IRefObject*) override { underlined = line.width; }
        bool has_missing = false;
        double underlined = 0;
        std::vector<std::pair<FacePtr, IRefObject*>> runs;
    } faces;
    const auto layout = MakeLayout(u"a\u65E5\u672C\u0E01", 1000);
    // Any counted object serves as an effect: the layout passes it on to the sink, where it is
    // only compared.
    const auto effect = MakeRef<MemoryFonts>();
    layout->SetStyle(0, 1, {.underline = true, .effect = ISmartPtr<IRefObject>(effect)});
    layout->Draw(faces, {});
    EXPECT_FALSE(faces.has_missing);
    // How many runs follow depends on whether one installed font has both the ideographs and the
    // Thai letter.
    ASSERT_GE(faces.runs.size(), 2u);
    EXPECT_EQ(faces.runs[0], std::pair(FindFace(u"Arial"), static_cast<IRefObject*>(effect.Get())));
    EXPECT_NE(faces.runs[1].first, faces.runs[0].first);
    EXPECT_NEAR(faces.underlined, Measure(FindFace(u"Arial"), u"a", 10), 1e-4);
}

TEST(Text, TheLastStyleCountsWhereSeveralMeet)
{
    struct Effects final : LayoutSink {
        void DrawRun(const qv_point&, const GlyphRun& run, IRefObject* effect) override
        {
            // One entry for each glyph makes the result independent of how the layout divides its
            // runs.
            for (std::size_t glyph = 0; glyph < run.glyphs.size(); ++glyph) found.push_back(effect);
        }
        void DrawLine(const qv_rect&, IRefObject* effect) override { underlined.push_back(effect); }
        std::vector<IRefObject*> found, underlined;
    } effects;
    const ISmartPtr<IRefObject> a = MakeRef<MemoryFonts>(), b = MakeRef<MemoryFonts>();
    const auto layout = MakeLayout(u"abcdef", 1000);
    // The second number is the end, not a length, and may lie beyond the text: 1 and 2 below
    // change only the letter b.
    layout->SetStyle(0, 9, {.effect = a});
    layout->SetStyle(1, 2, {.effect = b});
    // A style without an effect leaves the earlier one in place, so d keeps the first effect until
    // the next call changes e and f. The underline is therefore drawn in two parts.
    layout->SetStyle(3, 9, {.underline = true});
    layout->SetStyle(4, 9, {.effect = b});
    layout->Draw(effects, {});
    EXPECT_EQ(effects.found, (std::vector{a.Get(), b.Get(), a.Get(), a.Get(), b.Get(), b.Get()}));
    EXPECT_EQ(effects.underlined, (std::vector{a.Get(), b.Get()}));
}

TEST(Text, TranslucentLettersDoNotDarkenEachOther)
{
    const FacePtr face = FindFace(u"Arial");
    GlyphRun run;
    run.face = face;
    run.em_size = 60;
    run.glyphs.assign(2, face->GetGlyph(u'M'));
    // An M of size 60 is much wider than 20, so the two letters overlap.
    run.advances = {20, 20};
    const auto bitmap = Drawing::Bitmap::Create({100, 60});
    const Drawing::TargetPtr target = Drawing::Target::CreateForBitmap(bitmap);
    target->Clear({1, 1, 1, 1});
    DrawGlyphRun(*target, {5, 50}, run, *Drawing::Brush::CreateSolid({0, 0, 0, 0.5f}));
    int darkest = 255;
    for (int y = 0; y < 60; ++y)
        for (int x = 0; x < 100; ++x) darkest = std::min(darkest, int(bitmap->GetPixels(y)[x] & 255));
    // Black at half opacity over white gives 127. Where letters were painted one after the other,
    // the overlap would sink to about 64.
    EXPECT_NEAR(darkest, 127, 1);
}

TEST(Text, ReadsFilesOfInstalledFonts)
{
    const StreamPtr file = CreateMemoryStream(), nearest = CreateMemoryStream();
    std::uint32_t index = 0;
    ASSERT_TRUE(OS::ReadSystemFontFile({u"Courier New"}, *file, index));
    EXPECT_FALSE(OS::ReadSystemFontFile({u"Nobody has this"}, *file, index));
    // The failed search in between was given the same stream, which must still hold the font found
    // first.
    const FontData data = OS::GetFontData(file);
    EXPECT_TRUE(Face::Create(data));
    // The classification of Liberation Mono.
    const std::uint8_t panose[] = {2, 7, 4, 9, 2, 2, 5, 2, 4, 4};
    ASSERT_TRUE(OS::ReadFontFileByPanose(panose, *nearest, index));
    const FacePtr face = OS::CreateFontFaceFromStream(nearest, index);
    ASSERT_TRUE(face);
    // Equal widths of i and m show that the classification led to a font with fixed pitch.
    EXPECT_EQ(face->GetAdvance(face->GetGlyph('i')), face->GetAdvance(face->GetGlyph('m')));

    // Control characters count as supported. The result is in UTF-16 units, so the emoji below
    // adds 2.
    EXPECT_EQ(OS::CountSupportedChars(u"a\tb\r\n", {u"Arial"}), 5u);
    EXPECT_EQ(OS::CountSupportedChars(u"a\U0001F600", {u"DejaVu Sans"}), 3u);
    EXPECT_EQ(OS::CountSupportedChars(u"a", {u"Nobody has this"}), 0u);
}

} // namespace
