/*
 * Counts symbols in two levels: the high byte chooses a row, the low byte a place in it, and a
 * further row holds the totals of all rows. Find turns a place in the coder's range into a symbol,
 * and Add then raises its count. Both levels must change together, or Find would look for a place
 * in the wrong row.
 */
#include "media/scenes/Histogram.h"

namespace QV::U3D {

constexpr std::uint32_t MostSymbols = 0xFFFF;
constexpr std::uint32_t MostCounted = 0x1FFF;
constexpr std::uint32_t StepsForRow = 16;

void CCountedRow::SetCounts(const Counts& counts)
{
    // Builds the tree in one pass: each sum is complete when its turn comes, and goes into the
    // next one that covers it, as that of place 6 into place 8.
    counts_ = sums_ = counts;
    for (std::size_t place = 1; place < sums_.size(); ++place)
        if (const std::size_t above = place + (place & -place); above <= sums_.size())
            sums_[above - 1] += sums_[place - 1];
}

SShare CCountedRow::Find(std::uint32_t place) const
{
    std::uint32_t symbol = 0, below = 0;
    for (std::uint32_t step = std::uint32_t(counts_.size() / 2); step; step /= 2) {
        const std::uint32_t sum = sums_[symbol + step - 1];
        // Equality moves on, which skips symbols without a count. With counts 2, 0, 3, place 2
        // gives symbol 2 with 2 below it. The place must be less than the total.
        if (below + sum > place) continue;
        below += sum;
        symbol += step;
    }
    return {symbol, below, counts_[symbol]};
}

void CCountedRow::Add(std::uint32_t symbol)
{
    ++counts_[symbol];
    for (std::size_t place = symbol + 1; place <= sums_.size(); place += place & -place) ++sums_[place - 1];
}

SShare CHistogram::Find(std::uint32_t place) const
{
    if (!rows_) return {0, 0, 1};
    const SShare row = rows_->totals.Find(place);
    const SShare share = rows_->rows[row.symbol]->Find(place - row.below);
    return {row.symbol << 8 | share.symbol, row.below + share.below, share.count};
}

void CHistogram::Add(std::uint32_t symbol, CStepBudget& budget)
{
    if (symbol >= MostSymbols) return;
    if (!rows_) {
        rows_ = std::make_unique<SRows>();
        Count(0, budget);
    }
    // Halving comes before counting, so the total stays within `MostCounted`.
    if (GetTotal() >= MostCounted) Fade();
    Count(symbol, budget);
}

void CHistogram::Count(std::uint32_t symbol, CStepBudget& budget)
{
    std::unique_ptr<CCountedRow>& row = rows_->rows[symbol >> 8];
    if (!row) {
        budget.Take(StepsForRow);
        row = std::make_unique<CCountedRow>();
    }
    row->Add(symbol & 0xFF);
    rows_->totals.Add(symbol >> 8);
}

void CHistogram::Fade()
{
    CCountedRow::Counts totals{};
    for (std::size_t number = 0; number < totals.size(); ++number) {
        CCountedRow* row = rows_->rows[number].get();
        if (!row) continue;
        CCountedRow::Counts counts = row->GetCounts();
        for (std::uint32_t& count : counts) count /= 2;
        // Halving turns 1 into 0, but symbol 0 must keep a share, or no new symbol could be
        // announced.
        if (number == 0) ++counts[0];
        row->SetCounts(counts);
        // Added up anew, as each count is rounded down by itself: three counts of 1 leave 0.
        totals[number] = row->GetTotal();
    }
    rows_->totals.SetCounts(totals);
}

} // namespace QV::U3D
