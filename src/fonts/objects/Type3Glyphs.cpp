/*
 * Finds the content stream that draws a code: the font's encoding names the glyph, and CharProcs
 * has the stream under that name.
 */
#include "fonts/objects/Type3Glyphs.h"

#include "fonts/encodings/SimpleFontEncoding.h"

namespace QV::PDF {

IStreamObject* CType3Glyphs::GetGlyphProcedure(std::uint32_t code)
{
    // After Forget there is no font left to ask.
    if (!font_ || code > 255) return nullptr;
    const IDictionary* procedures = font_->GetObject().GetDictionary("CharProcs");
    if (!procedures) return nullptr;
    return procedures->GetStream(static_cast<CSimpleFontEncoding&>(font_->GetEncoding()).GetGlyphName(code));
}

} // namespace QV::PDF
