// How to ask a document for a font to write new text with.
#pragma once

#include "base/FontChoice.h"

namespace QV::PDF {

struct SFontRequest {
    SFontChoice face;
    /// Takes text in any script; a simple font has the characters of WinAnsiEncoding.
    bool is_composite = false;
    /// Writes from top to bottom; composite fonts alone.
    bool is_vertical = false;
    /// "Arial" when the family can't be had; else null is the answer.
    bool may_fall_back = true;
    /// A simple font may be one of the standard fonts, which need not be embedded.
    bool may_be_standard = true;
    /// All codes will come from the font's builder, and nobody else writes with it: so the file needs but the letters
    /// in use.
    bool is_for_builder = false;
};

struct SFontOptions {
    bool is_composite = false;
    /// Writes from top to bottom; composite fonts alone.
    bool is_vertical = false;
    /// Codes are glyph numbers, else Unicode values as far as that is possible.
    bool uses_glyph_codes = false;
    /// Puts the whole program into the file at once.
    bool embed = false;
    /// Leaves widths and character maps to the font's builder.
    bool is_deferred = false;
    /// The same program gives the same font.
    bool use_cache = false;
    /// In place of the program's own name; only for Type 1 programs.
    std::u16string name;
};

} // namespace QV::PDF
