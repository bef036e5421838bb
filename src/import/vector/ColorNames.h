// The colours that have names in drawings and formulas.
#pragma once

#include "base/TableText.h"

#include <cstdint>
#include <string_view>

namespace QV::SVG {

struct SNamedColor {
    TableText<char, 20> name;
    /// Red, green and blue.
    std::uint8_t rgb[3];
};

/// Null when there is none. The name is in small letters.
const SNamedColor* FindNamedColor(std::string_view name);

} // namespace QV::SVG
