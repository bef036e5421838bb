// How far this folder lets outside data go. See `base/Guards.h` for the guards.
#pragma once

#include <cstddef>
#include <cstdint>

namespace QV::Limits {

/// Columns of a table in a text that one cell may span, or a row leave free.
constexpr std::int32_t GridColumns = 1000;
/// Columns of text on a page.
constexpr std::int32_t TextColumns = 45;
/// Points of one side of a page: what PDF allows.
constexpr double PageSide = 14400;
/// Fields of a text in the instructions or results of others.
constexpr std::size_t NestedFields = 100;

} // namespace QV::Limits
