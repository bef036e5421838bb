// Drawing and erasing by hand, shapes, and writing with a pen.
#include "pdf/annots/shapes/Shapes.h"
#include "viewer/tools/ToolFixture.h"

using namespace Tools;

namespace {

const std::vector<int> Red{255, 0, 0}, White{255, 255, 255};

// Adds red annotations and a readable form of their points to the common fixture. Hosts create the
// annotations, and the tools ask for them through activities, so most tests answer with MakeAnnot.
class DrawingTools : public ToolFixture {
protected:
    // The new annotation belongs to the current page. Both interfaces are used without a check, so
    // the type must be one that has a colour and a border. The width of 6 makes lines broad enough
    // to be found by a single pixel.
    ISmartPtr<IAnnot> MakeAnnot(std::uint32_t type)
    {
        const ISmartPtr<IAnnot> annotation = GetPage()->GetAnnots()->CreateItem(type);
        QueryInterface<IMarkupAnnot>(annotation.Get())->SetColor(CColorValue(ColorKind::RGB, {1, 0, 0}));
        QueryInterface<IShapeAnnot>(annotation.Get())->SetBorderWidth(6);
        return annotation;
    }
    // Coordinates are rounded to multiples of 5, because points that went through whole pixels
    // come back slightly off: 17 / 5 = 3.4 gives 15, and 593 / 5 = 118.6 gives 595. A Rect comes
    // out as two corners, and each point is followed by a space.
    std::string GetPoints(std::uint32_t annotation, const char* key)
    {
        const auto item = GetPage()->GetAnnots()->GetItem(annotation);
        std::string text;
        const IDictionary& dictionary = dynamic_cast<IDocObject&>(*item.Get()).GetObject();
        for (const qv_point& point : ArrayToPoints(dictionary.GetArray(key)))
            text +=
                std::to_string(std::lround(point.x / 5) * 5) + "," + std::to_string(std::lround(point.y / 5) * 5) + " ";
        return text;
    }
};

} // namespace

TEST_F(DrawingTools, InkIsDrawnAndErased)
{
    for (const char* page : {"", TurnedPage}) {
        Show(page);
        auto& ink = Take<IToolInk>(ToolKind::Ink);
        ISmartPtr<IAnnot> annotation;
        // Begun comes for each gesture, but the annotation is made once and handed over again, so
        // that both strokes gather in the same ink. The click at the end begins too, yet leaves no
        // stroke.
        answer = [&](ViewerEvent&, std::uint32_t activity) {
            if (activity != IToolInk::Begun) return;
            if (!annotation) annotation = MakeAnnot(AnnotationType::Ink);
            ink.SetAnnot(*annotation);
        };
        // Into opposite corners.
        Drag({{20, 20}, {200, 200}, {590, 20}});
        Drag({{20, 770}, {300, 600}, {590, 770}});
        Click({300, 300});
        EXPECT_EQ(TakeActivities(), "2 75 3 2 75 3 2 4 ");
        EXPECT_EQ(dynamic_cast<IInkEx&>(*annotation).GetStrokeCount(), 2u);
        EXPECT_EQ(GetColor({110, 110}), Red) << page;
        EXPECT_EQ(GetColor({300, 600}), Red) << page;

        auto& eraser = Take<IToolEraser>(ToolKind::Eraser);
        answer = [&](ViewerEvent&, std::uint32_t activity) {
            if (activity == IToolEraser::Begun) eraser.AddInk(*annotation);
        };
        eraser.SetWidth(20);
        // The eraser goes down x = 110 and meets the first stroke, which rises from 20,20 to
        // 200,200, at 110,110. That cuts it in two, so 2 strokes become 3, while 150,150 is far
        // enough away to stay.
        Drag({{110, 60}, {110, 110}, {110, 160}});
        EXPECT_EQ(TakeActivities(), "2 3 ");
        EXPECT_EQ(dynamic_cast<IInkEx&>(*annotation).GetStrokeCount(), 3u);
        EXPECT_EQ(GetColor({110, 110}), White) << page;
        EXPECT_EQ(GetColor({150, 150}), Red);
        // What others change shows although the tool draws the ink itself.
        dynamic_cast<IInkEx&>(*annotation).RemoveStroke(2);
        // The two pieces took indices 0 and 1, so it was the untouched stroke through 300,600 that
        // was removed as 2.
        viewer->Refresh(false, false);
        EXPECT_EQ(GetColor({300, 600}), White);
        viewer->SetTool(ToolKind::None);
        // With the tool gone, the page has to draw the annotation again, including what was
        // erased.
        EXPECT_EQ(GetColor({150, 150}), Red);
    }
}

TEST_F(DrawingTools, ShapesGoWhereTheyAreDrawn)
{
    // Rects are larger than the drag because they take in the border. Half of 6 on each side turns
    // 20,400 and 590,770 into 17,397 and 593,773, which GetPoints rounds to 15,395 and 595,775.
    struct {
        std::uint32_t type;
        const char* key;
        const char* points;
    } const cases[] = {
        {AnnotationType::Line, "L", "20,770 590,400 "},
        {AnnotationType::Square, "Rect", "15,395 595,775 "},
        {AnnotationType::Circle, "Rect", "15,395 595,775 "},
        {AnnotationType::PolyLine, "Vertices", "20,770 590,400 300,30 "},
        {AnnotationType::Polygon, "Vertices", "20,770 590,400 300,30 "},
    };
    for (const char* page : {"", TurnedPage}) {
        for (const auto& [type, key, points] : cases) {
            Show(page);
            auto& tool = Take<IToolShape>(ToolKind::Shape);
            // The type is copied under a new name because lambdas can't capture structured
            // bindings before C++20.
            answer = [&, kind = type](ViewerEvent&, std::uint32_t activity) {
                if (activity == IToolShape::Wanted) tool.SetAnnot(MakeAnnot(kind).Get());
            };
            Drag({{20, 770}, {300, 500}, {590, 400}});
            // The types are bits, so one mask tests for both. For these shapes the drag gives just
            // the first edge. The click adds a third point, and the double click at the same place
            // ends the shape without adding a fourth.
            if (type & (AnnotationType::PolyLine | AnnotationType::Polygon)) {
                Click({300, 30});
                Send({300, 30}, Pointer::LeftDoubleClick);
            }
            EXPECT_EQ(TakeActivities(), "2 51 3 ") << type;
            EXPECT_EQ(GetPoints(0, key), points) << page;
        }
    }
}

TEST_F(DrawingTools, ShapesThatWereBegunEndWithTheirTool)
{
    Show("");
    // Clicks without a finishing double click leave the shape begun, and putting the tool away has
    // to settle it. The type is copied into the answer, which outlives this call.
    const auto draw = [&](std::uint32_t type, const std::vector<qv_point>& points) {
        auto& tool = Take<IToolShape>(ToolKind::Shape);
        answer = [&, type](ViewerEvent&, std::uint32_t activity) {
            if (activity == IToolShape::Wanted) tool.SetAnnot(MakeAnnot(type).Get());
            // What has too few points is reported, and the host removes it. Of the four shapes
            // drawn, only the triangle remains.
            if (activity == IToolShape::TooSmall) GetPage()->GetAnnots()->RemoveItem(*tool.GetAnnot());
        };
        for (const qv_point& point : points) Click(point);
        viewer->SetTool(ToolKind::None);
    };
    draw(AnnotationType::Polygon, {{100, 100}, {300, 100}, {200, 300}});
    EXPECT_EQ(GetPoints(0, "Vertices"), "100,100 300,100 200,300 ");
    draw(AnnotationType::Polygon, {{100, 100}, {300, 100}});
    draw(AnnotationType::Line, {{100, 100}});
    draw(AnnotationType::Square, {{100, 100}});
    EXPECT_EQ(GetPage()->GetAnnots()->GetCount(), 1u);
}

TEST_F(DrawingTools, ShapesAreEditedByTheirPoints)
{
    // As other programs write them: without appearance.
    Show(TurnedPage, {"<</Subtype/Polygon/Rect[100 100 300 300]/Vertices[100 100 300 100 200 300]/C[1 0 0]>>",
                      "<</Subtype/Square/Rect[350 100 450 200]/C[1 0 0]/BS<</W 4>>>>"});
    auto& tool = Take<IToolShape>(ToolKind::Shape);
    // The page is set before the annotation, and the view is drawn so that the drags that follow
    // meet the shape as it now is.
    const auto edit = [&](std::uint32_t index) {
        tool.SetPageIndex(0);
        tool.SetAnnot(GetPage()->GetAnnots()->GetItem(index).Get());
        DrawView(*viewer);
    };
    edit(0);
    Drag({{200, 300}, {250, 350}, {250, 400}});
    EXPECT_EQ(TakeActivities(), "2 50 ");
    EXPECT_EQ(GetPoints(0, "Vertices"), "100,100 300,100 250,400 ");
    // The edge that closes it.
    Drag({{175, 250}, {175, 240}, {165, 230}});
    // 175,250 is the middle between the last point, 250,400, and the first, 100,100. The edge goes
    // by -10,-20 and takes both its ends along, while 300,100 stays.
    EXPECT_EQ(GetPoints(0, "Vertices"), "90,80 300,100 240,380 ");
    edit(1);
    Drag({{400, 150}, {410, 160}, {420, 180}});
    // The drag starts in the middle of the square, so all of it moves by 20,30 and keeps its size.
    ExpectNear(GetRect(1), {370, 130, 100, 100});
    // Beside it, another shape is wanted.
    TakeActivities();
    Click({500, 600});
    EXPECT_EQ(TakeActivities(), "2 51 ");
    // Nobody answers the request in this test, so the tool is left without an annotation.
    EXPECT_EQ(tool.GetAnnot(), nullptr);
    edit(0);
    // The host removes the shape while it is being edited. By the next drawing the tool must have
    // let go of it.
    GetPage()->GetAnnots()->RemoveItem(*tool.GetAnnot());
    DrawView(*viewer);
    EXPECT_EQ(tool.GetAnnot(), nullptr);
}

TEST_F(DrawingTools, APenWritesAndErases)
{
    Show("/Rotate 90");
    auto& tool = Take<IToolStylus>(ToolKind::Stylus);
    tool.SetPressureWidth(200);
    // The pressure travels in the same flags as the pen bit. 500 counts as one half, so a full
    // width of 200 gives a stroke of 100.
    Drag({{100, 100}, {200, 100}, {300, 100}}, Pointer::Pen | 500);
    Click({200, 200});
    EXPECT_EQ(TakeActivities(), "2 60 61 60 ");
    const auto image = tool.GetInkImage();
    ASSERT_EQ(image->GetStrokeCount(), 1u);
    EXPECT_NEAR(image->GetStroke(0)->GetWidth(), 100, 1);
    EXPECT_NE(GetColor({250, 100}), White);
    // Hosts show where the pen is.
    Send({400, 500}, Pointer::Move);
    const qv_point seen = qv_point(400, 500).Transformed(GetPage()->GetDisplayMatrix(1, 0, 0, 0, 72));
    EXPECT_NEAR((tool.GetPointerPosition() - seen).GetLength(), 0, 2);
    tool.SetEraseMode(true);
    // The eraser crosses the stroke at 200,100 and leaves a piece on each side, hence 2 strokes.
    Drag({{200, 50}, {200, 100}, {200, 150}});
    EXPECT_EQ(TakeActivities(), "80 80 ");
    EXPECT_EQ(image->GetStrokeCount(), 2u);
    EXPECT_EQ(GetColor({200, 100}), White);
    tool.SetInkBounds({0, 0, 400, 400});
    Click({600, 780});
    EXPECT_EQ(TakeActivities(), "3 ");
    // Light strokes are as thin as they can be.
    tool.SetEraseMode(false);
    tool.SetPressureWidth(1);
    Drag({{100, 100}, {200, 100}, {300, 100}}, Pointer::Pen | 10);
    // The new stroke follows the two pieces, at index 2. A width of 1 at so little pressure would
    // be next to nothing, so it is raised to 1.
    EXPECT_EQ(image->GetStroke(2)->GetWidth(), 1);
    // The host wipes the sheet while the pen is down.
    Send({100, 100}, Pointer::LeftPress);
    while (image->GetStrokeCount()) image->RemoveStroke(0);
    // The stroke that was begun no longer exists, and the release must neither reach for it nor
    // bring it back.
    Send({100, 100}, Pointer::LeftRelease);
    EXPECT_EQ(image->GetStrokeCount(), 0u);
}
