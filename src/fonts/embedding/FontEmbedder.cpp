#include "fonts/embedding/FontEmbedder.h"

#include "fonts/Font.h"
#include "fonts/embedding/FontUsage.h"
#include "platform/App.h"
#include "platform/Log.h"

namespace QV::PDF {

bool CFontEmbedder::Embed(const FontList& fonts, bool embed_everything)
{
    CFontUsageCollector collector(service_, fonts);
    collector.CollectDocument();
    if (!collector.IsComplete()) Log::WriteLine(1, "Error embedding fonts.");
    bool is_done = true;
    for (const CFontUsageCollector::Usage& usage : collector.GetUsages()) {
        const ISmartPtr<IFontEx>& first = usage.fonts[0];
        if (first->IsEmbedded()) continue;
        if (!embed_everything && CApp::Instance().FindFont(first->GetName(), false, true)) continue;
        if (!first->EmbedFontProgram(&usage, nullptr)) {
            is_done = false;
            continue;
        }
        for (const ISmartPtr<IFontEx>& font : usage.fonts) {
            static_cast<CFont&>(*font).FollowEmbedding(static_cast<const CFont&>(*first));
            // Each has read the new program for itself by now, and merged files have a font for each page.
            static_cast<CFont&>(*font).Compact(CompactFlag::Fonts);
        }
    }
    return is_done;
}

bool CFontEmbedder::TrimFonts(IDictionary* font)
{
    CFontUsageCollector collector(service_, font ? FontList{font} : FontList());
    collector.CollectDocument();
    if (!collector.IsComplete()) return false;
    bool is_done = true;
    for (const CFontUsageCollector::Usage& usage : collector.GetUsages())
        if (!usage.needs_all_glyphs) is_done &= usage.fonts[0]->WriteWidths(&usage.glyphs);
    return is_done;
}

} // namespace QV::PDF
