#include "viewer/ToolState.h"

#include "viewer/Viewer.h"

namespace QV::Viewer {

std::int32_t CToolSteps::GetPageAt(std::int32_t x, std::int32_t y, qv_point& place) const
{
    const std::int32_t page = canvas_.GetPageAtViewPoint(x, y);
    if (page >= 0) place = ToPage(page, x, y);
    return page;
}

qv_point CToolSteps::ToPage(std::int32_t page, std::int32_t x, std::int32_t y) const
{
    return qv_point(x, y).Transformed(GetViewMatrix(page).GetInverse());
}

qv_matrix CToolSteps::GetViewMatrix(std::int32_t page) const
{
    return canvas_.GetPageViewMatrix(page);
}

double CToolSteps::GetHandleMargin(std::uint32_t message) const
{
    const bool is_finger = config_.GetEmulateHover() || message & Pointer::Touch;
    return is_finger ? config_.GetResolution() * 6 / 96.0 : 3;
}

bool CToolSteps::IsOutOfReach(std::int32_t x, std::int32_t y, std::uint32_t message) const
{
    if (!scroller_ || page_ < 0) return false;
    if (scrolls_) {
        scroller_->CheckAutoScroll(page_, x, y, message);
        return false;
    }
    return !qv_rect(0, 0, viewer_->GetViewWidth(), viewer_->GetViewHeight()).ContainsXY(x, y);
}

void CToolSteps::EndAutoScroll() const
{
    if (scroller_) scroller_->BreakAutoScroll();
}

void CToolSteps::RedrawOverlay() const
{
    canvas_.RaiseEvent(EventCode::Overlay);
}

ToolAnswer CToolSteps::Tell(ITool& tool, std::uint32_t activity)
{
    const ISmartPtr<CViewer> viewer(viewer_);
    const ToolPtr hold(&tool);
    activity_ = activity;
    const std::int32_t page = page_;
    const IViewerDocController* controller = controller_;
    ToolEvent event(tool.GetToolState());
    canvas_.SendEvent(event);
    const bool is_current = !viewer || viewer->GetTool() == &tool;
    if (!is_current || page != page_ || controller != controller_) return ToolAnswer::Gone;
    return event.IsCancelled() ? ToolAnswer::Cancelled : ToolAnswer::GoOn;
}

} // namespace QV::Viewer
