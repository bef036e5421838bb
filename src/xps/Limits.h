// How far packages may drive those who show them.
#pragma once

#include <cstddef>
#include <cstdint>

namespace QV::XPS::Limits {

/// Bytes of decoded pictures that a package keeps, so that strips of one are not decoded again.
constexpr std::uint64_t KeptPixels = 256 << 20;
/// Units a side of a page: a hundred metres.
constexpr double PageSide = 400'000;

/// Elements of pages take more memory than cells of a sheet, see `ZIP::Archive::Entry::TakeText`.
constexpr std::uint32_t MarkupWeight = 3;

/// Levels of a table of contents. Deeper entries come up to there.
constexpr std::size_t OutlineDepth = 100;
/// Visuals in the brushes of visuals.
constexpr std::size_t NestedVisuals = 8;
/// Masks inside each other: each takes the memory of a whole page.
constexpr std::uint32_t NestedMasks = 20;
/// Elements that the visuals of one page may draw, however often they are used, and how many pixels of pictures drawn
/// on the way count as one.
constexpr std::uint64_t VisualSteps = 4'000'000;
constexpr double PixelsOfStep = 256;

/// Pixels of pictures that stand on a new page for what markup has no words for. Beyond it, one picture of the whole
/// page is better.
constexpr std::uint64_t DrawnPixels = 64 << 20;

/// Pieces of a signature file that it may sign one by one, and certificates that come with it.
constexpr std::size_t SignedElements = 100;
constexpr std::size_t Certificates = 100;

} // namespace QV::XPS::Limits
