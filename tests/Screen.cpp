#include "Screen.h"

#include "system/Timer.h"

#include <glib.h>
#include <sys/prctl.h>

#include <csignal>
#include <cstdlib>
#include <memory>

#include <unistd.h>

namespace Tools {

/// Its number as text, empty without one.
static std::string StartServer()
{
    int ends[2];
    if (::pipe(ends) != 0) return {};
    if (::fork() == 0) {
        ::prctl(PR_SET_PDEATHSIG, SIGKILL);
        ::close(ends[0]);
        const std::string number = std::to_string(ends[1]);
        if (!std::freopen("/dev/null", "w", stderr)) ::_exit(1);
        ::execlp("Xvfb", "Xvfb", "-displayfd", number.c_str(), "-screen", "0", "1000x800x24", "-nolisten", "tcp",
                 "-noreset", nullptr);
        ::_exit(1);
    }
    ::close(ends[1]);
    std::string display;
    for (char digit; ::read(ends[0], &digit, 1) == 1 && digit != '\n';) display += digit;
    ::close(ends[0]);
    return display;
}

CScreen* CScreen::Get()
{
    static CScreen* const screen = []() -> CScreen* {
        const std::string display = std::system("command -v xdotool >/dev/null") == 0 ? StartServer() : std::string();
        if (display.empty()) return nullptr;
        ::setenv("DISPLAY", (":" + display).c_str(), 1);
        // Most tests have no such program.
        ::setenv("XMODIFIERS", "@im=velantro_test", 1);
        xcb_connection_t* server = xcb_connect(nullptr, nullptr);
        return xcb_connection_has_error(server) ? nullptr : new CScreen(server);
    }();
    return screen;
}

xcb_window_t CScreen::CreateHost(int width, int height)
{
    const xcb_screen_t& screen = *xcb_setup_roots_iterator(xcb_get_setup(server_)).data;
    const xcb_window_t window = xcb_generate_id(server_);
    const std::uint32_t values[] = {0x336699, XCB_EVENT_MASK_KEY_PRESS};
    xcb_create_window(server_, XCB_COPY_FROM_PARENT, window, screen.root, 0, 0, std::uint16_t(width),
                      std::uint16_t(height), 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT,
                      XCB_CW_BACK_PIXEL | XCB_CW_EVENT_MASK, values);
    xcb_map_window(server_, window);
    Focus(window);
    return window;
}

void CScreen::Focus(xcb_window_t window)
{
    xcb_set_input_focus(server_, XCB_INPUT_FOCUS_PARENT, window, XCB_CURRENT_TIME);
    GetFocused();
}

xcb_window_t CScreen::GetFocused() const
{
    const std::unique_ptr<xcb_get_input_focus_reply_t, decltype(&std::free)> reply(
        xcb_get_input_focus_reply(server_, xcb_get_input_focus(server_), nullptr), &std::free);
    return reply ? reply->focus : 0;
}

bool CScreen::HasFrame(xcb_window_t window) const
{
    const std::unique_ptr<xcb_query_tree_reply_t, decltype(&std::free)> tree(
        xcb_query_tree_reply(server_, xcb_query_tree(server_, window), nullptr), &std::free);
    return tree && tree->parent != tree->root;
}

void CScreen::HandleEvents()
{
    constexpr int quiet_enough = 5;
    for (int quiet = 0; quiet < quiet_enough;) {
        if (g_main_context_pending(nullptr)) {
            QV::OS::PumpEvents();
            quiet = 0;
            continue;
        }
        // The answer comes behind all events that the server has for us, however busy the machine is.
        GetFocused();
        ::usleep(1000);
        ++quiet;
    }
}

void CScreen::Use(const std::string& actions)
{
    if (std::system(("xdotool " + actions).c_str()) != 0) std::abort();
    HandleEvents();
}

std::vector<std::uint32_t> CScreen::GetPixels(xcb_window_t window) const
{
    const std::unique_ptr<xcb_get_geometry_reply_t, decltype(&std::free)> size(
        xcb_get_geometry_reply(server_, xcb_get_geometry(server_, window), nullptr), &std::free);
    if (!size) return {};
    const std::unique_ptr<xcb_get_image_reply_t, decltype(&std::free)> image(
        xcb_get_image_reply(
            server_,
            xcb_get_image(server_, XCB_IMAGE_FORMAT_Z_PIXMAP, window, 0, 0, size->width, size->height, 0xFFFFFFFF),
            nullptr),
        &std::free);
    if (!image) return {};
    const auto* data = reinterpret_cast<const std::uint32_t*>(xcb_get_image_data(image.get()));
    std::vector<std::uint32_t> pixels(data, data + std::size_t(size->width) * size->height);
    for (std::uint32_t& pixel : pixels) pixel &= 0xFFFFFF;
    return pixels;
}

int CScreen::CountKeysOfHost() const
{
    GetFocused();
    int count = 0;
    while (xcb_generic_event_t* event = xcb_poll_for_event(server_)) {
        if ((event->response_type & 0x7F) == XCB_KEY_PRESS) ++count;
        std::free(event);
    }
    return count;
}

} // namespace Tools
