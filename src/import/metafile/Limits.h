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
/// What the bytes of a metafile add to the document's budget: points that are written or clipped, since a single path may
/// be used by any number of records, and bytes of pixels. Real ones have a point for six bytes at most.
constexpr std::uint64_t BytesOfPoint = 4, PixelBytesOfByte = 32;

} // namespace QV::Metafile::Limits
