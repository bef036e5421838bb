// Encodings of fonts with one byte a code.
#pragma once

#include "fonts/FontTables.h"
#include "fonts/encodings/FontEncoding.h"

#include <bitset>

namespace QV::PDF {

class CSimpleFontEncoding final : public CFontEncoding {
public:
    explicit CSimpleFontEncoding(CFont& font);

    /// ".notdef" for a code without a glyph.
    std::string_view GetGlyphName(std::uint32_t code) const
    {
        return code < 256 ? std::string_view(names_[code]) : ".notdef";
    }

    std::optional<std::uint32_t> NextCode(std::string_view& bytes) const override;
    bool GetUnicode(std::uint32_t code, std::u16string& text, bool keep_all) const override;
    std::uint16_t GetGlyphIndex(std::uint32_t code) override;
    /// Of fonts whose glyphs are drawings, too.
    bool HasGlyph(std::uint32_t code, const IGlyphMetrics* metrics) override;
    EncodedCode FindCode(std::uint16_t value, bool by_glyph) override;
    bool EncodeText(std::u16string_view text, std::string& bytes, bool by_glyph) override;
    void CollectGlyphWidths(GlyphWidths& widths, const IGlyphMetrics& metrics) override;
    void ResetGlyphCache() override;
    void Refresh() override;
    void VisitCodes(const std::function<void(std::uint32_t)>& visit) override;

private:
    void ReadNames();
    void ReadBase();
    void UseTable(FontTables::Encoding table);
    void UseIdentity();
    bool UseBuiltIn();
    void ReadDifferences(const IArray& differences);
    bool HasLetterCodes() const;
    std::array<std::u16string, 256> GetSureTexts() const;
    bool FindMappedText(std::uint32_t code, std::u16string& text) const;
    std::uint16_t FindGlyph(std::uint32_t code) const;
    std::uint16_t FindSubstituteGlyph(std::uint32_t code) const;
    bool IsDingbats() const { return font_.GetName() == u"ZapfDingbats"; }

    std::array<std::string, 256> names_;
    std::array<std::u16string, 256> texts_;
    /// The name is none that stands for a character, so the text is still that of the base.
    std::bitset<256> has_foreign_text_;
    /// The program that the glyphs below belong to; fetched when the first one is asked for.
    ISmartPtr<IFontFile> program_;
    bool has_looked_for_program_ = false;
    std::array<std::uint16_t, 256> glyphs_{};
    std::bitset<256> known_glyphs_;
};

} // namespace QV::PDF
