// How far a metafile may drive those who read it.
#pragma once

#include <cstdint>

namespace QV::Metafile::Limits {

/// Metafiles in images of metafiles.
constexpr std::uint32_t MetafileDepth = 8;
/// Regions made of regions.
constexpr std::uint32_t RegionDepth = 200;
/// EMR_SAVEDC without its EMR_RESTOREDC.
constexpr std::size_t SavedStates = 4096;
/// Points that one import writes or clips, besides two for each byte of the file: a single path may be used by any
/// number of records.
constexpr std::uint64_t Points = 1'000'000;
/// Pixels of all pictures of one import, besides eight for each byte.
constexpr std::uint64_t Pixels = 50'000'000;

} // namespace QV::Metafile::Limits
