// How far a font file may drive its readers. See `base/Guards.h` for the guards.
#pragma once

#include <cstdint>

namespace QV::FontLimits {

/// Composite glyphs inside each other.
constexpr std::uint32_t CompositeDepth = 8;
/// Components of one glyph, all levels together.
constexpr std::uint32_t Components = 1000;
/// Points of one glyph, all components together.
constexpr std::uint32_t GlyphPoints = 1'000'000;
/// Subroutines that call each other; the published bound is 10.
constexpr std::uint32_t SubroutineDepth = 20;
/// Bytes that one glyph runs, subroutines each time they are called.
constexpr std::uint32_t CharstringBytes = 500'000;
constexpr std::uint32_t CharstringOperands = 513;
/// Codes of one range of a character map, units of one text, ranges and codes of a whole map.
constexpr std::uint32_t MapRangeCodes = 65'536;
constexpr std::uint32_t MapTextUnits = 256;
constexpr std::uint32_t MapRanges = 1'000'000;
constexpr std::uint32_t MapCodes = 4'000'000;
/// Maps that are each built on the next.
constexpr std::uint32_t MapDepth = 20;
constexpr std::uint32_t CodeSpaces = 1000;
constexpr std::uint32_t MapBytes = 64 << 20;
/// Widths that a font may list, ranges counted by their length.
constexpr std::uint32_t Widths = 1'000'000;

} // namespace QV::FontLimits
