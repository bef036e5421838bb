// The connection to the window system, which all windows share.
#pragma once

#include <xcb/xcb.h>

#include <cstdint>
#include <cstdlib>
#include <deque>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace QV::Windows {

struct FreeReply {
    void operator()(void* reply) const { std::free(reply); }
};
/// Events and replies are the receiver's to free.
template<class T>
using Reply = std::unique_ptr<T, FreeReply>;

/// Names that the window system knows by number.
struct Atoms {
    xcb_atom_t clipboard, clipboard_manager, save_targets, targets, multiple, timestamp, atom_pair, utf8_string, text,
        incremental, transfer, embed, embed_info, window_state;
};

class CKeyboard;
class CClipboard;
class CInputMethod;
class CPointerDevices;
class CWindow;

/// Opened with the first window, and again when it was lost. It stays for the clipboard's sake. Its events come from a
/// source in GLib's default main context.
class CConnection {
public:
    /// Null without a screen that shows our pixels.
    static CConnection* Get();
    ~CConnection();
    CConnection(const CConnection&) = delete;
    CConnection& operator=(const CConnection&) = delete;

    xcb_connection_t* GetServer() const { return server_; }
    const xcb_screen_t& GetScreen() const { return *screen_; }
    const Atoms& GetAtoms() const { return atoms_; }
    CKeyboard& GetKeyboard() { return *keyboard_; }
    CClipboard& GetClipboard() { return *clipboard_; }
    CPointerDevices& GetDevices() { return *devices_; }
    /// Null for users who need none.
    CInputMethod* GetInputMethod() { return input_method_.get(); }
    /// What it has not used, and what it has made of others.
    void OnReturnedKey(const xcb_key_press_event_t& event);
    void OnComposedText(xcb_window_t window, std::u16string_view text);
    /// As the theme has it.
    xcb_cursor_t GetArrow() const { return arrow_; }
    /// Whether touchpads tell of them.
    bool HasPinches() const { return has_pinches_; }
    /// Of the last key or press.
    xcb_timestamp_t GetTime() const { return time_; }
    void SetTime(xcb_timestamp_t time) { time_ = time; }

    void Add(std::unique_ptr<CWindow> window);

    /// Everything that is told to the library goes through here. Windows that go meanwhile are kept until the outermost
    /// call has returned.
    template<class Call>
    void Tell(Call call)
    {
        ++depth_;
        call();
        if (--depth_ == 0) DropGoneWindows();
    }

private:
    explicit CConnection(xcb_connection_t* server, int screen);
    bool Start(int screen);
    void ReadAtoms();
    bool StartInput();

    bool ReadEvents(bool only_queued);
    void HandleEvents();
    void HandleEvent(xcb_generic_event_t& event);
    void HandleInputEvent(const xcb_ge_generic_event_t& event);
    CWindow* FindWindow(xcb_window_t window) const;
    void Lose();
    void DropGoneWindows();

    struct Source;
    friend struct Source;

    xcb_connection_t* server_;
    xcb_screen_t* screen_ = nullptr;
    Atoms atoms_{};
    std::uint8_t input_opcode_ = 0;
    std::uint8_t fixes_event_ = 0;
    std::uint8_t keyboard_event_ = 0;
    bool has_pinches_ = false;
    xcb_cursor_t arrow_ = XCB_NONE;
    bool is_lost_ = false;
    xcb_timestamp_t time_ = XCB_CURRENT_TIME;

    Source* source_ = nullptr;
    std::deque<Reply<xcb_generic_event_t>> events_;
    std::unique_ptr<CKeyboard> keyboard_;
    std::unique_ptr<CClipboard> clipboard_;
    std::unique_ptr<CPointerDevices> devices_;
    std::unique_ptr<CInputMethod> input_method_;
    std::vector<std::unique_ptr<CWindow>> windows_;
    int depth_ = 0;
};

} // namespace QV::Windows
