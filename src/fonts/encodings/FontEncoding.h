// What simple and composite encodings share.
#pragma once

#include "fonts/Font.h"
#include "fonts/encodings/UnicodeMap.h"

namespace QV::PDF {

class CFontEncoding : public IFontEncoding {
public:
    bool CanEncodeText(std::u16string_view text, const IGlyphMetrics* metrics, bool by_glyph) override;
    bool CheckCodes(std::string_view bytes, const IGlyphMetrics* metrics) override;
    bool HasGlyph(std::uint32_t code, const IGlyphMetrics* metrics) override;
    void BuildUnicodeToGlyphMap(CharacterGlyphs& map) override;
    /// Reads the maps in the font's dictionary again.
    virtual void Refresh();
    /// Calls `visit` for all codes; first for those whose characters keep their place in `BuildUnicodeToGlyphMap`.
    virtual void VisitCodes(const std::function<void(std::uint32_t code)>& visit) = 0;

protected:
    /// The font owns its encoding.
    explicit CFontEncoding(CFont& font);

    CFont& font_;
    /// Null when the font has none.
    ISmartPtr<CUMap> to_unicode_;

private:
    bool IsLeftOut(std::uint32_t code);
};

/// False for a text that a map gives where its writer knew none: nothing, control characters or U+FFFD. Programs do so
/// for ligatures and for fonts made from pictures.
bool TellsCharacters(std::u16string_view text);
/// Appends a text that a map gave. Without `keep_all` it loses presentation forms, and of Arabic and Hebrew letters all
/// but the first; something always stays.
void AppendFiltered(std::u16string_view source, std::u16string& text, bool keep_all);

/// Few fonts have all the spaces and hyphens that documents tell apart; 0 for other characters.
char16_t GetCommonForm(char16_t character);
/// Programs that cut fonts may keep every character, but empty the glyphs that the document doesn't show. `text` is
/// what the glyph stands for: blanks have no outline anyway.
bool IsGlyphEmptied(const IFontFile& program, std::uint16_t glyph, std::u16string_view text);
/// What a program shows for a text that a font without one of its own asks for; 0 for nothing.
std::uint16_t FindGlyphOfText(const IFontFile& program, std::u16string_view text);

} // namespace QV::PDF
