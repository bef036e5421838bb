// Selecting text and annotations.
#include "viewer/tools/ToolFixture.h"

using namespace Tools;

using SelectingText = ToolFixture;
using SelectingAnnots = ToolFixture;

/// "f" is a glyph for two letters, and capitals are Hebrew.
static const std::string Font = "/Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"
                                "/F2<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode 5 0 R>>>>";
// Must be the fifth string of a file that draws with F2, because the font refers to object 5. Code
// 66 becomes the two characters 0066 0069, "fi", and codes 41 to 43 become 05D0 to 05D2. The other
// ranges map to themselves.
static std::string MakeMap()
{
    const std::string map = "begincmap 1 begincodespacerange <00> <FF> endcodespacerange 4 beginbfrange"
                            " <20> <40> <0020> <41> <43> <05D0> <66> <66> <00660069> <67> <7A> <0067>"
                            " endbfrange endcmap";
    return MakeStreamObject("", map);
}

TEST_F(SelectingText, CopiesWhatIsMarked)
{
    // Pages are turned so that their text stands upright.
    const qv_matrix upright, turned(0, 1, -1, 0, 792, 0);
    for (const bool is_turned : {false, true}) {
        const std::string content = std::string(is_turned ? "0 1 -1 0 792 0 cm " : "") +
                                    "BT /F1 30 Tf 50 700 Td (Four green words) Tj /F2 30 Tf 0 -100 Td (f) Tj "
                                    "0 -100 Td (CBA 1995 ABC) Tj ET";
        Open({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
              "<</Type/Page/Parent 2 0 R/MediaBox[0 0 792 792]/Contents 4 0 R/Resources<<" + Font + ">>" +
                  (is_turned ? TurnedPage : "") + ">>",
              MakeStreamObject("", content), MakeMap()});
        const qv_matrix& matrix = is_turned ? turned : upright;
        auto& tool = Take<IToolTextSelect>(ToolKind::TextSelect);
        const auto select = [&](std::vector<qv_point> way) {
            // Ways are written for the upright page and turned by the same matrix as the content:
            // (53, 710) becomes (792 - 710, 53) = (82, 53). The square page keeps both inside.
            matrix.TransformPoints(way.data(), way.size());
            Drag(way);
            // The "-" tells no highlight at all from a highlight with empty text.
            return viewer->GetCanvas().GetHighlightText().value_or(u"-");
        };
        EXPECT_EQ(select({{53, 710}, {150, 710}, {275, 710}}), u"Four green words") << is_turned;
        EXPECT_EQ(TakeActivities(), "22 2 20 20 3 ");
        const qv_rect marked = viewer->GetCanvas().GetHighlightRegion()->GetBounds();
        qv_rect text(50, 695, 228, 26);
        text.Transform(matrix * GetPage()->GetDisplayMatrix(1, 0, 0, 0, 72));
        // The region has to meet the text and be larger than its box. How far it reaches beyond
        // stays open.
        EXPECT_TRUE(marked.Intersects(text) && marked.GetArea() > text.GetArea()) << is_turned;
        // Both letters of one glyph. A year stays readable, and the hand need not keep to the line.
        EXPECT_EQ(select({{51, 610}, {70, 610}, {56, 610}}), u"fi") << is_turned;
        // The letters read the same from both ends, so the digits alone show the order: a line
        // that was simply turned round would have 5991. The way climbs from 510 to 513 and ends
        // far behind the text.
        EXPECT_EQ(select({{53, 510}, {150, 512}, {400, 513}}), u"\u05D2\u05D1\u05D0 1995 \u05D0\u05D1\u05D2")
            << is_turned;
        // A click marks nothing, a double click a word.
        Click(qv_point(150, 710).Transformed(matrix));
        EXPECT_EQ(viewer->GetCanvas().GetHighlightText(), std::nullopt);
        Send(qv_point(150, 710).Transformed(matrix), Pointer::LeftDoubleClick);
        EXPECT_EQ(tool.GetSelectedText(), u"green");
        EXPECT_EQ(viewer->GetCanvas().GetHighlightText(), u"green");
    }
}

TEST_F(SelectingText, AKeyMarksTheWholePage)
{
    Show("", {}, "BT /F1 20 Tf 50 700 Td (One two) Tj 0 -24 Td (three) Tj ET", Font);
    Take<IToolTextSelect>(ToolKind::TextSelect);
    // Lines are joined by a carriage return and a line feed. Without Control the key isn't taken,
    // and the call returns false.
    EXPECT_TRUE(viewer->OnKey('A', KeyFlag::Pressed | KeyFlag::LeftControl));
    EXPECT_EQ(viewer->GetCanvas().GetHighlightText(), u"One two\r\nthree");
    EXPECT_FALSE(viewer->OnKey('A', KeyFlag::Pressed));
}

TEST_F(SelectingText, ColumnsAreReadOneByOne)
{
    // Each Td counts from the start of the line before, so the second column begins at x 50 + 250
    // = 300. "Beside it" is level with "One two", yet a way that stays in the left column must not
    // pick it up between "two" and "three".
    Show("", {},
         "BT /F1 20 Tf 50 700 Td (One two) Tj 0 -24 Td (three) Tj 250 24 Td (Beside it) Tj 0 -24 Td (more) Tj ET",
         Font);
    Take<IToolTextSelect>(ToolKind::TextSelect);
    Drag({{95, 706}, {90, 690}, {90, 682}});
    EXPECT_EQ(viewer->GetCanvas().GetHighlightText(), u"two\r\nthree");
}

TEST_F(SelectingText, ReadsLinesThatRunSideways)
{
    // The page is turned but its content is not, so lines run sideways or upside down on the
    // screen. The way is given in page coordinates, and the same one must mark the same text at
    // every angle.
    for (const char* page : {"", "/Rotate 90", "/Rotate 180", "/Rotate 270"}) {
        Show(page, {}, "BT /F1 30 Tf 50 700 Td (Four green) Tj 0 -100 Td (words here) Tj ET",
             "/Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>");
        auto& tool = Take<IToolTextSelect>(ToolKind::TextSelect);
        Drag({{55, 710}, {100, 650}, {185, 610}});
        EXPECT_EQ(tool.GetSelectedText(), u"Four green\r\nwords here") << page;
    }
}

TEST_F(SelectingText, FingersDragTheEnds)
{
    Show("", {}, "BT /F1 30 Tf 50 700 Td (Four green words) Tj ET",
         "/Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>");
    auto& tool = Take<IToolTextSelect>(ToolKind::TextSelect);
    // A finger marks a word with a single tap, where a mouse needs a double click. A tap on an
    // empty place clears it again.
    Click({150, 710}, Pointer::Touch);
    EXPECT_EQ(tool.GetSelectedText(), u"green");
    // The handle stands below the end of the word.
    Drag({{202, 690}, {230, 690}, {275, 690}}, Pointer::Touch);
    EXPECT_EQ(tool.GetSelectedText(), u"green words");
    Click({300, 400}, Pointer::Touch);
    EXPECT_EQ(tool.GetSelectedText(), u"");
}

// The second square overlaps the first and is hidden by /F 2. The highlight has two pieces, from
// 580 to 600 and from 500 to 520, with a gap between them inside of its rectangle.
static const std::vector<std::string> Shapes{
    "<</Subtype/Square/Rect[100 100 200 150]/C[1 0 0]/BS<</W 4>>>>",
    "<</Subtype/Square/Rect[150 120 250 170]/C[0 0 1]/F 2>>",
    "<</Subtype/Stamp/Rect[300 300 400 350]>>",
    "<</Subtype/Highlight/Rect[100 500 300 600]/QuadPoints[100 600 300 600 100 580 300 580"
    " 100 520 300 520 100 500 300 500]>>",
};

TEST_F(SelectingAnnots, MovesAllThatIsSelected)
{
    for (const char* page : {"", TurnedPage}) {
        Show(page, Shapes);
        auto& tool = Take<IToolAnnot>(ToolKind::Annot);
        tool.SetMultiSelect(true);
        // Hosts place their buttons beside what is selected, before it is drawn.
        qv_rect told;
        // Takes the rectangle at the moment the selection is announced, not after the click, so it
        // has to be right by then.
        answer = [&](ViewerEvent&, std::uint32_t activity) {
            if (activity == IToolAnnot::Begun) told = tool.GetSelectionRect();
        };
        // The hidden one lies above.
        Click({180, 140});
        ASSERT_EQ(tool.GetSelectedCount(), 1u) << page;
        EXPECT_EQ(TakeActivities(), "5 2 ");
        qv_rect expected(100, 100, 100, 50);
        expected.Transform(GetPage()->GetDisplayMatrix(1, 0, 0, 0, 72));
        ExpectNear(told, expected);
        // Between the pieces of marked text there is nothing.
        Click({200, 550}, Pointer::Control);
        EXPECT_EQ(tool.GetSelectedCount(), 0u);
        EXPECT_EQ(TakeActivities(), "4 ");
        // The frame begins on an empty place and reaches to (420, 360). It takes in the first
        // square and the stamp, leaves out the hidden square, and ends below the highlight, which
        // begins at y 500.
        Drag({{80, 80}, {90, 90}, {420, 360}});
        EXPECT_EQ(tool.GetSelectedCount(), 2u);
        TakeActivities();
        // From (180, 140) to (210, 180) is 30 to the right and 40 up, so both selected ones move
        // by that: 100 becomes 130 and 140, the stamp's 300 becomes 330 and 340. The hidden square
        // keeps its place.
        Drag({{180, 140}, {190, 150}, {210, 180}});
        EXPECT_EQ(TakeActivities(), "31 3 ");
        ExpectNear(GetRect(0), {130, 140, 100, 50});
        ExpectNear(GetRect(1), {150, 120, 100, 50}, 0.1);
        ExpectNear(GetRect(2), {330, 340, 100, 50});
        // The moved square's left border, 4 wide, runs from x 130 to 134. This point lies in its
        // middle, so the new place has also been drawn.
        EXPECT_EQ(GetColor({132, 160}), (std::vector<int>{255, 0, 0})) << page;
    }
}

TEST_F(SelectingAnnots, StayUnderThePointerWhileThePageMoves)
{
    Show("", Shapes);
    viewer->GetCanvas().SetZoom(2);
    viewer->GetCanvas().SetScrollPosition(0, 1200);
    DrawView(*viewer);
    Take<IToolAnnot>(ToolKind::Annot);
    Click({150, 125});
    // Taken before scrolling. Every message below comes from this one place on the screen, 10
    // pixels lower, so whatever moves the square comes from the page moving under a still pointer.
    const qv_point press = ToView({150, 125});
    const auto send = [&](std::uint32_t message) {
        viewer->OnMouse(std::int32_t(press.x), std::int32_t(press.y) + 10, message);
    };
    send(Pointer::LeftPress);
    send(Pointer::Move);
    viewer->GetCanvas().SetScrollPosition(0, 1000);
    send(Pointer::Wheel | 1);
    send(Pointer::LeftRelease);
    const double moved = ToView({150, 125}).y - press.y;
    EXPECT_GT(moved, 150);
    // At zoom 2 and 96 pixels to the inch, a pixel is 72 / 192 = 0.375 points. Scrolling back by
    // 200 pixels thus lifts the square by 75 points, to y 175.
    ExpectNear(GetRect(0), {100, 100 + moved * 0.375, 100, 50});
}

TEST_F(SelectingAnnots, TheHostRefusesAndDeletes)
{
    Show("", Shapes);
    auto& tool = Take<IToolAnnot>(ToolKind::Annot);
    Click({120, 120});
    std::uint32_t refused = IToolAnnot::Move;
    answer = [&](ViewerEvent& event, std::uint32_t activity) {
        if (activity == refused) event.Cancel();
    };
    Drag({{150, 120}, {160, 130}, {200, 200}});
    ExpectNear(GetRect(0), {100, 100, 100, 50}, 0.1);
    refused = IToolAnnot::SelectionChanged;
    // The click on the stamp would change the selection. The host refuses, so the square stays
    // selected.
    Click({350, 320});
    ASSERT_EQ(tool.GetSelectedCount(), 1u);
    EXPECT_EQ(tool.GetSelected(0)->GetType(), AnnotationType::Square);
    TakeActivities();
    // What was deleted can't be dragged any more.
    GetPage()->GetAnnots()->RemoveItem(*tool.GetSelected(0));
    // The handler still refuses SelectionChanged, yet the selection must end up empty, because its
    // annotation is gone.
    Drag({{150, 120}, {160, 130}, {200, 200}});
    EXPECT_EQ(tool.GetSelectedCount(), 0u);
    EXPECT_EQ(TakeActivities(), "4 ");
}
