// Shaped text as the codes of fonts in a document.
#pragma once

#include "base/FontChoice.h"
#include "pdf/content/operators/ContentStream.h"
#include "pdf/core/text/Font.h"
#include "system/text/Analysis.h"

namespace QV::PDF {

class IDOMService;

/// A part of a line in one font, direction and script.
struct SShapedPart {
    /// Composite, and made for new text: whoever shows the codes calls `Finish` of its builder once all are written.
    ISmartPtr<IFontEx> font;
    Text::FacePtr face;
    /// Units of the text.
    std::uint32_t first = 0, end = 0;
    /// In the order of display.
    std::vector<Text::ShapedGlyph> glyphs;
};

/// The parts of a line in the order of display. What the wanted font lacks gets another one, see `FindFaces`. Nothing
/// where there are no fonts.
std::vector<SShapedPart> ShapeLine(IDOMService& document, std::u16string_view line, const SFontChoice& wanted,
                                   bool right_to_left);

/// Glyphs that show a few characters together, in the order of reading, each with its part of their text. Programs that
/// copy text take a glyph without one for a gap or a letter that nobody knows, so only those have none that are more
/// than there are characters: accents first.
struct SGlyphText {
    std::size_t glyph;
    std::u16string_view text;
};
std::vector<SGlyphText> ShareText(std::span<const Text::ShapedGlyph> glyphs, std::u16string_view text);
/// The same for the glyphs of a line, of which the last unit shown is the one before `end`.
std::vector<std::u16string_view> GetGlyphTexts(std::span<const Text::ShapedGlyph> glyphs, std::u16string_view text,
                                               std::uint32_t end);

/// The code for a glyph that stands for this text, in a composite font for new text.
std::string EncodeGlyph(IFontEx& font, std::uint16_t glyph, std::u16string_view text);

/// What one operator shows, that far above the baseline, in em.
struct SRaisedItems {
    double rise = 0;
    std::vector<Content::TextItem> items;
};

/// The codes for glyphs of one line, which move the text by the advances that the glyphs say, not by those of the font.
/// `font` is one of `ShapeLine`; `texts` has one for each glyph.
std::vector<SRaisedItems> EncodeGlyphs(IFontEx& font, std::span<const Text::ShapedGlyph> glyphs,
                                       std::span<const std::u16string_view> texts);
/// The same for a font as it is, which has codes for the texts.
std::vector<SRaisedItems> EncodeLetters(IFontEx& font, std::span<const Text::ShapedGlyph> glyphs,
                                        std::span<const std::u16string_view> texts);

} // namespace QV::PDF
