// Letters that fonts join.
#pragma once

#include <string>
#include <string_view>

namespace QV {

/// U+FB00 to U+FB06 as the letters that people type and search for.
std::u16string SplitLigatures(std::u16string_view text);

/// "ss" for U+00DF, "fi" for U+FB01: what one character may be typed as. Empty for all others.
std::u16string_view GetJoinedLetters(char16_t character);
/// The character for such letters; 0 without one.
char16_t JoinLetters(std::u16string_view letters);

} // namespace QV
