// Colours as CSS and drawings write them.
#pragma once

#include "css/Keywords.h"
#include "platform/graphics/ColorValue.h"

#include <optional>
#include <string_view>

namespace QV::CSS {

/// Kind RGBA; nothing for keywords that are no colours.
std::optional<CColorValue> GetKeywordColor(const SKeyword& keyword);
/// "#f00", "#ff0000", "rgb(255, 0, 0)", "rgb(100% 0% 0% / 50%)": kind RGBA. Names of colours are keywords.
std::optional<CColorValue> ParseColor(std::string_view text);

} // namespace QV::CSS
