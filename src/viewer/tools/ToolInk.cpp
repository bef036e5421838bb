#include "viewer/tools/ToolInk.h"

namespace QV::Viewer {

void CToolInk::Reset()
{
    pressure_.Reset();
    points_.clear();
    annotation_ = nullptr;
    CAnnotToolState::Reset();
}

void CToolInk::SetAnnot(PDF::IAnnot& annotation)
{
    const ISmartPtr<PDF::IInkEx> ink(QueryInterface<PDF::IInkEx>(&annotation));
    if (!ink) ThrowError(Error::InvalidParam);
    if (is_busy_) ThrowError(Error::InvalidUse);
    CheckAnnot(annotation);
    annotation_ = ink;
}

bool CToolInk::OnPress(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    points_.clear();
    pressure_.Reset();
    is_busy_ = false;
    qv_point point;
    const std::int32_t page = GetPageAt(x, y, point);
    if (page < 0) return false;
    // It may have been deleted meanwhile.
    if (annotation_ && !place_.HasAnnot(*annotation_)) annotation_ = nullptr;
    SetPageIndex(page);
    current_ = point;
    if (Announce(Begun) != ToolAnswer::GoOn || !annotation_) return false;
    color_ = annotation_->GetColor().ToRGB();
    width_ = annotation_->GetBorderWidth();
    points_.push_back(point);
    pressure_.Add(message);
    return is_busy_ = true;
}

bool CToolInk::OnMove(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    if (!is_busy_) return false;
    if (IsOutOfReach(x, y, message)) return true;
    qv_point point;
    if (GetPageAt(x, y, point) != page_) return true;
    // While Control is held, only the first point follows.
    if (!(message & Pointer::Control))
        points_.push_back(point);
    else if (points_.size() == 1)
        points_[0] = point;
    pressure_.Add(message);
    current_ = point;
    RedrawOverlay();
    return true;
}

bool CToolInk::OnRelease(std::int32_t, std::int32_t, std::uint32_t)
{
    if (!std::exchange(is_busy_, false)) return false;
    const bool is_stroke = points_.size() > 1;
    if (is_stroke && annotation_)
        AddStroke();
    else if (!is_stroke)
        Finish();
    points_.clear();
    RedrawOverlay();
    return is_stroke;
}

void CToolInk::AddStroke()
{
    const ISmartPtr<PDF::IInkEx> annotation = annotation_;
    const qv_matrix to_user = place_.display.GetInverse();
    to_user.TransformPoints(points_.data(), points_.size());
    annotation->AddStroke(points_);
    // Whatever the host answers, picture and strokes agree.
    annotation->UpdateAppearance();
    const std::uint64_t change = GetDocumentChange();
    if (Announce(StrokeAdded) == ToolAnswer::Gone) return;
    if (change != GetDocumentChange()) annotation->UpdateAppearance();
    RefreshDocument();
    Announce(Completed);
}

void CToolInk::DrawTool(Graphics::IDrawingContextEx& context)
{
    if (page_ < 0 || !annotation_) return;
    if (shows_frame_ && annotation_->GetStrokeCount()) {
        qv_rect rect = annotation_->GetRect().value_or(qv_rect());
        rect.Transform(GetUserMatrix());
        context.DrawRectangle(rect, ToShapeStyle(frame_.GetFrameLook()), false);
    }
    if (!is_busy_) return;
    const double pressed_width = GetPressure() * pressure_width_;
    const double width = (pressed_width < 1 ? width_ : pressed_width) * GetUserScale();
    context.DrawPolyline(points_, GetViewMatrix(page_), false, {.color = color_, .strokes = true, .width = width});
    const qv_point tip(pointer_.x, pointer_.y);
    context.DrawEllipse(tip, {width / 2, width / 2}, {.color = color_});
    context.DrawEllipse(tip, {width / 2, width / 2}, {.strokes = true});
}

} // namespace QV::Viewer
