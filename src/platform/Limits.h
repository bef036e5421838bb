// How far this folder lets outside data go. See `base/Guards.h` for the guards.
#pragma once

#include <cstdint>

namespace QV::Limits {

constexpr std::uint32_t XmlDepth = 1000;
/// Entities that a text may put in place of their names while it is held against schemas.
constexpr std::uint32_t XmlEntities = 1000;
/// The bytes of one answer from a web server.
constexpr std::uint64_t HttpAnswer = std::uint64_t(1) << 30;

} // namespace QV::Limits
