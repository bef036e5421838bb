// Pointer and keys, from the screen to the host.
#include "viewer/window/WindowFixture.h"

#include <glib-unix.h>
#include <xcb-imdkit/encoding.h>
#include <xcb-imdkit/imdkit.h>

namespace {

using namespace Tools;

TEST_F(WindowTest, PointerComesAsMessages)
{
    Show(*Tools::MakeDocument({{500, 700}}));
    // Showing the document may have sent messages already; only those of the steps below count.
    pointers_.clear();
    // A drag out of the window, then a double click. On a machine that takes longer for it these are two clicks.
    screen_->Use("mousemove 100 200 mousedown 1 mousemove 950 20 mouseup 1 mousemove 300 300");
    // Only the two right clicks are timed, since their distance decides whether the second counts
    // as a double click.
    const auto start = std::chrono::steady_clock::now();
    screen_->Use("click 3 click 3");
    const bool is_quick = std::chrono::steady_clock::now() - start < std::chrono::milliseconds(400);
    struct Expected {
        std::uint32_t kind;
        std::int32_t x, y;
    };
    // The window begins 100 below the top of the screen, so 200 becomes 100 and 20 becomes -80.
    // While the button is held, messages go on outside the window, here with a negative y. The
    // second press comes as a double click in place of a press, not in addition to it.
    const Expected expected[] = {{Pointer::Move, 100, 100},         {Pointer::LeftPress, 100, 100},
                                 {Pointer::Move, 950, -80},         {Pointer::LeftRelease, 950, -80},
                                 {Pointer::Move, 300, 200},         {Pointer::RightPress, 300, 200},
                                 {Pointer::RightRelease, 300, 200}, {Pointer::RightDoubleClick, 300, 200},
                                 {Pointer::RightRelease, 300, 200}};
    // Cursor queries come in between and would shift the indexes of the comparison.
    std::erase_if(pointers_,
                  [](const PointerEvent& event) { return Pointer::GetKind(event.message) == Pointer::CursorQuery; });
    // The loop reads both lists by one index, so a different length must end the test here.
    ASSERT_EQ(pointers_.size(), std::size(expected));
    for (std::size_t index = 0; index < std::size(expected); ++index) {
        SCOPED_TRACE(index);
        // The last but one entry, index 7, is the expected double click. Only there, and only
        // after slow clicks, is a plain press accepted.
        const bool is_slow_click =
            !is_quick && pointers_[index].message == Pointer::RightPress && index == std::size(expected) - 2;
        EXPECT_TRUE(pointers_[index].message == expected[index].kind || is_slow_click) << pointers_[index].message;
        EXPECT_EQ(pointers_[index].x, expected[index].x);
        EXPECT_EQ(pointers_[index].y, expected[index].y);
    }
}

TEST_F(WindowTest, KeysHaveTheirLatinCodes)
{
    Show(*Tools::MakeDocument({{500, 700}}));
    // The click gives the viewer the keyboard.
    screen_->Use("mousemove 400 400 click 1");
    // The Russian layout comes first and is the active one, so the key of C types a Cyrillic
    // letter. Its code must still be that of the Latin one.
    ASSERT_EQ(std::system("setxkbmap ru,us"), 0);
    screen_->HandleEvents();
    keys_.clear();
    // Keys by their place: C, 7, and the arrow down with the right Ctrl.
    screen_->Use("keydown 37 key 54 keyup 37 key 16 keydown 105 key 116 keyup 105");
    std::vector<std::pair<std::uint32_t, std::uint32_t>> presses;
    // Releases are dropped, and so are the low 16 bits of the flags, which leaves the key and its
    // modifiers.
    for (const KeyEvent& event : keys_) {
        if (event.flags & KeyFlag::Pressed)
            presses.emplace_back(event.key, event.flags & ~(KeyFlag::Pressed | 0xFFFFu));
    }
    // Both Ctrl keys have the same code and differ only by flag. The flag is set on the press of
    // Ctrl itself and on keys pressed while it is held; 7 comes after the release and has none.
    const std::vector<std::pair<std::uint32_t, std::uint32_t>> expected{{0x11, KeyFlag::LeftControl},
                                                                        {'C', KeyFlag::LeftControl},
                                                                        {'7', 0},
                                                                        {0x11, KeyFlag::RightControl},
                                                                        {Key::Down, KeyFlag::RightControl}};
    EXPECT_EQ(presses, expected);

    // Of two Latin keyboards the chosen one counts.
    ASSERT_EQ(std::system("setxkbmap us,fr"), 0);
    screen_->HandleEvents();
    // Key 24 is Q on the American layout and A on the French one.
    for (const auto& [layout, letter] : {std::pair(0, 'Q'), {1, 'A'}}) {
        xcb_key_press_event_t press{};
        press.response_type = XCB_KEY_PRESS;
        press.detail = 24;
        // The layout's number stands in bits 13 and 14 of the state, so an event made by hand can
        // choose it without switching the keyboard.
        press.state = std::uint16_t(XCB_MOD_MASK_CONTROL | layout << 13);
        press.event = xcb_window_t(window_->GetHandle());
        keys_.clear();
        xcb_send_event(screen_->GetServer(), false, press.event, XCB_EVENT_MASK_KEY_PRESS,
                       reinterpret_cast<const char*>(&press));
        screen_->HandleEvents();
        ASSERT_FALSE(keys_.empty());
        EXPECT_EQ(keys_.front().key, std::uint32_t(letter));
    }
    // The layout belongs to the server and outlasts this test, so it is set back for the next
    // ones.
    ASSERT_EQ(std::system("setxkbmap us"), 0);
}

TEST_F(WindowTest, LettersGoWhereThePersonClickedLast)
{
    Show(*Tools::MakeDocument({{500, 700}}));
    const auto click = [&](const std::string& place) {
        // Places are counted from the host's corner, not from that of the screen.
        screen_->Use("mousemove --window " + std::to_string(host_) + " " + place + " click 1");
    };
    const std::string beside = "850 50", inside = "400 400";
    /// How many of two letters reach the viewer, and how many the host.
    const auto type = [&] {
        // The result is thrown away: this call only clears the count, so that the one below covers
        // just these two letters.
        screen_->CountKeysOfHost();
        keys_.clear();
        screen_->Use("key a b");
        // Each letter also sends a release, which would double the number.
        const std::size_t own = std::count_if(keys_.begin(), keys_.end(),
                                              [](const KeyEvent& event) { return event.flags & KeyFlag::Pressed; });
        return std::pair(int(own), screen_->CountKeysOfHost());
    };
    const auto check = [&] {
        // Both letters must arrive on one side and none on the other, so a letter that is lost or
        // delivered twice fails too.
        const std::pair viewer(2, 0), host(0, 2);
        click(beside);
        EXPECT_EQ(type(), host);
        click(inside);
        EXPECT_EQ(type(), viewer);
        click(beside);
        EXPECT_EQ(type(), host);
        click(inside);
        // The host comes back after another program, as window managers do it.
        const xcb_window_t other = screen_->CreateHost(100, 50);
        screen_->HandleEvents();
        // The focus goes to the host and not to the viewer, yet the letters belong to the viewer,
        // which was clicked last.
        screen_->Focus(host_);
        screen_->HandleEvents();
        EXPECT_EQ(type(), viewer);
        xcb_destroy_window(screen_->GetServer(), other);
        screen_->HandleEvents();
    };
    check();
    SCOPED_TRACE("with a window manager");
    const CTempFolder folder;
    // The manager lives until the check is over, and the folder, declared before it, outlasts it.
    // Where none can be started, the run without one is all.
    if (const std::unique_ptr<CProgram> manager = screen_->StartWindowManager(folder)) check();
}

/// Makes another character of "a", and leaves all other keys.
class InputMethodTest : public FormWindowTest {
protected:
    // Runs an input method on a connection of its own. The form's window is made last, so that the
    // method is already open and served by the loop when the window looks for one.
    void SetUp() override
    {
        // TearDown runs even after a skip, so it has to cope with members that were never set.
        if (!CScreen::Get()) GTEST_SKIP() << "no server for screens";
        server_ = xcb_connect(nullptr, nullptr);
        const xcb_screen_t& screen = *xcb_setup_roots_iterator(xcb_get_setup(server_)).data;
        const xcb_window_t window = xcb_generate_id(server_);
        xcb_create_window(server_, XCB_COPY_FROM_PARENT, window, screen.root, 0, 0, 1, 1, 0,
                          XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, 0, nullptr);
        // These are static, so that they outlive SetUp while the method is in use.
        static std::uint32_t style = XCB_IM_PreeditPosition | XCB_IM_StatusNothing;
        static const xcb_im_styles_t styles{1, &style};
        static char encoding[] = "COMPOUND_TEXT";
        static xcb_im_encoding_t encodings[] = {encoding};
        static const xcb_im_encodings_t list{1, encodings};
        // Answer needs these tables to encode its text.
        xcb_compound_text_init();
        method_ = xcb_im_create(server_, 0, window, "velantro_test", XCB_IM_ALL_LOCALES, &styles, nullptr, nullptr,
                                &list, 0, &InputMethodTest::Answer, this);
        ASSERT_TRUE(xcb_im_open_im(method_));
        // The method is served by the same loop and thread as the window, so no locks are needed.
        // Code that waited for the method without running the loop would get no answer.
        pump_ = g_unix_fd_add(xcb_get_file_descriptor(server_), G_IO_IN, &InputMethodTest::HandleRequests, this);
        FormWindowTest::SetUp();
    }
    void TearDown() override
    {
        // The order matters: first nothing more is read for the method, then the window goes, then
        // the method, and last the connection it works on.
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
        // One read may fetch several events into the queue, and those waiting there don't make the
        // descriptor readable again. So the queue is emptied each time.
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
        // Everything but a plain A goes back unchanged. That includes Ctrl+A, with which the test
        // selects its text.
        if (key->detail != key_of_a || key->state != 0) return xcb_im_forward_event(method, context, key);
        // The release of A is swallowed, as its press was replaced by text.
        if ((key->response_type & 0x7F) != XCB_KEY_PRESS) return;
        const std::string_view text = "語";
        std::size_t size = 0;
        // The text must be in the encoding that SetUp offers. The buffer is ours to free.
        char* encoded = xcb_utf8_to_compound_text(text.data(), text.size(), &size);
        xcb_im_commit_string(method, context, XCB_XIM_LOOKUP_CHARS, encoded, std::uint32_t(size), 0);
        std::free(encoded);
        // This is where the window reported its caret.
        static_cast<InputMethodTest*>(data)->place_ = xcb_im_input_context_get_preedit_attr(context)->spot_location;
    }

    xcb_connection_t* server_ = nullptr;
    xcb_im_t* method_ = nullptr;
    unsigned pump_ = 0;
    // It starts at zero, so the test's last checks fail if no place was ever reported.
    xcb_point_t place_{};
};

TEST_F(InputMethodTest, CharactersArePutTogetherAtTheCaret)
{
    ClickAt({100, 40});
    screen_->Use("key b");
    // B and C are handed back as keys while A becomes text, so their order shows that neither way
    // overtakes the other.
    screen_->Use("key a c");
    screen_->Use("key ctrl+a ctrl+c");
    EXPECT_EQ(Paste(), "b語c");
    EXPECT_GT(place_.x, 0);
    EXPECT_GT(place_.y, 0);
}

} // namespace
