#include "fonts/embedding/CodeNames.h"

#include "base/Ascii.h"

namespace QV::PDF {

namespace {

/// The character that all readers take a name for; 0 for names that they may understand in different ways.
char16_t GetPlainCharacter(std::string_view name)
{
    const bool is_number = name.size() == 7 && name.starts_with("uni");
    const std::u16string text =
        is_number ? FontTables::GetGlyphNameText(name) : std::u16string(FontTables::FindAdobeGlyph(name));
    return text.size() == 1 ? text[0] : u'\0';
}

std::string MakeUniName(char16_t character)
{
    std::string name = "uni";
    Ascii::AppendHex(name, character, 4);
    return name;
}

/// Gives characters to codes, one glyph to each character.
class CCharacterNames {
public:
    CCharacterNames(CSimpleFontEncoding& encoding, const GlyphSet* glyphs) : encoding_(encoding), glyphs_(glyphs) {}

    CodeNames Run()
    {
        // Codes with good names come first, so that others can't take their characters.
        for (std::uint32_t code = 0; code < 256; ++code) {
            result_.names[code] = encoding_.GetGlyphName(code);
            const std::uint16_t glyph = encoding_.GetGlyphIndex(code);
            const bool is_shown = glyph && (!glyphs_ || glyphs_->contains(glyph));
            is_done_[code] = !is_shown || TryName(code, glyph, encoding_.GetGlyphName(code)) ||
                             // Which a few characters of the Macintosh lack in the encoding of that name.
                             (encoding_.GetGlyphName(code) == ".notdef" &&
                              TryName(code, glyph, FontTables::GetMacRomanName(std::uint8_t(code))));
        }
        for (std::uint32_t code = 0; code < 256; ++code)
            if (!is_done_[code]) FindName(code, encoding_.GetGlyphIndex(code));
        return std::move(result_);
    }

private:
    bool TryName(std::uint32_t code, std::uint16_t glyph, std::string_view name)
    {
        const char16_t character = GetPlainCharacter(name);
        // Some fonts draw a hyphen twice, and both codes are called so.
        const std::u16string text = GetText(code);
        const bool is_variant = character && text.size() == 1 && GetCommonForm(text[0]) == character;
        if (!TryCharacter(glyph, character) && !is_variant) return false;
        result_.names[code] = name;
        return true;
    }
    std::u16string GetText(std::uint32_t code) const
    {
        std::u16string text;
        encoding_.GetUnicode(code, text, true);
        return text;
    }
    bool TryCharacter(std::uint16_t glyph, char16_t character)
    {
        return character && result_.characters.try_emplace(character, glyph).first->second == glyph;
    }
    void FindName(std::uint32_t code, std::uint16_t glyph)
    {
        const std::u16string text = GetText(code);
        char16_t character = text.size() == 1 && text[0] > u' ' ? text[0] : u'\0';
        while (!TryCharacter(glyph, character)) character = next_private_++;
        result_.names[code] = MakeUniName(character);
    }

    CSimpleFontEncoding& encoding_;
    const GlyphSet* glyphs_;
    CodeNames result_;
    std::bitset<256> is_done_;
    char16_t next_private_ = 0xE000;
};

} // namespace

CodeNames NameCodesByGlyphs(CSimpleFontEncoding& encoding, const IFontFile& program)
{
    CodeNames result;
    std::map<std::uint16_t, std::string> known;
    for (std::uint32_t code = 0; code < 256; ++code) {
        const std::string_view name = encoding.GetGlyphName(code);
        result.names[code] = name;
        const std::uint16_t glyph = encoding.GetGlyphIndex(code);
        if (program.FindGlyph(code, name, 0) == glyph) continue;
        if (known.empty()) {
            std::set<std::string> names;
            program.GetGlyphNames(names);
            for (const std::string& own : names) known.try_emplace(program.FindGlyph(0, own, 0), own);
        }
        const auto found = known.find(glyph);
        result.names[code] = found == known.end() ? ".notdef" : found->second;
    }
    return result;
}

CodeNames NameCodesByCharacters(CSimpleFontEncoding& encoding, const GlyphSet* glyphs)
{
    return CCharacterNames(encoding, glyphs).Run();
}

} // namespace QV::PDF
