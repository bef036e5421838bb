#include "pdf/annots/building/Margins.h"

#include "pdf/core/objects/ValueConversions.h"

namespace QV::PDF {

void SMargins::Check(const qv_rect& rect) const
{
    const bool fits =
        left >= 0 && top >= 0 && right >= 0 && bottom >= 0 && left + right < rect.width && top + bottom < rect.height;
    if (!fits) ThrowError(Error::InvalidParam);
}

SMargins GetMargins(const IDictionary& annotation, MarginOrder order)
{
    const IArray* margins = annotation.GetArray("RD");
    const auto get = [&](std::uint32_t index) {
        const INumeric* number = margins && index < margins->GetCount() ? margins->GetNumeric(index) : nullptr;
        return number ? number->GetValue() : 0;
    };
    const std::uint32_t upper = order == MarginOrder::UpperFirst ? 1 : 3;
    return {get(0), get(upper), get(2), get(4 - upper)};
}

void SetMargins(IDictionary& annotation, const SMargins& margins, MarginOrder order)
{
    if (margins == GetMargins(annotation, order)) return;
    double sides[] = {margins.left, margins.bottom, margins.right, margins.top};
    if (order == MarginOrder::UpperFirst) std::swap(sides[1], sides[3]);
    annotation.Set("RD", MakeNumberArray(annotation.GetFactory(), sides));
}

} // namespace QV::PDF
