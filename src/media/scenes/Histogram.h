// How often each number came, for the arithmetic coder of 3D files.
#pragma once

#include "base/Guards.h"

#include <array>
#include <memory>

namespace QV::U3D {

/// The part of a coder's range that a symbol has.
struct SShare {
    std::uint32_t symbol;
    /// All symbols before it.
    std::uint32_t below;
    std::uint32_t count;
};

/// Counts of 256 symbols, and a binary indexed tree over them.
class CCountedRow {
public:
    using Counts = std::array<std::uint32_t, 256>;

    std::uint32_t GetTotal() const { return sums_.back(); }
    const Counts& GetCounts() const { return counts_; }
    void SetCounts(const Counts& counts);
    SShare Find(std::uint32_t place) const;
    void Add(std::uint32_t symbol);

private:
    Counts counts_{}, sums_{};
};

/// Symbol 0 announces a new one, and is there from the start. Old counts fade, so that files may change their ways.
/// Rows are made when they are needed: scenes of thousands of small blocks, each with a few large numbers, are common.
class CHistogram {
public:
    std::uint32_t GetTotal() const { return rows_ ? rows_->totals.GetTotal() : 1; }
    /// The symbol at a place below the total.
    SShare Find(std::uint32_t place) const;
    /// Symbols from 65,535 on are never counted. The budget pays for room.
    void Add(std::uint32_t symbol, CStepBudget& budget);

private:
    struct SRows {
        CCountedRow totals;
        std::array<std::unique_ptr<CCountedRow>, 256> rows;
    };

    void Count(std::uint32_t symbol, CStepBudget& budget);
    void Fade();

    std::unique_ptr<SRows> rows_;
};

} // namespace QV::U3D
