/*
 * Keeps a list of rectangles on one page, with at most one selected, and lets the pointer select,
 * change and draw them. A press picks a rectangle or starts a drag that the tracker carries, and
 * the release turns the tracked rectangle into a new entry or a changed one and tells the host.
 * The entries share page_, so moving on to another page empties the list. Hosts may alter the list
 * while they are being told something, so state is checked again after such calls.
 */
#include "viewer/tools/ToolRectMark.h"

namespace QV::Viewer {

void CToolRectMark::SetController(IViewerDocController* controller)
{
    CFrameToolState::SetController(controller);
    page_ = -1;
}

void CToolRectMark::Reset()
{
    const std::int32_t page = page_;
    rects_.clear();
    selected_ = None;
    CFrameToolState::Reset();
    page_ = page;
}

void CToolRectMark::OnReset()
{
    // The host may let go of the tool when it is told, so this reference keeps it alive until the
    // end.
    const ToolPtr hold(this);
    Reset();
    Announce(Cleared);
}

void CToolRectMark::SetPageIndex(std::int32_t page)
{
    CheckPage(page);
    const ToolPtr hold(this);
    page_ = page;
    // A host may answer Cleared by adding rectangles. While this is set, AddRect keeps the page
    // named here and does not take the current one of the canvas.
    is_page_set_ = true;
    OnReset();
    is_page_set_ = false;
}

// The rectangles

void CToolRectMark::SetMarkBitmap(Graphics::IBitmapData* picture)
{
    // Null takes the picture away. A bitmap without IBitmapDataEx is refused.
    picture_ = ISmartPtr<Graphics::IBitmapDataEx>(QueryInterface<Graphics::IBitmapDataEx>(picture));
    if (picture && !picture_) ThrowError(Error::InvalidParam);
    RedrawOverlay();
}

qv_rect CToolRectMark::GetRect(std::uint32_t index) const
{
    if (index >= rects_.size()) ThrowError(Error::OutOfRange);
    return rects_[index];
}

void CToolRectMark::SetSelected(std::int32_t index)
{
    // An index outside the list clears the selection.
    if (index < 0 || std::size_t(index) >= rects_.size()) index = None;
    if (index == selected_) return;
    const ToolPtr hold(this);
    selected_ = index;
    RedrawOverlay();
    Announce(Selected);
}

void CToolRectMark::AddRect(const qv_rect& rect)
{
    // The first rectangle decides the page for those that follow.
    if (rects_.empty() && !is_page_set_) page_ = canvas_.GetCurrentPage();
    rects_.push_back(rect);
    RedrawOverlay();
}

void CToolRectMark::RemoveRect(std::uint32_t index)
{
    if (index >= rects_.size()) ThrowError(Error::OutOfRange);
    rects_.erase(rects_.begin() + index);
    // The selection stays with its rectangle: with 3 selected, removing 1 makes it 2.
    if (std::int32_t(index) == selected_)
        selected_ = None;
    else if (std::int32_t(index) < selected_)
        --selected_;
    RedrawOverlay();
}

std::int32_t CToolRectMark::FindRect(const qv_point& point) const
{
    const auto found =
        std::find_if(rects_.rbegin(), rects_.rend(), [&](const qv_rect& rect) { return rect.ContainsPoint(point); });
    // The search runs from the last drawn to the first, so the topmost wins. Of three, a hit on
    // the last gives 3 - 1 = 2, and no hit gives 0 - 1, which is None.
    return std::int32_t(rects_.rend() - found) - 1;
}

// The pointer

bool CToolRectMark::OnPress(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    tracker_.SetHitMargin(GetHandleMargin(message));
    const std::int32_t page = GetPageAt(x, y, press_);
    if (page < 0) return false;
    current_ = press_;
    // The selected frame is tried first, so it can be dragged even where another rectangle covers
    // it.
    if (selected_ != None && tracker_.HitTest(qv_point(x, y)) != TrackerHit::None)
        return BeginDrag(x, y, Pointer::LeftPress, false);
    if (page != page_) {
        if (!rects_.empty()) Reset();
        page_ = page;
    }
    SetSelected(FindRect(press_));
    // SetSelected has told the host, which may have changed the page since.
    if (page != page_ || Announce(Begun) != ToolAnswer::GoOn) return true;
    return creates_rects_ && selected_ == None && BeginDrag(x, y, message, true);
}

bool CToolRectMark::OnMove(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    if (!tracker_.IsTracking()) return false;
    if (IsOutOfReach(x, y, message)) return true;
    current_ = ToPage(page_, x, y);
    GetPageArea().ClampPoint(current_);
    PlaceTracker();
    return Take(tracker_.OnMouseEvent(x, y, message));
}

bool CToolRectMark::OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    is_busy_ = false;
    if (!tracker_.IsTracking()) return false;
    tracker_.OnMouseEvent(x, y, message);
    const bool creates = tracker_.IsCreating();
    // Read before creating is switched off, as the two kinds of drag keep their result in
    // different places.
    const qv_rect rect = creates ? tracker_.GetTrackedRect(false) : tracker_.GetRect();
    tracker_.SetCreating(false);
    TellDrag(rect, creates);
    RedrawOverlay();
    return true;
}

void CToolRectMark::TellDrag(const qv_rect& rect, bool creates)
{
    const qv_point way = (press_ - current_).Abs();
    const qv_size least = tracker_.GetLook().minimum_size;
    // Both sides must exceed the minimum. If that is 5 by 5, a drag of 20 by 3 adds nothing.
    const bool is_new = creates && way.x > least.width && way.y > least.height;
    // Hosts may have removed it during the drag.
    const bool is_edited = !creates && way.GetLength() >= GeometryTolerance && selected_ != None;
    if (is_new) {
        rects_.push_back(rect);
        selected_ = std::int32_t(rects_.size()) - 1;
        if (Announce(Added) != ToolAnswer::Gone) Announce(Selected);
    } else if (is_edited) {
        rects_[std::size_t(selected_)] = rect;
        Announce(Edited);
    } else {
        Finish();
    }
}

// Drawing

void CToolRectMark::DrawPicture(Graphics::IDrawingContextEx& context, const qv_rect& rect) const
{
    if (!picture_ || rect.width <= 0 || rect.height <= 0) return;
    // Stretches the picture to fill the rectangle: 200 by 100 pixels in a 50 by 50 rectangle are
    // scaled by 0.25 and 0.5.
    const qv_matrix matrix =
        qv_matrix::Scaling(rect.width / picture_->GetWidth(), rect.height / picture_->GetHeight()) *
        qv_matrix::Translation(rect.x, rect.y) * GetViewMatrix(page_);
    context.DrawImage(*picture_, matrix, nullptr, tracker_.GetLook().fill_opacity);
}

void CToolRectMark::DrawTool(Graphics::IDrawingContextEx& context)
{
    if (!canvas_.IsVisible(page_)) return;
    const bool creates = tracker_.IsCreating();
    const qv_matrix matrix = GetViewMatrix(page_);
    for (std::size_t index = 0; index < rects_.size(); ++index) {
        // The selected one is left for last, to lie on top and to follow the drag.
        if (std::int32_t(index) == selected_ && !creates) continue;
        DrawPicture(context, rects_[index]);
        qv_rect rect = rects_[index];
        rect.Transform(matrix);
        context.DrawRectangle(rect, ToShapeStyle(tracker_.GetLook().other_parts), false);
    }
    if (!creates && selected_ == None) return tracker_.Reset();
    if (!creates) DrawPicture(context, tracker_.IsTracking() ? tracker_.GetRect() : rects_[std::size_t(selected_)]);
    DrawFrame(context, selected_ == None ? qv_rect() : rects_[std::size_t(selected_)]);
}

} // namespace QV::Viewer
