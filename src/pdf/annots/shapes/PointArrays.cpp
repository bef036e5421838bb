#include "pdf/annots/shapes/PointArrays.h"

namespace QV::PDF {

qv_point CArrayPoints::GetPoint(std::uint32_t index) const
{
    Check(index, GetCount());
    const auto get = [&](std::uint32_t place) {
        const INumeric* number = array_->GetNumeric(place);
        return number ? number->GetValue() : 0;
    };
    return {get(2 * index), get(2 * index + 1)};
}

void CArrayPoints::SetPoint(std::uint32_t index, const qv_point& point)
{
    Check(index, GetCount());
    if (GetPoint(index) == point) return;
    array_->Set(2 * index, array_->GetFactory().MakeNumber(point.x));
    array_->Set(2 * index + 1, array_->GetFactory().MakeNumber(point.y));
}

void CArrayPoints::InsertPoint(std::uint32_t index, const qv_point& point)
{
    Check(index, GetCount() + 1);
    array_->Insert(array_->GetFactory().MakeNumber(point.x), 2 * index);
    array_->Insert(array_->GetFactory().MakeNumber(point.y), 2 * index + 1);
}

void CArrayPoints::RemovePoint(std::uint32_t index)
{
    Check(index, GetCount());
    array_->Remove(2 * index + 1);
    array_->Remove(2 * index);
}

} // namespace QV::PDF
