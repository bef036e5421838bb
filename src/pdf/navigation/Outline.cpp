#include "pdf/navigation/Outline.h"

#include "pdf/content/PagesEx.h"
#include "pdf/content/links/OutlineSearch.h"
#include "pdf/core/Doc.h"

namespace QV::PDF {

ISmartPtr<IOutlineItem> CDoc::FindOutlineItemForPage(std::uint32_t page)
{
    CDocProps& properties = dom_->GetDocProps();
    if (page >= properties.GetPages()->GetCount()) ThrowError(Error::InvalidParam);
    if (FindOutlineItem(properties, page)) ThrowError(Error::NotImplemented);
    return nullptr;
}

} // namespace QV::PDF
