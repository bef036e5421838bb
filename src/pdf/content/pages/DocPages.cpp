// The pages of a document.
#include "pdf/content/images/Images.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/content/text/Fonts.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"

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

} // namespace QV::PDF
