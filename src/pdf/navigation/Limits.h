// How far a file may drive those who find their way through it.
#pragma once

#include <cstdint>

namespace QV::PDF::Limits {

/// Expressions inside each other that say which content shows, and the parts of one that are looked at.
constexpr std::uint32_t VisibilityDepth = 100;
constexpr std::uint64_t VisibilitySteps = 10'000;
/// Wishes of layers that come and go by themselves.
constexpr std::uint64_t LayerUsages = 1'000'000;

} // namespace QV::PDF::Limits
