// Places the letters of a text element: each run as a whole where nothing says otherwise.
#pragma once

#include "import/vector/svg/TextSource.h"
#include "pdf/core/DOMService.h"
#include "pdf/core/text/Font.h"
#include "system/text/Analysis.h"

namespace QV::SVG {

/// Letters of one look and one font that follow each other.
struct SPlacedText {
    const STextSpan* span = nullptr;
    /// Null where there are no fonts.
    ISmartPtr<PDF::IFontEx> font;
    Text::FacePtr face;
    /// In the order of display, and the text that each of them stands for.
    std::vector<Text::ShapedGlyph> glyphs;
    std::vector<std::u16string_view> texts;
    /// Advances of all glyphs together.
    double width = 0;
    /// From text that begins at (0, 0), with y upwards, to the drawing.
    qv_matrix matrix;
};

/// Everything stays valid as long as the source.
std::vector<SPlacedText> LayOutText(PDF::IDOMService& document, const CTextSource& source);

} // namespace QV::SVG
