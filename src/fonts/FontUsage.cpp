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
    IDictionary* resources = page->GetResourceDictionary();
    try {
        const auto content = page->GetContentStream();
        is_complete_ &= content && content->IsValid();
        Content::CContentWalker walker(*this, service_);
        if (content) walker.Begin(content, resources);
        walker.Run();
        is_complete_ &= walker.IsComplete();
    } catch (const CException&) {
        is_complete_ = false;
    }
    CollectResources(resources);
    if (const IArray* annotations = dictionary.GetArray("Annots"))
        for (std::uint32_t index = 0; index < annotations->GetCount(); ++index)
            if (IDictionary* annotation = annotations->GetDictionary(index)) AddAppearances(*annotation);
    CollectPending();
}

/// What hangs from resources without being shown by an operator, or only under conditions.
void CFontUsageCollector::CollectResources(IDictionary* resources)
{
    if (!resources || !visited_.Enter(resources)) return;
    const auto visit = [resources](std::string_view category, const auto& action) {
        IDictionary* entries = resources->GetDictionary(category);
        if (!entries) return;
        for (const IDictEntries::Entry& entry : entries->GetEntries())
            if (IObject* object = ResolveObject(entry.value)) action(object);
    };
    visit("Font", [this](IObject* object) {
        const ISmartPtr<IFontEx> font = IFontEx::FromObject(As<IDictionary>(object));
        if (font && !font->IsEmbedded()) FindUsage(*font);
    });
    visit("XObject", [&](IObject* object) {
        if (const auto* stream = As<IStreamObject>(object); stream && stream->GetNameValue("Subtype") == "Form")
            AddContent(object, resources);
    });
    visit("Pattern", [&](IObject* object) { AddContent(object, resources); });
    visit("ExtGState", [&](IObject* object) {
        const IDictionary* settings = As<IDictionary>(object);
        const IDictionary* mask = settings ? settings->GetDictionary("SMask") : nullptr;
        if (mask) AddContent(mask->Get("G"), resources);
    });
}

void CFontUsageCollector::AddAppearances(IDictionary& annotation)
{
    const IDictionary* appearances = annotation.GetDictionary("AP");
    for (const char* key : {"N", "R", "D"}) {
        IObject* appearance = appearances ? appearances->Get(key) : nullptr;
        AddContent(appearance, nullptr);
        if (IDictionary* states = As<IDictionary>(appearance))
            for (const IDictEntries::Entry& state : states->GetEntries())
                AddContent(ResolveObject(state.value), nullptr);
    }
}

void CFontUsageCollector::AddContent(IObject* object, IDictionary* resources)
{
    IStreamObject* stream = As<IStreamObject>(object);
    if (!stream) return;
    IDictionary* own = stream->GetDictionary("Resources");
    pending_.push_back({stream, own ? own : resources});
}

void CFontUsageCollector::CollectPending()
{
    while (!pending_.empty()) {
        const PendingContent next = pending_.back();
        pending_.pop_back();
        CollectResources(next.resources);
        if (!visited_.Enter(next.stream)) continue;
        try {
            Content::CContentWalker walker(*this, service_);
            const auto content = MakeRef<Content::CContentStream>(next.stream->GetDecodedData(), next.resources);
            walker.Begin(content, next.resources, next.stream);
            walker.Run();
            is_complete_ &= walker.IsComplete();
        } catch (const CException&) {
            is_complete_ = false;
        }
    }
}

/// A form that the content shows needs no visit of its own, but its resources may hold more.
bool CFontUsageCollector::BeginForm(IStreamObject& form)
{
    if (!visited_.Enter(&form)) return true;
    if (IDictionary* resources = form.GetDictionary("Resources")) CollectResources(resources);
    return true;
}

/// Fields take letters that the document doesn't have yet.
void CFontUsageCollector::CollectFormFonts()
{
    const IDictionary* form = service_.GetDocProps().GetCatalog().GetDictionary("AcroForm");
    const IDictionary* resources = form ? form->GetDictionary("DR") : nullptr;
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
