#include "platform/documents/MappedPages.h"

#include "pdf/content/xoforms/ContentHolder.h"

namespace QV::Viewer {

ISmartPtr<Content::IRichContentEx> CBaseDocumentProvider::GetPageContent(std::uint32_t, qv_rect&, std::uint32_t)
{
    return nullptr;
}

ISmartPtr<Content::IRichContentEx> CMappedViewable::GetPageContent(std::uint32_t page, qv_rect& box,
                                                                   std::uint32_t options)
{
    if (map_.GetSourcePage(page).viewable) return nullptr;
    const SPlace place = Use(page);
    return place.viewable->GetPageContent(place.page, box, options);
}

} // namespace QV::Viewer
