// Parts of a formula that move together.
#pragma once

#include "import/vector/mathml/Converter.h"

namespace QV::SVG {

/// Takes in box after box, each at its place, and knows what all of them take up.
class CMathMLConverter::CGroup {
public:
    explicit CGroup(Collection& collection);

    /// Where the parts are made.
    Collection& GetChildren() const { return group_.GetChildren(); }
    bool IsEmpty() const { return !has_box_; }

    /// Moves a box of this group.
    void Place(const SMathBox& box, double dx, double dy);
    /// The same behind the others, or in front of them where text runs from right to left. The pen is where they end.
    void Append(const SMathBox& box, double dy, bool right_to_left, double& pen);
    void AddBar(const qv_rect& bar, const CColorValue& color, const qv_matrix& matrix = {});
    /// With the background of the element.
    SMathBox Finish(const CMathContext& context);

private:
    Content::IRichVector& AddRectangle(std::uint32_t index, const qv_rect& rect, const CColorValue& color);

    Content::IRichGroup& group_;
    SMathBox box_;
    bool has_box_ = false;
};

} // namespace QV::SVG
