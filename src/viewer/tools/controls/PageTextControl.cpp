#include "viewer/tools/controls/PageTextControl.h"

namespace QV::Controls {

namespace Pointer = Viewer::Pointer;

CPageTextControl::CPageTextControl(const ISmartPtr<Content::IObjectTrunk>& text, const Viewer::CTracker& tracker)
    : text_(text),
      tracker_(tracker),
      editor_({}, text.Get())
{
    editor_.SetControl(*this);
}

void CPageTextControl::SetFocus(bool focused, Viewer::IViewerEvents* events)
{
    has_focus_ = focused;
    editor_.SetFocus(focused, events);
}

qv_matrix CPageTextControl::GetDeviceMatrix() const
{
    return text_->IsValid() ? text_->GetMatrix() * GetMatrix() : GetMatrix();
}

qv_rect CPageTextControl::GetTextBounds() const
{
    Content::IRichObject* object = text_->GetObject();
    return object ? object->GetBounds(text_->GetMatrix()) : qv_rect();
}

void CPageTextControl::OnPlacementChanged()
{
    const qv_point offset = GetMoveOffset();
    const qv_matrix matrix = GetDeviceMatrix() * qv_matrix::Translation(offset.x, offset.y);
    editor_.GetLayout()->SetMatrix(matrix);
    frame_ = GetTextBounds();
    frame_.Transform(GetMatrix() * qv_matrix::Translation(offset.x, offset.y));
    editor_.Layout({frame_, 0, 1, HasFocus(), {}, GetLook()});
}

qv_rect CPageTextControl::GetHitRect() const
{
    constexpr double margin = 5;
    qv_rect rect = frame_;
    rect.InflateXY(margin, margin);
    return rect;
}

Graphics::ShapeStyle CPageTextControl::GetFrameFill() const
{
    return {.color = tracker_.GetLook().fill_color, .opacity = tracker_.GetLook().fill_opacity};
}

void CPageTextControl::DrawMoveHandle(Graphics::IDrawingContextEx& context, const qv_point& corner, double angle)
{
    qv_matrix turn;
    turn.RotateAt(corner, angle, true);
    const qv_rect handle = tracker_.DrawHandle(context, corner, Viewer::TrackerHit::Left, &turn);
    if (!drag_) handle_ = handle;
}

// Input

InputResult CPageTextControl::OnKey(std::uint32_t key, std::uint32_t flags)
{
    return HasFocus() ? editor_.OnKey(key, flags) : InputResult::NotHandled;
}

/// Only as far as the text stays within its limits.
void CPageTextControl::MoveTo(const qv_point& point)
{
    const qv_matrix& view = GetMatrix();
    qv_point way = point - drag_->start;
    view.GetInverse().TransformVector(way);
    const qv_rect bounds = GetTextBounds();
    qv_rect moved(bounds.x + way.x, bounds.y + way.y, bounds.GetSize());
    if (!limits_.IsEmpty()) limits_.FitRectInside(moved);
    drag_->offset = moved.GetOrigin() - bounds.GetOrigin();
    view.TransformVector(drag_->offset);
}

/// False when the text is where it was: a click is no edit.
bool CPageTextControl::Drop()
{
    qv_point way = std::exchange(drag_, std::nullopt)->offset;
    if (way.GetLength() == 0 || !text_->IsValid()) return false;
    GetMatrix().GetInverse().TransformVector(way);
    text_->Transform(qv_matrix::Translation(way.x, way.y));
    return true;
}

InputResult CPageTextControl::OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags)
{
    const qv_point point(x, y);
    const bool is_inside = frame_.ContainsPoint(point);
    InputResult result = InputResult::NotHandled;
    switch (Pointer::GetKind(flags)) {
    case Pointer::LeftPress:
        if (is_selecting_) break;
        if (editor_.GetOwnerFlag() && handle_.ContainsPoint(point)) {
            drag_ = {point, {}};
            return InputResult::Changed;
        }
        is_selecting_ = is_inside;
        if (is_inside) result = editor_.OnMouse(x, y, flags);
        break;
    case Pointer::LeftRelease:
        if (drag_) return Drop() ? InputResult::Changed : InputResult::Handled;
        if (std::exchange(is_selecting_, false)) result = editor_.OnMouse(x, y, flags);
        break;
    case Pointer::LeftDoubleClick:
        if (is_inside) result = editor_.OnMouse(x, y, flags);
        break;
    case Pointer::Move:
        if (drag_) {
            MoveTo(point);
            return InputResult::Changed;
        }
        if (is_selecting_) return editor_.OnMouse(x, y, flags);
        return std::exchange(is_hot_, is_inside) != is_inside ? InputResult::Changed : InputResult::NotHandled;
    default: break;
    }
    return result == InputResult::NotHandled && is_inside ? InputResult::Handled : result;
}

} // namespace QV::Controls
