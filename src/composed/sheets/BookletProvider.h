// Two pages side by side.
#pragma once

#include "composed/sheets/BaseProvider.h"

namespace QV::Layout {

// Keeps the settings of the two-page rule. Changing them does not touch sheets already made; they
// count at the next Layout.
class CBookletProvider final : public CSelectingProvider<IBookletProvider> {
public:
    explicit CBookletProvider(CLayoutDocument& document) : CSelectingProvider(document, ProviderType::Booklet) {}

    void SetSheet(const qv_size& size, const SMargins& margins, double left_inner, double right_inner) override;
    void SetCollate(Collation collation) override { collation_ = collation; }
    void SetAlignment(FitMode mode, Alignment left_horizontal, Alignment left_vertical, Alignment right_horizontal,
                      Alignment right_vertical) override;
    // False is the left side and true the right, which is also how sides_ is indexed.
    void SetDecoBack(const DecoPtr& decoration, bool right) override { sides_[right].back = decoration; }
    void SetDecoOver(const DecoPtr& decoration, bool right) override { sides_[right].over = decoration; }
    void VisitSettings(CSettings& settings) override;

private:
    // What may differ between the halves of a sheet, though both get the same fit mode.
    struct Side {
        SFit fit;
        // Distance in points from the middle of the sheet to the cell.
        double inner_margin = 0;
        DecoPtr back, over;
    };
    Sheets MakeSheets(const CSourcePages& source) override;
    // Relative to the sheet's upper left corner, and at least one point wide.
    qv_rect GetCell(bool right) const;

    qv_size size_ = UsualSheet;
    SMargins margins_;
    Collation collation_ = Collation::Pairs;
    /// Left and right.
    Side sides_[2];
};

} // namespace QV::Layout
