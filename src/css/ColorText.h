// Colours as style sheets, web pages, books, notes, drawings and formulas write them.
#pragma once

#include "platform/graphics/ColorValue.h"

#include <optional>
#include <string_view>

namespace QV::CSS {

/// "darkblue", "#f00", "#ff000080", "rgb(100% 0% 0% / 50%)", "hsl(120, 100%, 50%)", "transparent", in any letter case:
/// kind RGBA. Further words behind the colour don't matter. Nothing for all else.
std::optional<CColorValue> ParseColor(std::string_view text);

} // namespace QV::CSS
