// A window of ours inside one of the host's.
#pragma once

#include "Focus.h"
#include "SharedPicture.h"
#include "system/WindowModule.h"

#include <xcb/xinput.h>

#include <optional>

namespace QV::Windows {

class CWindow final : public OS::IWindow {
public:
    /// Null when the parent isn't there.
    static std::unique_ptr<CWindow> Create(CConnection& connection, const OS::WindowPlace& place,
                                           OS::IWindowListener& listener);
    ~CWindow();
    CWindow(const CWindow&) = delete;
    CWindow& operator=(const CWindow&) = delete;

    std::uintptr_t GetHandle() const override { return window_; }
    void Show(const std::uint8_t* pixels, std::uint32_t stride, std::int32_t left, std::int32_t top, std::int32_t right,
              std::int32_t bottom) override;
    void RequestPaint() override;
    void ResetCursor() override;
    void SetCaretPlace(std::int32_t x, std::int32_t y) override;
    void RemoveCaret() override;

    bool IsGone() const { return !listener_; }
    void OnEvent(const xcb_generic_event_t& event);
    void OnInput(const xcb_ge_generic_event_t& event);
    /// Of the host's top level, and of the whole screen.
    CFocus& GetFocus() { return focus_; }
    void OnAnyPress() { focus_.OnAnyPress(is_pointer_inside_); }
    /// Tells the last of several sizes.
    void FinishEvents();
    void UseKey(const xcb_key_press_event_t& event);
    void TellText(std::u16string_view text);
    void End();

private:
    CWindow(CConnection& connection, xcb_window_t window, const OS::WindowPlace& place, OS::IWindowListener& listener);

    /// Unless the window is gone.
    template<class Call>
    void Tell(Call call)
    {
        connection_.Tell([&] {
            if (listener_) call(*listener_);
        });
    }
    void SetFocused(bool focused);
    void OnExpose(const xcb_expose_event_t& event);
    void OnButton(const xcb_input_button_press_event_t& event, bool is_press);
    void OnMotion(const xcb_input_motion_event_t& event);
    void OnPinch(const xcb_input_gesture_pinch_begin_event_t& event);
    void OnTouch(const xcb_input_touch_begin_event_t& event);
    void TellFingers(bool begins);
    void TellPointer(OS::PointerInput::Kind kind, bool is_right, std::uint32_t modifiers);
    void TellWheel(OS::PointerInput::Kind kind, std::int32_t wheel, std::uint32_t modifiers);
    void PressButton(bool is_right, xcb_timestamp_t time, std::uint32_t modifiers);
    void ReleaseButton(bool is_right, std::uint32_t modifiers);
    void WithdrawPress(std::uint32_t modifiers);
    void SetPointer(xcb_input_fp1616_t x, xcb_input_fp1616_t y);

    CConnection& connection_;
    const xcb_window_t window_;
    /// Null once the window is gone.
    OS::IWindowListener* listener_;
    CFocus focus_;

    xcb_gcontext_t context_;
    /// What the window shows, unless it is new.
    CSharedPicture picture_;
    bool is_picture_empty_ = true;
    std::int32_t width_;
    std::int32_t height_;
    bool has_new_size_ = false;
    unsigned paint_source_ = 0;

    bool is_pointer_inside_ = false;
    std::int32_t x_ = 0;
    std::int32_t y_ = 0;
    /// The left button, and the right one.
    bool is_pressed_[2]{};
    struct Press {
        bool is_right;
        xcb_timestamp_t time;
        std::int32_t x;
        std::int32_t y;
    };
    /// The first press of what may become a double click.
    std::optional<Press> last_press_;

    struct Finger {
        std::uint32_t id;
        double x;
        double y;
    };
    std::vector<Finger> fingers_;
    /// Since the gesture began.
    double angle_ = 0;
    double last_direction_ = 0;
};

} // namespace QV::Windows
