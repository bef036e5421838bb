// One object of a page is reshaped by hand.
#include "viewer/tracking/RichShapeTool.h"
#include "content/Objects.h"
#include "graphics/contexts/BitmapContext.h"
#include "pdf/content/xoforms/ContentHolder.h"
#include "viewer/ViewerTools.h"

using namespace Tools;
using namespace QV::Viewer;

namespace {

/// A page of 200 x 200 in its natural size, with one object.
class ShapeTool : public testing::Test, protected IShapeToolOwner {
protected:
    // Loads a page with these operators and puts the tool on its first object. It must be called
    // before Send or Drag, which use the tool and the viewer.
    void Open(const std::string& operators)
    {
        document = LoadPDF(MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Contents 4 0 R>>",
                                    MakeStreamObject("", operators)}));
        viewer = MakeRef<CViewer>();
        viewer->GetConfig().SetResolution(72);
        viewer->SetViewSize(300, 300);
        viewer->SetDocument(document->CreateViewable().Get());
        viewer->GetUndoStack().SetDepth(10);
        // The stack is set up to record content before the content is told to use it.
        viewer->GetUndoStack().SetOption(UndoOption::RecordsContent, true);
        qv_rect box;
        qv_matrix matrix;
        bool uses_matrix = false;
        page_content = viewer->GetController()->GetPageContent(0, box, matrix, 0, uses_matrix);
        auto* content = QueryInterface<Content::IRichContent>(page_content.Get());
        // Edits of the tool go to the viewer's own stack, where the test undoes them.
        content->SetUndoStack(&viewer->GetUndoStack());
        auto& objects = content->GetObjects();
        // The base is protected, so the conversion has to be made here; std::make_unique could not
        // do it itself. Without a matrix from the controller the tool works with the identity.
        tool = std::make_unique<CRichShapeTool>(static_cast<IShapeToolOwner&>(*this), tracker, viewer->GetCanvas(), 0,
                                                uses_matrix ? matrix : qv_matrix(), objects.GetItem(0).CreateTrunk());
        tool->Draw(*context);
    }
    /// In points of the page.
    void Send(double x, double y, std::uint32_t kind)
    {
        // The page counts from its lower edge and the view from the top: a height of 150 is 50
        // from the top of a page of 200.
        const qv_point point = qv_point(x, 200 - y).Transformed(viewer->GetCanvas().GetPageViewMatrix(0));
        tool->OnMouse(std::int32_t(point.x), std::int32_t(point.y), kind);
        tool->Draw(*context);
    }
    void Drag(const qv_point& from, const qv_point& to)
    {
        Send(from.x, from.y, Pointer::LeftPress);
        // A move on the spot comes before the real one. With equal ends the whole drag is a click.
        Send(from.x, from.y, Pointer::Move);
        Send(to.x, to.y, Pointer::Move);
        Send(to.x, to.y, Pointer::LeftRelease);
    }
    /// What the page paints, as it will be saved.
    qv_rect GetBounds() { return document->GetPages()->GetPage(0)->GetContentBounds(0).value_or(qv_rect()); }

    void Invalidate(bool) override {}
    // Only this notice is counted, so a test can tell an edit from a mere click.
    void NotifyFigureChanged() override { ++changes; }
    void NotifyShapeCreated() override {}
    void NotifyShapeChanged() override {}

    const ISmartPtr<Graphics::CBitmapContext> context = Graphics::CBitmapContext::Create(300, 300, {96, 96}, false);
    ISmartPtr<PDF::CDoc> document;
    ISmartPtr<CViewer> viewer;
    ISmartPtr<Content::IRichContentEx> page_content;
    CTracker tracker{true, 7};
    // Declared after the tracker and the viewer that it is given, so it is destroyed before them.
    std::unique_ptr<CRichShapeTool> tool;
    int changes = 0;
};

TEST_F(ShapeTool, VerticesAndEdgesFollowThePointer)
{
    Open("0 G 20 20 m 120 20 l 70 100 l 20 20 l h S");
    // Fetches the figure anew at each call, so it shows the path as it is after an edit or an
    // undo.
    const auto get_figure = [&] {
        auto& objects = QueryInterface<Content::IRichContent>(page_content.Get())->GetObjects();
        return dynamic_cast<Content::IRichVector&>(objects.GetItem(0)).GetPath()->GetFigure(0);
    };
    // Selected, and clicked on: that is no edit.
    Drag({70, 100}, {70, 100});
    EXPECT_EQ(changes, 0);
    EXPECT_FALSE(page_content->IsModified());
    EXPECT_EQ(get_figure()->GetSegmentCount(), 3u);

    // The vertex is the end of the second segment, which has index 1; the other two corners must
    // stay.
    Drag({70, 100}, {90, 150});
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(get_figure()->GetStartPoint(), qv_point(20, 20));
    EXPECT_EQ(get_figure()->GetSegment(0).GetEnd(), qv_point(120, 20));
    EXPECT_EQ(get_figure()->GetSegment(1).GetEnd(), qv_point(90, 150));
    // The edge that closes it, and not beyond the page.
    Drag({55, 85}, {45, 85});
    // The closing edge ran from (90, 150) to (20, 20), with its middle at (55, 85). Pulled 10 to
    // the left, it takes both ends along and leaves (120, 20) alone.
    EXPECT_EQ(get_figure()->GetStartPoint(), qv_point(10, 20));
    EXPECT_EQ(get_figure()->GetSegment(1).GetEnd(), qv_point(80, 150));
    EXPECT_NEAR(GetBounds().GetMaxY(), 150, 3);

    ASSERT_TRUE(viewer->GetUndoStack().Undo());
    ASSERT_TRUE(viewer->GetUndoStack().Undo());
    // Two drags made exactly two steps, so the click at the beginning left none on the stack.
    EXPECT_FALSE(viewer->GetUndoStack().Undo());
    EXPECT_EQ(get_figure()->GetSegment(1).GetEnd(), qv_point(70, 100));
}

TEST_F(ShapeTool, FramesMoveAndResizeOtherFigures)
{
    Open("0 g 50 50 60 40 re f");
    EXPECT_TRUE(GetBounds().IsEqual({50, 50, 60, 40}, 0.1));
    // Taken by its middle, the box moves by (10, 30), from (50, 50) to (60, 80), and keeps its
    // size.
    Drag({80, 70}, {90, 100});
    EXPECT_TRUE(GetBounds().IsEqual({60, 80, 60, 40}, 0.1));
    // Takes the lower right corner, 60 + 60 = 120 across and 80 up. Moved by 20 both ways, it
    // makes the box 80 by 60, while the upper left corner stays at (60, 120).
    Drag({120, 80}, {140, 60});
    EXPECT_TRUE(GetBounds().IsEqual({60, 60, 80, 60}, 1.5)) << GetBounds().width;
    EXPECT_EQ(changes, 2);
}

} // namespace
