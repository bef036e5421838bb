#include "Screen.h"

#include "system/Timer.h"

#include <glib.h>
#include <sys/prctl.h>

#include <sys/wait.h>

#include <algorithm>
#include <csignal>

#include <unistd.h>

namespace Tools {

/// Those that run.
static std::vector<const CProgram*> programs;

CProgram::CProgram(const CTempFolder& folder, const std::string& command)
{
    const std::string line = "cd '" + folder / "" + "' && exec " + command + " >log 2>&1 </dev/null";
    process_ = ::fork();
    if (process_ == 0) {
        ::prctl(PR_SET_PDEATHSIG, SIGKILL);
        ::execl("/bin/sh", "sh", "-c", line.c_str(), nullptr);
        ::_exit(1);
    }
    if (process_ < 0) std::abort();
    programs.push_back(this);
}

CProgram::~CProgram()
{
    std::erase(programs, this);
    if (HasEnded()) return;
    ::kill(process_, SIGKILL);
    ::waitpid(process_, nullptr, 0);
}

bool CProgram::HasEnded()
{
    if (process_ && ::waitpid(process_, nullptr, WNOHANG) == process_) process_ = 0;
    return process_ == 0;
}

std::string CProgram::GetSleep() const
{
    // It counts how often each thread was woken.
    std::string sleep = "ended";
    std::error_code error;
    for (const auto& thread :
         std::filesystem::directory_iterator("/proc/" + std::to_string(process_) + "/task", error)) {
        std::ifstream file(thread.path() / "status");
        std::string status;
        std::getline(file, status, '\0');
        const bool is_awake = status.find("State:\tR") != status.npos || status.find("State:\tD") != status.npos;
        if (is_awake || status.empty()) return {};
        sleep += status;
    }
    return sleep;
}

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
                 // Keys that a busy machine holds for long are not to repeat.
                 "-r", "-noreset", nullptr);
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
    // A window manager does that itself, and later.
    WaitFor([&] {
        const std::unique_ptr<xcb_get_window_attributes_reply_t, decltype(&std::free)> reply(
            xcb_get_window_attributes_reply(server_, xcb_get_window_attributes(server_, window), nullptr), &std::free);
        return reply && reply->map_state == XCB_MAP_STATE_VIEWABLE;
    });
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

xcb_atom_t CScreen::GetAtom(std::string_view name) const
{
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> reply(
        xcb_intern_atom_reply(server_, xcb_intern_atom(server_, false, std::uint16_t(name.size()), name.data()),
                              nullptr),
        &std::free);
    return reply ? reply->atom : 0;
}

std::unique_ptr<CProgram> CScreen::StartWindowManager(const CTempFolder& folder)
{
    if (std::system("command -v openbox >/dev/null") != 0) return nullptr;
    // The first key makes another keyboard the present one. Then managers ask for their keys anew, and miss those that
    // are pressed meanwhile.
    Use("key Shift_L");
    auto manager = std::make_unique<CProgram>(folder, "openbox");
    const xcb_atom_t duty = GetAtom("WM_S0");
    const auto is_there = [&] {
        const std::unique_ptr<xcb_get_selection_owner_reply_t, decltype(&std::free)> reply(
            xcb_get_selection_owner_reply(server_, xcb_get_selection_owner(server_, duty), nullptr), &std::free);
        return reply && reply->owner;
    };
    if (!WaitFor(is_there)) std::abort();
    HandleEvents();
    return manager;
}

xcb_window_t CScreen::WaitForWindow(const std::string& title)
{
    const CTempFolder folder;
    const std::string search = "xdotool search --onlyvisible --name '" + title + "' 2>/dev/null";
    if (!WaitFor([&] { return folder.Run(search); })) return 0;
    const auto window = xcb_window_t(std::stoul(folder.output));
    HandleEvents();
    return window;
}

void CScreen::HandleEvents()
{
    // Whoever waits for the server's answer, or for an event on its way, is awake again after one of ours.
    constexpr int quiet_enough = 5;
    const auto end = std::chrono::steady_clock::now() + Patience;
    std::vector<std::string> last;
    for (int quiet = 0; quiet < quiet_enough && std::chrono::steady_clock::now() < end;) {
        if (g_main_context_pending(nullptr)) {
            QV::OS::PumpEvents();
            quiet = 0;
            continue;
        }
        GetFocused();
        ::usleep(1000);
        std::vector<std::string> now;
        for (const CProgram* program : programs) now.push_back(program->GetSleep());
        const bool is_quiet = now == last && std::ranges::find(now, "") == now.end();
        quiet = is_quiet ? quiet + 1 : 0;
        last = std::move(now);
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
