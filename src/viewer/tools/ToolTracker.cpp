/*
 * Follows the pointer from press to release and draws the dragged shape on the page where the
 * press fell, or a marker at the pointer. A press fixes the page and sets both end points, moves
 * shift the end point, and the release announces the result and resets the tool. Both points are
 * kept in page coordinates and turned into view coordinates when drawn. After an announcement in a
 * move or release is answered with Gone, the tool does nothing more with its members.
 */
#include "viewer/tools/ToolTracker.h"

namespace QV::Viewer {

void CToolTracker::Reset()
{
    // Holds a reference to the end of the method, so that the writes after Finish still have an
    // object, whatever Finish sets off.
    const ToolPtr hold(this);
    // The flag falls before Finish runs, so a nested Reset can't finish the same drag twice.
    if (std::exchange(is_busy_, false)) Finish();
    start_ = end_ = Nowhere;
    CToolState::Reset();
}

bool CToolTracker::OnPress(std::int32_t x, std::int32_t y, std::uint32_t)
{
    // A press during a drag, its release having been missed, ends the old drag before a new one
    // starts.
    if (is_busy_) Reset();
    qv_point point;
    const std::int32_t page = GetPageAt(x, y, point);
    if (page < 0) return false;
    start_ = end_ = point;
    page_ = page;
    is_busy_ = true;
    Announce(Begun);
    return true;
}

bool CToolTracker::OnMove(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    const std::int32_t page = canvas_.GetPageAtViewPoint(x, y);
    // During a drag only the page where it began counts; otherwise any page will do.
    const bool is_over_page = is_busy_ ? page == page_ : page >= 0;
    if (!is_busy_) {
        // The marker follows, and goes when the pointer leaves.
        if (is_over_page || is_over_page != is_over_page_) RedrawOverlay();
        is_over_page_ = is_over_page;
        return false;
    }
    end_ = ToPage(page_, x, y);
    // The pointer may leave the page, but the end point stays on it: an x of 650 on a page 600
    // wide becomes 600.
    qv_rect({0, 0}, canvas_.GetPageSize(page_)).ClampPoint(end_);
    if (IsOutOfReach(x, y, message)) return true;
    is_over_page_ = is_over_page;
    if (Announce(Moved) != ToolAnswer::Gone) RedrawOverlay();
    return true;
}

bool CToolTracker::OnRelease(std::int32_t, std::int32_t, std::uint32_t)
{
    if (!is_busy_) return false;
    // The tool is still busy here, so Reset also calls Finish and sets both points back to
    // Nowhere. Listeners can read them before that, during Completed.
    if (Announce(Completed) != ToolAnswer::Gone) Reset();
    return true;
}

void CToolTracker::DrawTool(Graphics::IDrawingContextEx& context)
{
    // Both calls may run in one pass. DrawShape draws nothing for the marker kinds, and DrawMarker
    // nothing for the others, so shape_ picks the one that shows.
    if (is_busy_ && canvas_.IsVisible(page_)) DrawShape(context);
    if (is_over_page_) DrawMarker(context);
}

void CToolTracker::DrawShape(Graphics::IDrawingContextEx& context) const
{
    const qv_matrix matrix = GetViewMatrix(page_);
    const qv_point start = start_.Transformed(matrix), end = end_.Transformed(matrix);
    const qv_rect rect(start, end);
    switch (shape_) {
    case TrackerShape::Rectangle: return context.DrawRectangle(rect, GetStyle(), false);
    case TrackerShape::Ellipse:
        // Takes radii, not sizes: a box of 40 by 20 gives 20 and 10.
        return context.DrawEllipse(rect.GetCenter(), {rect.width / 2, rect.height / 2}, GetStyle());
    case TrackerShape::Line: return context.DrawLine(start, end, GetStyle());
    default: return;
    }
}

void CToolTracker::DrawMarker(Graphics::IDrawingContextEx& context) const
{
    // The pointer is used without the page's matrix, so the marker keeps its size at any zoom. A
    // size of 20 reaches 10 to each side.
    const qv_point center(pointer_.x, pointer_.y);
    const double reach = marker_size_ / 2;
    const qv_rect box(center.x - reach, center.y - reach, marker_size_, marker_size_);
    switch (shape_) {
    case TrackerShape::SquareMarker: return context.DrawRectangle(box, GetStyle(), false);
    case TrackerShape::CircleMarker: return context.DrawEllipse(center, {reach, reach}, GetStyle());
    case TrackerShape::CrossMarker:
        context.DrawLine({box.x, center.y}, {box.GetMaxX(), center.y}, GetStyle());
        return context.DrawLine({center.x, box.y}, {center.x, box.GetMaxY()}, GetStyle());
    default: return;
    }
}

} // namespace QV::Viewer
