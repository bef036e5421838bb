// How often each number came, for the arithmetic coder of 3D files.
#pragma once

#include "base/Guards.h"

#include <vector>

namespace QV::U3D {

/// The part of a coder's range that a symbol has.
struct SShare {
    std::uint32_t symbol;
    /// All symbols before it.
    std::uint32_t below;
    std::uint32_t count;
};

/// Symbol 0 announces a new one, and is there from the start. Old counts fade, so that files may change their ways.
class CHistogram {
public:
    std::uint32_t GetTotal() const { return sums_.empty() ? 1 : sums_.back(); }
    /// The symbol at a place below the total.
    SShare Find(std::uint32_t place) const;
    /// Symbols from 65,535 on are never counted. The budget pays for room.
    void Add(std::uint32_t symbol, CStepBudget& budget);

private:
    void Grow(std::uint32_t symbol);
    void Fade();
    void SumUp();

    std::vector<std::uint32_t> counts_;
    /// A binary indexed tree over the counts; their number is a power of two, so that the last sum is the total.
    std::vector<std::uint32_t> sums_;
};

} // namespace QV::U3D
