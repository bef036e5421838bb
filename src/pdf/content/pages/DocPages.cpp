// The pages of a document.
#include "pdf/content/images/Images.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/content/text/Fonts.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/reading/DocumentRepair.h"

#include <algorithm>

namespace QV::PDF {

ISmartPtr<IPagesEx> CDocProps::GetPages()
{
    IDictionary& catalog = GetCatalog();
    IDictionary* root = catalog.GetDictionary("Pages");
    if (!root) {
        const CQuietEdits quiet(catalog.GetOwner());
        CObjectStorage& storage = catalog.GetFactory();
        root = storage.MakeDictionary();
        catalog.Set("Pages", storage.MakeReference(root));
    }
    const ISmartPtr<IPagesEx> pages = CPages::FromObject(root);
    // Damaged files use the list as something else.
    if (!pages) ThrowError(Error::InvalidFormat);
    return pages;
}

std::vector<IDictionary*> CDocProps::GetPageList()
{
    return GetPages()->GetPageList();
}

ISmartPtr<IImages> CDocProps::GetImages(bool annotations)
{
    return GetPages()->GetImages(false, annotations);
}

ISmartPtr<IFonts> CDocProps::GetFonts(bool annotations)
{
    const ISmartPtr<CFonts> fonts = MakeRef<CFonts>();
    CResourceWalker walker(*fonts, ResourceKind::All);
    for (IDictionary* page : GetPageList()) walker.WalkPage(*page, annotations);
    walker.WalkResources(GetFormDefaults().resources);
    return fonts;
}

ISmartPtr<IPagesEx> CDoc::GetPages()
{
    return dom_->GetDocProps().GetPages();
}

FileDamage CDoc::GetDamage()
{
    if (dom_->GetDocProps().IsLocked()) return dom_->IsRepaired() ? FileDamage::Repaired : FileDamage::None;
    const ISmartPtr<IPagesEx> list = GetPages();
    const CPages& pages = static_cast<const CPages&>(*list);
    if (pages.HadGaps()) return FileDamage::PagesLost;
    // Whole files count wrongly, too, and have blank pages that name content which never was there.
    if (!dom_->IsRepaired()) return FileDamage::None;
    const bool have_content =
        std::ranges::all_of(pages.GetPageList(), [](IDictionary* page) { return HasItsContent(*page); });
    return have_content && !pages.CountedMore() ? FileDamage::Repaired : FileDamage::PagesLost;
}

} // namespace QV::PDF
