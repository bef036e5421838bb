// Scripts with more characters than keys.
#pragma once

#include "Connection.h"

#include <xcb-imdkit/imclient.h>

namespace QV::Windows {

/// Another program puts such characters together. While there is a caret, it gets each key first. What it doesn't use
/// comes back later, and counts only then.
class CInputMethod {
public:
    /// Null when the user has chosen none.
    static std::unique_ptr<CInputMethod> Create(CConnection& connection, int screen);
    ~CInputMethod();
    CInputMethod(const CInputMethod&) = delete;
    CInputMethod& operator=(const CInputMethod&) = delete;

    /// True for what only the two programs say to each other.
    bool Filter(xcb_generic_event_t& event) { return xcb_xim_filter_event(method_, &event); }
    /// A caret in a window, with the place for lists of characters; 0 for none.
    void SetCaret(xcb_window_t window, std::int32_t x, std::int32_t y);
    xcb_window_t GetWindow() const { return window_; }
    /// False when the key is to be used at once.
    bool TakeKey(const xcb_key_press_event_t& event);

private:
    CInputMethod(CConnection& connection, xcb_xim_t* method) : connection_(connection), method_(method) {}
    void Open();
    void CreateContext();
    void Place();
    void OnCommit(const char* text, std::uint32_t length);

    CConnection& connection_;
    xcb_xim_t* const method_;
    bool is_open_ = false;
    xcb_window_t window_ = 0;
    xcb_point_t place_{};
    /// For the window that had the caret when it was asked for.
    xcb_xic_t context_ = 0;
    bool is_creating_ = false;
    xcb_window_t context_window_ = 0;
};

} // namespace QV::Windows
