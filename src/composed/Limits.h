// How large layouts may get.
#pragma once

#include <cstdint>

namespace QV::Layout::Limits {

/// Sheets that one rule may make beyond the pages of its source.
constexpr std::uint32_t SpareSheets = 10'000;
/// Bytes of the description in a layout's file. A sheet takes some hundred; a tiny archive can hold any number.
constexpr std::uint64_t Description = 64 << 20;

} // namespace QV::Layout::Limits
