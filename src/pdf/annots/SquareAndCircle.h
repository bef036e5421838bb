// Rectangles and ellipses.
#pragma once

#include "pdf/annots/ShapeAnnots.h"

namespace QV::PDF {

// One class for both kinds, as they differ only in the path that is drawn and the type that is
// answered.
class CSquareOrCircle final : public CCloudyShape<ISquareOrCircle> {
public:
    explicit CSquareOrCircle(IDictionary* dictionary);

    std::uint32_t GetType() const override { return is_circle_ ? AnnotationType::Circle : AnnotationType::Square; }
    void SetRect(const qv_rect& rect) override;
    void GetRectDifferences(double& left, double& top, double& right, double& bottom) const override;
    void SetRectDifferences(double left, double top, double right, double bottom) override;

private:
    std::optional<SDrawnBox> Draw(CAppearanceBuilder& builder, AppearanceKind kind) override;

    // Set once by the constructor; a later change of the subtype in the dictionary doesn't reach
    // this object.
    bool is_circle_;
};

} // namespace QV::PDF
