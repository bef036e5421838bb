// Where the lines of a text stand in their box.
#pragma once

#include <cstdint>

namespace QV {

/// Files store these numbers.
enum class TextAlignment : std::uint32_t { Left = 1, Center = 2, Right = 3, Justify = 4 };

} // namespace QV
