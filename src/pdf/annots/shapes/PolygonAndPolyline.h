// Closed and open lines through several points.
#pragma once

#include "pdf/annots/shapes/LineEndings.h"
#include "pdf/annots/shapes/PointArrays.h"
#include "pdf/annots/shapes/ShapeAnnots.h"

namespace QV::PDF {

/// `Base` is one of the bases for shapes.
template<class Base>
class CVerticesShape : public Base {
public:
    std::optional<std::u16string> GetIntent() const override { return Intent.Get(&this->GetObject()); }
    void SetIntent(std::u16string_view intent) override
    {
        if (intent.empty()) ThrowError(Error::InvalidParam);
        Intent.Set(this->GetObject(), intent);
    }

    // IPointsArray

    std::uint32_t GetCount() const override { return GetPoints().GetCount(); }
    qv_point GetPoint(std::uint32_t index) const override { return GetPoints().GetPoint(index); }
    void SetPoint(std::uint32_t index, const qv_point& point) override { GetPoints().SetPoint(index, point); }
    void InsertPoint(std::uint32_t index, const qv_point& point) override
    {
        if (index > GetCount()) ThrowError(Error::OutOfRange);
        EnsureOwnArray(this->GetObject(), "Vertices");
        GetPoints().InsertPoint(index, point);
    }
    void RemovePoint(std::uint32_t index) override { GetPoints().RemovePoint(index); }

protected:
    explicit CVerticesShape(IDictionary* dictionary) : Base(dictionary) {}

    CArrayPoints GetPoints() const { return CArrayPoints(GetOwn<IArray>(this->GetObject(), "Vertices")); }

private:
    static constexpr CNameEntry Intent{"IT"};
};

class CPolygon final : public CVerticesShape<CCloudyShape<CFilledShape<IPolygon>>> {
public:
    explicit CPolygon(IDictionary* dictionary) : CVerticesShape(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::Polygon; }

private:
    std::optional<SDrawnBox> Draw(CAppearanceBuilder& builder, AppearanceKind kind) override;
};

class CPolyline final : public CVerticesShape<CFilledShape<IPolyline>> {
public:
    explicit CPolyline(IDictionary* dictionary) : CVerticesShape(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::PolyLine; }

    LineEnding GetStartEnding() const override { return GetLineEnding(GetObject(), 0); }
    void SetStartEnding(LineEnding ending) override { SetLineEndingEntry(GetObject(), ending, 0); }
    LineEnding GetEndEnding() const override { return GetLineEnding(GetObject(), 1); }
    void SetEndEnding(LineEnding ending) override { SetLineEndingEntry(GetObject(), ending, 1); }

private:
    std::optional<SDrawnBox> Draw(CAppearanceBuilder& builder, AppearanceKind kind) override;
};

} // namespace QV::PDF
