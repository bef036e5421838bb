#include "ooxml/word/PropertyValues.h"

#include <algorithm>

namespace QV::OOXML::Word {

void CTabs::Add(const CTabStop& stop)
{
    const auto is_before = [](std::int32_t position, const CTabStop& other) { return position < other.position; };
    stops_.insert(std::upper_bound(stops_.begin(), stops_.end(), stop.position, is_before), stop);
}

void CTabs::MergeFrom(const CTabs& layer)
{
    for (const std::int32_t position : layer.cleared_)
        std::erase_if(stops_, [&](const CTabStop& stop) { return stop.position == position; });
    cleared_.insert(cleared_.end(), layer.cleared_.begin(), layer.cleared_.end());
    if (layer.stops_.empty()) return;
    std::vector<CTabStop> all;
    all.reserve(stops_.size() + layer.stops_.size());
    std::merge(layer.stops_.begin(), layer.stops_.end(), stops_.begin(), stops_.end(), std::back_inserter(all),
               [](const CTabStop& left, const CTabStop& right) { return left.position < right.position; });
    stops_ = std::move(all);
}

} // namespace QV::OOXML::Word
