// How far this folder lets outside data go. See `base/Guards.h` for the guards.
#pragma once

#include <cstdint>

namespace QV::Limits {

constexpr std::uint32_t XmlDepth = 1000;

} // namespace QV::Limits
