// How much memory drawing may take.
#pragma once

#include <cstddef>
#include <cstdint>

namespace QV::Drawing::Limits {

/// Of one bitmap, four bytes each.
constexpr std::int64_t BitmapPixels = std::int64_t(1) << 28;

/// Bytes that a printed page may keep until it is written, as far as they can be told. Maps and diagrams have a million
/// shapes, and where each has a colour of its own, each takes about one kilobyte.
constexpr std::uint64_t PrintedPage = std::uint64_t(3) << 29;

/// Rows of pixels that the edges of outlines cross, each for itself, while one is drawn. A thousand million take some
/// seconds.
constexpr std::uint64_t StrokedRows = 1'000'000'000;
/// Of one outline, some twenty bytes each.
constexpr std::size_t StrokedEdges = 1 << 23;
/// Lines in the round corners and ends of one outline; what comes later has straight ones.
constexpr std::size_t RoundedLines = 2'000'000;

/// Of the edges of polygons that are combined, in one go. A million take some seconds.
constexpr std::uint64_t Crossings = 1'000'000;

/// Bytes that the shapes of all clips may take. Those that come later clip by their boxes alone.
constexpr std::size_t ClipMemory = 256 << 20;
/// Clips inside each other that have shapes, and those of them that have smooth edges.
constexpr std::uint32_t NestedClips = 512, SmoothClips = 32;

} // namespace QV::Drawing::Limits
