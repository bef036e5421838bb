// What selections and sequences have in common.
#pragma once

#include "graphics/printing/PrintProvider.h"
#include "platform/documents/BaseEventDocument.h"
#include "platform/documents/MappedPages.h"
#include "platform/documents/ShownDocuments.h"
#include "platform/documents/TextSearch.h"
#include "platform/documents/UsageList.h"

namespace QV {

template<class Interface>
class CMappedDocument : public CBaseEventDocument<Interface>, public IPageMap, public IShowsDocuments {
public:
    ISmartPtr<Viewer::IDocumentProvider> CreateViewable() override { return MakeRef<Viewer::CMappedViewable>(*this); }
    ISmartPtr<ISearchProvider> CreateSearchProvider() override { return MakeRef<CSearchProvider>(CreateViewable()); }
    ISmartPtr<IPrintProvider> CreatePrintProvider(const SPrintTarget& target) override
    {
        return MakeRef<Print::CPrintProvider>(CreateViewable(), target);
    }
    void SetCacheLimit(std::uint32_t count) override { usage_.SetLimit(count); }
    void OnPageUsed(std::uint32_t page) override { usage_.Touch(page); }

protected:
    /// Code 0x4007 for null and for a document that shows this one.
    void CheckShown(const ISmartPtr<IBaseDocument>& document)
    {
        if (!document || IsShownIn(*this, *document)) ThrowError(Error::InvalidParam);
    }
    static bool IsPicture(const IBaseDocument& document) { return document.GetKind() == KindImageDocument; }

    /// To be emptied when pages have other numbers.
    CUsageList usage_{*this};
};

} // namespace QV
