#include "viewer/tools/ToolCropper.h"

namespace QV::Viewer {

void CToolCropper::Reset()
{
    rect_ = {};
    CFrameToolState::Reset();
}

bool CToolCropper::ChoosePage(std::int32_t page)
{
    if (page == page_) return true;
    page_ = page;
    rect_ = GetPageArea();
    return Announce(PageChanged) != ToolAnswer::Gone;
}

void CToolCropper::SetPageIndex(std::int32_t page)
{
    CheckPage(page);
    const ToolPtr hold(this);
    if (ChoosePage(page)) Announce(Begun);
    RedrawOverlay();
}

void CToolCropper::SetCropRect(const qv_rect& rect)
{
    CheckPage(page_);
    rect_ = GetPageArea().Intersect(rect);
    RedrawOverlay();
}

bool CToolCropper::OnPress(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    tracker_.SetHitMargin(GetHandleMargin(message));
    is_busy_ = false;
    const std::int32_t page = canvas_.GetPageAtViewPoint(x, y);
    const bool is_hit = tracker_.HitTest(qv_point(x, y)) != TrackerHit::None;
    const bool creates = !is_hit && page_ < 0 && page >= 0;
    if (!is_hit && !creates) return false;
    press_ = {x, y};
    if (creates && !ChoosePage(page)) return true;
    if (Announce(Begun) == ToolAnswer::Gone) return true;
    return BeginDrag(x, y, message, creates);
}

bool CToolCropper::OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    if (!std::exchange(is_busy_, false)) return false;
    const auto is_near = [](std::int64_t a, std::int64_t b) { return std::abs(a - b) < DragThreshold; };
    // Neither a line nor what lies beside the page is a rectangle.
    const bool is_click =
        tracker_.IsCreating() && (tracker_.GetRect().IsEmpty() || (is_near(x, press_.x) && is_near(y, press_.y)));
    if (!is_click) rect_ = tracker_.GetRect();
    tracker_.SetCreating(false);
    tracker_.OnMouseEvent(x, y, message);
    RedrawOverlay();
    if (!is_click)
        Announce(Completed);
    else if (Finish() != ToolAnswer::Gone)
        Reset();
    return true;
}

void CToolCropper::DrawTool(Graphics::IDrawingContextEx& context)
{
    if (!canvas_.IsVisible(page_)) return;
    if (tracker_.IsTracking() || !rect_.IsEmpty()) DrawFrame(context, rect_);
    // Edges that can't be moved stay at those of the page.
    if (!tracker_.IsTracking()) rect_ = tracker_.GetObjectRect();
}

} // namespace QV::Viewer
