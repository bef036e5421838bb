// A viewer's window on a screen, used by pointer and keys.
#include "viewer/window/WinViewer.h"

#include "platform/Application.h"

#include "Screen.h"
#include "system/Timer.h"
#include "viewer/ViewerTools.h"

#include <glib-unix.h>
#include <xcb-imdkit/encoding.h>
#include <xcb-imdkit/imdkit.h>

#include <atomic>
#include <functional>
#include <numbers>
#include <thread>

#include <unistd.h>

namespace {

using namespace QV;
using namespace Tools;
using namespace QV::Viewer;

// Gives each test a window of 800 x 600 in a host of 900 x 700, and listens to its events itself.
// The window begins 100 rows below the top of the host. Actions use places in the host, so a click
// at 400, 400 reaches the viewer as 400, 300.
class WindowTest : public ::testing::Test, protected IViewerEvents {
protected:
    void SetUp() override
    {
        screen_ = Tools::CScreen::Get();
        // Skipping leaves only this method, and TearDown still runs. It has to cope with a window
        // and a host that were never made.
        if (!screen_) GTEST_SKIP() << "no server for screens";
        host_ = screen_->CreateHost(900, 700);
        // Below the host's own place.
        window_ = EntryPoint()->GetFactory().CreateViewerWindow({0, 100, 800, 600}, host_, style_);
        ASSERT_TRUE(window_);
        window_->SetEventSink(this);
        // Held apart from the window, so a test can look at the viewer after the window has gone.
        viewer_ = window_->GetViewer();
    }
    void TearDown() override
    {
        // The sink comes off before the host is destroyed, so that the end of the window doesn't
        // call back into a test that is finished. Tests may have let go of the window by
        // themselves.
        if (window_) window_->SetEventSink(nullptr);
        if (!host_) return;
        xcb_destroy_window(screen_->GetServer(), host_);
        screen_->GetFocused();
        screen_->HandleEvents();
    }
    // The loop runs before this returns, so that what follows works on a window that has taken in
    // its new document.
    void Show(PDF::CDoc& document)
    {
        viewer_->SetDocument(document.CreateViewable().Get());
        screen_->HandleEvents();
    }
    // Keeps copies, because the event belongs to the caller and is gone after the call. The code
    // tells which type the event really has, and the casts rely on it.
    void OnEvent(ViewerEvent& event) override
    {
        if (event.GetCode() == EventCode::Pointer) {
            const auto& pointer = static_cast<PointerEvent&>(event);
            pointers_.push_back(pointer);
        } else if (event.GetCode() == EventCode::Key) {
            keys_.push_back(static_cast<KeyEvent&>(event));
        }
        // Comes last, since an answer may close the window or change the document while the event
        // is still being handled.
        if (answer_) answer_(event);
    }

    Tools::CScreen* screen_ = nullptr;
    std::uint32_t style_ = 0;
    xcb_window_t host_ = 0;
    ISmartPtr<IWinViewer> window_;
    ISmartPtr<IViewer> viewer_;
    std::vector<PointerEvent> pointers_;
    std::vector<KeyEvent> keys_;
    std::function<void(ViewerEvent&)> answer_;
};

/// One line field, a password, and a button.
ISmartPtr<PDF::CDoc> MakeForm()
{
    // In this namespace the function hides the one of the same name in Tools. On a page 300 high
    // the first field lies 20 to 60 below the top, and the second one 80 to 120. The flag 8192
    // makes the second one a password, whose value must not get out.
    const auto document = PDF::CDoc::Create();
    document->LoadFromStream(Tools::MakeStream(MakePDF(
        {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]/DA(/Helv 12 Tf 0 g)>>>>",
         "<</Type/Pages/Kids[3 0 R]/Count 1>>", "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Annots[4 0 R 5 0 R]>>",
         "<</Subtype/Widget/P 3 0 R/FT/Tx/T(name)/Rect[10 240 390 280]>>",
         "<</Subtype/Widget/P 3 0 R/FT/Tx/T(secret)/Ff 8192/V(hidden)/Rect[10 180 390 220]>>"})));
    return document;
}

TEST_F(WindowTest, ShowsWhatAViewerDraws)
{
    const auto document = Tools::MakeDocument({{500, 700}, {500, 700}});
    const auto same_document = Tools::MakeDocument({{500, 700}, {500, 700}});
    // A viewer without a window serves as the model. Each step is done to both, once by the
    // pointer and once by a call, and then their pixels must agree. It has a document of its own,
    // so neither viewer can profit from the other's work.
    const auto other = Tools::ShowDocument(*same_document);
    const auto compare = [&](const char* step) {
        SCOPED_TRACE(step);
        const auto expected = Tools::DrawView(*other);
        const std::vector<std::uint32_t> seen = screen_->GetPixels(xcb_window_t(window_->GetHandle()));
        const std::uint32_t width = other->GetViewWidth(), height = other->GetViewHeight();
        ASSERT_EQ(seen.size(), std::size_t(width) * height);
        // The screen gives one number for each pixel and the view three bytes, so the bytes 0x12,
        // 0x34, 0x56 are compared as 0x123456. Differences are counted, which gives one failure
        // instead of thousands.
        std::size_t different = 0;
        for (std::uint32_t y = 0; y < height; ++y) {
            const std::uint8_t* row = expected->GetRow(y);
            for (std::uint32_t x = 0; x < width; ++x, row += 3)
                different += seen[y * width + x] != std::uint32_t(row[0] << 16 | row[1] << 8 | row[2]);
        }
        EXPECT_EQ(different, 0u);
    };
    Show(*document);
    compare("at first");
    // Buttons 4 and 5 are the wheel, up and down. Two notches down make 200, so one notch is worth
    // 100.
    screen_->Use("mousemove 400 400 click 5 click 5");
    other->GetCanvas().SetScrollY(200);
    EXPECT_EQ(viewer_->GetCanvas().GetScrollY(), 200);
    compare("after two notches");
    screen_->Use("keydown ctrl click 4 keyup ctrl");
    // The pointer is at 400, 400 in the host, which is 400, 300 in the window. The zoom has to
    // keep that point, or the pictures differ by a shift.
    other->GetCanvas().ZoomStep(false, {400, 300});
    EXPECT_GT(viewer_->GetCanvas().GetZoom(), 1);
    compare("zoomed at the pointer");
    // Something lies over the window for a while.
    const xcb_window_t cover = screen_->CreateHost(900, 700);
    // The server doesn't keep what was below the cover, so the window has to paint that part again
    // without any change in the viewer.
    xcb_destroy_window(screen_->GetServer(), cover);
    screen_->Focus(host_);
    screen_->HandleEvents();
    compare("uncovered");
    // Three sizes are asked for without the loop running in between. Only the last one, 700 x 500,
    // is compared, so sizes overtaken by others must leave nothing behind.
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

TEST_F(WindowTest, PointerComesAsMessages)
{
    Show(*Tools::MakeDocument({{500, 700}}));
    pointers_.clear();
    // A drag out of the window, then a double click.
    screen_->Use("mousemove 100 200 mousedown 1 mousemove 950 20 mouseup 1 mousemove 300 300 click 3 click 3");
    struct Expected {
        std::uint32_t kind;
        std::int32_t x, y;
    };
    // Heights are 100 less than in the actions, so 950, 20 becomes 950, -80. Places outside still
    // arrive while the button is held, and may be negative. The second right press comes as a
    // double click in place of a press, but has a release like the first.
    const Expected expected[] = {{Pointer::Move, 100, 100},         {Pointer::LeftPress, 100, 100},
                                 {Pointer::Move, 950, -80},         {Pointer::LeftRelease, 950, -80},
                                 {Pointer::Move, 300, 200},         {Pointer::RightPress, 300, 200},
                                 {Pointer::RightRelease, 300, 200}, {Pointer::RightDoubleClick, 300, 200},
                                 {Pointer::RightRelease, 300, 200}};
    // How many of these come between the others isn't fixed, and the list above compares the exact
    // order.
    std::erase_if(pointers_,
                  [](const PointerEvent& event) { return Pointer::GetKind(event.message) == Pointer::CursorQuery; });
    // Has to end the test at once, because the loop below uses one index for both lists.
    ASSERT_EQ(pointers_.size(), std::size(expected));
    for (std::size_t index = 0; index < std::size(expected); ++index) {
        SCOPED_TRACE(index);
        EXPECT_EQ(pointers_[index].message, expected[index].kind);
        EXPECT_EQ(pointers_[index].x, expected[index].x);
        EXPECT_EQ(pointers_[index].y, expected[index].y);
    }
}

TEST_F(WindowTest, KeysHaveTheirLatinCodes)
{
    Show(*Tools::MakeDocument({{500, 700}}));
    screen_->Use("mousemove 400 400 click 1");
    // Russian comes first, so the keys give Cyrillic letters, and the Latin codes can't be had
    // from the letters alone.
    ASSERT_EQ(std::system("setxkbmap ru,us"), 0);
    screen_->HandleEvents();
    keys_.clear();
    // Keys by their place: C, 7, and the arrow down with the right Ctrl.
    screen_->Use("keydown 37 key 54 keyup 37 key 16 keydown 105 key 116 keyup 105");
    std::vector<std::pair<std::uint32_t, std::uint32_t>> presses;
    for (const KeyEvent& event : keys_) {
        // Releases are left out. Of the flags only those above the low 16 bits are compared,
        // without the one for being pressed, which leaves the held keys.
        if (event.flags & KeyFlag::Pressed)
            presses.emplace_back(event.key, event.flags & ~(KeyFlag::Pressed | 0xFFFFu));
    }
    // Both Ctrl keys have the same code, 0x11, and only the flag tells the left one from the right
    // one. The flag is already set in the message of the Ctrl key itself, and gone again for the
    // 7.
    const std::vector<std::pair<std::uint32_t, std::uint32_t>> expected{{0x11, KeyFlag::LeftControl},
                                                                        {'C', KeyFlag::LeftControl},
                                                                        {'7', 0},
                                                                        {0x11, KeyFlag::RightControl},
                                                                        {Key::Down, KeyFlag::RightControl}};
    EXPECT_EQ(presses, expected);
}

TEST_F(WindowTest, LettersGoWhereThePersonClickedLast)
{
    Show(*Tools::MakeDocument({{500, 700}}));
    // Tells how many presses the viewer and the host got from the same actions, as a pair in this
    // order. Two letters for the viewer give 2, 0, and letters that reach both or neither show up
    // as well.
    const auto type = [&](const std::string& actions) {
        // Called for its effect alone: keys that came to the host before must not count for these
        // actions.
        screen_->CountKeysOfHost();
        keys_.clear();
        screen_->Use(actions);
        const std::size_t own = std::count_if(keys_.begin(), keys_.end(),
                                              [](const KeyEvent& event) { return event.flags & KeyFlag::Pressed; });
        return std::pair(int(own), screen_->CountKeysOfHost());
    };
    const auto check = [&] {
        // Places are given relative to the host, because a window manager may put the host
        // anywhere on the screen.
        const std::string move = "mousemove --window " + std::to_string(host_);
        const std::pair viewer(2, 0), host(0, 2);
        // Row 50 lies above the window, in the host's own part, so the click takes the keys away
        // from the viewer.
        EXPECT_EQ(type(move + " 850 50 click 1 key a b"), host);
        screen_->Use(move + " 400 400 click 1");
        EXPECT_EQ(type("key a b"), viewer);
        screen_->Use(move + " 850 50 click 1");
        EXPECT_EQ(type("key a b"), host);
        screen_->Use(move + " 400 400 click 1");
        // The host comes back after another program, as window managers do it.
        const xcb_window_t other = screen_->CreateHost(100, 50);
        screen_->HandleEvents();
        screen_->Focus(host_);
        screen_->HandleEvents();
        // The focus went to another window and came back to the host, not to the viewer. The last
        // click was in the viewer, so the host's focus has to be passed on.
        EXPECT_EQ(type("key a b"), viewer);
        xcb_destroy_window(screen_->GetServer(), other);
        screen_->HandleEvents();
    };
    check();
    SCOPED_TRACE("with a window manager");
    // Without this program the test ends here, and the first check alone decides.
    if (std::system("command -v openbox >/dev/null") != 0) return;
    // It takes over the windows that are there.
    const CTempFolder folder;
    // Runs in the background, and its process number goes into a file, so that it can be ended
    // below.
    ASSERT_TRUE(folder.Run("openbox >/dev/null 2>&1 & echo $! > manager"));
    // The manager needs some time to take over the host. Clicks before that could land in a window
    // that is just being moved into its frame.
    ASSERT_TRUE(screen_->WaitFor([&] { return screen_->HasFrame(host_); }));
    check();
    folder.Run("kill $(cat manager)");
}

TEST_F(WindowTest, LostConnectionsEndWindowsAndNewOnesAreMade)
{
    const auto document = Tools::MakeDocument({{500, 700}});
    Show(*document);
    // Ends the connection that made the window, as if the server had cut it off. The test's own
    // connection to the server stays usable.
    xcb_kill_client(screen_->GetServer(), xcb_window_t(window_->GetHandle()));
    screen_->HandleEvents();
    // The object outlives its window: it reports no handle, and its viewer has let go of the
    // document.
    EXPECT_EQ(window_->GetHandle(), 0u);
    EXPECT_FALSE(viewer_->GetDocument());
    window_ = EntryPoint()->GetFactory().CreateViewerWindow({0, 100, 800, 600}, host_, 0);
    ASSERT_TRUE(window_);
    viewer_ = window_->GetViewer();
    Show(*document);
    // A full picture proves that the new window has a working connection, and isn't tied to the
    // lost one.
    EXPECT_EQ(screen_->GetPixels(xcb_window_t(window_->GetHandle())).size(), 800u * 600u);
}

class FormWindowTest : public WindowTest {
protected:
    void SetUp() override
    {
        WindowTest::SetUp();
        // A skip or a failure in the base method only returns from there, so the window has to be
        // checked before it is used.
        if (!window_) return;
        viewer_->GetConfig().GetConfigPDF().SetWidgetFlag(true);
        window_->GetClipboard().SetEnabled(true);
        document_ = MakeForm();
        Show(*document_);
        viewer_->GetCanvas().SetScrollPosition(0, 0);
        screen_->HandleEvents();
    }
    // Takes a place on the page measured from its upper left corner, and turns it into one in the
    // host: first to the document, then to the window, and 100 rows down. The place 100, 40 is in
    // the plain field, and 100, 100 in the password.
    void ClickAt(const qv_point& place)
    {
        IViewerCanvas& canvas = viewer_->GetCanvas();
        const qv_point point = canvas.PageToDocument(0, place) + canvas.GetDocumentOrigin();
        screen_->Use("mousemove " + std::to_string(int(point.x)) + " " + std::to_string(int(point.y) + 100) +
                     " click 1");
    }
    /// What another program pastes.
    std::string Paste()
    {
        Tools::CTempFolder folder;
        // The other program waits for an answer that this thread has to give from its loop. Run
        // here directly, it would wait for a window that can't answer, until its ten seconds are
        // over.
        std::thread program([&] {
            folder.Run("timeout 10 xclip -o -selection clipboard");
            is_done_ = true;
        });
        screen_->WaitFor([&] { return is_done_.load(); });
        // Joined before the output is read, since the thread still writes into the folder until
        // then.
        program.join();
        // Reset for the next call, which would otherwise stop waiting at once.
        is_done_ = false;
        return folder.output;
    }

    ISmartPtr<PDF::CDoc> document_;
    std::atomic<bool> is_done_ = false;
};

TEST_F(FormWindowTest, TextIsTypedCopiedAndPasted)
{
    // There the last sign needs the key for third characters, which is no Ctrl with Alt.
    ASSERT_EQ(std::system("setxkbmap de"), 0);
    screen_->HandleEvents();
    ClickAt({100, 40});
    screen_->Use("type 'Grüße €'");
    screen_->Use("key ctrl+a ctrl+c");
    EXPECT_EQ(Paste(), "Grüße €");
    // Our own text comes at once, and takes the place of nothing.
    screen_->Use("key End ctrl+v ctrl+a ctrl+x");
    // End gives up the selection, so the text is added instead of replacing itself, and stands
    // there twice. Cutting it leaves the field empty.
    EXPECT_EQ(Paste(), "Grüße €Grüße €");
    // Passwords stay where they are.
    ClickAt({100, 100});
    screen_->Use("key ctrl+a ctrl+c");
    // The old text is still there, because copying from the password put nothing new in its place.
    EXPECT_EQ(Paste(), "Grüße €Grüße €");
}

TEST_F(FormWindowTest, LongTextsComeInPieces)
{
    const Tools::CTempFolder folder;
    // An emoji across the border stays whole or away.
    std::string text(51199, 'a');
    // Takes two units of UTF-16, the 51200th and the 51201st. A cut after 51200 units would fall
    // between them and leave half a character, so the whole one has to go.
    text += "😀";
    text += std::string(9000, 'b');
    folder.Write("text", text);
    // The program stays in the background as the owner of the text, and hands it over when the
    // viewer asks.
    ASSERT_TRUE(folder.Run("xclip -i -selection clipboard text >/dev/null 2>&1"));
    ClickAt({100, 40});
    // The window learns of the new owner only through its loop, so pasting at once could find
    // nothing.
    ASSERT_TRUE(screen_->WaitFor([&] { return window_->GetClipboard().CanPaste(); }));
    screen_->Use("key ctrl+v");
    screen_->Use("key ctrl+a ctrl+c");
    EXPECT_EQ(Paste(), std::string(51199, 'a'));
}

// Waits for the server's reply, and makes the name known if it wasn't yet. The reply comes from
// malloc, hence free as the deleter. The connection has to be alive, as the reply is used without
// a check.
xcb_atom_t GetAtom(xcb_connection_t* server, std::string_view name)
{
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> reply(
        xcb_intern_atom_reply(server, xcb_intern_atom(server, false, std::uint16_t(name.size()), name.data()), nullptr),
        &std::free);
    return reply->atom;
}

/// Tells a program that its question is answered.
void Finish(xcb_connection_t* server, const xcb_selection_request_event_t& request)
{
    // The text must already be in the property when this is sent, because the asking program reads
    // it as soon as the notice arrives.
    xcb_selection_notify_event_t notice{};
    notice.response_type = XCB_SELECTION_NOTIFY;
    notice.requestor = request.requestor;
    notice.selection = request.selection;
    notice.target = request.target;
    notice.property = request.property;
    xcb_send_event(server, false, request.requestor, 0, reinterpret_cast<const char*>(&notice));
    // Without this the notice could stay in the buffer of the connection while the other side
    // waits for it.
    xcb_flush(server);
}

TEST_F(FormWindowTest, TheHostMayOwnTheTextOnThisThread)
{
    // It answers only once the window has returned to the loop.
    xcb_connection_t* server = screen_->GetServer();
    const xcb_atom_t targets = GetAtom(server, "TARGETS"), text = GetAtom(server, "UTF8_STRING");
    // Plays the owner of the clipboard. A question for the targets gets a list with one entry of
    // 32 bits, the type for UTF-8 text. Any other question gets the three bytes of the text
    // itself.
    const auto answer = [&] {
        while (xcb_generic_event_t* event = xcb_poll_for_event(server)) {
            // The highest bit only says that the event was sent by a program, so it is masked
            // before the comparison.
            if ((event->response_type & 0x7F) == XCB_SELECTION_REQUEST) {
                const auto& request = *reinterpret_cast<xcb_selection_request_event_t*>(event);
                const bool asks_for_targets = request.target == targets;
                xcb_change_property(server, XCB_PROP_MODE_REPLACE, request.requestor, request.property,
                                    asks_for_targets ? xcb_atom_t(XCB_ATOM_ATOM) : text, asks_for_targets ? 32 : 8,
                                    asks_for_targets ? 1 : 3,
                                    asks_for_targets ? static_cast<const void*>(&text) : "own");
                Finish(server, request);
            }
            std::free(event);
        }
    };
    xcb_set_selection_owner(server, host_, GetAtom(server, "CLIPBOARD"), XCB_CURRENT_TIME);
    ClickAt({100, 40});
    // The answers are given within the wait, since host and viewer share this thread, and nobody
    // else would give them.
    ASSERT_TRUE(screen_->WaitFor([&] { return answer(), window_->GetClipboard().CanPaste(); }));
    // Must not wait for the text itself: the owner gets to answer only after this call has
    // returned.
    window_->GetClipboard().Paste();
    int ticks = 0;
    // The condition is true at its sixth call, so the loop gets several turns to pass question and
    // answer back and forth.
    screen_->WaitFor([&] { return answer(), ++ticks > 5; });
    screen_->Use("key ctrl+a ctrl+x");
    EXPECT_EQ(Paste(), "own");
}

TEST_F(FormWindowTest, CopiedTextIsHandedOnWithTheLastWindow)
{
    ClickAt({100, 40});
    screen_->Use("type kept");
    screen_->Use("key ctrl+a ctrl+c");
    // Whoever keeps texts for others.
    xcb_connection_t* server = screen_->GetServer();
    // Any window can own the role of the keeper. It belongs to the test, so the request arrives on
    // this connection.
    const xcb_window_t keeper = screen_->CreateHost(10, 10);
    xcb_set_selection_owner(server, keeper, GetAtom(server, "CLIPBOARD_MANAGER"), XCB_CURRENT_TIME);
    screen_->CountKeysOfHost();
    xcb_destroy_window(server, host_);
    // Empties the queue, and looks for a request to save the targets. Other events are thrown
    // away, so a request that was found has to be remembered by the caller.
    const auto is_asked = [&] {
        bool is_found = false;
        while (xcb_generic_event_t* event = xcb_poll_for_event(server)) {
            if ((event->response_type & 0x7F) == XCB_SELECTION_REQUEST)
                is_found =
                    reinterpret_cast<xcb_selection_request_event_t*>(event)->target == GetAtom(server, "SAVE_TARGETS");
            std::free(event);
        }
        return is_found;
    };
    bool is_found = false;
    // Once found it stays found: the short evaluation keeps a later round from asking an empty
    // queue and forgetting the result.
    EXPECT_TRUE(screen_->WaitFor([&] { return is_found = is_found || is_asked(); }));
    // It gets the text although the window is gone.
    EXPECT_EQ(Paste(), "kept");
}

/// Makes another character of "a", and leaves all other keys.
class InputMethodTest : public FormWindowTest {
protected:
    // Sets up the input method as a program with a connection of its own, and only then the
    // window, which finds the method already running when it is made.
    void SetUp() override
    {
        if (!CScreen::Get()) GTEST_SKIP() << "no server for screens";
        server_ = xcb_connect(nullptr, nullptr);
        const xcb_screen_t& screen = *xcb_setup_roots_iterator(xcb_get_setup(server_)).data;
        const xcb_window_t window = xcb_generate_id(server_);
        xcb_create_window(server_, XCB_COPY_FROM_PARENT, window, screen.root, 0, 0, 1, 1, 0,
                          XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, 0, nullptr);
        // With this style the window tells the method where the caret is, which the test reads at
        // the end.
        static std::uint32_t style = XCB_IM_PreeditPosition | XCB_IM_StatusNothing;
        static const xcb_im_styles_t styles{1, &style};
        static char encoding[] = "COMPOUND_TEXT";
        static xcb_im_encoding_t encodings[] = {encoding};
        static const xcb_im_encodings_t list{1, encodings};
        // Needed before text is converted for the first time, which happens in Answer.
        xcb_compound_text_init();
        method_ = xcb_im_create(server_, 0, window, "velantro_test", XCB_IM_ALL_LOCALES, &styles, nullptr, nullptr,
                                &list, 0, &InputMethodTest::Answer, this);
        ASSERT_TRUE(xcb_im_open_im(method_));
        // The method is served by the same loop as the window, so running the loop once lets both
        // sides talk to each other without a thread.
        pump_ = g_unix_fd_add(xcb_get_file_descriptor(server_), G_IO_IN, &InputMethodTest::HandleRequests, this);
        FormWindowTest::SetUp();
    }
    void TearDown() override
    {
        // The source goes first, so that the loop can't call the method while it is being taken
        // down. The window goes next, while the method can still hear of it, and the connection
        // comes last.
        if (pump_) g_source_remove(pump_);
        FormWindowTest::TearDown();
        if (!method_) return;
        xcb_im_close_im(method_);
        xcb_im_destroy(method_);
        xcb_disconnect(server_);
    }
    static int HandleRequests(int, GIOCondition, void* data)
    {
        auto& test = *static_cast<InputMethodTest*>(data);
        // Several events may have been read at once, and the loop only watches for new bytes. So
        // the queue is emptied here.
        while (xcb_generic_event_t* event = xcb_poll_for_event(test.server_)) {
            xcb_im_filter_event(test.method_, event);
            std::free(event);
        }
        xcb_flush(test.server_);
        return G_SOURCE_CONTINUE;
    }
    static void Answer(xcb_im_t* method, xcb_im_client_t*, xcb_im_input_context_t* context,
                       const xcb_im_packet_header_fr_t* header, void*, void* argument, void* data)
    {
        if (header->major_opcode != XCB_XIM_FORWARD_EVENT) return;
        auto* key = static_cast<xcb_key_press_event_t*>(argument);
        constexpr int key_of_a = 38;
        // Only a plain "a" is kept. With Ctrl held the state isn't 0, so ctrl+a goes back to the
        // window and still selects all.
        if (key->detail != key_of_a || key->state != 0) return xcb_im_forward_event(method, context, key);
        // The release of the "a" is swallowed as well, because the window never saw its press.
        if ((key->response_type & 0x7F) != XCB_KEY_PRESS) return;
        const std::string_view text = "語";
        std::size_t size = 0;
        char* encoded = xcb_utf8_to_compound_text(text.data(), text.size(), &size);
        // The text is sent in the encoding that was offered in SetUp. The converted copy belongs
        // to the caller and is freed afterwards.
        xcb_im_commit_string(method, context, XCB_XIM_LOOKUP_CHARS, encoded, std::uint32_t(size), 0);
        std::free(encoded);
        static_cast<InputMethodTest*>(data)->place_ = xcb_im_input_context_get_preedit_attr(context)->spot_location;
    }

    xcb_connection_t* server_ = nullptr;
    xcb_im_t* method_ = nullptr;
    unsigned pump_ = 0;
    xcb_point_t place_{};
};

TEST_F(InputMethodTest, CharactersArePutTogetherAtTheCaret)
{
    ClickAt({100, 40});
    screen_->Use("key b");
    // Both keys come in one go: the "c" must not overtake the character that the method makes of
    // the "a".
    screen_->Use("key a c");
    screen_->Use("key ctrl+a ctrl+c");
    EXPECT_EQ(Paste(), "b語c");
    // The place starts as 0, 0, so anything above it must have come from the window with the
    // caret.
    EXPECT_GT(place_.x, 0);
    EXPECT_GT(place_.y, 0);
}

TEST_F(WindowTest, HostsMayCloseItWithinAClick)
{
    const auto document = Tools::MakeDocument({{500, 700}});
    Show(*document);
    answer_ = [&](ViewerEvent& event) {
        if (event.GetCode() != EventCode::Pointer) return;
        answer_ = nullptr;
        xcb_destroy_window(screen_->GetServer(), host_);
        screen_->GetFocused();
        // A dialog that the host opens has a loop of its own.
        screen_->HandleEvents();
        // The window is already gone from the screen here, although the call that reported the
        // click hasn't returned yet.
        EXPECT_EQ(window_->GetHandle(), 0u);
        // Lets go of the test's own reference within the event, so the code that called this must
        // not rely on it for keeping the window alive.
        window_ = nullptr;
    };
    screen_->Use("mousemove 400 400 click 1 key a");
    EXPECT_FALSE(window_);
    // The viewer is empty, and goes on without the window.
    EXPECT_FALSE(viewer_->GetDocument());
    viewer_->SetDocument(document->CreateViewable().Get());
    EXPECT_EQ(viewer_->GetPageCount(), 1u);
}

TEST_F(WindowTest, RestsWithoutWork)
{
    Show(*Tools::MakeDocument({{500, 700}}));
    screen_->Use("mousemove 400 400 click 1");
    // What the viewer keeps for a while after a change of zoom is gone by then.
    ::usleep(1'500'000);
    screen_->HandleEvents();
    for (int tries = 0; tries < 20; ++tries) {
        // Twenty looks over about a second. Something pending in one of them would be a timer or
        // an idle task that keeps waking the program while nothing changes.
        EXPECT_FALSE(g_main_context_pending(nullptr));
        ::usleep(50'000);
    }
}

TEST_F(WindowTest, NoWindowWithoutItsParent)
{
    IAppFactory& factory = EntryPoint()->GetFactory();
    // The number is one that no window has. The failure shows as null, and not as an object
    // without a window.
    EXPECT_FALSE(factory.CreateViewerWindow({0, 0, 100, 100}, 0x7FFFFFF, 0));
}

class BarWindowTest : public WindowTest {
protected:
    // The style has to be set here, because SetUp of the base makes the window with it before a
    // test can change anything.
    BarWindowTest() { style_ = WindowStyle::ScrollBars; }
};

TEST_F(BarWindowTest, BarsComeWhenThePagesAreLarger)
{
    IViewerCanvas& canvas = viewer_->GetCanvas();
    Show(*Tools::MakeDocument({{300, 300}}));
    // A page of 300 points is 400 pixels high and fits into 600, so no bar takes any width. Three
    // of them don't fit, and the bar then takes 16 of the 800.
    EXPECT_EQ(viewer_->GetViewWidth(), 800u);
    Show(*Tools::MakeDocument({{300, 300}, {300, 300}, {300, 300}}));
    EXPECT_EQ(viewer_->GetViewWidth(), 784u);
    EXPECT_EQ(viewer_->GetViewHeight(), 600u);
    // This is 792, 590 in the window: within the bar, which begins at 784, and at its lower end. A
    // click there moves by a small step of 20.
    screen_->Use("mousemove 792 690 click 1");
    EXPECT_EQ(canvas.GetScrollY(), 20);
    // The thumb, pulled below the end.
    screen_->Use("mousemove 792 150 mousedown 1 mousemove 792 900 mouseup 1");
    // The pointer was pulled far below the window, but the view stops where the last 600 rows of
    // the document are shown.
    EXPECT_EQ(canvas.GetScrollY(), canvas.GetDocumentHeight() - 600);
    // The track above it.
    screen_->Use("mousemove 792 120 click 1");
    // Goes back by the height of one view, so from the end, height - 600, to height - 1200, and
    // not above the start.
    EXPECT_EQ(canvas.GetScrollY(), std::max(canvas.GetDocumentHeight() - 1200, 0));
    // A bar makes the view narrower, so the fitted page gets smaller and may no longer need the
    // bar. Without it the page grows again. The loop must come to rest in each mode.
    for (const ZoomMode mode : {ZoomMode::FitPage, ZoomMode::FitWidth, ZoomMode::FitHeight}) {
        canvas.SetZoomMode(mode);
        screen_->HandleEvents();
        EXPECT_FALSE(g_main_context_pending(nullptr)) << "the bars come and go for ever";
    }
}

/// Of this thread, so that a busy machine counts little.
double GetMilliseconds()
{
    timespec time{};
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    // Seconds and nanoseconds are joined: 2 s and 500000 ns give 2000.5.
    return double(time.tv_sec) * 1000 + double(time.tv_nsec) / 1e6;
}

#ifdef __SANITIZE_ADDRESS__
// Factor for the time limits below. The checks of the sanitizer slow the code down, so a limit of
// 50 ms becomes 1000 ms there.
constexpr double patience = 20;
#else
constexpr double patience = 1;
#endif

TEST_F(WindowTest, AnswersWhileItDraws)
{
    std::string content;
    for (int line = 0; line < 100'000; ++line)
        content += std::to_string(line % 500) + " 0 m " + std::to_string(line % 500 + 7) + " 9 l S\n";
    // The same 100000 lines are object 4 in each file. The entries given decide whether they are
    // the content of the page or the appearance of a note, so both ways of drawing get the same
    // load.
    const auto make_heavy = [&](const std::string& page) {
        const auto document = PDF::CDoc::Create();
        document->LoadFromStream(
            MakeStream(MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                                "<</Type/Page/Parent 2 0 R/MediaBox[0 0 500 700]" + page + ">>",
                                "<</Subtype/Form/BBox[0 0 500 700]/Length " + std::to_string(content.size()) +
                                    ">>stream\n" + content + "\nendstream",
                                "<</Subtype/Ink/F 4/Rect[0 0 500 700]/InkList[[0 0 9 9]]/AP<</N 4 0 R>>>>"})));
        return document;
    };
    const auto heavy = make_heavy("/Contents 4 0 R"), heavy_note = make_heavy("/Annots[5 0 R]");
    const auto many = Tools::MakeDocument(std::vector<qv_size>(200, {200, 300}));
    // Gives the longest single turn of the loop, not the sum. Drawing may take long altogether,
    // but must return often enough for keys and clicks to be handled between its parts.
    const auto measure = [&](PDF::CDoc& document) {
        // Held until the end, so the viewer works on a provider that stays for the whole
        // measurement.
        const ISmartPtr<IDocumentProvider> pages = document.CreateViewable();
        double longest = 0;
        viewer_->SetDocument(pages.Get());
        while (g_main_context_pending(nullptr)) {
            const double before = GetMilliseconds();
            OS::PumpEvents();
            longest = std::max(longest, GetMilliseconds() - before);
        }
        return longest;
    };
    EXPECT_LT(measure(*heavy), 50 * patience);
    EXPECT_LT(measure(*heavy_note), 50 * patience);
    viewer_->GetConfig().SetViewMode(ViewMode::Thumbnails);
    viewer_->GetCanvas().SetColumns(8);
    viewer_->GetCanvas().SetZoom(0.2);
    // The new mode is applied before the measurement, so that the many small pages are really
    // shown as thumbnails.
    viewer_->GetConfig().Apply();
    EXPECT_LT(measure(*many), 50 * patience);
}

TEST_F(WindowTest, LettersShowAtOnceInLargeForms)
{
    constexpr int fields = 1000;
    std::string names;
    std::vector<std::string> objects(3);
    for (int field = 0; field < fields; ++field) {
        // Twenty fields in a row and fifty rows: field 47 is in column 7 and row 2, so it begins
        // at 175, 28.
        const int left = field % 20 * 25, bottom = field / 20 * 14;
        // Objects are counted from 1 and the first three are kept free, so field 0 is object 4.
        // Catalog and page need the complete list, and are filled in after the loop.
        names += std::to_string(field + 4) + " 0 R ";
        objects.push_back("<</Subtype/Widget/P 3 0 R/FT/Tx/T(f" + std::to_string(field) + ")/V(a)/Rect[" +
                          std::to_string(left) + " " + std::to_string(bottom) + " " + std::to_string(left + 22) + " " +
                          std::to_string(bottom + 12) + "]>>");
    }
    objects[0] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[" + names + "]/DA(/Helv 8 Tf 0 g)>>>>";
    objects[1] = "<</Type/Pages/Kids[3 0 R]/Count 1>>";
    objects[2] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 500 700]/Annots[" + names + "]>>";
    const auto document = PDF::CDoc::Create();
    document->LoadFromStream(MakeStream(MakePDF(objects)));
    viewer_->GetConfig().GetConfigPDF().SetWidgetFlag(true);
    Show(*document);
    IViewerCanvas& canvas = viewer_->GetCanvas();
    // The place 260, 95 from the top is 605 from the bottom of the page. That is column 10 and row
    // 43, so the click hits field 870, with many fields before and after it.
    const qv_point field = canvas.PageToDocument(0, {260, 95}) + canvas.GetDocumentOrigin();
    screen_->Use("mousemove " + std::to_string(int(field.x)) + " " + std::to_string(int(field.y) + 100) +
                 " click 1 key b");
    // One letter was typed before, so whatever the form does once at the first change isn't part
    // of the measured time.
    const std::vector<std::uint32_t> before = screen_->GetPixels(xcb_window_t(window_->GetHandle()));
    const double start = GetMilliseconds();
    screen_->Use("key c");
    const double time = GetMilliseconds() - start;
    EXPECT_LT(time, 16 * patience);
    // Speed alone would also be reached by putting off the drawing. The letter has to be on the
    // screen when the time is taken.
    EXPECT_NE(screen_->GetPixels(xcb_window_t(window_->GetHandle())), before);
}

TEST_F(WindowTest, ScrollsFinishedPagesAtOnce)
{
    const auto document = Tools::MakeDocument(std::vector<qv_size>(10'000, {500, 700}));
    viewer_->GetConfig().SetCacheLimit(20);
    double start = GetMilliseconds();
    Show(*document);
    // Opening must not visit all 10000 pages at a cost that grows with each of them.
    EXPECT_LT(GetMilliseconds() - start, 1000 * patience);
    // There and back, so that all of it was seen.
    screen_->Use("mousemove 400 400 click 5 click 5 click 4");
    start = GetMilliseconds();
    screen_->Use("click 4");
    // Two notches down and one up had left the view at 100. This last one reaches 0 and uncovers
    // only rows that were shown before, so they should come from the cache.
    EXPECT_EQ(viewer_->GetCanvas().GetScrollY(), 0);
    EXPECT_LT(GetMilliseconds() - start, 16 * patience);
}

// What follows needs no screen.

/// What the window tells in a minute. The host may close it at any time.
class CWindowSession final : public IViewerEvents {
public:
    using Answer = std::function<void(CWinViewer& window)>;
    // The turn is the number of the event, counted from 0, at which the answer is given. It is
    // given once at most.
    CWindowSession(std::size_t turn, Answer answer) : turn_(turn), answer_(std::move(answer)) {}

    // Plays a fixed life of a window by calling its listener as the platform would: size,
    // document, painting, clicks, typing, wheel, bars and loss of focus. A session in which nobody
    // interferes gives the same events as another one.
    void Run(PDF::CDoc& document)
    {
        window_ = MakeRef<CWinViewer>(WindowStyle::ScrollBars);
        // As long as there is a window.
        window_->AddRef();
        // Set after the extra reference was taken. From here on each event may end the session,
        // even those caused by the configuration.
        window_->SetEventSink(this);
        window_->GetViewer()->GetConfig().GetConfigPDF().SetWidgetFlag(true);
        using Kind = OS::PointerInput::Kind;
        const auto point = [](Kind kind, std::int32_t x, std::int32_t y, std::int32_t wheel = 0) {
            return [=](OS::IWindowListener& window) { window.OnPointer({kind, false, x, y, wheel, {}}); };
        };
        const auto paint = [&](OS::IWindowListener& window) {
            // Painting comes in parts, and returns true while there is more. The host may close
            // the window during one of them, so the member is looked at before the next call.
            while (window_ && window.OnPaint()) {
            }
        };
        const std::function<void(OS::IWindowListener&)> steps[] = {
            [](OS::IWindowListener& window) { window.OnResize(300, 200); },
            [&](OS::IWindowListener&) { window_->GetViewer()->SetDocument(document.CreateViewable().Get()); },
            paint,
            [](OS::IWindowListener& window) { window.OnFocus(true); },
            point(Kind::Move, 100, 60),
            point(Kind::Press, 100, 60),
            point(Kind::Release, 100, 60),
            [](OS::IWindowListener& window) { window.OnText(u"Ada"); },
            paint,
            [](OS::IWindowListener& window) {
                window.OnKey({Key::Tab, true, {}});
            },
            point(Kind::Wheel, 100, 60, -240),
            point(Kind::Press, 295, 195),
            paint,
            point(Kind::Release, 295, 195),
            [](OS::IWindowListener& window) { window.OnResize(500, 100); },
            paint,
            [](OS::IWindowListener& window) { window.OnFocus(false); },
        };
        for (const auto& step : steps) {
            // After a close the remaining steps are left out, because the platform tells nothing
            // more to a window that is gone.
            if (window_) step(*window_.Get());
        }
        if (window_) Close();
    }
    void Close()
    {
        // The member is emptied first, so an event during the close finds no window and can't
        // close it twice. The local reference keeps the object alive until the end of the method.
        const ISmartPtr<CWinViewer> window = std::exchange(window_, nullptr);
        // What the window still tells while it is destroyed would raise the count, and add turns
        // at which nothing can be answered.
        window->SetEventSink(nullptr);
        static_cast<OS::IWindowListener&>(*window).OnDestroyed();
    }
    void OnEvent(ViewerEvent&) override
    {
        // The count rises before the answer runs. Events that the answer itself causes have higher
        // numbers, so they can't call it again.
        if (count++ == turn_ && window_) answer_(*window_);
    }
    std::size_t count = 0;

private:
    const std::size_t turn_;
    const Answer answer_;
    ISmartPtr<CWinViewer> window_;
};

TEST(WindowHosts, MayAnswerWithAnything)
{
    const auto document = MakeForm(), other = Tools::MakeDocument({{100, 100}, {900, 900}});
    // No event reaches this number, so the empty answer isn't called. The run only finds out how
    // many events there are.
    CWindowSession first(std::size_t(-1), {});
    first.Run(*document);
    // Guards the loops below: with hardly any events they would pass without having tried much.
    ASSERT_GT(first.count, 20u);
    CWindowSession* present = nullptr;
    const CWindowSession::Answer answers[] = {
        [&](CWinViewer&) { present->Close(); },
        [&](CWinViewer& window) { window.GetViewer()->SetDocument(other->CreateViewable().Get()); },
        [](CWinViewer& window) { static_cast<OS::IWindowListener&>(window).OnResize(20, 10); },
        [](CWinViewer& window) { static_cast<OS::IWindowListener&>(window).OnPaint(); },
        [](CWinViewer& window) { window.GetViewer()->GetCanvas().SetZoomMode(ZoomMode::FitWidth); },
    };
    for (const auto& answer : answers) {
        // Each answer is tried at each event of the undisturbed run, in a new session. There is
        // nothing to compare: the test holds if all of them come to their end.
        for (std::size_t turn = 0; turn < first.count; ++turn) {
            SCOPED_TRACE(std::to_string(&answer - answers) + " at event " + std::to_string(turn));
            CWindowSession session(turn, answer);
            // The answer that closes needs the session and not just the window, so that the member
            // is emptied too.
            present = &session;
            session.Run(*document);
        }
    }
}

class GestureTest : public ::testing::Test {
protected:
    // Sends one gesture: the first argument begins it, and the others go on with it. All of them
    // stay at the place 100, 100.
    void Send(OS::GestureKind kind, std::initializer_list<double> arguments)
    {
        OS::IWindowListener& listener = *window_;
        bool begins = true;
        for (const double argument : arguments)
            listener.OnGesture({kind, std::exchange(begins, false), 100, 100, argument});
    }

    // Made without a screen. The tests call it through its listener interface, as the platform
    // would.
    const ISmartPtr<CWinViewer> window_ = MakeRef<CWinViewer>(0);
    const ISmartPtr<PDF::CDoc> document_ = Tools::MakeDocument({{500, 700}});
};

TEST_F(GestureTest, WheelKeysAndDraggingScroll)
{
    const ISmartPtr<IViewer> viewer = window_->GetViewer();
    const auto pages = MakeDocument({{500, 700}, {500, 700}, {500, 700}, {500, 700}});
    OS::IWindowListener& listener = *window_;
    listener.OnResize(400, 400);
    viewer->SetDocument(pages->CreateViewable().Get());
    IViewerCanvas& canvas = viewer->GetCanvas();
    using Kind = OS::PointerInput::Kind;
    const auto turn = [&](Kind kind, std::int32_t wheel) { listener.OnPointer({kind, false, 200, 200, wheel, {}}); };
    // Touchpads send parts of a notch, and each direction has its own.
    for (const int part : {-50, -50}) turn(Kind::Wheel, part);
    for (const int part : {60, 60}) turn(Kind::HorizontalWheel, part);
    // Down by 50 and 50 is 100, less than the 120 of a notch, so nothing moves. To the side 60 and
    // 60 are one whole notch, worth 100. With one sum for both directions they would have
    // disturbed each other.
    EXPECT_EQ(qv_point(canvas.GetScrollX(), canvas.GetScrollY()), qv_point(100, 0));
    turn(Kind::Wheel, -50);
    // The 100 from before weren't lost: with 50 more they pass 120, and one notch is done.
    EXPECT_EQ(canvas.GetScrollY(), 100);
    turn(Kind::HorizontalWheel, -240);
    // Two notches would lead to -100, so the view stops at the left edge.
    EXPECT_EQ(canvas.GetScrollX(), 0);

    OS::KeyInput key{Key::PageDown, true, {}};
    listener.OnKey(key);
    // One page down is the height of the view: 100 + 400.
    EXPECT_EQ(canvas.GetScrollY(), 500);
    key.held.right_control = true;
    canvas.SetColumns(2);
    canvas.GoToPagePoint(0, {});
    EXPECT_TRUE(listener.OnKey(key));
    // With two columns Ctrl goes on by a whole row, from page 0 to page 2. The next row would
    // begin at 4, but the last page is 3.
    EXPECT_EQ(canvas.GetCurrentPage(), 2);
    EXPECT_TRUE(listener.OnKey(key));
    EXPECT_EQ(canvas.GetCurrentPage(), 3) << "no further than the last one";

    canvas.SetScrollPosition(100, 100);
    const auto drag = [&] {
        listener.OnPointer({Kind::Press, false, 200, 200, 0, {}});
        listener.OnPointer({Kind::Move, false, 170, 260, 0, {}});
        listener.OnPointer({Kind::Release, false, 170, 260, 0, {}});
        return qv_point(canvas.GetScrollX(), canvas.GetScrollY());
    };
    EXPECT_EQ(drag(), qv_point(100, 100)) << "only when the host wants it";
    window_->SetDragPanning(true);
    // The pointer went 30 to the left and 60 down. The page sticks to it, so the view goes the
    // other way: 100 + 30 and 100 - 60.
    EXPECT_EQ(drag(), qv_point(130, 40));
}

TEST_F(GestureTest, TurningAndZooming)
{
    const ISmartPtr<IViewer> viewer = window_->GetViewer();
    viewer->SetViewSize(400, 400);
    viewer->SetDocument(document_->CreateViewable().Get());
    IViewerCanvas& canvas = viewer->GetCanvas();
    const auto degrees = [](double angle) { return angle * std::numbers::pi / 180; };

    Send(OS::GestureKind::Rotate, {0, degrees(40)});
    EXPECT_EQ(canvas.GetRotation(), 0u) << "only when the host wants it";
    window_->SetGestureRotate(true);
    window_->SetGestureZoom(true);
    Send(OS::GestureKind::Rotate, {0, degrees(10), degrees(20)});
    // Twenty degrees are too few for a quarter turn, and the gesture leaves nothing behind for the
    // next one.
    EXPECT_EQ(canvas.GetRotation(), 0u);
    Send(OS::GestureKind::Rotate, {0, degrees(40), degrees(80), degrees(20), degrees(40)});
    // Forty degrees are enough. Going on to 80, back to 20 and to 40 again within one gesture
    // still makes one quarter turn, and not several.
    EXPECT_EQ(canvas.GetRotation(), 90u);
    Send(OS::GestureKind::Rotate, {0, degrees(-40)});
    Send(OS::GestureKind::Rotate, {0, degrees(-40)});
    // The first gesture leads from 90 back to 0, and the second one below it, which is given as
    // 270.
    EXPECT_EQ(canvas.GetRotation(), 270u);

    const double zoom = canvas.GetZoom();
    Send(OS::GestureKind::Zoom, {0, 100, 150});
    // The zoom follows the ratio of the last two values, 150 / 100. The 0 at the beginning is no
    // distance to divide by.
    EXPECT_NEAR(canvas.GetZoom(), zoom * 1.5, 0.01);

    // The pages go with the fingers.
    window_->SetGesturePan(true);
    canvas.SetScrollPosition(100, 100);
    OS::IWindowListener& listener = *window_;
    listener.OnGesture({OS::GestureKind::Pan, true, 200, 200, 0});
    listener.OnGesture({OS::GestureKind::Pan, false, 230, 160, 0});
    // The fingers went 30 to the right and 40 up, so the view moves to 100 - 30 and 100 + 40.
    EXPECT_EQ(qv_point(canvas.GetScrollX(), canvas.GetScrollY()), qv_point(70, 140));
}

} // namespace
