// The smaller services of a viewer.
#include "media/Player.h"
#include "viewer/KeyCodes.h"
#include "viewer/ViewerTools.h"

#include <functional>
#include <thread>

/// Players have none yet.
class QV::Media::IClipStream : public QV::IRefObject {};

using namespace Tools;
using namespace QV::Viewer;

namespace {

// Notes the code of an event before it may cancel it, so refused events are counted as well.
struct CCountingSink final : IViewerEvents {
    void OnEvent(ViewerEvent& event) override
    {
        codes.push_back(event.GetCode());
        if (event.GetCode() == refused) event.Cancel();
    }
    std::size_t Count(std::uint32_t code) const { return std::size_t(std::count(codes.begin(), codes.end(), code)); }
    std::vector<std::uint32_t> codes;
    std::uint32_t refused = 0;
};

std::vector<std::int32_t> GetSelection(const IViewerThumbs& thumbs)
{
    std::vector<std::int32_t> pages;
    for (std::uint32_t index = 0; index < thumbs.GetSelectedCount(); ++index)
        pages.push_back(thumbs.GetSelectedPage(index));
    return pages;
}

} // namespace

TEST(Viewer, ClicksSelectThumbnails)
{
    const auto document = MakeDocument(std::vector<qv_size>(8, {600, 800}));
    const auto viewer = MakeRef<CViewer>();
    viewer->GetConfig().SetViewMode(ViewMode::Thumbnails);
    viewer->SetViewSize(800, 400);
    viewer->GetCanvas().SetColumns(4);
    viewer->GetCanvas().SetZoom(0.1);
    viewer->SetDocument(document->CreateViewable().Get());
    IViewerThumbs& thumbs = *viewer->GetCanvas().GetThumbs();
    // The rectangle of a page lies in the document while the mouse works in the view, so the
    // origin of the document is added to the center. The modifiers share one number with the kind
    // of the message.
    const auto click = [&](std::int32_t page, std::uint32_t modifiers) {
        qv_rect place;
        viewer->GetCanvas().GetPageRect(page, place);
        const qv_point point = place.GetCenter() + viewer->GetCanvas().GetDocumentOrigin();
        viewer->OnMouse(std::int32_t(point.x), std::int32_t(point.y), Pointer::LeftPress | modifiers);
    };
    click(2, 0);
    click(5, Pointer::Shift);
    // Without multiple selection Shift extends nothing, and 5 simply takes the place of 2.
    EXPECT_EQ(GetSelection(thumbs), std::vector<std::int32_t>({5}));
    thumbs.SetMultiSelect(true);
    click(2, 0);
    click(5, Pointer::Shift);
    EXPECT_EQ(GetSelection(thumbs), std::vector<std::int32_t>({2, 3, 4, 5}));
    // The range still starts at 2, where the last click without Shift was, and not at 5. So pages
    // 0 to 2 replace 2 to 5.
    click(0, Pointer::Shift);
    EXPECT_EQ(GetSelection(thumbs), std::vector<std::int32_t>({0, 1, 2}));
    // Control turns over a single page and leaves the others: 1 was selected, so it drops out of
    // the middle.
    click(1, Pointer::Control);
    EXPECT_EQ(GetSelection(thumbs), std::vector<std::int32_t>({0, 2}));
    thumbs.SetLabelMode(LabelMode::InCorner);
    DrawView(*viewer);
    EXPECT_EQ(CodeOf([&] { viewer->SetTool(ToolKind::Passive); }), Error::InvalidUse);
}

TEST(Viewer, TwoCanShowOneDocument)
{
    const auto document = MakeDocument({{300, 300}, {300, 300}});
    const auto first = ShowDocument(*document), second = ShowDocument(*document);
    for (const auto& viewer : {first, second}) viewer->GetUndoStack().SetDepth(5);
    {
        // The step closes with this block, before the count is read. Without its end nothing would
        // be there to undo yet.
        const auto step = first->GetUndoStack().BeginPDFTransaction();
        document->GetPages()->GetPage(0)->SetRotate(90);
    }
    EXPECT_EQ(first->GetUndoStack().GetUndoCount(), 1u);
    // The second viewer gives up the document while the first one still has a step on it. Undoing
    // must not depend on who else shows the page.
    second->SetDocument(nullptr);
    EXPECT_TRUE(first->GetUndoStack().Undo());
    EXPECT_EQ(document->GetPages()->GetPage(0)->GetRotate(), 0);
    // One viewable is for one viewer, and who fails to get it is empty.
    EXPECT_EQ(CodeOf([&] { second->SetDocument(first->GetDocument().Get()); }), Error::InvalidParam);
    EXPECT_FALSE(second->GetDocument());
    EXPECT_EQ(first->GetPageCount(), 2u);
    DrawView(*first);
}

// A page of 200 x 100 fits a box of 100 x 100 at half its size, so the image is 100 x 50 and gets
// no border to fill the box. A quarter turn swaps the sides to 50 x 100, and a half turn leaves
// them as they are.
TEST(Viewer, PageImagesFitTheirBox)
{
    const auto document = MakeDocument({{200, 100}, {0, 0}});
    const auto viewer = ShowDocument(*document);
    struct Case {
        std::uint32_t rotation;
        std::uint32_t width, height;
    };
    for (const Case& test : {Case{0, 100, 50}, Case{90, 50, 100}, Case{180, 100, 50}}) {
        viewer->GetCanvas().SetRotation(test.rotation);
        const auto image = viewer->RenderPageImage(0, 100, 100);
        EXPECT_EQ(image->GetWidth(), test.width) << test.rotation;
        EXPECT_EQ(image->GetHeight(), test.height) << test.rotation;
        // The diagonals of the page.
        EXPECT_LT(image->GetRow(0)[0], 250);
        // A pixel has three bytes: in an image 100 wide the middle one starts at 100 / 2 * 3 =
        // 150. A value below 250 means that a line has darkened the white there.
        EXPECT_LT(image->GetRow(test.height / 2)[test.width / 2 * 3], 250);
    }
}

TEST(Viewer, DragsToTheEdgeScrollAsFarAsThePageGoes)
{
    const auto document = MakeDocument({{600, 800}, {600, 800}});
    const auto viewer = ShowDocument(*document, 400, 300);
    CAutoScroller scroller(*viewer);
    // In whole numbers 800 points, 72 to the inch, become 1066 pixels at 96 to the inch, and 1066
    // + 7 - 300 = 773. The division drops two thirds of a pixel, so the checks against this value
    // allow a difference of 1.
    const std::int32_t bottom = 800 * 96 / 72 + 7 - 300;
    const auto drag = [&] {
        // Row 299 is the last one of a view 300 high. The call itself is not enough: the view
        // moves when the loop runs after some time, so the wait has to come before the events are
        // pumped.
        scroller.CheckAutoScroll(0, 200, 299, Pointer::Move);
        std::this_thread::sleep_for(std::chrono::milliseconds(110));
        OS::PumpEvents();
        return viewer->GetCanvas().GetScrollY();
    };
    EXPECT_EQ(drag(), 20);
    // Only 5 pixels are left, fewer than the 20 of the step above. The next drag has to stop at
    // the end, and the one after it must not move the view at all.
    viewer->GetCanvas().SetScrollPosition(0, bottom - 5);
    EXPECT_NEAR(drag(), bottom, 1);
    EXPECT_NEAR(drag(), bottom, 1);
    // Row 150 is the middle of the view, far from both edges, so this move gives no reason to
    // scroll.
    scroller.CheckAutoScroll(0, 200, 150, Pointer::Move);
    std::this_thread::sleep_for(std::chrono::milliseconds(110));
    OS::PumpEvents();
    EXPECT_NEAR(viewer->GetCanvas().GetScrollY(), bottom, 1);
}

TEST(Viewer, KeysOfOtherHosts)
{
    // Zero means that a code has no key. The codes of Windows pass through if they are known,
    // while positions are looked up: 121 still has a key and 122 has none, which checks the border
    // from both sides.
    EXPECT_EQ(MapKey(7, KeyCodeScheme::VirtualKeys), 0u);
    EXPECT_EQ(MapKey(Key::Tab, KeyCodeScheme::VirtualKeys), Key::Tab);
    EXPECT_EQ(MapKey(7, KeyCodeScheme::Positions), 0x13u);
    EXPECT_EQ(MapKey(121, KeyCodeScheme::Positions), 0xA5u);
    EXPECT_EQ(MapKey(122, KeyCodeScheme::Positions), 0u);
    EXPECT_EQ(MapKey(0x38, KeyCodeScheme::ShortPositions), Key::F1);
    EXPECT_EQ(MapKey(81, KeyCodeScheme::ShortPositions), 0x6Eu);
}

namespace {

/// Knows where its video would be.
class CStandInSession final : public CRefCounter<OS::IMediaSession> {
public:
    OS::IMediaSource* GetSource() const override { return nullptr; }
    double GetPosition() const override { return 0; }
    double GetVolume() const override { return 0; }
    void SetVolume(double) override {}
    bool IsMuted() const override { return false; }
    void SetMute(bool) override {}
    bool IsFullScreen() const override { return false; }
    void SetFullScreen(bool) override {}
    Media::PlayerState GetState() const override { return Media::PlayerState::Stopped; }
    bool SyncLoad(const ISmartPtr<OS::IMediaSource>&, bool) override { return true; }
    bool Play() override { return true; }
    bool Pause() override { return true; }
    bool Stop() override { return true; }
    bool SetPosition(double) override { return true; }
    bool HasVideo() const override { return true; }
    // The one call that leaves a trace. The test compares this rectangle with the place it works
    // out itself; all other answers are fixed.
    void SetVideoRect(const qv_rect& new_rect) override { rect = new_rect; }
    void SetVideoWindow(std::uintptr_t) override {}
    void RepaintVideo() override {}
    void SetStatusListener(Media::IPlayerStatus*) override {}
    void CopyVideoPlacement(const OS::IMediaSession*) override {}

    qv_rect rect;
};

class CStandInPlayer final : public CRefCounter<Media::IPlayerEx> {
public:
    ISmartPtr<Media::IClipStream> GetClip() const override { return nullptr; }
    Media::PlayerState GetState() const override { return Media::PlayerState::Stopped; }
    double GetPosition() const override { return 0; }
    double GetVolume() const override { return 0; }
    void SetVolume(double) override {}
    bool IsMuted() const override { return false; }
    void SetMute(bool) override {}
    bool IsFullScreen() const override { return false; }
    void SetFullScreen(bool) override {}
    bool Open(const ISmartPtr<Media::IClipStream>&, bool) override { return true; }
    bool Play(std::uint32_t) override { return true; }
    bool Pause() override { return true; }
    bool Stop() override { return true; }
    void Seek(double) override {}
    void SetStatusSink(Media::IPlayerStatus*) override {}
    // Asked anew for each use, so the test can take the session away from a living player by
    // clearing the member.
    ISmartPtr<OS::IMediaSession> GetSession() const override { return session; }
    void SetSecondStatusSink(Media::IPlayerStatus*) override {}

    ISmartPtr<CStandInSession> session = MakeRef<CStandInSession>();
};

} // namespace

TEST(Viewer, VideosFollowTheirPage)
{
    const auto document = MakeDocument({{600, 800}, {600, 800}});
    const auto viewer = ShowDocument(*document);
    CCountingSink sink;
    viewer->SetEventSink(&sink);
    const auto first = MakeRef<CStandInPlayer>(), second = MakeRef<CStandInPlayer>();
    const qv_rect place(100, 200, 300, 150);
    // Works out the place from the page's present matrix on each call, because scrolling, zooming
    // and turning all change it.
    const auto get_wanted = [&] {
        qv_rect wanted = place;
        wanted.Transform(viewer->GetCanvas().GetPageViewMatrix(0));
        return wanted;
    };
    viewer->ActivateMedia(first.Get(), 0, &place);
    viewer->ActivateMedia(first.Get(), 0, &place);
    // The same player was activated twice at the same place, and the host was asked just once.
    EXPECT_EQ(sink.Count(EventCode::Media), 1u);
    viewer->GetCanvas().SetScrollPosition(0, 123);
    EXPECT_TRUE(first->session->rect.IsEqual(get_wanted(), 0.01));
    viewer->GetCanvas().SetZoom(0.5);
    EXPECT_TRUE(first->session->rect.IsEqual(get_wanted(), 0.01));
    viewer->GetCanvas().SetRotation(180);
    EXPECT_TRUE(first->session->rect.IsEqual(get_wanted(), 0.01));
    // Not over another page.
    viewer->GetConfig().SetViewMode(ViewMode::Single);
    viewer->GetConfig().Apply();
    viewer->GetCanvas().GoToPagePoint(1, {0, 0});
    // In single mode page 0 isn't shown while page 1 is. The video has to lie wholly left of the
    // view, since it would cover the wrong page otherwise.
    EXPECT_LE(first->session->rect.GetMaxX(), 0);
    viewer->GetCanvas().GoToPagePoint(0, {0, 0});
    EXPECT_TRUE(first->session->rect.IsEqual(get_wanted(), 0.01));
    // The second one stops the first, even if it may not start itself.
    sink.refused = EventCode::Media;
    viewer->ActivateMedia(second.Get(), 0, &place);
    // The counts go on from the first activation, so 3 means two more events since then, although
    // the second player was refused. Its rectangle stays empty because it never got a place.
    EXPECT_EQ(sink.Count(EventCode::Media), 3u);
    EXPECT_EQ(sink.Count(EventCode::MediaActivated), 2u);
    EXPECT_TRUE(second->session->rect.IsEmpty());
    first->session = nullptr;
    // A player without a session has nothing that could be placed, and the viewer reports this as
    // an error instead of going on with null.
    EXPECT_EQ(CodeOf([&] { viewer->ActivateMedia(first.Get(), 0, &place); }), Error::InvalidUse);
    // The sink is declared after the viewer and therefore destroyed before it. Taken off here, it
    // can't be called when the viewer goes.
    viewer->SetEventSink(nullptr);
}

TEST(Viewer, OneThatGoesLeavesTheRecordsOfOthers)
{
    const auto document = MakeDocument({{300, 300}});
    auto other = ShowDocument(*document);
    const auto viewer = ShowDocument(*document);
    IUndoStack& steps = viewer->GetUndoStack();
    steps.SetDepth(5);
    const auto page = document->GetPages()->GetPage(0);
    {
        const auto step = steps.BeginPDFTransaction();
        // The other viewer goes while the step is open and before the edit is made. If its end
        // stopped the recording for the document, the turn of the page would be missing from the
        // step.
        other = nullptr;
        page->SetRotate(90);
    }
    EXPECT_TRUE(steps.Undo());
    EXPECT_EQ(page->GetRotate(), 0);
}

TEST(Viewer, EachUndoesItsOwnEditsOfOneDocument)
{
    // Both orders are tried, since the recording of the viewer that began last may lie upon the
    // one of the first.
    for (const bool first_ends_first : {true, false}) {
        SCOPED_TRACE(first_ends_first);
        const auto document = MakeDocument({{600, 800}});
        const auto page = document->GetPages()->GetPage(0);
        const ISmartPtr<CViewer> viewers[] = {ShowDocument(*document), ShowDocument(*document)};
        ISmartPtr<IUndoTransaction> steps[2];
        for (int index : {0, 1}) {
            viewers[index]->GetUndoStack().SetDepth(5);
            steps[index] = viewers[index]->GetUndoStack().BeginPDFTransaction();
        }
        // One step ends before the edit, so the edit belongs to the one that is still open. With
        // true the first viewer's step ends here, and the second viewer must be able to undo the
        // turn.
        steps[first_ends_first ? 0 : 1] = nullptr;
        page->SetRotate(90);
        CUndoStack& present = viewers[first_ends_first ? 1 : 0]->GetUndoStack();
        steps[first_ends_first ? 1 : 0] = nullptr;
        EXPECT_TRUE(present.Undo());
        EXPECT_EQ(page->GetRotate(), 0);
    }
}

TEST(Viewer, PaintsWhileItsDocumentChanges)
{
    // Both changes go past the viewer: it still holds pages of the old state when it has to draw
    // again. The form has two pages at first, and one is left in either case.
    const std::pair<const char*, std::function<void(PDF::CDoc&)>> changes[] = {
        {"loaded anew", [](PDF::CDoc& document) { document.LoadFromStream(MakeStream(MakePageFile())); }},
        {"fewer pages", [](PDF::CDoc& document) { document.GetPages()->RemovePage(0); }},
    };
    for (const auto& [name, change] : changes) {
        const auto document = MakeForm();
        const auto viewer = ShowDocument(*document, 400, 300);
        viewer->GetConfig().GetConfigPDF().SetWidgetFlag(true);
        DrawView(*viewer);
        change(*document);
        // The host hasn't come to show it again, and its window is uncovered.
        viewer->GetCanvas().SetScrollPosition(0, 1000);
        // CodeOf gives 0 when nothing was thrown. What is drawn in this state doesn't matter, only
        // that drawing comes to an end without an error.
        EXPECT_EQ(CodeOf([&] { DrawView(*viewer); }), 0u) << name;
        // Setting the same viewable again is allowed, and makes the viewer read the pages anew.
        viewer->SetDocument(viewer->GetDocument().Get());
        EXPECT_EQ(viewer->GetPageCount(), 1u);
    }
}
