// What stands on a page.
#include "pdf/content/Page.h"
#include "pdf/content/text/TextExtractor.h"

namespace QV::PDF {

Content::ExtractedText CPage::ExtractText(std::uint32_t options, std::u16string_view unknown)
{
    return Content::ExtractText(GetService(), GetContentStream(), GetResourceDictionary(), &GetObject(),
                                GetDisplayMatrix(1, 0, 0, 0, 72), options, unknown);
}

std::u16string CPage::GetText(std::uint32_t options)
{
    return Content::ExtractPlainText(GetService(), GetContentStream(), GetResourceDictionary(), &GetObject(),
                                     GetDisplayMatrix(1, 0, 0, 0, 72), options);
}

// Here each glyph counts, so that it can be marked.
ISmartPtr<CTextRegion> CPage::GetTextRegion(std::uint32_t options)
{
    Content::ExtractedText found = ExtractText(options, u"?");
    return MakeRef<CTextRegion>(std::move(found.text), std::move(found.quads));
}

qv_quad_list CPage::GetTextGeometry(std::uint32_t options, std::uint32_t first, std::uint32_t last)
{
    if (first > last) ThrowError(Error::InvalidParam);
    return Content::ExtractPlaces(GetService(), GetContentStream(), GetResourceDictionary(), &GetObject(),
                                  GetDisplayMatrix(1, 0, 0, 0, 72), options, u"?", first, last);
}

} // namespace QV::PDF
