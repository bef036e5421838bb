// Marks, parts of pages and pictures of them, and boxes with text.
#include "viewer/tools/ToolFixture.h"

#include "graphics/appearance/controls/TextEditor.h"
#include "platform/graphics/BitmapData.h"
#include "platform/text/TextBox.h"

using namespace Tools;

using AreaTools = ToolFixture;

/// On the page as it is shown.
static qv_rect ToShown(IPageEx& page, qv_rect rect)
{
    // The tests write places in page units, and this brings them into the turned space in which
    // the tools' rects are compared.
    rect.Transform(page.GetDisplayMatrix(1, 0, 0, 0, 72));
    return rect;
}

// The drag ends at 900,900, but the expected rect ends at 300 + 300 = 600 and 300 + 480 = 780, so
// the end point is held to the page.
TEST_F(AreaTools, ShapesAreDraggedWithinThePage)
{
    Show(TurnedPage);
    auto& tool = Take<IToolTracker>(ToolKind::Tracker);
    tool.SetShape(TrackerShape::Ellipse);
    qv_rect dragged;
    answer = [&](ViewerEvent&, std::uint32_t activity) {
        if (activity == IToolTracker::Completed) dragged = qv_rect(tool.GetStartPoint(), tool.GetEndPoint());
    };
    Drag({{300, 300}, {400, 400}, {900, 900}});
    EXPECT_EQ(TakeActivities(), "2 10 10 3 4 ");
    ExpectNear(dragged, ToShown(*GetPage(), {300, 300, 300, 480}), 4);
    EXPECT_EQ(CodeOf([&] { tool.SetShape(TrackerShape::Line); }), Error::InvalidUse);
}

// Where a drag starts decides what it does: on free ground it makes a mark, on a mark it moves
// that one. TakeActivities yields the codes since its last call, so each string belongs to the
// gestures just before it.
TEST_F(AreaTools, MarksAreMadeMovedAndLost)
{
    Show(TurnedPage);
    auto& tool = Take<IToolRectMark>(ToolKind::RectMark);
    tool.SetCreationEnabled(true);
    Drag({{100, 100}, {150, 150}, {200, 200}});
    EXPECT_EQ(TakeActivities(), "2 54 53 ");
    ExpectNear(tool.GetRect(0), ToShown(*GetPage(), {100, 100, 100, 100}), 4);
    Drag({{150, 150}, {200, 200}, {250, 250}});
    EXPECT_EQ(TakeActivities(), "55 ");
    ExpectNear(tool.GetRect(0), ToShown(*GetPage(), {200, 200, 100, 100}), 4);
    tool.AddRect(ToShown(*GetPage(), {400, 400, 50, 50}));
    Click({425, 425});
    EXPECT_EQ(tool.GetSelected(), 1);
    // The selected mark had index 1 and moves down to 0 when the first one goes, so the selection
    // has to follow the mark and not the number.
    tool.RemoveRect(0);
    EXPECT_EQ(tool.GetSelected(), 0);
    // The host removes it while it is dragged.
    TakeActivities();
    Send({425, 425}, Pointer::LeftPress);
    Send({450, 450}, Pointer::Move);
    // This was the last mark, so the release finds nothing to move. It must cope with that, and
    // ends with 4 instead of the 55 of a finished move.
    tool.RemoveRect(0);
    Send({450, 450}, Pointer::LeftRelease);
    EXPECT_EQ(TakeActivities(), "4 ");
    EXPECT_EQ(tool.GetRectCount(), 0u);
}

// A click and a drag without width, where x stays at 100, both end with code 4. The drag with two
// extents ends with 3.
TEST_F(AreaTools, APartOfThePageIsChosen)
{
    Show("/Rotate 90");
    auto& tool = Take<IToolCropper>(ToolKind::Cropper);
    Click({300, 300});
    EXPECT_EQ(TakeActivities(), "5 2 4 ");
    EXPECT_EQ(tool.GetPageIndex(), -1);
    Drag({{100, 100}, {100, 300}, {100, 500}});
    EXPECT_EQ(TakeActivities(), "5 2 4 ");
    Drag({{100, 100}, {300, 300}, {500, 600}});
    EXPECT_EQ(TakeActivities(), "5 2 3 ");
    ExpectNear(tool.GetCropRect(), ToShown(*GetPage(), {100, 100, 400, 500}));
    // One edge.
    Drag({{500, 350}, {520, 350}, {550, 350}});
    // 500 is the right edge (100 + 400) and 350 the middle of its height (100 + 500 / 2). Dragged
    // to 550, it widens 400 to 450 and leaves the rest.
    ExpectNear(tool.GetCropRect(), ToShown(*GetPage(), {100, 100, 450, 500}));
}

TEST_F(AreaTools, PicturesShowWhatTheViewShows)
{
    const std::string content = "1 0 0 rg 100 100 100 50 re f 0 0 1 rg 200 100 50 100 re f";
    for (const std::uint32_t rotation : {0, 90, 180, 270}) {
        Show("/Rotate 90", {}, content);
        viewer->GetCanvas().SetRotation(rotation);
        DrawView(*viewer);
        auto& tool = Take<IToolSnapshot>(ToolKind::Snapshot);
        Drag({{90, 90}, {200, 90}, {270, 90}});
        EXPECT_EQ(TakeActivities(), "2 4 ") << "a line has no picture";
        Drag({{90, 90}, {200, 200}, {270, 210}});
        EXPECT_EQ(TakeActivities(), "2 15 ");
        // The picture is made while the tool is active, but the view is drawn after the tool is
        // put away, so that nothing it paints over the page gets into the comparison.
        const auto picture = tool.CreateBitmap();
        viewer->SetTool(ToolKind::None);
        const auto view = DrawView(*viewer);
        qv_rect area(90, 90, 180, 120);
        // Both corners are brought to view pixels and the rect is built anew, since a turn can
        // swap width and height and make another corner the origin.
        area = qv_rect(ToView(area.GetOrigin()), ToView({270, 210}));
        EXPECT_NEAR(picture->GetWidth(), area.width, 2);
        EXPECT_NEAR(picture->GetHeight(), area.height, 2);
        // One place for each colour: 150,125 is in the red box, 225,180 in the blue one, and
        // 150,180 is above the red and left of the blue, on blank paper. Sizes alone wouldn't
        // reveal a picture that is upside down.
        for (const qv_point& place : {qv_point(150, 125), qv_point(225, 180), qv_point(150, 180)}) {
            const qv_point seen = ToView(place), there = seen - area.GetOrigin();
            const std::uint8_t* expected = view->GetRow(std::uint32_t(seen.y)) + std::size_t(seen.x) * 3;
            const std::uint8_t* pixel = picture->GetRow(std::uint32_t(there.y)) + std::size_t(there.x) * 3;
            EXPECT_EQ(std::vector<int>(pixel, pixel + 3), std::vector<int>(expected, expected + 3)) << rotation;
        }
    }
}

TEST_F(AreaTools, TheLensMagnifiesWhatItsFrameShows)
{
    Show("", {}, "1 0 0 rg 300 300 20 20 re f");
    auto& tool = Take<IToolLens>(ToolKind::Lens);
    tool.SetLensSize(200, 100);
    Click({310, 310});
    EXPECT_EQ(TakeActivities(), "13 13 2 ");
    // At 0.75 units a pixel, 200 pixels are 150 units, and twice the size leaves 75 by 37.5 in the
    // frame. Centred on 310,310 it begins at 310 - 37.5 = 272.5 and 310 - 18.75 = 291.25.
    ExpectNear(tool.GetLensRect(), ToShown(*GetPage(), {272.5, 291.25, 75, 37.5}), 1);
    // 20 units are 53 pixels at twice the size.
    const auto picture = tool.CreateBitmap();
    // The middle byte is green, which is 0 in red and 255 in white, whether red or blue is stored
    // first.
    const auto is_red = [&](std::uint32_t x, std::uint32_t y) { return picture->GetRow(y)[x * 3 + 1] == 0; };
    EXPECT_EQ(picture->GetWidth(), 200u);
    // The square reaches about 27 pixels to each side of the middle, from 73 to 127, so 80 and 120
    // are inside it and 70 and 130 are not.
    EXPECT_TRUE(is_red(100, 50) && is_red(80, 50) && is_red(120, 50));
    EXPECT_FALSE(is_red(70, 50) || is_red(130, 50));
    // Small pages are magnified until they fill it.
    tool.SetLensSize(2000, 100);
    EXPECT_NEAR(tool.GetMagnification(), 2000 * 0.75 / 612, 0.01);
}

TEST_F(AreaTools, ABoxIsDrawnAndTypedInto)
{
    Show("/Rotate 90");
    auto& tool = Take<IToolTextBox>(ToolKind::TextBox);
    const auto box = CApp::Instance().GetFactory().CreateXHTMLTextBox();
    // The tool asks for a box with Wanted, and the host hands one over within the event. The drag
    // then ends with an editor in place.
    answer = [&](ViewerEvent&, std::uint32_t activity) {
        if (activity == IToolTextBox::Wanted) tool.SetTextBox(box.Get());
    };
    Drag({{100, 100}, {300, 300}, {300, 400}});
    EXPECT_EQ(TakeActivities(), "2 48 ");
    ASSERT_TRUE(tool.GetEditor());
    EXPECT_FALSE(document->GetProperties().IsModified());
    tool.GetEditor()->InsertText(u"Typed at once");
    EXPECT_TRUE(document->GetProperties().IsModified());
    EXPECT_EQ(box->GetRichText()->GetText(), u"Typed at once");
    ExpectNear(tool.GetRect(), ToShown(*GetPage(), {100, 100, 200, 300}));
    DrawView(*viewer);
    // By a corner.
    Drag({{300, 400}, {350, 420}, {400, 500}});
    EXPECT_EQ(TakeActivities(), "49 ");
    ExpectNear(tool.GetRect(), ToShown(*GetPage(), {100, 100, 300, 400}));
    Click({550, 700});
    EXPECT_EQ(TakeActivities(), "3 ");
    // A click beside the box is reported, but the editor stays until the host takes the box away.
    EXPECT_TRUE(tool.GetEditor());
    tool.SetTextBox(nullptr);
    EXPECT_FALSE(tool.GetEditor());
    // A click is enough for one of usual size.
    DrawView(*viewer);
    Click({200, 200});
    EXPECT_EQ(TakeActivities(), "2 48 ");
    EXPECT_TRUE(
        tool.GetRect().ContainsPoint(qv_point(200, 202).Transformed(GetPage()->GetDisplayMatrix(1, 0, 0, 0, 72))));
    tool.SetTextBox(nullptr);
    // What was typed last is the host's before the tool goes.
    tool.SetTextBox(box.Get());
    tool.GetEditor()->InsertText(u", and late");
    std::u16string taken;
    answer = [&](ViewerEvent&, std::uint32_t activity) {
        if (activity == IToolTextBox::Completed) taken = tool.GetTextBox()->GetRichText()->GetText();
    };
    viewer->SetTool(ToolKind::Cropper);
    EXPECT_EQ(taken, u"Typed at once, and late");
    auto& last = Take<IToolTextBox>(ToolKind::TextBox);
    // No click has told this new tool its page, so the page is set before the box.
    last.SetPageIndex(0);
    last.SetTextBox(box.Get());
    DrawView(*viewer);
    answer = [&](ViewerEvent&, std::uint32_t activity) {
        // The host replaces the tool from within the tool's own event, which it has to survive.
        if (activity == IToolTextBox::Completed) viewer->SetTool(ToolKind::Cropper);
    };
    Click({550, 700});
    EXPECT_EQ(TakeActivities(), "3 1 ") << "whoever ends the tool then has taken the text already";
}
