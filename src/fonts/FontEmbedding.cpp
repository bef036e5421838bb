/*
 * Hands out a font's embedded program as a stream of decoded data, taken from the document's own
 * program stream.
 */
#include "fonts/Font.h"

namespace QV::PDF {

bool CFont::Embed()
{
    ThrowError(Error::NotImplemented);
}

StreamPtr CFont::CreateProgramStream()
{
    IStreamObject* stream = GetProgramStream();
    // Null doesn't mean that IsEmbedded is false: a Type 3 font is embedded without having such a
    // stream.
    return stream ? stream->GetDecodedData(true) : nullptr;
}

bool CFont::EmbedFontProgram(const GlyphMap*, const GlyphWidths*)
{
    ThrowError(Error::NotImplemented);
}

bool CFont::WriteWidths(const GlyphSet*)
{
    ThrowError(Error::NotImplemented);
}

void CFont::ConvertForPDFA(CConvert2PDFAContext&, const GlyphMap&)
{
    ThrowError(Error::NotImplemented);
}

ISmartPtr<IFontBuilder> CFont::GetFontBuilder()
{
    ThrowError(Error::NotImplemented);
}

} // namespace QV::PDF
