#include "media/scenes/Histogram.h"

#include <bit>

namespace QV::U3D {

constexpr std::uint32_t MostSymbols = 0xFFFF;
constexpr std::uint32_t MostCounted = 0x1FFF;

SShare CHistogram::Find(std::uint32_t place) const
{
    if (counts_.empty()) return {0, 0, 1};
    std::uint32_t symbol = 0, below = 0;
    for (std::size_t step = counts_.size() / 2; step; step /= 2) {
        const std::uint32_t sum = sums_[symbol + step - 1];
        if (below + sum > place) continue;
        below += sum;
        symbol += std::uint32_t(step);
    }
    return {symbol, below, counts_[symbol]};
}

void CHistogram::Add(std::uint32_t symbol, CStepBudget& budget)
{
    if (symbol >= MostSymbols) return;
    if (symbol >= counts_.size()) {
        Grow(symbol);
        budget.Take(counts_.size() / 32);
    }
    if (GetTotal() >= MostCounted) Fade();
    ++counts_[symbol];
    for (std::size_t place = symbol + 1; place <= sums_.size(); place += place & -place) ++sums_[place - 1];
}

void CHistogram::Grow(std::uint32_t symbol)
{
    const bool is_new = counts_.empty();
    counts_.resize(std::bit_ceil(std::max(symbol + 1, 32u)));
    if (is_new) counts_[0] = 1;
    SumUp();
}

void CHistogram::Fade()
{
    for (std::uint32_t& count : counts_) count /= 2;
    ++counts_[0];
    SumUp();
}

void CHistogram::SumUp()
{
    sums_ = counts_;
    for (std::size_t place = 1; place < sums_.size(); ++place)
        if (const std::size_t above = place + (place & -place); above <= sums_.size())
            sums_[above - 1] += sums_[place - 1];
}

} // namespace QV::U3D
