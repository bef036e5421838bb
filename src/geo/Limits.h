// How much a file may ask for when its maps are measured.
#pragma once

#include <cstddef>

namespace QV::PDF::Limits {

/// Each more costs the square of their number. Maps have four, scanned ones some tens.
constexpr std::size_t ControlPoints = 1000;
/// Of one quantity, such as miles, feet and inches. Files can name one unit a million times.
constexpr std::size_t UnitsOfQuantity = 20;
/// Characters of a unit's label and of its separators.
constexpr std::size_t UnitText = 200;
/// Bytes of a coordinate system's description. The longest of the register has some thousands.
constexpr std::size_t SystemDescription = 65536;

} // namespace QV::PDF::Limits
