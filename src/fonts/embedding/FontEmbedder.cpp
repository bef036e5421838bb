#include "fonts/embedding/FontEmbedder.h"

#include "platform/App.h"
#include "platform/Log.h"

namespace QV::PDF {

GlyphMap MakeGlyphMap(const CFontUsageCollector::Usage& usage, bool is_complete)
{
    GlyphMap glyphs;
    const bool has_selection = is_complete && !usage.needs_all_glyphs && !usage.glyphs.empty();
    for (const std::uint16_t glyph : has_selection ? usage.glyphs : GlyphSet()) glyphs[glyph] = glyph;
    const ISmartPtr<IFontFile> program = has_selection ? nullptr : usage.font->GetFontProgram(Substitutes::Allowed);
    const std::uint32_t count = program ? program->GetGlyphCount() : 0;
    for (std::uint32_t glyph = 0; glyph < count; ++glyph) glyphs[std::uint16_t(glyph)] = std::uint16_t(glyph);
    return glyphs;
}

bool CFontEmbedder::Embed(IDictionary* font, bool embed_everything)
{
    CFontUsageCollector collector(service_, font);
    collector.CollectDocument();
    if (!collector.IsComplete()) Log::WriteLine(1, "Error embedding fonts.");
    bool is_done = true;
    for (const CFontUsageCollector::Usage& usage : collector.GetUsages()) {
        if (usage.font->IsEmbedded()) continue;
        if (!embed_everything && CApp::Instance().FindFont(usage.font->GetName(), false, true)) continue;
        GlyphMap glyphs = MakeGlyphMap(usage, collector.IsComplete());
        is_done &= usage.font->EmbedFontProgram(&glyphs, nullptr);
    }
    return is_done;
}

bool CFontEmbedder::TrimFonts(IDictionary* font)
{
    CFontUsageCollector collector(service_, font);
    collector.CollectDocument();
    if (!collector.IsComplete()) return false;
    bool is_done = true;
    for (const CFontUsageCollector::Usage& usage : collector.GetUsages())
        if (!usage.needs_all_glyphs) is_done &= usage.font->WriteWidths(&usage.glyphs);
    return is_done;
}

} // namespace QV::PDF
