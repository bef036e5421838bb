// Annotations drawn by hand.
#pragma once

#include "pdf/annots/shapes/PointArrays.h"
#include "pdf/annots/shapes/ShapeAnnots.h"

#include <memory>

namespace QV::PDF {

class CInk final : public CShapeAnnot<IInkEx> {
public:
    explicit CInk(IDictionary* dictionary) : CShapeAnnot(dictionary) {}
    std::uint32_t GetType() const override { return AnnotationType::Ink; }

    void AddStroke(std::span<const qv_point> points) override;
    ISmartPtr<IDynamicInk> CreateDynamicInk() override;
    bool Erase(std::span<const qv_point> path, double width) override;
    /// Without points it has nothing to show, which is no error.
    void UpdateAppearance() override;

    // IStrokeList

    std::uint32_t GetStrokeCount() const override;
    Graphics::IPointsArray& GetStrokePoints(std::uint32_t index) override;
    void InsertStrokeLike(std::uint32_t index, std::uint32_t like) override;
    void RemoveStroke(std::uint32_t index) override;

private:
    std::optional<SDrawnBox> Draw(CAppearanceBuilder& builder, AppearanceKind kind) override;

    /// Handed out, by stroke.
    std::vector<std::unique_ptr<CArrayPoints>> points_;
};

} // namespace QV::PDF
