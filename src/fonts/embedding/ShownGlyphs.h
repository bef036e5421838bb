// Glyphs that text reaches under numbers, or with widths, that archives refuse.
#pragma once

#include "fonts/Font.h"
#include "fonts/objects/WidthList.h"

#include <map>

namespace QV::PDF {

/// Whether a code that has glyph 0 is meant to show it. That glyph stands for whatever a font lacks, but some programs
/// put a letter there: there is something to see, and the document says what the code means, or leads it there itself.
bool ShowsFirstGlyph(IFontEx& font, std::uint32_t code);

/// "CIDToGIDMap", also where its name says that CIDs are glyphs.
CGlyphTable ReadGlyphTable(const IDictionary& descendant);

/// For a composite font with a TrueType program. Gives each of these CIDs a glyph that is as wide as the document says,
/// in em, and isn't glyph 0: where there is none, a copy of the one that it had.
void CompleteShownGlyphs(IDictionary& descendant, const std::map<std::uint16_t, double>& cids);

} // namespace QV::PDF
