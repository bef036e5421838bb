#include "pdf/annots/shapes/InkAnnot.h"

#include "pdf/content/annotations/AnnotTransform.h"

namespace QV::PDF {

namespace {

class CMemoryPoints final : public Graphics::IPointsArray {
public:
    std::uint32_t GetCount() const override { return std::uint32_t(points.size()); }
    qv_point GetPoint(std::uint32_t index) const override { return points.at(Check(index, GetCount())); }
    void SetPoint(std::uint32_t index, const qv_point& point) override
    {
        points[Check(index, GetCount())] = point;
        is_modified = true;
    }
    void InsertPoint(std::uint32_t index, const qv_point& point) override
    {
        points.insert(points.begin() + Check(index, GetCount() + 1), point);
        is_modified = true;
    }
    void RemovePoint(std::uint32_t index) override
    {
        points.erase(points.begin() + Check(index, GetCount()));
        is_modified = true;
    }

    std::vector<qv_point> points;
    bool is_modified = false;
    /// Where the stroke stands in the file; null for a new one.
    IObject* source = nullptr;
};

/// Strokes in memory, while a pen or an eraser is at work.
class CDynamicInk final : public CRefCounter<IDynamicInk> {
public:
    explicit CDynamicInk(IDictionary& annotation) : annotation_(&annotation)
    {
        IArray* list = GetOwn<IArray>(annotation, "InkList");
        for (std::uint32_t index = 0; list && index < list->GetCount(); ++index) {
            CMemoryPoints& stroke = *strokes_.emplace_back(std::make_unique<CMemoryPoints>());
            stroke.source = list->GetRaw(index);
            stroke.points = ReadStroke(list->GetArray(index));
        }
    }

    std::uint32_t GetKind() const override { return KindAnnotation; }
    std::uint32_t GetStrokeCount() const override { return std::uint32_t(strokes_.size()); }
    Graphics::IPointsArray& GetStrokePoints(std::uint32_t index) override
    {
        if (index >= strokes_.size()) ThrowError(Error::OutOfRange);
        return *strokes_[index];
    }
    void InsertStrokeLike(std::uint32_t index, std::uint32_t) override
    {
        if (index > strokes_.size()) ThrowError(Error::OutOfRange);
        strokes_.insert(strokes_.begin() + index, std::make_unique<CMemoryPoints>());
    }
    void RemoveStroke(std::uint32_t index) override
    {
        if (index >= strokes_.size()) ThrowError(Error::OutOfRange);
        strokes_.erase(strokes_.begin() + index);
    }

    // Strokes that stay as they are keep their place in the file. One that moves gets a new array: undo of one step
    // must not empty what another one has.
    bool Commit() override
    {
        if (strokes_.empty() && !annotation_->GetArray("InkList")) return false;
        IArray& list = EnsureOwnArray(*annotation_, "InkList");
        bool has_changed = false;
        while (list.GetCount() > strokes_.size()) {
            list.Remove(list.GetCount() - 1);
            has_changed = true;
        }
        for (std::uint32_t index = 0; index < strokes_.size(); ++index) {
            CMemoryPoints& stroke = *strokes_[index];
            const bool is_there = index < list.GetCount() && stroke.source == list.GetRaw(index);
            if (is_there && !stroke.is_modified) continue;
            IArray* array = PointsToArray(list.GetFactory(), stroke.points);
            index < list.GetCount() ? list.Set(index, array) : list.Add(array);
            stroke.source = array;
            stroke.is_modified = false;
            has_changed = true;
        }
        return has_changed;
    }

private:
    CObjectHandle<IDictionary> annotation_;
    std::vector<std::unique_ptr<CMemoryPoints>> strokes_;
};

} // namespace

// Strokes where they are

std::uint32_t CInk::GetStrokeCount() const
{
    const IArray* list = GetObject().GetArray("InkList");
    return list ? list->GetCount() : 0;
}

Graphics::IPointsArray& CInk::GetStrokePoints(std::uint32_t index)
{
    if (index >= GetStrokeCount()) ThrowError(Error::OutOfRange);
    IArray* stroke = GetOwn<IArray>(*GetOwn<IArray>(GetObject(), "InkList"), index);
    if (!stroke) ThrowError(Error::InvalidFormat);
    if (points_.size() <= index) points_.resize(index + 1);
    // Callers may still hold the object that they got before.
    std::unique_ptr<CArrayPoints>& points = points_[index];
    if (!points || points->GetArray() != stroke) points = std::make_unique<CArrayPoints>(stroke);
    return *points;
}

void CInk::InsertStrokeLike(std::uint32_t index, std::uint32_t)
{
    if (index > GetStrokeCount()) ThrowError(Error::OutOfRange);
    EnsureOwnArray(GetObject(), "InkList").Insert(GetFactory().MakeArray(), index);
    points_.clear();
}

void CInk::RemoveStroke(std::uint32_t index)
{
    if (index >= GetStrokeCount()) ThrowError(Error::OutOfRange);
    GetOwn<IArray>(GetObject(), "InkList")->Remove(index);
    points_.clear();
}

void CInk::AddStroke(std::span<const qv_point> points)
{
    if (!points.empty()) EnsureOwnArray(GetObject(), "InkList").Add(PointsToArray(GetFactory(), points));
}

ISmartPtr<IDynamicInk> CInk::CreateDynamicInk()
{
    return MakeRef<CDynamicInk>(GetObject());
}

bool CInk::Erase(std::span<const qv_point> path, double width)
{
    if (path.size() < 2) return false;
    const ISmartPtr<IDynamicInk> ink = CreateDynamicInk();
    bool is_cut = false;
    for (std::size_t index = 1; index < path.size(); ++index)
        is_cut |= Graphics::EraseInkAlongSegment(*ink, width, path[index - 1], path[index]);
    return is_cut && ink->Commit();
}

// Drawing

void CInk::UpdateAppearance()
{
    bool has_points = false;
    const IArray* list = GetObject().GetArray("InkList");
    for (std::uint32_t index = 0; list && index < list->GetCount(); ++index)
        has_points |= !ReadStroke(list->GetArray(index)).empty();
    if (has_points) return CShapeAnnot::UpdateAppearance();
    GetObject().Set("AP", GetFactory().MakeDictionary());
    SetRect({0, 0, 1, 1});
}

std::optional<SDrawnBox> CInk::Draw(CAppearanceBuilder& builder, AppearanceKind kind)
{
    if (kind != AppearanceKind::Normal || !GetStrokeCount()) return {};
    const double reach = SetShapePen(builder, GetObject(), true);
    Content::CPDFGraphics& graphics = builder.GetGraphics();
    graphics.SetLineCap(1);
    graphics.SetLineJoin(1);
    std::vector<qv_point> bounds;
    const IArray& list = *GetObject().GetArray("InkList");
    for (std::uint32_t index = 0; index < list.GetCount(); ++index) {
        const std::vector<qv_point> points = ReadStroke(list.GetArray(index));
        if (points.empty()) continue;
        graphics.MoveTo(points[0]);
        // A line to itself is a dot.
        graphics.LineTo(points.size() > 1 ? std::span(points).subspan(1) : std::span(points));
        bounds.insert(bounds.end(), points.begin(), points.end());
    }
    if (bounds.empty()) return {};
    builder.PaintPath(false);
    qv_rect box = qv_rect::FromPoints(bounds.data(), bounds.size());
    box.InflateXY(reach, reach);
    return SDrawnBox{box, {}};
}

} // namespace QV::PDF
