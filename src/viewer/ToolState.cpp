/*
 * Turns pointer messages into the steps a tool overrides, and gives those steps page coordinates,
 * redraw requests and a way to tell the host what happens. A message enters through `Dispatch`,
 * which counts as a step while the handler runs. Redraws asked for meanwhile are merged, and go
 * out when `FinishStep` is called after the outermost step. `Tell` sends an event and then
 * compares the tool's state with what it was before, since the host may change it while it
 * listens.
 */
#include "viewer/ToolState.h"

#include "graphics/appearance/controls/Controls.h"
#include "pdf/core/DocumentEx.h"
#include "pdf/core/Dom.h"
#include "viewer/Viewer.h"

namespace QV::Viewer {

bool CToolSteps::Dispatch(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    // Gone before the caller reaches `FinishStep`, which does nothing while the depth is above 0.
    const Step step(*this);
    // Keeps the document's controller alive until the handler returns, even if the host replaces
    // it in between.
    const DocControllerPtr controller(controller_);
    const std::uint32_t kind = Pointer::GetKind(message);
    switch (kind) {
    case Pointer::LeftPress: pointer_ = {x, y}; return OnPress(x, y, message);
    case Pointer::LeftDoubleClick: return OnDoubleClick(x, y, message);
    case Pointer::Move: pointer_ = {x, y}; return OnMove(x, y, message);
    case Pointer::Wheel:
    case Pointer::HorizontalWheel: {
        // The low 16 bits are cleared before the message passes as a move. The answer is false
        // even if `OnMove` used it, so the caller still sees an unused wheel message.
        constexpr std::uint32_t notches = 0xFFFF;
        pointer_ = {x, y};
        OnMove(x, y, Pointer::WithKind(message & ~notches, Pointer::Move));
        return false;
    }
    case Pointer::EndOfDrag:
        if (!is_busy_) return false;
        x = pointer_.x;
        y = pointer_.y;
        message = Pointer::WithKind(message, Pointer::LeftRelease);
        [[fallthrough]];
    case Pointer::LeftRelease: EndAutoScroll(); return OnRelease(x, y, message);
    default: return false;
    }
}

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

qv_rect CToolSteps::GetUsualTextBox(const qv_matrix& to_view, const qv_rect& area) const
{
    // In points. The pointer is where the first line has its middle.
    constexpr double width = 200, height = 60, above = 8;
    // At a resolution of 96 and zoom 1 the scale is 4/3: the box is about 267 by 80 pixels, and
    // its top lies about 10.7 above the pointer.
    const double scale = config_.GetResolution() * canvas_.GetZoom() / 72;
    qv_rect box(pointer_.x, pointer_.y - above * scale, width * scale, height * scale);
    box.Transform(to_view.GetInverse());
    // The lower bound is applied last, so it wins when the box is longer than the area. With
    // length 200 in 0 to 100, a place of 50 becomes -100, then 0, and `Intersect` cuts the box to
    // 100.
    const auto fit = [](double place, double length, double low, double high) {
        return std::max(std::min(place, high - length), low);
    };
    box.x = fit(box.x, box.width, area.x, area.GetMaxX());
    box.y = fit(box.y, box.height, area.y, area.GetMaxY());
    return box.Intersect(area);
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

// Within a step a pending `Repaint` is never replaced by the weaker `Overlay`.
void CToolSteps::Redraw(std::uint32_t event) const
{
    if (depth_ == 0)
        canvas_.RaiseEvent(event);
    else if (pending_redraw_ != EventCode::Repaint)
        pending_redraw_ = event;
}

void CToolSteps::FinishStep() const
{
    // The field is cleared before the event is raised, so a host that calls back into the tool
    // doesn't find the same redraw pending again.
    if (depth_ == 0 && pending_redraw_) canvas_.RaiseEvent(std::exchange(pending_redraw_, 0));
}

bool CToolSteps::Take(TrackerResult result) const
{
    if (result == TrackerResult::Changed) RedrawOverlay();
    return result != TrackerResult::NotHandled;
}

PDF::IDocumentEx* CToolSteps::GetPDFDocument() const
{
    return controller_ ? QueryInterface<PDF::IDocumentEx>(&controller_->GetSourceDocument()) : nullptr;
}

void CToolSteps::MarkDocument() const
{
    if (PDF::IDocumentEx* document = GetPDFDocument()) document->GetDOMService().SetModified();
}

bool CToolSteps::Take(Controls::InputResult result) const
{
    if (result == Controls::InputResult::Changed) RedrawOverlay();
    return result == Controls::InputResult::Changed || result == Controls::InputResult::Handled;
}

std::uint64_t CToolSteps::GetDocumentChange() const
{
    PDF::IDocumentEx* document = GetPDFDocument();
    return document ? document->GetDOMService().GetObjectStorage().GetLifeMark().GetChangeNumber() : 0;
}

void CToolSteps::ResetSteps()
{
    ++resets_;
    page_ = -1;
    is_busy_ = false;
    EndAutoScroll();
    RedrawOverlay();
}

ToolAnswer CToolSteps::Tell(ITool& tool, std::uint32_t activity)
{
    const ISmartPtr<CViewer> viewer(viewer_);
    const ToolPtr hold(&tool);
    activity_ = activity;
    // Copies from before the event. The reset count also reveals a reset that leaves page and
    // controller as they were.
    const std::int32_t page = page_;
    const DocControllerPtr controller(controller_);
    const std::uint32_t resets = resets_;
    ToolEvent event(tool.GetToolState());
    {
        const CDepthGuard telling(telling_, std::numeric_limits<std::uint32_t>::max());
        canvas_.SendEvent(event);
    }
    const bool is_current = !viewer || viewer->GetTool() == &tool;
    if (!is_current || page != page_ || resets != resets_ || controller != controller_) return ToolAnswer::Gone;
    return event.IsCancelled() ? ToolAnswer::Cancelled : ToolAnswer::GoOn;
}

} // namespace QV::Viewer
