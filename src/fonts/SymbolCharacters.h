// What the codes of symbol fonts stand for. Few machines have these fonts, and other programs' text has their codes.
#pragma once

#include <optional>
#include <string_view>

namespace QV {

/// A character that other fonts show as well: a bullet for those that have none. Codes may stand in the private range,
/// as F0A7 for A7. Nothing for fonts whose codes are characters already.
std::optional<char16_t> GetSymbolCharacter(std::u16string_view font, char16_t code);

} // namespace QV
