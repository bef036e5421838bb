// Bounds for everything that a file may drive: depth, steps, sizes, memory. How far each goes stands in the `Limits.h`
// of the folder that asks; here is how the asking is done.
#pragma once

#include "base/Exception.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <unordered_set>

namespace QV {

/// Counts nesting for as long as it lives. The counter belongs to whoever owns the recursion.
class CDepthGuard {
public:
    CDepthGuard(std::uint32_t& depth, std::uint32_t limit, std::uint32_t code = Error::InvalidFormat) : depth_(depth)
    {
        if (depth_ >= limit) ThrowError(code);
        ++depth_;
    }
    ~CDepthGuard() { --depth_; }
    CDepthGuard(const CDepthGuard&) = delete;
    CDepthGuard& operator=(const CDepthGuard&) = delete;

private:
    std::uint32_t& depth_;
};

/// A number of steps, operators, entries or the like that one piece of work may take.
class CStepBudget {
public:
    explicit CStepBudget(std::uint64_t steps) noexcept : left_(steps) {}
    /// False, and nothing taken, when fewer than `steps` are left.
    [[nodiscard]] bool TryTake(std::uint64_t steps = 1) noexcept
    {
        if (steps > left_) {
            ++refusals_;
            return false;
        }
        left_ -= steps;
        return true;
    }
    void Take(std::uint64_t steps = 1, std::uint32_t code = Error::InvalidFormat)
    {
        if (!TryTake(steps)) ThrowError(code);
    }
    /// For budgets that grow with the work that there is.
    void Add(std::uint64_t steps) noexcept
    {
        left_ += std::min(steps, std::numeric_limits<std::uint64_t>::max() - left_);
    }
    std::uint64_t GetLeft() const noexcept { return left_; }
    /// Whether somebody had to go without.
    bool HasRefused() const noexcept { return refusals_ > 0; }
    /// Who compares it before and after some work knows whether that had to go without.
    std::uint64_t CountRefusals() const noexcept { return refusals_; }

private:
    std::uint64_t left_;
    std::uint64_t refusals_ = 0;
};

/// The bytes that decoding may put out, for one stream or for all parts of a file together. Code 0x4005 beyond it.
class COutputBudget {
public:
    static constexpr std::uint64_t Default = std::uint64_t(2) << 30;

    explicit COutputBudget(std::uint64_t bytes = Default) noexcept : bytes_(bytes) {}
    void Take(std::uint64_t bytes) { bytes_.Take(bytes, Error::InvalidFormat); }
    void Add(std::uint64_t bytes) noexcept { bytes_.Add(bytes); }
    std::uint64_t GetLeft() const noexcept { return bytes_.GetLeft(); }
    bool HasRefused() const noexcept { return bytes_.HasRefused(); }
    std::uint64_t CountRefusals() const noexcept { return bytes_.CountRefusals(); }

private:
    CStepBudget bytes_;
};

/// What a walk over references has met. Every such walk asks it, since files refer in circles.
template<class T>
class CVisitedSet {
public:
    /// True the first time.
    [[nodiscard]] bool Enter(const T& item) { return visited_.insert(item).second; }
    void Leave(const T& item) { visited_.erase(item); }
    bool Contains(const T& item) const { return visited_.contains(item); }
    std::size_t GetCount() const { return visited_.size(); }

private:
    std::unordered_set<T> visited_;
};

/// Product of sizes in 64 bits; code 0x4007 (or the one given) when it does not fit.
inline std::uint64_t MultiplySizes(std::uint64_t a, std::uint64_t b, std::uint32_t code = Error::InvalidParam)
{
    std::uint64_t product;
    if (__builtin_mul_overflow(a, b, &product)) ThrowError(code);
    return product;
}
inline std::uint64_t AddSizes(std::uint64_t a, std::uint64_t b, std::uint32_t code = Error::InvalidParam)
{
    std::uint64_t sum;
    if (__builtin_add_overflow(a, b, &sum)) ThrowError(code);
    return sum;
}

} // namespace QV
