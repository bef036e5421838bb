// Single XPS pages as pages of PDF documents.
#include "pdf/content/pages/Pages.h"
#include "pdf/core/Dom.h"
#include "pdf/core/objects/StreamData.h"
#include "xps/convert/ContentToPDF.h"
#include "xps/pages/Page.h"

namespace QV::PDF {

void FillPageFromXPS(IPageEx& page, XPS::IPageEx& source, CPageResourceCache* cache)
{
    constexpr double points = 72.0 / 96;
    auto* markup_page = dynamic_cast<XPS::CPage*>(&source);
    if (!markup_page) ThrowError(Error::InvalidParam);
    IDictionary& dictionary = page.GetDictionary();
    std::optional<CPageResourceCache> own_cache;
    CPageResourceCache& shared = cache ? *cache : own_cache.emplace(dictionary.GetOwner());

    const ISmartPtr<OPC::XmlPart> markup = markup_page->GetXmlPart();
    const qv_rect area = markup_page->GetArea();
    if (area.IsEmpty()) ThrowError(Error::InvalidFormat);
    // This page may have its markup where the last one had it.
    shared.visuals.Clear();
    page.SetMediaBox({0, 0, area.width * points, area.height * points});
    const auto graphics = MakeRef<Content::CPDFGraphics>(dictionary);
    graphics->AssumeInitialState();
    graphics->Transform({points, 0, 0, -points, 0, area.height * points});
    const XPS::SMarkup root{markup->GetXmlDocument()->GetRoot(), markup_page->GetFolder()};
    XPS::CContentToPDF(shared, *graphics, XPS::CResourceStack(markup_page->GetResources()), root, false, area)
        .Convert();
    graphics->RestoreState();
    IStreamObject* data = WriteStreamData(dictionary.GetOwner(), graphics->GetContentData());
    dictionary.Set("Contents", dictionary.GetFactory().MakeReference(data));
    if (own_cache) own_cache->EmbedFonts();
}

ISmartPtr<IPageEx> CPages::InsertXPSPage(XPS::IPageEx& source, std::uint32_t index)
{
    CheckIndex(index, pages_.size() + 1);
    IDictionary& dictionary = *GetFactory().MakeDictionary();
    dictionary.Set("Type", GetFactory().MakeName("Page"));
    const ISmartPtr<IPageEx> page = CPage::FromObject(&dictionary);
    FillPageFromXPS(*page, source, nullptr);
    InsertPageDictionary(dictionary, index);
    FireEvent(DocEvent::PageInserted, dictionary);
    return page;
}

} // namespace QV::PDF
