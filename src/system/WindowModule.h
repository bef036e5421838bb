// What the module for windows offers: a window of ours inside one of the host's, with pointer, keys and clipboard.
//
// Everything is told from GLib's main context, as timers are. What is called from there must not throw.
#pragma once

#include "system/Gesture.h"

#include <string>
#include <string_view>

namespace QV::OS {

struct HeldKeys {
    bool shift = false;
    bool left_control = false;
    bool right_control = false;
    /// The key for the third character of a key is none of these.
    bool left_alt = false;
    bool right_alt = false;
};

struct PointerInput {
    enum class Kind {
        Move,
        Press,
        Release,
        /** In place of the second press. */ DoubleClick,
        Wheel,
        HorizontalWheel,
        /** In place of the release: the press was no click. */ Withdrawal
    };
    Kind kind = Kind::Move;
    bool is_right_button = false;
    /// Pixels of the window; a button that is held keeps the pointer, so they may lie outside.
    std::int32_t x = 0;
    std::int32_t y = 0;
    /// 120 a notch, less from touchpads. Positive away from the user, and to the right.
    std::int32_t wheel = 0;
    HeldKeys held;
};

struct KeyInput {
    /// Virtual-key code; 0 for keys that have none.
    std::uint32_t key = 0;
    /// A key that is held comes again and again as pressed.
    bool is_press = false;
    HeldKeys held;
};

/// Belongs to whoever asked for the window. The window may be gone after each call, but its object isn't before the
/// call has returned.
class IWindowListener {
public:
    virtual void OnResize(std::int32_t width, std::int32_t height) = 0;
    /// Asked for with `RequestPaint`, once there is nothing more urgent. True to be called again.
    virtual bool OnPaint() = 0;
    virtual void OnPointer(const PointerInput& input) = 0;
    /// Whether the key was used.
    virtual bool OnKey(const KeyInput& input) = 0;
    /// What was typed, after the key that completed it.
    virtual void OnText(std::u16string_view text) = 0;
    virtual void OnFocus(bool has_focus) = 0;
    /// The keyboard has come from the host's other controls by Tab, or backwards by Shift and Tab.
    virtual void OnEnteredByTab(bool backwards) = 0;
    virtual void OnGesture(const Gesture& gesture) = 0;
    /// The window is gone, and so is its object after this call.
    virtual void OnDestroyed() = 0;

protected:
    ~IWindowListener() = default;
};

class IWindow {
public:
    /// The number by which the window system knows it.
    virtual std::uintptr_t GetHandle() const = 0;
    /// Copies a part of a picture that has the window's size. It stays there, whatever covers the window meanwhile.
    /// Pixels are B, G, R and a byte that nobody looks at.
    virtual void Show(const std::uint8_t* pixels, std::uint32_t stride, std::int32_t left, std::int32_t top,
                      std::int32_t right, std::int32_t bottom) = 0;
    virtual void RequestPaint() = 0;
    /// Shows the arrow again, in place of a cursor that the host has set.
    virtual void ResetCursor() = 0;
    /// Text is typed there. Input methods open their lists below it, and sleep where there is no caret.
    virtual void SetCaretPlace(std::int32_t x, std::int32_t y) = 0;
    virtual void RemoveCaret() = 0;

protected:
    ~IWindow() = default;
};

class IClipboardReader {
public:
    virtual void OnClipboardText(std::u16string_view text) = 0;

protected:
    ~IClipboardReader() = default;
};

/// The text that programs copy and paste.
class IClipboard {
public:
    /// Never waits for the program that has copied it.
    virtual bool HasText() const = 0;
    virtual void SetText(std::u16string_view text) = 0;
    /// The text comes when the other program has answered, or at once when it is ours; never when it can't be had. Of
    /// longer texts comes at least the beginning of this length. The last reader who asks gets it.
    virtual void ReadText(IClipboardReader& reader, std::uint32_t length) = 0;
    /// Must be called before a reader goes.
    virtual void ForgetReader(IClipboardReader& reader) = 0;

protected:
    ~IClipboard() = default;
};

struct WindowPlace {
    std::uintptr_t parent = 0;
    std::int32_t left = 0;
    std::int32_t top = 0;
    std::int32_t width = 0;
    std::int32_t height = 0;
    /// Around it.
    std::int32_t border = 0;
};

struct WindowModule {
    static constexpr const char* Name = "window";
    static constexpr std::uint32_t Version = 2;

    std::uint32_t version;
    /// Null when there is no such parent, or no screen.
    IWindow* (*create)(const WindowPlace& place, IWindowListener& listener);
    /// Null without a screen.
    IClipboard* (*get_clipboard)();
};

} // namespace QV::OS
