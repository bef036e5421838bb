// The pages of a document.
#include "pdf/content/Pages.h"
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"

namespace QV::PDF {

// Reading may change the document: a catalog without "Pages" gets an empty dictionary, so callers
// have a page tree to work with.
ISmartPtr<IPagesEx> CDocProps::GetPages()
{
    IDictionary& catalog = GetCatalog();
    IDictionary* root = catalog.GetDictionary("Pages");
    if (!root) {
        // Has to live until the new entry is set, so that it covers both edits.
        const CQuietEdits quiet(catalog.GetOwner());
        CObjectStorage& storage = catalog.GetFactory();
        root = storage.MakeDictionary();
        catalog.Set("Pages", storage.MakeReference(root));
    }
    return CPages::FromObject(root);
}

std::vector<IDictionary*> CDocProps::GetPageList()
{
    return GetPages()->GetPageList();
}

ISmartPtr<IPagesEx> CDoc::GetPages()
{
    return dom_->GetDocProps().GetPages();
}

} // namespace QV::PDF
