#include "fonts/FontUsage.h"

#include "pdf/content/Page.h"
#include "pdf/core/DocProps.h"

namespace QV::PDF {

CFontUsageCollector::CFontUsageCollector(IDOMService& service, IDictionary* only) : service_(service), only_(only)
{
    if (const ISmartPtr<IFontEx> font = IFontEx::FromObject(only)) FindUsage(*font);
}

void CFontUsageCollector::CollectDocument()
{
    for (IDictionary* page : service_.GetDocProps().GetPageList()) CollectPage(*page);
    CollectFormFonts();
}

void CFontUsageCollector::CollectPage(IDictionary& dictionary)
{
    const ISmartPtr<IPageEx> page = CPage::FromObject(&dictionary);
    if (!page) {
        is_complete_ = false;
        return;
    }
    page_resources_ = page->GetResourceDictionary();
    Walk([&] { return page->GetContentStream(); }, page_resources_, nullptr);
    // What no operator shows, or only under conditions.
    resources_.WalkPage(dictionary, true);
}

void CFontUsageCollector::Walk(const ContentSource& open, IDictionary* resources, IDictionary* owner)
{
    try {
        Content::CContentWalker walker(*this, service_);
        walker.Begin(open(), resources, owner);
        walker.Run();
        is_complete_ &= walker.IsComplete();
    } catch (const CException&) {
        is_complete_ = false;
    }
}

bool CFontUsageCollector::BeginForm(IStreamObject& form)
{
    (void)walked_.Enter(&form);
    return true;
}

bool CFontUsageCollector::OnXObject(IStreamObject& object)
{
    if (object.GetNameValue("Subtype") == "Image" || !walked_.Enter(&object)) return true;
    IDictionary* resources = object.GetDictionary("Resources");
    if (!resources) resources = page_resources_;
    Walk([&] { return MakeRef<Content::CContentStream>(object.GetDecodedData(), resources); }, resources, &object);
    return true;
}

bool CFontUsageCollector::OnFont(IDictionary& dictionary)
{
    const ISmartPtr<IFontEx> font = IFontEx::FromObject(&dictionary);
    if (font && !font->IsEmbedded()) FindUsage(*font);
    return true;
}

/// Fields take letters that the document doesn't have yet.
void CFontUsageCollector::CollectFormFonts()
{
    const IDictionary* resources = service_.GetDocProps().GetFormDefaults().resources;
    IDictionary* fonts = resources ? resources->GetDictionary("Font") : nullptr;
    if (!fonts) return;
    for (const IDictEntries::Entry& entry : fonts->GetEntries())
        if (const auto font = IFontEx::FromObject(As<IDictionary>(ResolveObject(entry.value))))
            if (Usage* usage = FindUsage(*font)) usage->needs_all_glyphs = true;
}

void CFontUsageCollector::ShowGlyph(const Content::ShownGlyph& glyph)
{
    if (Usage* usage = FindUsage(glyph.font)) usage->glyphs.insert(glyph.font.GetEncoding().GetGlyphIndex(glyph.code));
}

CFontUsageCollector::Usage* CFontUsageCollector::FindUsage(IFontEx& font)
{
    const auto found = numbers_.find(&font);
    if (found != numbers_.end()) return &usages_[found->second];
    if (only_ && only_->GetDocObject() != &font) return nullptr;
    numbers_.emplace(&font, usages_.size());
    return &usages_.emplace_back(Usage{ISmartPtr<IFontEx>(&font), {}, false});
}

} // namespace QV::PDF
