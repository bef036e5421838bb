// Fonts that hosts ask of a document.
#include "fonts/embedding/FontEmbedder.h"
#include "fonts/programs/FontFile.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/text/Font.h"
#include "pdf/core/text/FontRequest.h"

namespace QV::PDF {

ISmartPtr<IFontEx> CDocProps::CreateFontByFamily(std::u16string_view family, std::uint32_t weight, std::uint32_t slant,
                                                 std::uint32_t stretch, bool composite)
{
    SFontRequest request;
    request.face = {std::u16string(family), MakeStyleWord(weight, stretch, slant)};
    request.is_composite = composite;
    return GetService().CreateFont(request);
}

ISmartPtr<IFontEx> CDocProps::CreateFontFromStream(const StreamPtr& program, bool composite)
{
    if (!program) ThrowError(Error::InvalidParam);
    const ISmartPtr<IFontFile> font = CFontFile::Create(TakeHostStream(program));
    SFontOptions options;
    options.is_composite = composite;
    return font ? GetService().CreateFontFromProgram(font, options) : nullptr;
}

bool CDocProps::EmbedFonts(bool all)
{
    return CFontEmbedder(GetService()).EmbedAllFonts(all);
}

bool CDocProps::TrimFonts()
{
    return CFontEmbedder(GetService()).TrimFonts();
}

} // namespace QV::PDF
