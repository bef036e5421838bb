#include "viewer/tools/ToolEraser.h"

namespace QV::Viewer {

void CToolEraser::Reset()
{
    DropInks();
    has_erased_ = false;
    CAnnotToolState::Reset();
}

ISmartPtr<PDF::IAnnot> CToolEraser::GetInk(std::uint32_t index) const
{
    if (index >= inks_.size()) ThrowError(Error::OutOfRange);
    return inks_[index].annotation;
}

void CToolEraser::AddInk(PDF::IAnnot& annotation)
{
    const ISmartPtr<PDF::IInkEx> ink(QueryInterface<PDF::IInkEx>(&annotation));
    if (!ink) ThrowError(Error::InvalidParam);
    if (is_busy_) ThrowError(Error::InvalidUse);
    CheckAnnot(annotation);
    if (std::any_of(inks_.begin(), inks_.end(), [&](const Ink& known) { return known.annotation == ink; })) return;
    inks_.push_back({ink, ink->CreateDynamicInk(), std::make_unique<DrawnByToolGuard>(annotation)});
    document_change_ = GetDocumentChange();
    RefreshDocument();
}

void CToolEraser::DropInks()
{
    if (inks_.empty()) return;
    inks_.clear();
    RefreshDocument();
}

void CToolEraser::ReadChangedInks()
{
    if (inks_.empty() || document_change_ == GetDocumentChange()) return;
    std::erase_if(inks_, [&](const Ink& ink) { return !place_.HasAnnot(*ink.annotation); });
    for (Ink& ink : inks_) ink.strokes = ink.annotation->CreateDynamicInk();
    document_change_ = GetDocumentChange();
}

bool CToolEraser::OnPress(std::int32_t x, std::int32_t y, std::uint32_t)
{
    has_erased_ = is_busy_ = false;
    qv_point point;
    const std::int32_t page = GetPageAt(x, y, point);
    if (page < 0) return false;
    SetPageIndex(page);
    current_ = point;
    if (Announce(Begun) != ToolAnswer::GoOn) return false;
    ReadChangedInks();
    return is_busy_ = !inks_.empty();
}

bool CToolEraser::OnMove(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    if (!is_busy_) return false;
    if (IsOutOfReach(x, y, message)) return true;
    qv_point point;
    if (GetPageAt(x, y, point) == page_) {
        if (!(message & Pointer::Control)) has_erased_ |= Erase(current_, point);
        current_ = point;
    }
    RedrawOverlay();
    return true;
}

bool CToolEraser::Erase(const qv_point& from, const qv_point& to)
{
    bool has_changed = false;
    for (const Ink& ink : inks_) {
        const double width = width_ + ink.annotation->GetBorderWidth() / 2;
        has_changed |= Graphics::EraseInkAlongSegment(*ink.strokes, width, place_.ToUser(from), place_.ToUser(to));
    }
    return has_changed;
}

bool CToolEraser::OnRelease(std::int32_t, std::int32_t, std::uint32_t)
{
    if (!std::exchange(is_busy_, false)) return false;
    if (!has_erased_) {
        Finish();
        return false;
    }
    for (const Ink& ink : inks_)
        if (ink.strokes->Commit()) ink.annotation->UpdateAppearance();
    document_change_ = GetDocumentChange();
    RedrawOverlay();
    Announce(Completed);
    return false;
}

void CToolEraser::DrawInk(Graphics::IDrawingContextEx& context, const Ink& ink) const
{
    const qv_matrix matrix = GetUserMatrix();
    if (shows_frames_ && ink.annotation->GetStrokeCount()) {
        qv_rect rect = ink.annotation->GetRect().value_or(qv_rect());
        rect.Transform(matrix);
        context.DrawRectangle(rect, ToShapeStyle(tracker_.GetFrameLook()), false);
    }
    const Graphics::ShapeStyle style{.color = ink.annotation->GetColor().ToRGB(),
                                     .opacity = ink.annotation->GetOpacity(),
                                     .strokes = true,
                                     .width = ink.annotation->GetBorderWidth() * GetUserScale()};
    std::vector<qv_point> points;
    for (std::uint32_t stroke = 0; stroke < ink.strokes->GetStrokeCount(); ++stroke) {
        const Graphics::IPointsArray& source = ink.strokes->GetStrokePoints(stroke);
        points.clear();
        for (std::uint32_t index = 0; index < source.GetCount(); ++index) points.push_back(source.GetPoint(index));
        context.DrawPolyline(points, matrix, false, style);
    }
}

void CToolEraser::DrawTool(Graphics::IDrawingContextEx& context)
{
    if (page_ < 0) return;
    if (!is_busy_) ReadChangedInks();
    for (const Ink& ink : inks_) DrawInk(context, ink);
    if (!is_busy_ || canvas_.GetPageAtViewPoint(pointer_.x, pointer_.y) != page_) return;
    const double radius = width_ / 2 * GetUserScale();
    context.DrawEllipse(qv_point(pointer_.x, pointer_.y), {radius, radius}, {.strokes = true});
}

} // namespace QV::Viewer
