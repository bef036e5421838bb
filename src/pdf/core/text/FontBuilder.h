// Bookkeeping for new text: which codes to write, and which glyphs the font must hold in the end.
#pragma once

#include "platform/text/FontFile.h"

#include <span>

namespace QV::PDF {

/// A glyph of the font's program as shaping chose it, with the text that it stands for: one character, several for a
/// ligature, none for the further glyphs of a cluster.
struct ShapedGlyph {
    std::uint16_t glyph;
    std::u16string_view text;
};

/// Each font object has one, see `IFontEx::GetFontBuilder`.
class IFontBuilder : public IRefObject {
public:
    /// Simple fonts: the code to write for a character, 0 when the font has none. Composite fonts answer 0.
    virtual std::uint8_t AddCharacter(char16_t character) = 0;
    /// Composite fonts: appends the codes to write. Simple fonts append nothing. A font out of a file whose codes
    /// aren't CIDs stays as it is, and has codes for those texts alone that it could show before.
    virtual void EncodeGlyphs(std::span<const ShapedGlyph> glyphs, std::string& bytes) = 0;
    /// Writes widths, character maps and, with `embed`, the program with the glyphs in use into the font. May be called
    /// again after more text.
    virtual void Finish(bool embed) = 0;
    /// Whether there is text that no `Finish` has seen.
    virtual bool HasNewText() const = 0;

protected:
    ~IFontBuilder() = default;
};

} // namespace QV::PDF
