#include "fonts/encodings/FontEncoding.h"

namespace QV::PDF {

CFontEncoding::CFontEncoding(CFont& font) : font_(font)
{
    CFontEncoding::Refresh();
}

void CFontEncoding::Refresh()
{
    IDictionary& dictionary = font_.GetObject();
    to_unicode_ = dictionary.GetOwner().GetUnicodeMap(dictionary.Get("ToUnicode"));
}

bool CFontEncoding::HasGlyph(std::uint32_t code, const IGlyphMetrics* metrics)
{
    return GetGlyphIndex(code) != 0 && (!metrics || metrics->GetWidth(code) != 0);
}

bool CFontEncoding::CheckCodes(std::string_view bytes, const IGlyphMetrics* metrics)
{
    while (const auto code = NextCode(bytes))
        if (!HasGlyph(*code, metrics)) return false;
    return true;
}

bool CFontEncoding::CanEncodeText(std::u16string_view text, const IGlyphMetrics* metrics, bool by_glyph)
{
    std::string bytes;
    return EncodeText(text, bytes, by_glyph) && CheckCodes(bytes, metrics);
}

void CFontEncoding::BuildUnicodeToGlyphMap(GlyphMap& map)
{
    std::uint32_t free_character = 0xE000;
    VisitCodes([&](std::uint32_t code) {
        const std::uint16_t glyph = GetGlyphIndex(code);
        if (glyph == 0) return;
        std::u16string text;
        GetUnicode(code, text, true);
        if (text.size() == 1) {
            const auto [entry, is_new] = map.try_emplace(text[0], glyph);
            if (is_new || entry->second == glyph) return;
        }
        while (free_character <= 0xFFFF && map.contains(std::uint16_t(free_character))) ++free_character;
        if (free_character <= 0xFFFF) map[std::uint16_t(free_character++)] = glyph;
    });
}

bool TellsCharacters(std::u16string_view text)
{
    return std::any_of(text.begin(), text.end(), [](char16_t unit) { return unit >= u' ' && unit != 0xFFFD; });
}

void AppendFiltered(std::u16string_view source, std::u16string& text, bool keep_all)
{
    if (keep_all) {
        text += source;
        return;
    }
    const std::size_t before = text.size();
    bool has_letter = false;
    for (const char16_t unit : source) {
        if (unit >= 0xFB00 && unit <= 0xFEFF) continue;
        const bool is_right_to_left = unit >= 0x0590 && unit <= 0x074F;
        if (is_right_to_left && std::exchange(has_letter, true)) continue;
        text += unit;
    }
    if (text.size() == before && !source.empty()) text += source[0];
}

} // namespace QV::PDF
