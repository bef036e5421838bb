// Who gets the keys: our window, or the host around it.
#pragma once

#include "Connection.h"

#include <optional>

namespace QV::Windows {

/// Some hosts speak the protocol for embedded windows: they are asked for the keys, pass them on, and say when. With
/// all others whoever was pressed last has the keyboard, and this class sees to it.
class CFocus {
public:
    CFocus(CConnection& connection, xcb_window_t window, xcb_window_t parent);

    void OnPress();
    /// Anywhere on the screen. `is_inside` says whether the pointer is in our window.
    void OnAnyPress(bool is_inside);
    /// The host's top level has got the keyboard.
    void OnTopLevelFocus(const xcb_focus_in_event_t& event);
    xcb_window_t GetTopLevel() const { return top_level_; }

    /// True when the message says something about the focus, which is in `has_focus` then.
    bool OnEmbedding(const xcb_client_message_event_t& event, bool& has_focus);
    /// For a message about the focus that has come by Tab: whether that went backwards.
    static std::optional<bool> GetTabDirection(const xcb_client_message_event_t& event);
    /// For a Tab that nobody has used.
    void LeaveByTab(bool backwards);
    bool IsEmbedded() const { return embedder_ != 0; }
    void SetFocused(bool focused) { has_focus_ = focused; }
    bool HasFocus() const { return has_focus_; }

private:
    void FindTopLevel(xcb_window_t parent);
    void TakeKeyboard(xcb_window_t window);
    void TellEmbedder(std::uint32_t message);
    bool IsOverHost() const;

    CConnection& connection_;
    const xcb_window_t window_;
    /// The host's window, and the one around it that belongs to the window manager.
    xcb_window_t top_level_ = 0;
    xcb_window_t embedder_ = 0;
    bool was_pressed_last_ = false;
    bool has_focus_ = false;
};

} // namespace QV::Windows
