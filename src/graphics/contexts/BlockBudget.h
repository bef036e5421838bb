// How much one block of a rendering may draw.
#pragma once

#include "graphics/contexts/DrawingContext.h"

#include <chrono>

namespace QV::Graphics {

/// So many operators, or so much time, from when it is made.
class CBlockBudget {
public:
    explicit CBlockBudget(const RenderOptions& options)
        : operators_(options.block_exponent == 0 ? 0 : 1u << std::clamp(options.block_exponent, 12, 18)),
          time_(options.block_milliseconds)
    {}

    /// 0 for all.
    std::uint32_t GetOperators() const { return operators_; }
    bool HasTime() const { return time_.count() != 0; }
    bool IsOver() const { return std::chrono::steady_clock::now() - start_ >= time_; }

    /// One block of a renderer whose `RenderNextBlock` takes a number of operators. True while more remains.
    template<class Renderer>
    bool Draw(Renderer& renderer) const
    {
        if (!HasTime()) return renderer.RenderNextBlock(operators_);
        // One operator may be a picture or a shading as large as the page, so the clock is looked at after each.
        for (std::uint32_t done = 1; renderer.RenderNextBlock(1); ++done)
            if (done == operators_ || IsOver()) return true;
        return false;
    }

private:
    std::uint32_t operators_;
    std::chrono::milliseconds time_;
    std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

} // namespace QV::Graphics
