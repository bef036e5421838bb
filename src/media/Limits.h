// How much a file may ask for.
#pragma once

#include <cstdint>

namespace QV::Media::Limits {

/// Of one drawing by hand. An hour of writing has about a million; a file can name eight a byte.
constexpr std::uint64_t InkPoints = 2'000'000;

} // namespace QV::Media::Limits
