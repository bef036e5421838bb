/*
 * Runs a child window inside a host's window: takes its X events, turns them into calls of the
 * listener, and shows the pictures it is given. OnEvent handles core events such as keys, focus
 * and size, while OnInput handles XInput events for buttons, scrolling, pinches and touches. Sizes
 * are merely noted until FinishEvents, and paint requests wait for an idle source of GLib. Pointer
 * handlers store the place with SetPointer first, since TellPointer and TellWheel read it from
 * there. A listener can bring about the end of the window during a call, so listener_, which is
 * null after End, is checked again between two calls.
 */
#include "Window.h"

#include "InputMethod.h"
#include "Keyboard.h"
#include "PointerDevices.h"

#include <glib.h>

#include <algorithm>
#include <cmath>
#include <numbers>

namespace QV::Windows {

using OS::PointerInput;

namespace {

// In milliseconds, as the times of X events are.
constexpr xcb_timestamp_t DoubleClickTime = 400;
constexpr std::int32_t DoubleClickDistance = 4;
/// Behind input, and behind the redraws of the toolkits that hosts use.
constexpr int PaintPriority = G_PRIORITY_HIGH_IDLE + 30;
/// What the window system can count.
constexpr std::int32_t LargestSide = 32767;

// Nothing is checked here: the caller must have looked at the event's type before it picks T.
template<class T, class Event>
const T& As(const Event& event)
{
    return reinterpret_cast<const T&>(event);
}

// From 16.16 fixed point. Rounding down keeps places left of or above the window negative: -32768
// is -0.5 and becomes -1, where truncation would give 0, a pixel inside.
std::int32_t ToPixels(xcb_input_fp1616_t value)
{
    return std::int32_t(std::floor(value / 65536.0));
}

void SelectInput(const CConnection& connection, xcb_window_t window)
{
    // The request wants the mask words right behind the head, whose second number says that there
    // is one such word.
    struct {
        xcb_input_event_mask_t head{XCB_INPUT_DEVICE_ALL_MASTER, 1};
        std::uint32_t mask = XCB_INPUT_XI_EVENT_MASK_BUTTON_PRESS | XCB_INPUT_XI_EVENT_MASK_BUTTON_RELEASE |
                             XCB_INPUT_XI_EVENT_MASK_MOTION | XCB_INPUT_XI_EVENT_MASK_ENTER |
                             XCB_INPUT_XI_EVENT_MASK_LEAVE | XCB_INPUT_XI_EVENT_MASK_DEVICE_CHANGED |
                             XCB_INPUT_XI_EVENT_MASK_TOUCH_BEGIN | XCB_INPUT_XI_EVENT_MASK_TOUCH_UPDATE |
                             XCB_INPUT_XI_EVENT_MASK_TOUCH_END;
    } events;
    if (connection.HasPinches())
        events.mask |= 1u << XCB_INPUT_GESTURE_PINCH_BEGIN | 1u << XCB_INPUT_GESTURE_PINCH_UPDATE |
                       1u << XCB_INPUT_GESTURE_PINCH_END;
    xcb_input_xi_select_events(connection.GetServer(), window, 1, &events.head);
}

} // namespace

// Null when the server refuses the window, for instance because the parent is gone. The request is
// checked, so this is known before an object is made.
std::unique_ptr<CWindow> CWindow::Create(CConnection& connection, const OS::WindowPlace& place,
                                         OS::IWindowListener& listener)
{
    xcb_connection_t* server = connection.GetServer();
    const xcb_screen_t& screen = connection.GetScreen();
    OS::WindowPlace within = place;
    // X refuses windows without width or height, and sizes are cast to 16 bits below.
    within.width = std::clamp(place.width, 1, LargestSide);
    within.height = std::clamp(place.height, 1, LargestSide);
    const xcb_window_t window = xcb_generate_id(server);
    constexpr std::uint32_t border_color = 0x828790;
    // Without a background nothing flickers: the old picture stays until there is a new one.
    const std::uint32_t values[] = {XCB_BACK_PIXMAP_NONE,
                                    border_color,
                                    XCB_GRAVITY_NORTH_WEST,
                                    XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE | XCB_EVENT_MASK_EXPOSURE |
                                        XCB_EVENT_MASK_STRUCTURE_NOTIFY | XCB_EVENT_MASK_FOCUS_CHANGE,
                                    screen.default_colormap,
                                    connection.GetArrow()};
    const Reply<xcb_generic_error_t> error(xcb_request_check(
        server, xcb_create_window_checked(
                    server, screen.root_depth, window, xcb_window_t(place.parent), std::int16_t(place.left),
                    std::int16_t(place.top), std::uint16_t(within.width), std::uint16_t(within.height),
                    std::uint16_t(place.border), XCB_WINDOW_CLASS_INPUT_OUTPUT, screen.root_visual,
                    XCB_CW_BACK_PIXMAP | XCB_CW_BORDER_PIXEL | XCB_CW_BIT_GRAVITY | XCB_CW_EVENT_MASK |
                        XCB_CW_COLORMAP | XCB_CW_CURSOR,
                    values)));
    if (error) return nullptr;
    return std::unique_ptr<CWindow>(new CWindow(connection, window, within, listener));
}

CWindow::CWindow(CConnection& connection, xcb_window_t window, const OS::WindowPlace& place,
                 OS::IWindowListener& listener)
    : connection_(connection),
      window_(window),
      listener_(&listener),
      focus_(connection, window, xcb_window_t(place.parent)),
      context_(xcb_generate_id(connection.GetServer())),
      picture_(connection.GetServer(), connection.GetScreen()),
      width_(place.width),
      height_(place.height)
{
    xcb_connection_t* server = connection.GetServer();
    picture_.Resize(width_, height_);
    // Otherwise copies made with this context could be answered with exposure events.
    const std::uint32_t no_exposures = 0;
    xcb_create_gc(server, context_, window_, XCB_GC_GRAPHICS_EXPOSURES, &no_exposures);
    // Input is selected before the window is mapped, so nothing is missed once it can be seen.
    SelectInput(connection, window_);
    xcb_map_window(server, window_);
}

CWindow::~CWindow()
{
    // The idle source holds a plain pointer to this window and must not outlive it.
    if (paint_source_) g_source_remove(paint_source_);
    xcb_free_gc(connection_.GetServer(), context_);
}

// Runs when the server reports that the window is destroyed. The listener is taken out before it
// is told, so OnDestroyed comes once, and Show or RequestPaint do nothing if they are called from
// within it.
void CWindow::End()
{
    if (!listener_) return;
    RemoveCaret();
    if (const unsigned source = std::exchange(paint_source_, 0)) g_source_remove(source);
    connection_.Tell([&] { std::exchange(listener_, nullptr)->OnDestroyed(); });
}

// Several size changes before this call lead to one OnResize with the last size. The picture
// counts as empty from here until the next Show, so OnExpose doesn't draw blank pixels over what
// is still on the screen.
void CWindow::FinishEvents()
{
    if (!listener_ || !std::exchange(has_new_size_, false)) return;
    if (picture_.GetWidth() != width_ || picture_.GetHeight() != height_) picture_.Resize(width_, height_);
    is_picture_empty_ = true;
    Tell([&](OS::IWindowListener& listener) { listener.OnResize(width_, height_); });
}

void CWindow::Show(const std::uint8_t* pixels, std::uint32_t stride, std::int32_t left, std::int32_t top,
                   std::int32_t right, std::int32_t bottom)
{
    // The rectangle is cut to the picture, because Copy and Put don't check it. If Resize found no
    // memory, the picture has no size and the call ends below.
    left = std::max(left, 0), top = std::max(top, 0);
    right = std::min(right, picture_.GetWidth()), bottom = std::min(bottom, picture_.GetHeight());
    if (!listener_ || left >= right || top >= bottom) return;
    picture_.Copy(pixels, stride, left, top, right, bottom);
    is_picture_empty_ = false;
    picture_.Put(window_, context_, left, top, right, bottom);
}

// Further requests before the source has run are dropped, so they share one OnPaint. When OnPaint
// returns true, another round is asked for at once.
void CWindow::RequestPaint()
{
    if (!listener_ || paint_source_) return;
    const auto paint = [](void* data) -> int {
        auto& window = *static_cast<CWindow*>(data);
        CConnection& connection = window.connection_;
        // A request that comes meanwhile must find its own source.
        window.paint_source_ = 0;
        connection.Tell([&] {
            if (window.listener_ && window.listener_->OnPaint()) window.RequestPaint();
        });
        // GLib removes the source itself, which is another reason why its id was cleared above:
        // g_source_remove must not be called for it later.
        return G_SOURCE_REMOVE;
    };
    paint_source_ = g_idle_add_full(PaintPriority, paint, this, nullptr);
}

void CWindow::ResetCursor()
{
    const std::uint32_t arrow = connection_.GetArrow();
    xcb_change_window_attributes(connection_.GetServer(), window_, XCB_CW_CURSOR, &arrow);
}

void CWindow::SetCaretPlace(std::int32_t x, std::int32_t y)
{
    if (CInputMethod* method = connection_.GetInputMethod()) method->SetCaret(window_, x, y);
}

// The input method is shared through the connection, so the caret is taken away just when it
// belongs to this window.
void CWindow::RemoveCaret()
{
    CInputMethod* method = connection_.GetInputMethod();
    if (method && method->GetWindow() == window_) method->SetCaret(0, 0, 0);
}

void CWindow::OnEvent(const xcb_generic_event_t& event)
{
    // The highest bit marks events that were sent by another client. Without the mask these would
    // match no case.
    switch (event.response_type & 0x7F) {
    case XCB_KEY_PRESS:
    case XCB_KEY_RELEASE: {
        const auto& key = As<xcb_key_press_event_t>(event);
        CInputMethod* method = connection_.GetInputMethod();
        // The input method comes first. Keys that it doesn't take, and all keys when there is
        // none, go on to UseKey.
        if (!method || !method->TakeKey(key)) UseKey(key);
        return;
    }
    case XCB_EXPOSE: return OnExpose(As<xcb_expose_event_t>(event));
    case XCB_DESTROY_NOTIFY: return End();
    case XCB_FOCUS_IN:
    case XCB_FOCUS_OUT: {
        const auto& change = As<xcb_focus_in_event_t>(event);
        // A grab, such as that of a menu or shortcut, takes the focus for a moment and gives it
        // back; these changes are left out. So are those that merely follow the pointer. An
        // embedded window hears of its focus through client messages instead.
        const bool is_real = change.mode == XCB_NOTIFY_MODE_NORMAL || change.mode == XCB_NOTIFY_MODE_WHILE_GRABBED;
        if (is_real && change.detail != XCB_NOTIFY_DETAIL_POINTER && !focus_.IsEmbedded())
            SetFocused((event.response_type & 0x7F) == XCB_FOCUS_IN);
        return;
    }
    case XCB_UNMAP_NOTIFY:
        // The window system takes the pointer away.
        for (const bool is_right : {false, true}) ReleaseButton(is_right, 0);
        return;
    case XCB_CONFIGURE_NOTIFY: {
        const auto& change = As<xcb_configure_notify_event_t>(event);
        // The change is just noted here, and FinishEvents acts on it.
        if (change.width != width_ || change.height != height_) has_new_size_ = true;
        width_ = change.width;
        height_ = change.height;
        return;
    }
    case XCB_CLIENT_MESSAGE: {
        const auto& message = As<xcb_client_message_event_t>(event);
        bool has_focus = false;
        if (message.type != connection_.GetAtoms().embed || !focus_.OnEmbedding(message, has_focus)) return;
        SetFocused(has_focus);
        // The focus is told first, so the listener already has it when it learns that Tab led
        // there and from which side.
        if (const std::optional<bool> backwards = CFocus::GetTabDirection(message))
            Tell([&](OS::IWindowListener& listener) { listener.OnEnteredByTab(*backwards); });
        return;
    }
    default: return;
    }
}

// Repeated reports of the same state end here. The keyboard forgets held keys because their
// release will go to another window.
void CWindow::SetFocused(bool focused)
{
    if (focus_.HasFocus() == focused) return;
    focus_.SetFocused(focused);
    if (!focused) connection_.GetKeyboard().ForgetHeldKeys();
    Tell([&](OS::IWindowListener& listener) { listener.OnFocus(focused); });
}

// Redraws lost parts from the kept picture without asking the listener. The area is cut to the
// picture, which can be smaller than the window when a new size hasn't been taken over yet.
void CWindow::OnExpose(const xcb_expose_event_t& event)
{
    const std::int32_t right = std::min<std::int32_t>(event.x + event.width, picture_.GetWidth());
    const std::int32_t bottom = std::min<std::int32_t>(event.y + event.height, picture_.GetHeight());
    if (!is_picture_empty_ && event.x < right && event.y < bottom)
        picture_.Put(window_, context_, event.x, event.y, right, bottom);
}

void CWindow::TellText(std::u16string_view text)
{
    Tell([&](OS::IWindowListener& listener) { listener.OnText(text); });
}

void CWindow::UseKey(const xcb_key_press_event_t& event)
{
    const bool is_press = (event.response_type & 0x7F) == XCB_KEY_PRESS;
    CKeyboard& keyboard = connection_.GetKeyboard();
    connection_.SetTime(event.time);
    // Translate gets presses and releases, as it follows which keys are held. GetText is for
    // presses alone, or a release would count as another character.
    const OS::KeyInput input = keyboard.Translate(event, is_press);
    const std::u16string text = is_press ? keyboard.GetText(event) : std::u16string();
    Tell([&](OS::IWindowListener& listener) {
        constexpr std::uint32_t tab = 0x09;
        const bool is_used = listener.OnKey(input);
        // A Tab that the listener doesn't use moves the focus on, backwards with Shift, and isn't
        // sent as text. Other text is sent even if OnKey used the key, unless OnKey has ended the
        // window.
        if (!is_used && is_press && input.key == tab) return focus_.LeaveByTab(input.held.shift);
        if (!text.empty() && listener_) listener_->OnText(text);
    });
}

// The pointer

void CWindow::SetPointer(xcb_input_fp1616_t x, xcb_input_fp1616_t y)
{
    x_ = ToPixels(x);
    y_ = ToPixels(y);
}

void CWindow::TellPointer(PointerInput::Kind kind, bool is_right, std::uint32_t modifiers)
{
    PointerInput input;
    input.kind = kind;
    input.is_right_button = is_right;
    input.x = x_;
    input.y = y_;
    input.held = connection_.GetKeyboard().GetHeldKeys(modifiers);
    Tell([&](OS::IWindowListener& listener) { listener.OnPointer(input); });
}

void CWindow::TellWheel(PointerInput::Kind kind, std::int32_t wheel, std::uint32_t modifiers)
{
    if (wheel == 0) return;
    PointerInput input;
    input.kind = kind;
    input.x = x_;
    input.y = y_;
    input.wheel = wheel;
    input.held = connection_.GetKeyboard().GetHeldKeys(modifiers);
    Tell([&](OS::IWindowListener& listener) { listener.OnPointer(input); });
}

void CWindow::PressButton(bool is_right, xcb_timestamp_t time, std::uint32_t modifiers)
{
    focus_.OnPress();
    is_pressed_[is_right] = true;
    // Times are unsigned, so the difference holds when the clock wraps: from 0xFFFFFF00 to 0x50 it
    // is 336, still a double click.
    const bool is_second =
        last_press_ && last_press_->is_right == is_right && time - last_press_->time <= DoubleClickTime &&
        std::abs(x_ - last_press_->x) <= DoubleClickDistance && std::abs(y_ - last_press_->y) <= DoubleClickDistance;
    // The pair is used up, so a third quick press is a single one again and the fourth can make
    // the next double click.
    if (is_second)
        last_press_.reset();
    else
        last_press_ = Press{is_right, time, x_, y_};
    TellPointer(is_second ? PointerInput::Kind::DoubleClick : PointerInput::Kind::Press, is_right, modifiers);
}

void CWindow::ReleaseButton(bool is_right, std::uint32_t modifiers)
{
    // A release is told just for a press that was told and not yet ended. One that arrives after
    // an unmap or a withdrawal is dropped.
    if (std::exchange(is_pressed_[is_right], false)) TellPointer(PointerInput::Kind::Release, is_right, modifiers);
}

/// Of the left button, or of the first finger.
void CWindow::WithdrawPress(std::uint32_t modifiers)
{
    // The tap that became a gesture mustn't count as the first half of a double click.
    last_press_.reset();
    if (std::exchange(is_pressed_[0], false)) TellPointer(PointerInput::Kind::Withdrawal, false, modifiers);
}

void CWindow::OnButton(const xcb_input_button_press_event_t& event, bool is_press)
{
    SetPointer(event.event_x, event.event_y);
    connection_.SetTime(event.time);
    const std::uint32_t modifiers = event.mods.effective;
    const bool is_right = event.detail == 3;
    if (event.detail == 1 || is_right) {
        if (is_press)
            PressButton(is_right, event.time, modifiers);
        else
            ReleaseButton(is_right, modifiers);
        return;
    }
    // Devices that scroll in small steps press these buttons, too, once a notch.
    if (!is_press || (event.flags & XCB_INPUT_POINTER_EVENT_FLAGS_POINTER_EMULATED)) return;
    switch (event.detail) {
    case 4: return TellWheel(PointerInput::Kind::Wheel, 120, modifiers);
    case 5: return TellWheel(PointerInput::Kind::Wheel, -120, modifiers);
    case 6: return TellWheel(PointerInput::Kind::HorizontalWheel, -120, modifiers);
    case 7: return TellWheel(PointerInput::Kind::HorizontalWheel, 120, modifiers);
    default: return;
    }
}

void CWindow::OnMotion(const xcb_input_motion_event_t& event)
{
    // The old place is needed below: a motion event that carries scroll steps at an unchanged
    // place isn't told as a move.
    const std::int32_t x = x_, y = y_;
    SetPointer(event.event_x, event.event_y);
    const std::uint32_t modifiers = event.mods.effective;
    const CPointerDevices::Steps steps = connection_.GetDevices().GetSteps(event);
    if (x != x_ || y != y_ || (steps.vertical == 0 && steps.horizontal == 0))
        TellPointer(PointerInput::Kind::Move, false, modifiers);
    TellWheel(PointerInput::Kind::Wheel, steps.vertical, modifiers);
    TellWheel(PointerInput::Kind::HorizontalWheel, steps.horizontal, modifiers);
}

void CWindow::OnInput(const xcb_ge_generic_event_t& event)
{
    switch (event.event_type) {
    case XCB_INPUT_BUTTON_PRESS:
    case XCB_INPUT_BUTTON_RELEASE:
        return OnButton(As<xcb_input_button_press_event_t>(event), event.event_type == XCB_INPUT_BUTTON_PRESS);
    case XCB_INPUT_MOTION: return OnMotion(As<xcb_input_motion_event_t>(event));
    // The counters may have gone on while the pointer was over other windows, and that distance
    // must not appear here as one big scroll.
    case XCB_INPUT_ENTER: is_pointer_inside_ = true; return connection_.GetDevices().ForgetPositions();
    case XCB_INPUT_LEAVE: {
        const auto& leave = As<xcb_input_leave_event_t>(event);
        // With this detail the pointer went into a child window and is still within our bounds.
        if (leave.detail != XCB_NOTIFY_DETAIL_INFERIOR) is_pointer_inside_ = false;
        return;
    }
    case XCB_INPUT_GESTURE_PINCH_BEGIN:
    case XCB_INPUT_GESTURE_PINCH_UPDATE: return OnPinch(As<xcb_input_gesture_pinch_begin_event_t>(event));
    case XCB_INPUT_TOUCH_BEGIN:
    case XCB_INPUT_TOUCH_UPDATE:
    case XCB_INPUT_TOUCH_END: return OnTouch(As<xcb_input_touch_begin_event_t>(event));
    default: return;
    }
}

// Gestures

void CWindow::OnPinch(const xcb_input_gesture_pinch_begin_event_t& event)
{
    SetPointer(event.event_x, event.event_y);
    const bool begins = event.event_type == XCB_INPUT_GESTURE_PINCH_BEGIN;
    // Events bring the turn since the previous one, in degrees as 16.16 fixed point. The sum since
    // the start is kept in radians: a delta of 90 degrees adds about 1.571.
    angle_ = begins ? 0 : angle_ + event.delta_angle / 65536.0 * std::numbers::pi / 180;
    Tell([&](OS::IWindowListener& listener) {
        listener.OnGesture({OS::GestureKind::Zoom, begins, x_, y_, event.scale / 65536.0});
        if (listener_) listener_->OnGesture({OS::GestureKind::Rotate, begins, x_, y_, angle_});
    });
}

/// One finger is the left button, two are a gesture.
void CWindow::OnTouch(const xcb_input_touch_begin_event_t& event)
{
    const double x = event.event_x / 65536.0, y = event.event_y / 65536.0;
    const auto finger =
        std::find_if(fingers_.begin(), fingers_.end(), [&](const Finger& each) { return each.id == event.detail; });
    connection_.SetTime(event.time);
    const std::uint32_t modifiers = event.mods.effective;
    if (event.event_type == XCB_INPUT_TOUCH_BEGIN) {
        // A third finger isn't recorded, so its later events find no entry and end below.
        if (fingers_.size() >= 2) return;
        fingers_.push_back({event.detail, x, y});
        if (fingers_.size() == 2) {
            // The first finger has already been told as a press of the left button. It is taken
            // back before the gesture begins, so it doesn't end as a click.
            WithdrawPress(modifiers);
            return TellFingers(true);
        }
        SetPointer(event.event_x, event.event_y);
        return PressButton(false, event.time, modifiers);
    }
    if (finger == fingers_.end()) return;
    finger->x = x;
    finger->y = y;
    const bool is_gesture = fingers_.size() == 2;
    if (!is_gesture) SetPointer(event.event_x, event.event_y);
    if (event.event_type == XCB_INPUT_TOUCH_END) {
        fingers_.erase(finger);
        // After a gesture this tells nothing, as the press was withdrawn. The finger that remains
        // doesn't become a button again either: is_pressed_ stays false, and its moves aren't
        // told.
        return ReleaseButton(false, modifiers);
    }
    if (is_gesture)
        TellFingers(false);
    else if (is_pressed_[0])
        TellPointer(PointerInput::Kind::Move, false, modifiers);
}

// Needs exactly two fingers in fingers_. Zoom carries their distance in pixels, while OnPinch
// gives a scale, so the ratio of two values is what both kinds have in common.
void CWindow::TellFingers(bool begins)
{
    const double x = fingers_[1].x - fingers_[0].x, y = fingers_[1].y - fingers_[0].y;
    const double direction = std::atan2(y, x);
    // The shorter way round.
    angle_ = begins ? 0 : angle_ + std::remainder(direction - last_direction_, 2 * std::numbers::pi);
    last_direction_ = direction;
    const auto middle_x = std::int32_t(fingers_[0].x + x / 2), middle_y = std::int32_t(fingers_[0].y + y / 2);
    const OS::Gesture gestures[] = {{OS::GestureKind::Pan, begins, middle_x, middle_y, 0},
                                    {OS::GestureKind::Zoom, begins, middle_x, middle_y, std::hypot(x, y)},
                                    {OS::GestureKind::Rotate, begins, middle_x, middle_y, angle_}};
    for (const OS::Gesture& gesture : gestures)
        Tell([&](OS::IWindowListener& listener) { listener.OnGesture(gesture); });
}

} // namespace QV::Windows
