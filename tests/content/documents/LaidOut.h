// A document of laid out pages, as conversions make them.
#pragma once

#include "content/documents/DocProvider.h"
#include "platform/documents/DocumentProvider.h"
#include "platform/documents/PrintProvider.h"
#include "platform/documents/SearchProvider.h"

namespace Tools {

using namespace QV;

/// Owns its pages as converted documents do.
class CLaidOut final : public CRefCounter<ISimpleDocument>, public IRCDocExtension {
public:
    ISmartPtr<Viewer::IDocumentProvider> CreateViewable() override { return pages->CreateViewable(); }
    ISmartPtr<ISearchProvider> CreateSearchProvider() override { return pages->CreateSearchProvider(); }
    // The requests that need pages go straight to the provider, so this class adds no rules of its
    // own about page ranges or failures.
    ISmartPtr<IPrintProvider> CreatePrintProvider(const SPrintTarget& target) override
    {
        return pages->CreatePrintProvider(target);
    }
    // There is no sink to tell: what SetEventSink gets is dropped, and this stays null.
    IDocEvents* GetEventSink() const override { return nullptr; }
    void SetEventSink(IDocEvents*) override {}
    // Starts over with an empty provider instead of clearing the old one. A reference taken from
    // GetProvider earlier does not follow, so ask for it again afterwards.
    void Reset() override { pages = MakeRef<CRCDocProvider>(*this); }
    std::uint32_t GetPageCount() const override { return pages->GetPageCount(); }
    ISmartPtr<IOutlineItem> GetOutlineRoot() const override { return pages->GetOutlineRoot(); }
    ISmartPtr<IOutlineItem> FindOutlineItem(std::uint32_t page) const override { return pages->FindOutlineItem(page); }
    void ResolveLinks() override { pages->ResolveLinks(); }
    ISmartPtr<Graphics::IBitmapData> RenderPages(const CColorValue& background, std::uint32_t resolution,
                                                 std::uint32_t first, std::uint32_t last) override
    {
        return pages->RenderPages(background, resolution, first, last);
    }
    std::u16string GetText(std::uint32_t first, std::uint32_t last) override { return pages->GetText(first, last); }
    void RemovePage(std::uint32_t index) override { pages->RemovePage(index); }
    // Together with GetProvider this links both ways: from the extension to the document, and to
    // the provider that currently holds its pages.
    ISimpleDocument& GetDocument() override { return *this; }
    CRCDocProvider& GetProvider() override { return *pages; }

    // Gets a reference to this object while it is still being constructed; the base classes are
    // complete by then, but members declared after this one would not be.
    ISmartPtr<CRCDocProvider> pages = MakeRef<CRCDocProvider>(*this);
};

} // namespace Tools
