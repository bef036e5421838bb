// One text operand, code by code.
#pragma once

#include "pdf/content/operators/GraphicsState.h"

namespace QV::PDF::Content {

/// What a code means and which glyph shows it, the font's encoding tells.
struct TextCode {
    std::uint32_t code = 0;
    /// Its bytes in the text.
    std::uint32_t begin = 0, end = 0;
    /// Advance in em, without the spacings.
    double width = 0;
    /// From em space, y up, to user space, with all that the text state says.
    qv_matrix matrix;
};

/// Goes through a text as the state would show it. The state itself stays as it is.
class CTextCodes {
public:
    /// The state must have a font, and both it and the bytes must outlive this object.
    CTextCodes(const TextState& state, std::string_view bytes);

    /// False at the end.
    bool Next();
    const TextCode& Get() const { return current_; }
    /// The text matrix behind the codes that were read, with their spacings.
    const qv_matrix& GetTextMatrix() const { return text_matrix_; }

private:
    IFontEncoding& encoding_;
    IGlyphMetrics& metrics_;
    std::string_view rest_;
    bool is_vertical_;
    double size_, scale_, character_spacing_, word_spacing_;
    qv_matrix em_to_text_;
    qv_matrix text_matrix_;
    TextCode current_;
};

/// How far a text leads along its line, with all spacings, in em. Not for vertical writing.
double MeasureText(TextState state, std::string_view bytes);

/// The content that a Type 3 font draws for a code. Null for other fonts.
IStreamObject* GetGlyphProcedure(IFontEx& font, std::uint32_t code);
/// From the units of that content to em space, as the dictionary of such a font says. Unlike those of other fonts they
/// are em themselves when it says nothing.
qv_matrix GetGlyphUnits(const IDictionary& font);

/// Along the line: to the right, or for vertical writing up.
qv_matrix GetTextMove(const TextState& state, double distance);

/// How a font's glyphs lie in em space. Asking takes longer than a glyph does: keep it while the font stays.
struct LineShape {
    explicit LineShape(IFontEx& font);

    /// As wide as the glyph moves the text, and as high as its line.
    qv_rect GetCell(double width) const;

    bool is_vertical;
    double bottom;
    double height = 1;
    /// Leans the glyphs where an upright font stands in for an italic one.
    qv_matrix slant;
};

} // namespace QV::PDF::Content
