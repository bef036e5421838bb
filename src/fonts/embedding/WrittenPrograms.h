// The font programs that were written into a document.
#pragma once

#include "fonts/programs/TrueTypeFont.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/objects/StreamData.h"

#include <optional>

namespace QV::PDF {

/// What a program in a file is made of.
struct ProgramParts {
    const IFontFile& program;
    /// Null for all.
    const GlyphSet* glyphs = nullptr;
    /// In place of the program's own; may be null.
    const GlyphWidths* widths = nullptr;
    /// Join the character map; may be null.
    const CharacterGlyphs* characters = nullptr;
    /// The outlines of another kind of font become a TrueType program.
    bool is_converted = false;
    /// What `FontStyle` says that the outlines lack; converted ones alone.
    std::uint32_t style = 0;
    /// Codes without a glyph show nothing, not a box. For TrueType programs.
    bool hides_missing_glyph = false;
};

struct WrittenProgram {
    IStreamObject* stream = nullptr;
    GlyphNumbers numbers;
    /// "ABCDEF+" for the names of fonts that hold only some glyphs; else empty.
    std::string name_prefix;
    /// By the name of the font: for those that had none of their own.
    std::map<std::string, IDictionary*> new_descriptors;
};

/// One copy for all who ask for the same: merged files bring a dictionary of one font for each page.
class CWrittenPrograms final : public CBaseMemObject {
public:
    WrittenProgram& Get(IDOMService& service, const ProgramParts& parts);
    /// An "Encoding" with these glyph names.
    IObject* GetEncoding(IDOMService& service, const std::array<std::string, 256>& names);

private:
    std::map<std::tuple<std::string, bool, bool, std::uint32_t, std::optional<GlyphSet>, std::optional<GlyphWidths>,
                        std::optional<CharacterGlyphs>>,
             WrittenProgram>
        programs_;
    std::map<std::array<std::string, 256>, IDictionary*> encodings_;
};

/// Tells readers how long the parts of a Type 1 program are: clear text, enciphered, zeros.
void SetType1Lengths(IStreamObject& stream, std::string_view data);
/// Null for a program without CFF outlines.
const CCFFFont* GetCFFOutlines(const IFontFile& program);

} // namespace QV::PDF
