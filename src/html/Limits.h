// How far web pages and books may drive their layout. See `base/Guards.h` for the guards.
#pragma once

#include <cstddef>
#include <cstdint>

namespace QV::XHTML::Limits {

/// Start tags beyond it are left out; their text goes on.
constexpr std::uint32_t OpenElements = 500;
constexpr std::uint32_t Attributes = 1000;

/// What the parser of web pages may take: real pages need some twenty bytes for each of their own.
constexpr std::uint64_t ParserBase = std::uint64_t(64) << 20;
constexpr std::uint64_t ParserShare = 60;
constexpr std::uint64_t ParserMost = std::uint64_t(1) << 30;

/// Where a page says what it is, and what it is encoded in.
constexpr std::size_t Prolog = 65536;

/// Of empty lists in lists, in one line.
constexpr std::uint32_t JoinedMarkers = 50;

/// Inline elements around a text whose backgrounds and borders are drawn.
constexpr std::size_t InlineDecorations = 50;

/// Letters that style sheets may put before or behind an element.
constexpr std::size_t AddedTextOfElement = 500;

/// Boxes in boxes. What is deeper stands in the text around it.
constexpr std::uint32_t Depth = 250;

/// From here on indents leave so much room for the text, in points; tables that don't have it stand in the text, too.
constexpr std::size_t DeepBlocks = 5;
constexpr std::uint32_t DeepTables = 16;
constexpr double DeepRoom = 72;

/// Of hosts that import something whenever they are asked whether to go on.
constexpr std::uint32_t NestedImports = 20;

/// Of a table of contents.
constexpr std::uint32_t OutlineDepth = 100;

/// Of what styles say, in points.
constexpr double Length = 100'000;

/// Calendars link to the next month for ever.
constexpr std::size_t ImportedFiles = 10'000;

// What a cell says that it covers.
constexpr std::uint32_t ColumnSpan = 1000;
constexpr std::uint32_t RowSpan = 65534;

} // namespace QV::XHTML::Limits
