// Whether other programs can read an embedded font program. This library forgives more than they do.
#pragma once

#include <cstdint>
#include <string_view>

namespace QV::PDF {

enum class ProgramState : std::uint8_t {
    Sound,
    /// Written anew, it will be sound.
    Damaged,
    /// A glyph is made of itself.
    Endless
};

/// For TrueType programs.
ProgramState CheckTrueType(std::string_view program);
/// For Type 1 programs.
bool IsSoundType1(std::string_view program);
/// For what "ToUnicode" holds. Maps that stand on others are known to few.
bool IsSoundUnicodeMap(std::string_view map);
/// Whether a TrueType program leads from characters to glyphs in a way that all readers know.
bool HasCharacterMap(std::string_view program);

} // namespace QV::PDF
