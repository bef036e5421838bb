/*
 * Keeps drawings in memory and lets them be edited, measured, loaded and saved. A change to a
 * stroke marks that stroke, a change to the list or the bounds marks the image, and the image
 * looks at both when asked. Loading fills a new image through DecodeInk and then clears the marks;
 * saving hands the image to EncodeInk and leaves them as they are.
 */
#include "media/InkImage.h"

#include "media/InkFormat.h"
#include "platform/App.h"

namespace QV::ISF {

void CInkStroke::SetPoint(std::uint32_t index, const qv_point& point)
{
    Change(points_)[Check(index, GetCount())] = point;
}

void CInkStroke::InsertPoint(std::uint32_t index, const qv_point& point)
{
    // The limit is one more than the count, so that an index equal to the count appends.
    Check(index, GetCount() + 1);
    Change(points_).insert(points_.begin() + index, point);
}

void CInkStroke::RemovePoint(std::uint32_t index)
{
    Check(index, GetCount());
    Change(points_).erase(points_.begin() + index);
}

void CInkStroke::SetWidth(double width)
{
    // Written as a negation so that NaN fails too; infinity needs the second test.
    if (!(width >= 1) || !std::isfinite(width)) ThrowError(Error::InvalidParam);
    Change(width_) = width;
}

const ISmartPtr<CInkStroke>& CInkImage::Find(std::uint32_t index) const
{
    if (index >= strokes_.size()) ThrowError(Error::OutOfRange);
    return strokes_[index];
}

bool CInkImage::IsModified() const
{
    return is_modified_ || std::any_of(strokes_.begin(), strokes_.end(),
                                       [](const ISmartPtr<CInkStroke>& stroke) { return stroke->IsModified(); });
}

void CInkImage::SetModified(bool modified)
{
    is_modified_ = modified;
    if (modified) return;
    for (const ISmartPtr<CInkStroke>& stroke : strokes_) stroke->ClearModified();
}

bool CInkImage::GetBounds(qv_rect& bounds) const
{
    bounds = bounds_;
    return !bounds_.IsEmpty();
}

void CInkImage::SetBounds(const qv_rect& bounds)
{
    bounds_ = bounds;
    // Without one side there is no area: 0 by 50 is kept as 0 by 0.
    if (bounds.width == 0 || bounds.height == 0) bounds_.width = bounds_.height = 0;
    is_modified_ = true;
}

void CInkImage::UpdateBounds()
{
    std::optional<qv_rect> bounds;
    for (const ISmartPtr<CInkStroke>& stroke : strokes_) {
        std::vector<qv_point> points = stroke->GetPoints();
        if (points.empty()) continue;
        const qv_matrix matrix = stroke->GetTransform();
        for (qv_point& point : points) point = point.Transformed(matrix);
        qv_rect box = qv_rect::FromPoints(points.data(), points.size());
        // The box grows after the transform, which therefore does not scale the width: points (0,
        // 0) and (100, 0) with width 8 and no transform give x from -4 to 104 and y from -4 to 4.
        box.InflateXY(stroke->GetWidth() / 2, stroke->GetWidth() / 2);
        if (bounds) box.UnionInPlace(*bounds);
        bounds = box;
    }
    // No stroke has points; the former bounds stay.
    if (!bounds) ThrowError(Error::InvalidUse);
    SetBounds(*bounds);
}

ISmartPtr<Graphics::IInkLineSegmentEx> CInkImage::CreateStroke(std::uint32_t index,
                                                               const Graphics::IInkLineSegmentEx* model)
{
    if (index == AtEnd) index = GetStrokeCount();
    if (index > GetStrokeCount()) ThrowError(Error::OutOfRange);
    auto stroke = MakeRef<CInkStroke>();
    // The points of the model are not taken over. It is read before the insertion, so a width that
    // SetWidth refuses leaves the list as it was.
    if (model) {
        stroke->SetFlags(model->GetFlags());
        stroke->SetWidth(model->GetWidth());
        stroke->SetColor(model->GetColor());
        stroke->SetTransform(model->GetTransform());
    }
    strokes_.insert(strokes_.begin() + index, stroke);
    is_modified_ = true;
    return stroke;
}

void CInkImage::RemoveStroke(std::uint32_t index)
{
    // Called for its range check alone.
    Find(index);
    strokes_.erase(strokes_.begin() + index);
    is_modified_ = true;
}

void CInkImage::WriteTo(ISequentialStream& target)
{
    EncodeInk(*this, target);
}

} // namespace QV::ISF

namespace QV {

ISmartPtr<Graphics::IInkImageEx> CAppFactory::CreateInkImage(const StreamPtr& data)
{
    auto image = MakeRef<ISF::CInkImage>();
    if (const StreamPtr source = TakeHostStream(data)) {
        // DecodeInk begins at the current position.
        source->Rewind();
        ISF::DecodeInk(source, *image);
    }
    // Decoding uses the same setters as editing, so without this a freshly loaded image would
    // count as changed.
    image->SetModified(false);
    return image;
}

} // namespace QV
