#include "content/objects/RichVector.h"

namespace QV::Content {

CRichVector::CRichVector(CRichCollection& owner) : CRichObject(owner)
{
    // The paths of new objects are in the coordinates of their page.
    if (!GetRichContent().IsLoading() && GetRichContent().IsYUp() && !IsInShape())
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
    NotifyChanged();
}

/// Keeps what an object is painted with.
class CUndoVector final : public CRCUndoOperation {
public:
    CUndoVector(CRichVector& object, const CRichVector::Paint& after)
        : CRCUndoOperation(object.GetRichContent()),
          object_(object),
          before_(object.GetPaint()),
          after_(after)
    {}
    void Undo() override { object_.SetPaint(before_); }
    void Redo() override { object_.SetPaint(after_); }

private:
    CRichVector& object_;
    CRichVector::Paint before_, after_;
};

template<class Change>
void CRichVector::EditPaint(Change change)
{
    Paint paint = paint_;
    change(paint);
    if (Viewer::IUndoStack* stack = GetRichContent().GetRecordingStack())
        stack->Push(MakeRef<CUndoVector>(*this, paint));
    SetPaint(paint);
}

void CRichVector::SetPath(IPath& path)
{
    if (IsInShape()) ThrowError(Error::InvalidUse);
    EditPaint([&](Paint& paint) { paint.path = CPath::FromInterface(&path, GetRichContent()); });
}

void CRichVector::SetPen(IPen* pen)
{
    EditPaint([&](Paint& paint) { paint.pen = CRichPen::FromInterface(pen, GetRichContent()); });
}

void CRichVector::SetStrokeBrush(IBrush* brush)
{
    EditPaint([&](Paint& paint) { paint.stroke = CBaseBrush::FromInterface(brush, GetRichContent()); });
}

void CRichVector::SetFillBrush(IBrush* brush)
{
    EditPaint([&](Paint& paint) { paint.fill = CBaseBrush::FromInterface(brush, GetRichContent()); });
}

qv_rect CRichVector::GetOwnBounds()
{
    if (!paint_.path) return {};
    qv_rect bounds = paint_.path->GetBounds();
    if (paint_.pen && paint_.stroke) bounds.InflateXY(paint_.pen->GetWidth() / 2, paint_.pen->GetWidth() / 2);
    return bounds;
}

CBaseObject& CRichVector::Clone(CRichCollection& owner)
{
    CRichContent& target = owner.GetRichContent();
    CRichVector& copy = *target.GetHeap().New<CRichVector>(owner);
    CopyTo(copy);
    if (paint_.path) copy.paint_.path = &paint_.path->CloneTo(target);
    if (paint_.fill) copy.paint_.fill = &paint_.fill->CloneTo(target);
    if (paint_.stroke) copy.paint_.stroke = &paint_.stroke->CloneTo(target);
    if (paint_.pen) copy.paint_.pen = &paint_.pen->CloneTo(target);
    return copy;
}

} // namespace QV::Content
