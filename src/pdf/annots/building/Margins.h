// How far what an annotation draws stays away from the sides of its place.
#pragma once

#include "base/Geometry.h"
#include "pdf/core/objects/Containers.h"

namespace QV::PDF {

struct SMargins {
    double left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const SMargins&) const = default;

    qv_rect GetInner(const qv_rect& rect) const
    {
        return {rect.x + left, rect.y + bottom, rect.width - left - right, rect.height - top - bottom};
    }
    /// Code 0x4007 unless something of the rectangle is left.
    void Check(const qv_rect& rect) const;
};

/// Carets name the upper side before the lower one, all others after it.
enum class MarginOrder { LowerFirst, UpperFirst };
SMargins GetMargins(const IDictionary& annotation, MarginOrder order);
void SetMargins(IDictionary& annotation, const SMargins& margins, MarginOrder order);

/// For interfaces with these two operations.
template<class Base, MarginOrder Order = MarginOrder::LowerFirst>
class CInsetAnnot : public Base {
public:
    void SetRect(const qv_rect& rect) override
    {
        GetMargins().Check(rect);
        Base::SetRect(rect);
    }
    void GetRectDifferences(double& left, double& top, double& right, double& bottom) const override
    {
        const SMargins margins = GetMargins();
        left = margins.left, top = margins.top, right = margins.right, bottom = margins.bottom;
    }
    void SetRectDifferences(double left, double top, double right, double bottom) override
    {
        const SMargins margins{left, top, right, bottom};
        margins.Check(this->GetRect().value_or(qv_rect()));
        PDF::SetMargins(this->GetObject(), margins, Order);
    }

protected:
    explicit CInsetAnnot(IDictionary* dictionary) : Base(dictionary) {}

    SMargins GetMargins() const { return PDF::GetMargins(this->GetObject(), Order); }
};

} // namespace QV::PDF
