#include "ooxml/word/PropertyValues.h"

#include "ooxml/Limits.h"

#include <algorithm>

namespace QV::OOXML::Word {

std::optional<SHexColor> CShading::GetColor() const
{
    constexpr SHexColor black, white{255, 255, 255};
    const std::uint8_t covered = pattern.value_or(0);
    return covered ? MixColors(color.value_or(black), fill.value_or(white), covered / 100.0) : fill;
}

void CTabs::Add(const CTabStop& stop)
{
    if (stops_.size() == Limits::TabStops) return;
    const auto is_before = [](std::int32_t position, const CTabStop& other) { return position < other.position; };
    stops_.insert(std::upper_bound(stops_.begin(), stops_.end(), stop.position, is_before), stop);
}

void CTabs::AddCleared(std::int32_t position)
{
    if (cleared_.size() == Limits::TabStops) return;
    cleared_.insert(std::upper_bound(cleared_.begin(), cleared_.end(), position), position);
}

void CTabs::MergeFrom(const CTabs& layer)
{
    if (!layer.cleared_.empty()) {
        std::erase_if(stops_, [&](const CTabStop& stop) {
            return std::binary_search(layer.cleared_.begin(), layer.cleared_.end(), stop.position);
        });
        std::vector<std::int32_t> cleared;
        std::set_union(cleared_.begin(), cleared_.end(), layer.cleared_.begin(), layer.cleared_.end(),
                       std::back_inserter(cleared));
        cleared.resize(std::min(cleared.size(), Limits::TabStops));
        cleared_ = std::move(cleared);
    }
    if (layer.stops_.empty()) return;
    std::vector<CTabStop> all;
    all.reserve(stops_.size() + layer.stops_.size());
    std::merge(layer.stops_.begin(), layer.stops_.end(), stops_.begin(), stops_.end(), std::back_inserter(all),
               [](const CTabStop& left, const CTabStop& right) { return left.position < right.position; });
    all.resize(std::min(all.size(), Limits::TabStops));
    stops_ = std::move(all);
}

} // namespace QV::OOXML::Word
