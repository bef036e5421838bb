// How far this folder lets outside data go. See `base/Guards.h` for the guards.
#pragma once

#include <cstddef>
#include <cstdint>

namespace QV::CSS::Limits {

/// Comparisons of selectors with elements, and bytes of declarations handed out: so many for each element, and once
/// more for a document.
constexpr std::uint64_t StepsOfElement = 2'000;
constexpr std::uint64_t StepsOfDocument = 200'000'000;
/// What it takes to read a selector or a declaration again for one more part of a document.
constexpr std::uint64_t StepsOfReading = 3;

/// Names that stand for parts of one value, and what it may grow to.
constexpr std::uint32_t NamesInValue = 100;
constexpr std::size_t ReplacedValue = 100'000;

} // namespace QV::CSS::Limits
