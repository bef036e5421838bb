// A document whose pages come from a layout, as hosts see it: finished pages, and nothing of the file.
#pragma once

#include "content/documents/DocProvider.h"
#include "platform/documents/BaseEventDocument.h"
#include "platform/documents/DocumentProvider.h"
#include "platform/documents/PrintProvider.h"
#include "platform/documents/SearchProvider.h"

namespace QV {

/// `Interface` is `ISimpleDocument`, or one that derives from it. Whoever lays out a file fills `GetProvider`.
template<class Interface>
class CLaidOutDocument : public CBaseEventDocument<Interface>, public IRCDocExtension {
public:
    // This and the calls below pass straight on to the current provider. What they return after a
    // `Reset` therefore comes from the new one.
    ISmartPtr<Viewer::IDocumentProvider> CreateViewable() override { return pages_->CreateViewable(); }
    ISmartPtr<ISearchProvider> CreateSearchProvider() override { return pages_->CreateSearchProvider(); }
    ISmartPtr<IPrintProvider> CreatePrintProvider(const SPrintTarget& target) override
    {
        return pages_->CreatePrintProvider(target);
    }
    // The provider's own `Reset` throws, so a new one takes its place. Pages, bookmarks, outline,
    // properties, cached resources and budget all start afresh with it. This document lets go of
    // the old provider, which lives on only while somebody else holds it.
    void Reset() override { pages_ = MakeRef<CRCDocProvider>(*this); }
    // Follows the budget of the current provider, so a refusal during an earlier layout no longer
    // counts after `Reset`.
    bool IsAbridged() const override { return pages_->GetBudget().HasRefused(); }
    std::uint32_t GetPageCount() const override { return pages_->GetPageCount(); }
    ISmartPtr<IOutlineItem> GetOutlineRoot() const override { return pages_->GetOutlineRoot(); }
    ISmartPtr<IOutlineItem> FindOutlineItem(std::uint32_t page) const override { return pages_->FindOutlineItem(page); }
    void ResolveLinks() override { pages_->ResolveLinks(); }
    ISmartPtr<Graphics::IBitmapData> RenderPages(const CColorValue& background, std::uint32_t resolution,
                                                 std::uint32_t first, std::uint32_t last) override
    {
        return pages_->RenderPages(background, resolution, first, last);
    }
    std::u16string GetText(std::uint32_t first, std::uint32_t last) override { return pages_->GetText(first, last); }
    void RemovePage(std::uint32_t index) override { pages_->RemovePage(index); }

    ISimpleDocument& GetDocument() override { return *this; }
    // The reference is good until the next `Reset`; fetch it again after one.
    CRCDocProvider& GetProvider() override { return *pages_; }

protected:
    // Filled from the start, so the calls above need no check for null. The provider's constructor
    // only stores the reference to this document, which is why it can be made while the document
    // is still under construction.
    ISmartPtr<CRCDocProvider> pages_ = MakeRef<CRCDocProvider>(*this);
};

} // namespace QV
