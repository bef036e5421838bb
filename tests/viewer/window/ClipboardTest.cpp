// Texts that are copied and pasted between programs.
#include "viewer/window/WindowFixture.h"

namespace {

using namespace Tools;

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
    EXPECT_EQ(Paste(), "Grüße €Grüße €");
    // Passwords stay where they are.
    ClickAt({100, 100});
    screen_->Use("key ctrl+a ctrl+c");
    EXPECT_EQ(Paste(), "Grüße €Grüße €");
}

TEST_F(FormWindowTest, LongTextsComeInPieces)
{
    const Tools::CTempFolder folder;
    // An emoji across the border stays whole or away.
    std::string text(51199, 'a');
    text += "😀";
    text += std::string(9000, 'b');
    folder.Write("text", text);
    const CProgram owner(folder, "xclip -quiet -i -selection clipboard text");
    ClickAt({100, 40});
    ASSERT_TRUE(screen_->WaitFor([&] { return window_->GetClipboard().CanPaste(); }));
    screen_->Use("key ctrl+v");
    screen_->Use("key ctrl+a ctrl+c");
    EXPECT_EQ(Paste(), std::string(51199, 'a'));
}

/// Tells a program that its question is answered.
void Finish(xcb_connection_t* server, const xcb_selection_request_event_t& request)
{
    xcb_selection_notify_event_t notice{};
    notice.response_type = XCB_SELECTION_NOTIFY;
    notice.requestor = request.requestor;
    notice.selection = request.selection;
    notice.target = request.target;
    notice.property = request.property;
    xcb_send_event(server, false, request.requestor, 0, reinterpret_cast<const char*>(&notice));
    xcb_flush(server);
}

TEST_F(FormWindowTest, TheHostMayOwnTheTextOnThisThread)
{
    // It answers only once the window has returned to the loop.
    xcb_connection_t* server = screen_->GetServer();
    const xcb_atom_t targets = screen_->GetAtom("TARGETS"), text = screen_->GetAtom("UTF8_STRING");
    const auto answer = [&] {
        while (xcb_generic_event_t* event = xcb_poll_for_event(server)) {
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
    xcb_set_selection_owner(server, host_, screen_->GetAtom("CLIPBOARD"), XCB_CURRENT_TIME);
    ClickAt({100, 40});
    ASSERT_TRUE(screen_->WaitFor([&] { return answer(), window_->GetClipboard().CanPaste(); }));
    window_->GetClipboard().Paste();
    int ticks = 0;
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
    const xcb_window_t keeper = screen_->CreateHost(10, 10);
    xcb_set_selection_owner(server, keeper, screen_->GetAtom("CLIPBOARD_MANAGER"), XCB_CURRENT_TIME);
    screen_->CountKeysOfHost();
    xcb_destroy_window(server, host_);
    const auto is_asked = [&] {
        bool is_found = false;
        while (xcb_generic_event_t* event = xcb_poll_for_event(server)) {
            if ((event->response_type & 0x7F) == XCB_SELECTION_REQUEST)
                is_found =
                    reinterpret_cast<xcb_selection_request_event_t*>(event)->target == screen_->GetAtom("SAVE_TARGETS");
            std::free(event);
        }
        return is_found;
    };
    bool is_found = false;
    EXPECT_TRUE(screen_->WaitFor([&] { return is_found = is_found || is_asked(); }));
    // It gets the text although the window is gone.
    EXPECT_EQ(Paste(), "kept");
}

} // namespace
