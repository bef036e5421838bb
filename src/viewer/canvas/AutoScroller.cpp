#include "viewer/canvas/AutoScroller.h"

#include "base/Numbers.h"
#include "platform/Log.h"
#include "viewer/Viewer.h"

namespace QV::Viewer {

namespace {

constexpr std::uint32_t TickMilliseconds = 100;
/// How far pens and fingers tremble, in pixels.
constexpr std::int32_t Trembling = 9;

/// How far to scroll in one direction, for a pointer at `position` in a view of this size.
std::int32_t GetStepAlong(double position, double size, double margin, double step, double page_begin, double page_end)
{
    if (position < margin && page_begin < 0) return -std::int32_t(std::min(step, -page_begin));
    if (position > size - margin && page_end > size) return std::int32_t(std::min(step, page_end - size));
    return 0;
}

} // namespace

void CAutoScroller::CheckAutoScroll(std::int32_t page, std::int32_t x, std::int32_t y, std::uint32_t message)
{
    const bool trembles = message & (Pointer::Pen | Pointer::Touch);
    const auto is_near = [](std::int64_t a, std::int64_t b) { return std::abs(a - b) <= Trembling; };
    if (timer_ && trembles && is_near(x, x_) && is_near(y, y_)) return;
    BreakAutoScroll();
    Log::WriteLine(4, "CheckAutoScroll x=", x, " y=", y, " page=", page);
    if (!viewer_.GetCanvas().HasPage(page) || Pointer::GetKind(message) != Pointer::Move) return;
    x_ = x;
    y_ = y;
    message_ = message;
    step_ = GetStep(page);
    if (step_.x == 0 && step_.y == 0) return;
    Log::WriteLine(4, "Start autoscroll dx=", step_.x, " dy=", step_.y);
    timer_ = OS::CreateTimer(this, TickMilliseconds);
}

CAutoScroller::Step CAutoScroller::GetStep(std::int32_t page) const
{
    CCanvas& canvas = viewer_.GetCanvas();
    const CViewerConfig& config = viewer_.GetConfig();
    qv_rect rect;
    if (!canvas.GetPageRect(page, rect)) return {};
    const qv_point origin = canvas.GetDocumentOrigin();
    rect.x += origin.x;
    rect.y += origin.y;

    const double width = viewer_.GetViewWidth();
    const double height = viewer_.GetViewHeight();
    const double step = config.GetScrollStep();
    const double wanted = (message_ & Pointer::Touch ? 5 : 3) * step * config.GetResolution() / 96;
    const double margin = std::min(wanted, std::floor(std::min(width, height) / 3));
    const double limit = std::min(step, double(std::numeric_limits<std::int32_t>::max()));
    return {GetStepAlong(x_, width, margin, limit, rect.x, rect.GetMaxX()),
            GetStepAlong(y_, height, margin, limit, rect.y, rect.GetMaxY())};
}

void CAutoScroller::BreakAutoScroll()
{
    if (!timer_) return;
    Log::WriteLine(4, "Break Autoscroll!");
    timer_ = nullptr;
}

void CAutoScroller::OnTimer()
{
    const ISmartPtr<CViewer> hold(&viewer_);
    Log::WriteLine(4, "Autoscroll Tick! dx=", step_.x, " dy=", step_.y);
    BreakAutoScroll();
    CCanvas& canvas = viewer_.GetCanvas();
    const auto move = [](std::int32_t scroll, std::int32_t by) {
        return ClampTo<std::int32_t>(std::max(double(scroll) + by, 0.0));
    };
    canvas.SetScrollPosition(move(canvas.GetScrollX(), step_.x), move(canvas.GetScrollY(), step_.y));
    // The tool asks for the next tick when it hears that the pointer is still there.
    viewer_.OnMouse(x_, y_, message_);
}

} // namespace QV::Viewer
