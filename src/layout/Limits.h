// How large layouts may get.
#pragma once

#include <cstdint>

namespace QV::Layout::Limits {

/// Sheets that one rule may make beyond the pages of its source.
constexpr std::uint32_t SpareSheets = 10'000;

} // namespace QV::Layout::Limits
