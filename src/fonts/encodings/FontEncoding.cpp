#include "fonts/encodings/FontEncoding.h"

#include "base/Unicode.h"
#include "pdf/content/interpreter/GlyphOutlines.h"
#include "system/text/Analysis.h"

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
    return GetGlyphIndex(code) != 0 && (!metrics || metrics->GetWidth(code) != 0) && !IsLeftOut(code);
}

bool CFontEncoding::IsLeftOut(std::uint32_t code)
{
    const ISmartPtr<IFontFile> program = font_.IsEmbedded() ? font_.GetFontProgram(Substitutes::Refused) : nullptr;
    std::u16string text;
    return program && GetUnicode(code, text, true) && IsGlyphEmptied(*program, GetGlyphIndex(code), text);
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

void CFontEncoding::BuildUnicodeToGlyphMap(CharacterGlyphs& map)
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
        while (free_character <= 0xFFFF && map.contains(char16_t(free_character))) ++free_character;
        if (free_character <= 0xFFFF) map[char16_t(free_character++)] = glyph;
    });
}

bool TellsCharacters(std::u16string_view text)
{
    return std::any_of(text.begin(), text.end(), [](char16_t unit) { return unit >= u' ' && unit != 0xFFFD; });
}

char16_t GetCommonForm(char16_t character)
{
    const bool is_space = (character >= 0x2000 && character <= 0x200A) || character == 0xA0 || character == 0x202F ||
                          character == 0x205F || character == 0x3000;
    const bool is_hyphen = character == 0xAD || character == 0x2010 || character == 0x2011;
    return is_space ? u' ' : is_hyphen ? u'-' : u'\0';
}

bool IsGlyphEmptied(const IFontFile& program, std::uint16_t glyph, std::u16string_view text)
{
    // Joiners, fillers and selectors of single scripts, the blank of Braille, and what only holds a place.
    static constexpr std::u16string_view inkless = u"\u034F\u061C\u115F\u1160\u1680\u17B4\u17B5\u180B\u180C\u180D\u180E"
                                                   u"\u180F\u2800\u3164\uFFA0\uFFF9\uFFFA\uFFFB\uFFFC";
    const auto is_blank = [](char16_t unit) {
        return unit == u' ' || GetCommonForm(unit) == u' ' || Text::NeedsNoGlyph(unit) ||
               inkless.find(unit) != inkless.npos;
    };
    return !std::ranges::all_of(text, is_blank) &&
           Content::MakeGlyphOutline(program, glyph, 0, false)->GetPath().verbs.empty();
}

std::uint16_t FindGlyphOfText(const IFontFile& program, std::u16string_view text)
{
    if (text.empty()) return 0;
    std::size_t index = 0;
    const char32_t character = NextCodePoint(text, index);
    const bool is_character = index == text.size();
    std::uint16_t glyph = 0;
    if (!program.HasCMap())
        glyph = program.FindNamedText(text);
    else if (is_character)
        glyph = program.GetGlyphIndex(character);
    const char16_t common = glyph || text.size() != 1 ? u'\0' : GetCommonForm(text[0]);
    return common ? FindGlyphOfText(program, {&common, 1}) : glyph;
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
