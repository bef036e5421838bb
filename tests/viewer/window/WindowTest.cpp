// What the window shows, and how it comes and goes.
#include "viewer/window/WindowFixture.h"

namespace {

using namespace Tools;

// A second viewer gets an equal document and is moved by direct calls, while the window's own is
// moved by input. After each step both must give the same picture.
TEST_F(WindowTest, ShowsWhatAViewerDraws)
{
    const auto document = Tools::MakeDocument({{500, 700}, {500, 700}});
    const auto same_document = Tools::MakeDocument({{500, 700}, {500, 700}});
    const auto other = Tools::ShowDocument(*same_document);
    const auto compare = [&](const char* step) {
        SCOPED_TRACE(step);
        const auto expected = Tools::DrawView(*other);
        const std::vector<std::uint32_t> seen = screen_->GetPixels(xcb_window_t(window_->GetHandle()));
        const std::uint32_t width = other->GetViewWidth(), height = other->GetViewHeight();
        ASSERT_EQ(seen.size(), std::size_t(width) * height);
        std::size_t different = 0;
        for (std::uint32_t y = 0; y < height; ++y) {
            // Rows hold red, green and blue bytes, screen pixels one number: 255, 128, 0 is
            // compared as 0xFF8000.
            const std::uint8_t* row = expected->GetRow(y);
            for (std::uint32_t x = 0; x < width; ++x, row += 3)
                different += seen[y * width + x] != std::uint32_t(row[0] << 16 | row[1] << 8 | row[2]);
        }
        EXPECT_EQ(different, 0u);
    };
    Show(*document);
    compare("at first");
    screen_->Use("mousemove 400 400 click 5 click 5");
    other->GetCanvas().SetScrollY(200);
    // Button 5 is the wheel turned down; two notches of 100 make 200.
    EXPECT_EQ(viewer_->GetCanvas().GetScrollY(), 200);
    compare("after two notches");
    screen_->Use("keydown ctrl click 4 keyup ctrl");
    // The pointer at 400, 400 on the screen is at 400, 300 in the window, which starts 100 lower.
    other->GetCanvas().ZoomStep(false, {400, 300});
    EXPECT_GT(viewer_->GetCanvas().GetZoom(), 1);
    compare("zoomed at the pointer");
    // Something lies over the window for a while.
    const xcb_window_t cover = screen_->CreateHost(900, 700);
    xcb_destroy_window(screen_->GetServer(), cover);
    screen_->Focus(host_);
    screen_->HandleEvents();
    compare("uncovered");
    // The three sizes are sent before events are handled, so the window may find several waiting.
    // What counts is the last, 700 by 500.
    for (const std::uint32_t width : {300u, 500u, 700u}) {
        const std::uint32_t size[] = {width, 500};
        xcb_configure_window(screen_->GetServer(), xcb_window_t(window_->GetHandle()),
                             XCB_CONFIG_WINDOW_WIDTH | XCB_CONFIG_WINDOW_HEIGHT, size);
    }
    screen_->GetFocused();
    screen_->HandleEvents();
    other->SetViewSize(700, 500);
    compare("with another size");
}

TEST_F(WindowTest, LostConnectionsEndWindowsAndNewOnesAreMade)
{
    const auto document = Tools::MakeDocument({{500, 700}});
    Show(*document);
    // This ends the connection that made the window, with what it owns. The host was made by
    // another one, so it lives on and serves as parent again below.
    xcb_kill_client(screen_->GetServer(), xcb_window_t(window_->GetHandle()));
    screen_->HandleEvents();
    EXPECT_EQ(window_->GetHandle(), 0u);
    EXPECT_FALSE(viewer_->GetDocument());
    window_ = EntryPoint()->GetFactory().CreateViewerWindow({0, 100, 800, 600}, host_, 0);
    ASSERT_TRUE(window_);
    viewer_ = window_->GetViewer();
    Show(*document);
    EXPECT_EQ(screen_->GetPixels(xcb_window_t(window_->GetHandle())).size(), 800u * 600u);
}

TEST_F(WindowTest, HostsMayCloseItWithinAClick)
{
    const auto document = Tools::MakeDocument({{500, 700}});
    Show(*document);
    answer_ = [&](ViewerEvent& event) {
        if (event.GetCode() != EventCode::Pointer) return;
        answer_ = nullptr;
        // The viewer window goes with its host, and the loop below handles that while the pointer
        // event is still being delivered further up the stack.
        xcb_destroy_window(screen_->GetServer(), host_);
        screen_->GetFocused();
        // A dialog that the host opens has a loop of its own.
        screen_->HandleEvents();
        EXPECT_EQ(window_->GetHandle(), 0u);
        window_ = nullptr;
    };
    screen_->Use("mousemove 400 400 click 1 key a");
    EXPECT_FALSE(window_);
    // The viewer is empty, and goes on without the window.
    EXPECT_FALSE(viewer_->GetDocument());
    viewer_->SetDocument(document->CreateViewable().Get());
    EXPECT_EQ(viewer_->GetPageCount(), 1u);
}

/// Whether the program's loop would wake up by itself.
bool HasTimer()
{
    GMainContext* loop = g_main_context_default();
    int priority = 0, milliseconds = 0;
    g_main_context_prepare(loop, &priority);
    // The time is -1 if no source of the loop has a deadline, and 0 or more otherwise. G_MAXINT
    // lets sources of low priority count too, and with room for 0 descriptors the query gives just
    // the time.
    g_main_context_query(loop, G_MAXINT, &milliseconds, nullptr, 0);
    return milliseconds >= 0;
}

// Sources that are ready show as pending, those that will be ready later show as a timer. Both
// must end, or an idle viewer would keep waking the program.
TEST_F(WindowTest, RestsWithoutWork)
{
    Show(*Tools::MakeDocument({{500, 700}}));
    screen_->Use("mousemove 400 400 click 1");
    // What the viewer keeps for a while after a change of zoom goes first.
    EXPECT_TRUE(screen_->WaitFor([] { return !g_main_context_pending(nullptr) && !HasTimer(); }));
}

TEST_F(WindowTest, NoWindowWithoutItsParent)
{
    IAppFactory& factory = EntryPoint()->GetFactory();
    EXPECT_FALSE(factory.CreateViewerWindow({0, 0, 100, 100}, 0x7FFFFFF, 0));
}

class BarWindowTest : public WindowTest {
protected:
    // Set here because SetUp reads it when it makes the window.
    BarWindowTest() { style_ = WindowStyle::ScrollBars; }
};

TEST_F(BarWindowTest, BarsComeAndGoWithWhatCanBeScrolled)
{
    IViewerCanvas& canvas = viewer_->GetCanvas();
    Show(*Tools::MakeDocument({{300, 300}}));
    EXPECT_EQ(viewer_->GetViewWidth(), 800u);
    Show(*Tools::MakeDocument({{300, 300}, {300, 300}, {300, 300}}));
    // One page of 300 fits in the view and three below each other don't; the bar then takes 16 of
    // 800.
    EXPECT_EQ(viewer_->GetViewWidth(), 784u);
    EXPECT_EQ(viewer_->GetViewHeight(), 600u);
    screen_->Use("mousemove 792 690 click 1");
    EXPECT_EQ(canvas.GetScrollY(), 20);
    // The thumb, pulled below the end.
    screen_->Use("mousemove 792 150 mousedown 1 mousemove 792 900 mouseup 1");
    EXPECT_EQ(canvas.GetScrollY(), canvas.GetDocumentHeight() - 600);
    // The track above it.
    screen_->Use("mousemove 792 120 click 1");
    // A click on the track goes back by one view of 600, from the end at height - 600 to height -
    // 1200, or to 0 if that is negative.
    EXPECT_EQ(canvas.GetScrollY(), std::max(canvas.GetDocumentHeight() - 1200, 0));
    for (const ZoomMode mode : {ZoomMode::FitPage, ZoomMode::FitWidth, ZoomMode::FitHeight}) {
        // A bar makes the view smaller, the fitted page shrinks with it and may need no bar any
        // more, which makes the view larger again. This must settle.
        canvas.SetZoomMode(mode);
        screen_->HandleEvents();
        EXPECT_FALSE(g_main_context_pending(nullptr)) << "the bars come and go for ever";
    }
    canvas.SetZoom(3);
    screen_->HandleEvents();
    EXPECT_EQ(viewer_->GetViewHeight(), 584u);
    canvas.SetZoomMode(ZoomMode::FitWidth);
    screen_->HandleEvents();
    EXPECT_EQ(viewer_->GetViewHeight(), 600u);
    // A link that fits the width does so beside the bar that comes with it.
    canvas.SetZoomMode(ZoomMode::FitPage);
    Show(*Tools::MakeDocument({{300, 400}}));
    EXPECT_EQ(viewer_->GetViewWidth(), 800u);
    canvas.GoToView({.page = 0, .zoom_mode = ZoomMode::FitWidth});
    screen_->HandleEvents();
    // 784 / 300 * 400 makes the page about 1045 high, more than 600, so the bar appears and the
    // fit has to reckon with it.
    EXPECT_EQ(viewer_->GetViewWidth(), 784u);
    EXPECT_EQ(viewer_->GetViewHeight(), 600u);
    EXPECT_EQ(canvas.GetZoomMode(), ZoomMode::Free);
    // As wide as before where pixels are half as large.
    viewer_->GetConfig().SetResolution(192);
    viewer_->GetConfig().Apply();
    screen_->HandleEvents();
    // The bar's 16 pixels at 96 dpi are 32 at 192, and 800 - 32 is 768.
    EXPECT_EQ(viewer_->GetViewWidth(), 768u);
    viewer_->GetConfig().SetResolution(96);
    // One by one each page has its own.
    viewer_->GetConfig().SetViewMode(ViewMode::Single);
    viewer_->GetConfig().Apply();
    canvas.SetZoom(1);
    Show(*Tools::MakeDocument({{300, 300}, {300, 1500}}));
    for (const std::int32_t page : {0, 1, 0}) {
        canvas.GoToPagePoint(page, {0, 0});
        screen_->HandleEvents();
        EXPECT_EQ(viewer_->GetViewWidth(), page == 0 ? 800u : 784u);
    }
}

TEST_F(BarWindowTest, PagesOneByOneAreTurnedAtTheirEnd)
{
    Show(*Tools::MakeDocument({{300, 900}, {300, 900}, {300, 300}, {300, 300}}));
    viewer_->GetConfig().SetViewMode(ViewMode::Single);
    viewer_->GetConfig().Apply();
    IViewerCanvas& canvas = viewer_->GetCanvas();
    canvas.SetZoom(1);
    screen_->Use("mousemove 400 400 click 1");
    const auto is_at = [&](std::int32_t page, bool end) {
        // The largest scroll position of the page, or 0 for a page that fits, whose start and end
        // are then the same place.
        const std::int32_t last = std::max(canvas.GetDocumentHeight() - std::int32_t(viewer_->GetViewHeight()), 0);
        return canvas.GetCurrentPage() == page && canvas.GetScrollY() == (end ? last : 0);
    };
    // The second Page Down stops at the end of the page; it takes another step from there to turn
    // it.
    screen_->Use("key Next Next");
    EXPECT_TRUE(is_at(0, true));
    screen_->Use("click 5");
    EXPECT_TRUE(is_at(1, false));
    screen_->Use("click 4");
    EXPECT_TRUE(is_at(0, true));
    // Next turns to page 1, End goes to its end, Next turns to page 2, which fits, and the last
    // Next to page 3.
    screen_->Use("key Next End Next Next");
    EXPECT_TRUE(is_at(3, false)) << "pages that fit are turned at once";
    screen_->Use("key Next");
    EXPECT_TRUE(is_at(3, false));
    screen_->Use("key Home");
    EXPECT_TRUE(is_at(0, false));
    screen_->Use("key End End");
    EXPECT_TRUE(is_at(3, true));
}

} // namespace
