// Pointer, keys and gestures of a viewer's window.
#include "base/Numbers.h"
#include "viewer/window/WinViewer.h"

#include <numbers>

namespace QV::Viewer {

// Turns smaller than this are gathered by OnWheel until they make a whole one.
constexpr std::int32_t Notch = 120;
// In scroll steps: with a step of 10, one notch moves the view by 50.
constexpr std::int32_t LinesOfNotch = 5;

static std::uint32_t GetModifiers(const OS::HeldKeys& held)
{
    return (held.left_control || held.right_control ? Pointer::Control : 0) | (held.shift ? Pointer::Shift : 0);
}

static std::uint32_t GetFlags(const OS::KeyInput& input)
{
    const OS::HeldKeys& held = input.held;
    constexpr std::uint32_t once = 1;
    return once | (input.is_press ? KeyFlag::Pressed : 0) | (held.shift ? KeyFlag::Shift : 0) |
           (held.left_control ? KeyFlag::LeftControl : 0) | (held.right_control ? KeyFlag::RightControl : 0) |
           (held.left_alt ? KeyFlag::LeftAlt : 0) | (held.right_alt ? KeyFlag::RightAlt : 0);
}

// The pointer

void CWinViewer::OnPointer(const OS::PointerInput& input)
{
    const ISmartPtr<CWinViewer> hold(this);
    Run([&] {
        using Kind = OS::PointerInput::Kind;
        if (input.kind == Kind::Wheel || input.kind == Kind::HorizontalWheel) return OnWheel(input);
        for (CScrollBar* bar : {&horizontal_bar_, &vertical_bar_}) {
            if (bar->IsPressed()) {
                const bool ends = input.kind == Kind::Release || input.kind == Kind::Withdrawal;
                // A right button let go in the meantime counts as a mere movement, and the bar
                // stays pressed.
                if (ends && !input.is_right_button) return bar->Release();
                return bar->Move(input.x, input.y);
            }
            // While something is dragged in the pages the bars are passed over, so that the viewer
            // goes on hearing the moves and the release above them.
            if (is_left_pressed_ || !bar->Contains(input.x, input.y)) continue;
            const bool is_press = input.kind == Kind::Press || input.kind == Kind::DoubleClick;
            // With scroll messages off the press does nothing, but it still ends here and doesn't
            // reach the viewer.
            if (is_press && !input.is_right_button && has_scroll_messages_) bar->Press(input.x, input.y);
            return;
        }
        SendPointer(input);
    });
}

void CWinViewer::SendPointer(const OS::PointerInput& input)
{
    using Kind = OS::PointerInput::Kind;
    const std::uint32_t modifiers = GetModifiers(input.held);
    const std::int32_t dx = input.x - last_x_, dy = input.y - last_y_;
    last_x_ = input.x;
    last_y_ = input.y;
    std::uint32_t kind = Pointer::Move;
    switch (input.kind) {
    case Kind::Press: kind = input.is_right_button ? Pointer::RightPress : Pointer::LeftPress; break;
    case Kind::Release: kind = input.is_right_button ? Pointer::RightRelease : Pointer::LeftRelease; break;
    case Kind::DoubleClick: kind = input.is_right_button ? Pointer::RightDoubleClick : Pointer::LeftDoubleClick; break;
    case Kind::Withdrawal: kind = Pointer::EndOfDrag; break;
    default: {
        // The host is asked for a cursor before it hears of the move. The window's own one returns
        // just once, when a host that had set a cursor no longer does.
        const bool is_set = viewer_->OnMouse(input.x, input.y, Pointer::CursorQuery | modifiers);
        if (std::exchange(has_host_cursor_, is_set) && !is_set && window_) window_->ResetCursor();
    }
    }
    // Set before the viewer hears of the press, so that input arriving during its answer finds the
    // right state. Moves leave it alone, and a double click holds the button like a press.
    if (kind != Pointer::Move && !input.is_right_button)
        is_left_pressed_ = kind != Pointer::LeftRelease && kind != Pointer::EndOfDrag;
    const bool is_handled = viewer_->OnMouse(input.x, input.y, kind | modifiers);
    const bool is_dragged = kind == Pointer::Move && is_left_pressed_;
    // The pages follow the pointer: 10 pixels to the right lower the scroll position by 10. A move
    // that the viewer has used itself, as for a selection, doesn't scroll.
    if (!is_handled && is_dragged && has_drag_panning_) ScrollBy(-dx, -dy);
}

void CWinViewer::ScrollBy(std::int32_t dx, std::int32_t dy)
{
    const auto move = [](std::int32_t position, std::int32_t by, std::int32_t size) {
        // Added in double, where the sum of two large numbers can't overflow, and only then
        // brought back into range.
        return std::clamp(ClampTo<std::int32_t>(double(position) + by), 0, std::max(size, 0));
    };
    canvas_.SetScrollPosition(move(canvas_.GetScrollX(), dx, canvas_.GetDocumentWidth()),
                              move(canvas_.GetScrollY(), dy, canvas_.GetDocumentHeight()));
}

void CWinViewer::OnWheel(const OS::PointerInput& input)
{
    const bool is_horizontal = input.kind == OS::PointerInput::Kind::HorizontalWheel;
    std::int32_t& rest = is_horizontal ? horizontal_wheel_ : wheel_;
    // Whoever turns back means it at once.
    if ((rest > 0) != (input.wheel > 0)) rest = 0;
    rest += input.wheel;
    // Fine wheels send parts of a notch: three turns of 50 make 150, which is one step with 30
    // left over. Division and remainder both cut towards zero, so the same holds for negative
    // turns.
    const std::int32_t steps = rest / Notch;
    rest %= Notch;
    if (steps == 0) return;

    const std::uint32_t modifiers = GetModifiers(input.held);
    // Thumbnails aren't zoomed by the wheel. There Control is also left out of the message, and
    // the turn scrolls as it would without the key.
    const bool zooms = (modifiers & Pointer::Control) && viewer_->GetConfig().GetViewMode() != ViewMode::Thumbnails;
    // The steps travel in the low 16 bits, negative ones as two's complement: -1 becomes 0xFFFF.
    const std::uint32_t message = (is_horizontal ? Pointer::HorizontalWheel : Pointer::Wheel) |
                                  (modifiers & Pointer::Shift) | (zooms ? Pointer::Control : 0) |
                                  (std::uint32_t(steps) & 0xFFFF);
    // The viewer is asked first even when wheel navigation is off, so hosts can still use the
    // wheel for themselves.
    if (viewer_->OnMouse(input.x, input.y, message) || !has_wheel_navigation_) return;
    if (zooms)
        canvas_.ZoomStep(steps < 0, {double(input.x), double(input.y)});
    else
        ScrollByWheel(is_horizontal, steps);
    // What is dragged or selected reaches to the place that lies below the pointer now.
    if (is_left_pressed_) viewer_->OnMouse(input.x, input.y, Pointer::Move | modifiers);
}

void CWinViewer::ScrollByWheel(bool is_horizontal, std::int32_t steps)
{
    const bool is_vertical = !is_horizontal && canvas_.GetHorizontal();
    const double step = viewer_->GetConfig().GetScrollStep();
    // A positive turn of the plain wheel goes back, one of the horizontal wheel goes forward: with
    // a step of 10, two plain notches give -100.
    const double way = step * LinesOfNotch * steps * (is_horizontal ? 1 : -1);
    const std::int32_t position = is_vertical ? canvas_.GetScrollY() : canvas_.GetScrollX();
    const std::int32_t next = ClampTo<std::int32_t>(position + way);
    const bool is_along_lines = is_vertical == canvas_.GetHorizontal();
    // Once the view can't move further, the turn leads to the next line of pages. If there is none
    // to go to, OnScroll below finds the end again and changes nothing.
    if (is_along_lines && IsAtEnd(is_vertical, ScrollCode::Track, next) && GoToNextLine(is_vertical, way < 0)) return;
    OnScroll(is_vertical, ScrollCode::Track, next);
}

std::int32_t CWinViewer::GetScrollTarget(bool vertical, ScrollCode code, std::int32_t position) const
{
    const double now = vertical ? canvas_.GetScrollY() : canvas_.GetScrollX();
    const std::uint32_t page = vertical ? viewer_->GetViewHeight() : viewer_->GetViewWidth();
    const std::int32_t size = vertical ? canvas_.GetDocumentHeight() : canvas_.GetDocumentWidth();
    const double step = viewer_->GetConfig().GetScrollStep();
    // The position is that of the near edge of the view, so a document of 1000 in a view of 400
    // ends at 600, and one smaller than the view stays at 0. In double, neither the sums below nor
    // the unsigned page can wrap.
    const double largest = std::max(double(size) - page, 0.0);
    double next = now;
    switch (code) {
    case ScrollCode::LineBack: next = now - step; break;
    case ScrollCode::LineForward: next = now + step; break;
    case ScrollCode::PageBack: next = now - page; break;
    case ScrollCode::PageForward: next = now + page; break;
    case ScrollCode::Track: next = position; break;
    case ScrollCode::Start: next = 0; break;
    case ScrollCode::End: next = largest; break;
    }
    // The clamp comes before the cast, which therefore gets only values that fit.
    return std::int32_t(std::clamp(next, 0.0, largest));
}

void CWinViewer::OnScroll(bool vertical, ScrollCode code, std::int32_t position)
{
    const ISmartPtr<CWinViewer> hold(this);
    // Without this, a scroll to where the view already is would still reach the canvas.
    if (IsAtEnd(vertical, code, position)) return;
    const std::int32_t next = GetScrollTarget(vertical, code, position);
    if (vertical)
        canvas_.SetScrollY(next);
    else
        canvas_.SetScrollX(next);
}

bool CWinViewer::IsAtEnd(bool vertical, ScrollCode code, std::int32_t position) const
{
    // Asks whether the scroll would move anything. That makes it true for both directions when the
    // document fits into the view, and for a Track to the present position.
    return GetScrollTarget(vertical, code, position) == (vertical ? canvas_.GetScrollY() : canvas_.GetScrollX());
}

/// False where the view has all lines of pages, or no other one. Who goes back arrives at the end of the line.
bool CWinViewer::GoToNextLine(bool vertical, bool back)
{
    // Made signed before use, since going back needs the negative number: with 2 columns, page 4
    // leads to 2 or 6.
    const std::int32_t columns = std::int32_t(canvas_.GetColumns()), page = canvas_.GetCurrentPage();
    return GoToLineOf(page + (back ? -columns : columns), vertical, back);
}

bool CWinViewer::GoToLineOf(std::int32_t page, bool vertical, bool at_end)
{
    const std::int32_t last = std::int32_t(canvas_.GetPageCount()) - 1;
    page = std::clamp(page, 0, std::max(last, 0));
    qv_rect place;
    // A page that already has a place in the view needs no jump. With 10 pages in 2 columns, going
    // on from page 8 gives 10, clamped to 9, which stands in the line being shown, so the answer
    // is false.
    if (last < 0 || canvas_.GetPageRect(page, place)) return false;
    canvas_.GoToPagePoint(page, {0, 0});
    // Events of the jump may have led the host elsewhere; the scroll to the end is only for the
    // page that was meant.
    if (canvas_.GetCurrentPage() == page && at_end) OnScroll(vertical, ScrollCode::End, 0);
    return true;
}

// Keys

bool CWinViewer::OnKey(const OS::KeyInput& input)
{
    const ISmartPtr<CWinViewer> hold(this);
    // Stays false when UseKey throws, so a key that failed counts as unused.
    bool is_used = false;
    Run([&] { is_used = UseKey(input); });
    return is_used;
}

bool CWinViewer::UseKey(const OS::KeyInput& input)
{
    // A press with a key is told to the host here, so OnText needn't announce the letters it
    // brings. Releases and key 0 take the note back.
    has_told_press_ = input.key != 0 && input.is_press;
    if (input.key == 0) return false;
    const std::uint32_t flags = GetFlags(input);
    // The clipboard comes before the viewer, and the viewer before scrolling, each getting what
    // the one before has left. Releases skip the clipboard and the scrolling.
    if (input.is_press && clipboard_.OnKey(input.key, flags, [this] { AnnounceText(); })) return true;
    if (viewer_->OnKey(input.key, flags)) return true;
    return input.is_press && has_keyboard_navigation_ && NavigateByKey(input.key, flags);
}

bool CWinViewer::NavigateByKey(std::uint32_t key, std::uint32_t flags)
{
    if ((flags & KeyFlag::Control) && (key == Key::PageUp || key == Key::PageDown)) {
        TurnPage(key == Key::PageUp);
        return true;
    }
    static constexpr struct {
        std::uint32_t key;
        bool is_vertical;
        ScrollCode code;
    } keys[] = {{Key::PageUp, true, ScrollCode::PageBack}, {Key::PageDown, true, ScrollCode::PageForward},
                {Key::Home, true, ScrollCode::Start},      {Key::End, true, ScrollCode::End},
                {Key::Up, true, ScrollCode::LineBack},     {Key::Down, true, ScrollCode::LineForward},
                {Key::Left, false, ScrollCode::LineBack},  {Key::Right, false, ScrollCode::LineForward}};
    for (const auto& row : keys) {
        if (row.key != key) continue;
        // LeaveLine is tried only when the scroll itself would move nothing. Where it finds no
        // other line either, OnScroll returns without a change, and the key still counts as used.
        if (!IsAtEnd(row.is_vertical, row.code, 0) || !LeaveLine(row.code)) OnScroll(row.is_vertical, row.code, 0);
        return true;
    }
    return false;
}

/// With the keys for pages, once the line of pages that is shown has ended.
bool CWinViewer::LeaveLine(ScrollCode code)
{
    // The arrow keys fall to the default and stay within the line. Going back arrives at the end
    // of the line before, while Start goes to the top of the first page.
    switch (code) {
    case ScrollCode::PageBack: return GoToNextLine(true, true);
    case ScrollCode::PageForward: return GoToNextLine(true, false);
    case ScrollCode::Start: return GoToLineOf(0, true, false);
    case ScrollCode::End: return GoToLineOf(std::int32_t(canvas_.GetPageCount()) - 1, true, true);
    default: return false;
    }
}

/// By as many pages as stand in a line.
void CWinViewer::TurnPage(bool back)
{
    const std::int32_t columns = std::int32_t(canvas_.GetColumns()), page = canvas_.GetCurrentPage();
    const std::int32_t last = std::int32_t(canvas_.GetPageCount()) - 1;
    // Without pages `last` is -1, and std::clamp must not get an upper bound below the lower one.
    // With 10 pages in 3 columns, page 8 leads to 9 and not to 11.
    const std::int32_t next = std::clamp(page + (back ? -columns : columns), 0, std::max(last, 0));
    if (page >= 0 && next != page) canvas_.GoToPagePoint(next, {0, 0});
}

/// Hosts may begin a text with its first letters.
void CWinViewer::AnnounceText()
{
    if (!editor_) viewer_->OnKey(0, KeyFlag::Pressed);
}

void CWinViewer::OnText(std::u16string_view text)
{
    const ISmartPtr<CWinViewer> hold(this);
    // Control characters such as Tab, 0x09, are no letters for the editor. A text that has nothing
    // else ends below before the host hears of it.
    const auto is_control = [](char16_t unit) { return unit < 0x20 || (unit >= 0x7F && unit <= 0x9F); };
    std::u16string typed(text);
    std::erase_if(typed, is_control);
    if (typed.empty()) return;
    // The note serves for one text only; another one without a press in between is announced by
    // itself.
    if (!std::exchange(has_told_press_, false)) Run([&] { AnnounceText(); });
    // Looked at only after the announcement, in answer to which the host may have begun an edit,
    // which sets `editor_` through OnEvent, or ended one.
    if (!editor_) return;
    // The editor belongs to its control, which the host may end when it hears of the text.
    const ISmartPtr<IRefObject> control(canvas_.GetHighlight());
    Run([&] { editor_->InsertText(typed); });
}

void CWinViewer::OnFocus(bool has_focus)
{
    const ISmartPtr<CWinViewer> hold(this);
    Run([&] { viewer_->SetFocused(has_focus); });
}

/// Fields stand in one row with the host's controls: it begins anew, wherever the last visit has ended.
void CWinViewer::OnEnteredByTab(bool backwards)
{
    const ISmartPtr<CWinViewer> hold(this);
    // With a tool chosen, entering by Tab leaves the selection as it is and moves to no field.
    if (viewer_->GetToolKind() != ToolKind::None) return;
    Run([&] {
        if (canvas_.GetSelectedObject()) canvas_.SelectObject(nullptr, -1);
        viewer_->OnKey(Key::Tab, KeyFlag::Pressed | (backwards ? KeyFlag::Shift : 0));
    });
}

// Gestures

void CWinViewer::OnGesture(const OS::Gesture& gesture)
{
    const ISmartPtr<CWinViewer> hold(this);
    if (gesture.begins) has_turned_ = false;
    // Comes back through OnZoom, OnPan or OnRotate, where the switches for the gestures are looked
    // at.
    Run([&] { touch_->HandleGesture(gesture); });
}

bool CWinViewer::OnZoom(double factor, std::int32_t x, std::int32_t y)
{
    if (!has_gesture_zoom_) return false;
    constexpr double smallest_change = 0.0001;
    // The factor counts from the last event, so it is applied to the zoom of this moment. Fingers
    // at rest tremble a little: a factor of 1.00005 changes nothing.
    if (std::abs(factor - 1) > smallest_change) canvas_.ZoomAround(canvas_.GetZoom() * factor, {double(x), double(y)});
    return true;
}

bool CWinViewer::OnPan(std::int32_t dx, std::int32_t dy)
{
    if (!has_gesture_pan_) return false;
    // The pages go with the fingers, so the scroll position goes the other way.
    ScrollBy(-dx, -dy);
    return true;
}

bool CWinViewer::OnRotate(double angle, std::int32_t, std::int32_t)
{
    if (!has_gesture_rotate_) return false;
    constexpr double smallest_turn = 30;
    const double degrees = angle * 180 / std::numbers::pi;
    // The order matters: a turn that is still too small doesn't use up the one that the gesture
    // has. As the angle counts from the beginning, events of 10, 25 and 35 degrees turn the pages
    // at the third, and later ones do nothing.
    if (std::abs(degrees) <= smallest_turn || std::exchange(has_turned_, true)) return true;
    // A quarter back is added as 270, so the sum never falls below 0: from 0 it gives 270, and a
    // quarter forward from there gives 0 again.
    canvas_.SetRotation((canvas_.GetRotation() + (degrees > 0 ? 90 : 270)) % 360);
    return true;
}

} // namespace QV::Viewer
