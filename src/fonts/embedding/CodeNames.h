// Names for the codes of simple fonts whose programs are embedded.
#pragma once

#include "fonts/encodings/SimpleFontEncoding.h"

namespace QV::PDF {

/// A glyph name for each code, by which every reader finds in the embedded program what the font shows now. Readers go
/// by these names alone: not by the texts of the codes, and not by the ways on which a font was found that stood in for
/// another.
struct CodeNames {
    std::array<std::string, 256> names;
    /// TrueType programs: what their character map must hold for these names.
    CharacterGlyphs characters;
};

/// For Type 1 and CFF programs, whose glyphs have names.
CodeNames NameCodesByGlyphs(CSimpleFontEncoding& encoding, const IFontFile& program);
/// For TrueType programs, where names stand for characters. Codes that show none of these glyphs keep the names that
/// they have; without a set all count.
CodeNames NameCodesByCharacters(CSimpleFontEncoding& encoding, const GlyphSet* glyphs);

} // namespace QV::PDF
