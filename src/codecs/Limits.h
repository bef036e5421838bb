// How far this folder lets outside data go. See `base/Guards.h` for the guards.
#pragma once

#include <cstddef>
#include <cstdint>

namespace QV::Limits {

/// Pixels in a row of a fax page. One bit of data can stand for a whole row.
constexpr std::uint32_t FaxColumns = 1 << 24;
/// Bytes that one JBIG2 page may keep while it is read.
constexpr std::size_t Jbig2Memory = 512 << 20;

} // namespace QV::Limits
