#include "content/objects/RichVector.h"

namespace QV::Content {

CRichVector::CRichVector(CRichCollection& owner) : CRichObject(owner)
{
    // The paths of new objects are in the coordinates of their page.
    if (!GetRootContent().IsLoading() && GetRootContent().IsYUp() && !IsInShape())
        SetState({GetParentMatrix().GetInverse(), {}});
}

IPath* CRichVector::GetPath() const
{
    if (IsInShape()) ThrowError(Error::InvalidUse);
    return paint_.path;
}

void CRichVector::SetPaint(const Paint& paint)
{
    paint_ = paint;
    if (paint.path) paint.path->SetShown(true);
    NotifyChanged();
}

void CRichVector::SetPath(IPath& path)
{
    if (IsInShape()) ThrowError(Error::InvalidUse);
    EditPaint(*this, [&](Paint& paint) { paint.path = CPath::FromInterface(&path, GetRootContent()); });
}

void CRichVector::SetPen(IPen* pen)
{
    EditPaint(*this, [&](Paint& paint) { paint.pen = CRichPen::FromInterface(pen, GetRootContent()); });
}

void CRichVector::SetStrokeBrush(IBrush* brush)
{
    EditPaint(*this, [&](Paint& paint) { paint.stroke = CBaseBrush::FromInterface(brush, GetRootContent()); });
}

void CRichVector::SetFillBrush(IBrush* brush)
{
    EditPaint(*this, [&](Paint& paint) { paint.fill = CBaseBrush::FromInterface(brush, GetRootContent()); });
}

qv_rect CRichVector::GetOwnBounds()
{
    if (!paint_.path) return {};
    qv_rect bounds = paint_.path->GetBounds();
    if (paint_.pen && paint_.stroke) bounds.InflateXY(paint_.pen->GetWidth() / 2, paint_.pen->GetWidth() / 2);
    return bounds;
}

CRichVector::Paint CRichVector::Paint::CloneTo(CRichContent& target) const
{
    Paint copy;
    if (path) copy.path = &path->CloneTo(target);
    if (fill) copy.fill = &fill->CloneTo(target);
    if (stroke) copy.stroke = &stroke->CloneTo(target);
    if (pen) copy.pen = &pen->CloneTo(target);
    return copy;
}

void CRichVector::Paint::AddInner(InnerContents& inner) const
{
    if (fill) fill->AddInner(inner);
    if (stroke) stroke->AddInner(inner);
}

void CRichVector::MovePaint(const qv_matrix& movement)
{
    Paint moved = paint_;
    if (moved.fill) moved.fill = &moved.fill->CloneMoved(movement);
    if (moved.stroke) moved.stroke = &moved.stroke->CloneMoved(movement);
    if (moved.fill == paint_.fill && moved.stroke == paint_.stroke) return;
    EditPaint(*this, [&](Paint& paint) { paint = moved; });
}

CBaseObject& CRichVector::Clone(CRichCollection& owner)
{
    CRichContent& target = owner.GetRootContent();
    CRichVector& copy = *target.GetHeap().New<CRichVector>(owner);
    CopyTo(copy);
    copy.paint_ = paint_.CloneTo(target);
    return copy;
}

} // namespace QV::Content
