// Rectangles and ellipses.
#pragma once

#include "pdf/annots/building/Margins.h"
#include "pdf/annots/shapes/ShapeAnnots.h"

namespace QV::PDF {

class CSquareOrCircle final : public CInsetAnnot<CCloudyShape<CFilledShape<ISquareOrCircle>>> {
public:
    explicit CSquareOrCircle(IDictionary* dictionary);

    std::uint32_t GetType() const override { return is_circle_ ? AnnotationType::Circle : AnnotationType::Square; }

private:
    std::optional<SDrawnBox> Draw(CAppearanceBuilder& builder, AppearanceKind kind) override;

    bool is_circle_;
};

} // namespace QV::PDF
