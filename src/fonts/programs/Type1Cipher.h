// The ciphers of Type 1 fonts, and fonts without the first of them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace QV {

enum class Type1Key : std::uint16_t {
    /// Of all that stands behind "eexec".
    Private = 55665,
    /// Of each glyph and subroutine in there once more.
    Charstring = 4330
};

void DecipherType1(std::uint8_t* bytes, std::size_t count, Type1Key key);

/// A font as the packs have it: from one character behind "eexec" on it is deciphered, up to the end. To undo that
/// takes longer than all the rest of opening a font. The other function makes the same font of it again, byte by byte.
///
/// Empty for what is no enciphered Type 1 font.
std::string MakeOpenType1(std::string_view font);
std::string MakeUsualType1(std::string_view open);

} // namespace QV
