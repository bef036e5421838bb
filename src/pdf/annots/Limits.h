// How much annotations may ask for when they are drawn.
#pragma once

#include <cstdint>

namespace QV::PDF::Limits {

/// Bumps of one cloudy outline, and waves of one wavy line: with more the outline is plain, and the waves get wider.
constexpr std::uint32_t CloudCircles = 10'000;
constexpr std::uint32_t SquiggleWaves = 10'000;
/// Of one text; a page holds far fewer.
constexpr std::size_t DrawnLetters = 50'000;
constexpr double FontSize = 10'000;

} // namespace QV::PDF::Limits
