// From keys to virtual-key codes and typed text.
#pragma once

#include "system/WindowModule.h"

#include "Connection.h"

#include <xkbcommon/xkbcommon-compose.h>

namespace QV::Windows {

template<class T, void (*Free)(T*)>
struct FreeWith {
    void operator()(T* object) const { Free(object); }
};

/// Follows the layout of the person's keyboard, and changes of it.
class CKeyboard {
public:
    explicit CKeyboard(xcb_connection_t* server);

    /// False when there is no keyboard to read. Then keys have neither codes nor text.
    bool ReadLayout();
    /// To be called for each key, pressed or let go, in their order.
    OS::KeyInput Translate(const xcb_key_press_event_t& event, bool is_press);
    /// What the key press completes. Nothing while a character is still being put together, and for shortcuts.
    std::u16string GetText(const xcb_key_press_event_t& event);
    /// What is held while the pointer is used.
    OS::HeldKeys GetHeldKeys(std::uint32_t modifiers) const;
    /// Keys that are let go elsewhere aren't heard.
    void ForgetHeldKeys() { has_right_control_ = has_right_alt_ = false; }

private:
    void SetState(std::uint16_t state);
    std::uint32_t GetVirtualKey(xkb_keycode_t code) const;

    xcb_connection_t* server_;
    std::unique_ptr<xkb_context, FreeWith<xkb_context, xkb_context_unref>> context_;
    std::unique_ptr<xkb_keymap, FreeWith<xkb_keymap, xkb_keymap_unref>> layout_;
    std::unique_ptr<xkb_state, FreeWith<xkb_state, xkb_state_unref>> state_;
    std::unique_ptr<xkb_compose_table, FreeWith<xkb_compose_table, xkb_compose_table_unref>> compositions_;
    std::unique_ptr<xkb_compose_state, FreeWith<xkb_compose_state, xkb_compose_state_unref>> composition_;
    bool has_right_control_ = false;
    bool has_right_alt_ = false;
};

} // namespace QV::Windows
