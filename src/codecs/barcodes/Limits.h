// How much a barcode may ask for.
#pragma once

#include <cstdint>

namespace QV::Barcode::Limits {

/// Sizes come from files.
constexpr std::uint64_t Pixels = 100'000'000;

} // namespace QV::Barcode::Limits
