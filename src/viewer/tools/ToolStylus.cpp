/*
 * Collects handwriting in one ink picture that belongs to one page. The first press on a page
 * creates the picture; later presses inside its bounds add strokes or erase, and a press outside
 * ends the work. Points arrive in units of the page and are converted with the scale measured when
 * the picture is created, so that scale must be set before any bounds or points pass through. The
 * host is told of each stage and may end the tool in its answer, which is why members are looked
 * at again after such calls.
 */
#include "viewer/tools/ToolStylus.h"

#include "platform/App.h"

namespace QV::Viewer {

void CToolStylus::Reset()
{
    pressure_.Reset();
    stroke_ = nullptr;
    image_ = nullptr;
    CToolState::Reset();
}

// The picture

double CToolStylus::GetInkScale() const
{
    // Without a controller the page counts as 72 units per inch. A picture with 2540 units per
    // inch then has a scale of about 35.3.
    return image_->GetUnitsPerInch() / (controller_ ? controller_->GetUnitsPerInch() : 72);
}

void CToolStylus::SetPageIndex(std::int32_t page)
{
    // Once there is a page or a picture the call changes nothing, and even a page that does not
    // exist raises no error then.
    if (page_ >= 0 || image_) return;
    if (!canvas_.HasPage(page)) ThrowError(Error::OutOfRange);
    // Keeps the tool alive until the end of the call, since the host may let go of it while it
    // hears of Begun.
    const ToolPtr hold(this);
    image_ = CApp::Instance().GetFactory().CreateInkImage(nullptr);
    // Comes before SetInkBounds, which multiplies by it; otherwise the bounds would be set with an
    // old scale.
    ink_scale_ = GetInkScale();
    page_ = page;
    const qv_rect area({0, 0}, canvas_.GetPageSize(page));
    tracker_.SetReferenceRect(area);
    SetInkBounds(area);
    Announce(Begun);
    RedrawOverlay();
}

qv_rect CToolStylus::GetInkBounds() const
{
    if (!image_) ThrowError(Error::InvalidUse);
    qv_rect bounds;
    image_->GetBounds(bounds);
    // The inverse of the scaling in SetInkBounds: with a scale of 35.3, 3530 units of the picture
    // become 100 of the page.
    bounds.Transform(qv_matrix::Scaling(1 / ink_scale_, 1 / ink_scale_));
    return bounds;
}

void CToolStylus::SetInkBounds(const qv_rect& bounds)
{
    if (!image_ || page_ < 0) ThrowError(Error::InvalidUse);
    qv_rect rect = bounds;
    rect.Transform(qv_matrix::Scaling(ink_scale_, ink_scale_));
    image_->SetBounds(rect);
}

void CToolStylus::SetEraseMode(bool on)
{
    erases_ = on;
    if (is_busy_) OnRelease(pointer_.x, pointer_.y, Pointer::LeftRelease);
}

// The pointer

bool CToolStylus::OnPress(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    pressure_.Reset();
    stroke_ = nullptr;
    is_busy_ = false;
    // With a picture in place, a press beside it adds no stroke but closes the work, and is left
    // for others to handle.
    if (image_ && page_ >= 0 && !GetInkBounds().ContainsPoint(ToPage(page_, x, y))) {
        TellFinished();
        return false;
    }
    qv_point point;
    const std::int32_t page = GetPageAt(x, y, point);
    if (page < 0) return false;
    current_ = point;
    SetPageIndex(page);
    // The host may have refused or gone elsewhere.
    if (!image_ || page != page_) return false;
    if (!erases_) {
        stroke_ = image_->CreateStroke(Graphics::IInkImageEx::AtEnd);
        // The answer to StrokeBegun may reset the tool and so clear stroke_, which AddPoint uses
        // without a check.
        if (Announce(StrokeBegun) == ToolAnswer::Gone || !stroke_) return false;
        AddPoint(point, message);
    }
    // Set last, so that a press given up on the way leaves no drag for OnMove and OnRelease.
    return is_busy_ = true;
}

void CToolStylus::AddPoint(const qv_point& point, std::uint32_t message)
{
    pressure_.Add(message);
    // Hosts may have given the stroke a transform of its own.
    stroke_->InsertPoint(stroke_->GetCount(), ToInk(point).Transformed(stroke_->GetTransform().GetInverse()));
    // The width belongs to the whole stroke and follows the average so far: 0.5 with a pressure
    // width of 40 gives 20. A pressure width of 0 leaves the stroke's own width alone, and
    // anything else above 0 is raised to at least 1.
    const double width = pressure_.GetAverage() * pressure_width_;
    if (width > 0) stroke_->SetWidth(std::max(width, 1.0));
}

bool CToolStylus::OnMove(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    if (!is_busy_) {
        if (page_ >= 0) current_ = ToPage(page_, x, y);
        return false;
    }
    if (IsOutOfReach(x, y, message)) return true;
    const qv_point point = ToPage(page_, x, y);
    // The eraser works along the whole way from the last point to this one, so that quick moves
    // leave no gaps.
    const qv_point previous = std::exchange(current_, point);
    if (stroke_) {
        AddPoint(point, message);
    } else if (Graphics::EraseInkAlongSegment(*image_, eraser_size_ * ink_scale_, ToInk(previous), ToInk(point))) {
        if (Announce(Erased) == ToolAnswer::Gone) return true;
    }
    RedrawOverlay();
    return true;
}

bool CToolStylus::OnRelease(std::int32_t, std::int32_t, std::uint32_t)
{
    if (!std::exchange(is_busy_, false)) return false;
    // The local pointer keeps the stroke for the steps below, while the tool has already let go of
    // it when the host is told.
    const ISmartPtr<Graphics::IInkLineSegmentEx> stroke = std::exchange(stroke_, nullptr);
    RedrawOverlay();
    if (!stroke || erases_) return true;
    // A press without movement leaves a single point, which is taken out again. The search runs
    // from the end, so that a removal does not shift the indexes still to come.
    if (stroke->GetCount() < 2) {
        // Hosts may have added or removed others in the meantime.
        for (std::uint32_t index = image_->GetStrokeCount(); index-- > 0;)
            if (image_->GetStroke(index) == stroke) image_->RemoveStroke(index);
    } else {
        MarkDocument();
        Announce(StrokeEnded);
    }
    return true;
}

bool CToolStylus::HasContent() const
{
    const std::uint32_t strokes = image_ ? image_->GetStrokeCount() : 0;
    // A lone stroke needs two points, so that a mere press does not count as ink.
    return strokes > 1 || (strokes == 1 && image_->GetStroke(0)->GetCount() > 1);
}

void CToolStylus::Commit()
{
    const ToolPtr hold(this);
    if (HasContent() && telling_ == 0) Announce(Completed);
}

void CToolStylus::TellFinished()
{
    if (HasContent())
        Announce(Completed);
    else
        Finish();
    RedrawOverlay();
}

void CToolStylus::DrawTool(Graphics::IDrawingContextEx& context)
{
    if (!image_ || page_ < 0) return;
    const qv_matrix matrix = GetViewMatrix(page_);
    // The frame is set up anew for each drawing, because strokes and erasing may have changed the
    // bounds of the ink.
    tracker_.Reset();
    tracker_.SetRect(GetInkBounds());
    tracker_.SetViewMatrix(matrix);
    const TrackerLook& look = tracker_.GetLook();
    qv_rect area = GetInkBounds();
    area.Transform(matrix);
    if (look.fill_opacity > 0)
        context.DrawRectangle(area, {.color = look.fill_color, .opacity = look.fill_opacity}, false);
    tracker_.Draw(context);
    // Pictures of ink are drawn in units of 1/72 inch.
    const double unit = image_->GetUnitsPerInch() / 72.0 / ink_scale_;
    // The unit is how many units of the page make 1/72 inch: 1 for a page with 72 per inch, 2 for
    // one with 144. This scaling comes before the view matrix, which expects units of the page.
    context.DrawInk(*image_, qv_matrix::Scaling(unit, unit) * matrix);
    if (!erases_ || !is_busy_) return;
    // The eraser's size is a diameter on the page, so the circle grows with the zoom.
    const double radius = eraser_size_ / 2 * matrix.GetMaxScale();
    context.DrawEllipse(current_.Transformed(matrix), {radius, radius}, {.color = look.frame.color, .strokes = true});
}

} // namespace QV::Viewer
