// How far this folder lets outside data go. See `base/Guards.h` for the guards.
#pragma once

#include <cstddef>
#include <cstdint>

namespace QV::Limits {

/// Columns of a table in a text that one cell may span, or a row leave free.
constexpr std::int32_t GridColumns = 1000;
/// Columns of text on a page.
constexpr std::int32_t TextColumns = 45;
/// Headers and footers stay in memory until all pages are there, see `ZIP::Archive::Entry::TakeText`.
constexpr std::uint32_t HeaderWeight = 5;
/// Points of one side of a page: what PDF allows.
constexpr double PageSide = 14400;
/// Of a list. No program makes more.
constexpr std::size_t ListLevels = 9;
/// Of a paragraph, with those of its styles.
constexpr std::size_t TabStops = 200;
/// Fields of a text in the instructions or results of others.
constexpr std::size_t NestedFields = 100;
/// Rectangles that pictures leave for text in one column.
constexpr std::size_t FreeRectangles = 1000;
/// How often pictures may lay out a page again from an earlier column.
constexpr std::size_t ReturnsToColumns = 20;

} // namespace QV::Limits
