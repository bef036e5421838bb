// How much a file may ask for when its maps are measured.
#pragma once

#include <cstddef>

namespace QV::PDF::Limits {

/// Each more costs the square of their number. Maps have four, scanned ones some tens.
constexpr std::size_t ControlPoints = 1000;
/// Bytes of a coordinate system's description. The longest of the register has some thousands.
constexpr std::size_t SystemDescription = 65536;

} // namespace QV::PDF::Limits
