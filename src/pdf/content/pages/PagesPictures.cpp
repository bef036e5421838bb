// The pictures that all pages show, and all pages as one picture.
#include "pdf/content/images/Images.h"
#include "pdf/content/pages/Pages.h"
#include "platform/graphics/FrameChain.h"

namespace QV::PDF {

ISmartPtr<IImages> CPages::GetImages(bool with_forms, bool annotations)
{
    const ISmartPtr<CImages> images = MakeRef<CImages>(with_forms);
    CResourceWalker walker(*images, ResourceKind::All);
    for (IDictionary* page : GetPageList()) walker.WalkPage(*page, annotations);
    return images;
}

ISmartPtr<Graphics::IBitmapData> CPages::RenderPages(const BackgroundColor& background, std::int32_t rotation,
                                                     std::uint32_t flags, std::uint32_t annotation_mask,
                                                     std::uint32_t first, std::uint32_t last)
{
    constexpr double dots_per_inch = 96;
    if (last == LastPage) last = GetCount() - 1;
    if (first > last || last >= GetCount()) ThrowError(Error::InvalidParam);
    Graphics::CFrameChain pictures;
    for (std::uint32_t index = first; index <= last; ++index) {
        const ISmartPtr<IPageEx> page = GetPage(index);
        const qv_matrix matrix = page->GetDisplayMatrix(1, rotation, 0, 0, dots_per_inch);
        const auto picture = page->RenderToBitmap(background, &matrix, flags, annotation_mask);
        pictures.Add(QueryInterface<Graphics::IBitmapDataEx>(picture));
    }
    return pictures.GetFirst();
}

} // namespace QV::PDF
