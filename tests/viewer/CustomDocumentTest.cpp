// Documents that are no PDF, in a viewer.
#include "content/ContentTools.h"
#include "ooxml/BaseDocument.h"
#include "viewer/NoteKinds.h"
#include "viewer/ViewerTools.h"
#include "xps/TestPackages.h"

using namespace Tools;
using namespace QV::Viewer;

namespace {

/// The first page has a link to the second one, and one that leads elsewhere.
class LaidOutInViewer : public testing::Test, protected IViewerEvents {
protected:
    void SetUp() override
    {
        document->GetProvider().AddPage(300, 400, false);
        AddBox(document->GetProvider().GetPageContent(0)->GetObjects(), {200, 300, 50, 50});
        document->GetProvider().AddExternalLink({10, 10, 60, 20}, u"#second");
        document->GetProvider().AddExternalLink({10, 50, 60, 20}, u"http://example.org/");
        document->GetProvider().AddPage(300, 400, false);
        document->GetProvider().AddBookmark(u"second", 1, {0, 100});
        // The first link names a bookmark that is added only after it, so links are resolved when
        // everything is in place.
        document->ResolveLinks();
        // With as many pixels an inch as the document has units, a page of 300 by 400 matches the
        // size of the view.
        viewer->GetConfig().SetResolution(document->CreateViewable()->GetUnitsPerInch());
        viewer->SetViewSize(300, 400);
        viewer->SetDocument(document->CreateViewable().Get());
        // Set after the document, so that events from opening it are not recorded.
        viewer->SetEventSink(this);
        DrawView(*viewer);
    }
    // The fixture itself is the sink, so it is taken away before the fixture is destroyed.
    void TearDown() override { viewer->SetEventSink(nullptr); }

    void OnEvent(ViewerEvent& event) override
    {
        if (event.GetCode() != EventCode::Link) return;
        const auto& told = static_cast<LinkEvent&>(event);
        actions += std::to_string(unsigned(told.action)) + (told.link.IsLocal() ? "here " : "out ");
    }
    // Takes a point on the first page, wherever the view shows that page at the moment, and cuts
    // it to whole pixels.
    void Send(double x, double y, std::uint32_t kind)
    {
        const qv_point point = qv_point(x, y).Transformed(viewer->GetCanvas().GetPageViewMatrix(0));
        viewer->OnMouse(std::int32_t(point.x), std::int32_t(point.y), kind);
    }
    // Empties the record as well, so each expectation sees only the events since the one before.
    std::string TakeActions() { return std::exchange(actions, {}); }

    ISmartPtr<OOXML::CBaseDocument> document = MakeRef<OOXML::CBaseDocument>();
    ISmartPtr<CViewer> viewer = MakeRef<CViewer>();
    std::string actions;
};

} // namespace

TEST_F(LaidOutInViewer, LinksAreFollowedThoughTheHandTrembles)
{
    const auto drag = [&](const qv_point& from, const qv_point& to) {
        Send(from.x, from.y, Pointer::Move);
        Send(from.x, from.y, Pointer::LeftPress);
        Send(to.x, to.y, Pointer::Move);
        Send(to.x, to.y, Pointer::LeftRelease);
    };
    drag({20, 55}, {22, 57});
    // Entering a link tells 4, pressing 2 and following 1. The release is two units away, but on
    // the same link, and so still counts as a click.
    EXPECT_EQ(TakeActions(), "4out 2out 1out ");
    drag({20, 55}, {20, 15});
    // The pointer was already on the outer link, so there is no new 4. Leaving it tells 8, and a
    // release on another link than the one pressed follows neither, so the page stays.
    EXPECT_EQ(TakeActions(), "2out 8out 4here ");
    EXPECT_EQ(viewer->GetCanvas().GetCurrentPage(), 0);
    drag({20, 15}, {22, 17});
    EXPECT_EQ(TakeActions(), "2here 1here ");
    EXPECT_EQ(viewer->GetCanvas().GetCurrentPage(), 1);
}

TEST_F(LaidOutInViewer, PagesAreShownAndEdited)
{
    const std::vector<int> white{255, 255, 255}, black{0, 0, 0};
    EXPECT_EQ(GetColorAt(*viewer, 0, {225, 325}), black);
    qv_rect box;
    qv_matrix matrix;
    bool uses_matrix = false;
    const auto page = document->GetProvider().GetPageContent(0);
    // The controller hands out the very object that the document holds, not a copy, so the box
    // added below changes the page that is shown.
    EXPECT_EQ(viewer->GetController()->GetPageContent(0, box, matrix, 0, uses_matrix), page);
    EXPECT_EQ(box, qv_rect(0, 0, 300, 400));
    AddBox(page->GetObjects(), {50, 300, 50, 50});
    // The view keeps its old picture until it is refreshed.
    EXPECT_EQ(GetColorAt(*viewer, 0, {75, 325}), white);
    viewer->Refresh(true, true);
    EXPECT_EQ(GetColorAt(*viewer, 0, {75, 325}), black);
}

// Their pages have 96 units an inch.
TEST(XPSInViewer, InkNotesLieWhereTheyWereWritten)
{
    const auto viewer = MakeRef<CViewer>();
    viewer->SetViewSize(300, 300);
    viewer->SetDocument(XPS::MakePackage({""})->CreateViewable().Get());
    const DynNotePtr note = viewer->GetCanvas().GetDynNotes()->CreateNote(0, DynNoteKind::Ink);
    const ISmartPtr<Graphics::IInkImageEx> ink = QueryInterface<IDynInkEx>(note.Get())->GetInk();
    // Ink has its own units; this is how many of them make one unit of the page, so the stroke
    // runs from 20 to 80 at a height of 80 on the page.
    const double unit = ink->GetUnitsPerInch() / 96.0;
    const auto stroke = ink->CreateStroke(0);
    stroke->SetWidth(4 * unit);
    stroke->InsertPoint(0, {20 * unit, 80 * unit});
    stroke->InsertPoint(1, {80 * unit, 80 * unit});
    auto& common = dynamic_cast<IDynNoteEx&>(*note);
    // The stroke was added to the ink directly, so the note has to be told before it is hit or
    // drawn.
    common.NotifyChanged();
    EXPECT_TRUE(common.HitTest({75, 80}));
    EXPECT_LT(GetColorAt(*viewer, 0, {75, 80})[0], 128);
}
