// Programs in the Compact Font Format, alone or as the outlines of an OpenType font.
#pragma once

#include "fonts/programs/CharstringParser.h"
#include "fonts/programs/TTFTables.h"

#include <span>

namespace QV {

/// A list of byte strings, as CFF keeps everything.
class CCFFIndex {
public:
    CCFFIndex() = default;
    /// `offset` 0 means that there is none.
    CCFFIndex(const CFontData& font, std::uint64_t offset);

    std::uint32_t GetCount() const { return count_; }
    /// Empty for what is missing or damaged.
    CFontData Get(std::uint32_t index) const;
    /// Where the next structure starts; 0 when that can't be told.
    std::uint64_t GetEnd() const;

private:
    std::uint64_t GetOffset(std::uint32_t index) const;

    CFontData font_;
    std::uint64_t start_ = 0;
    std::uint32_t count_ = 0;
    std::uint32_t offset_size_ = 0;
};

class CCFFFont final : public CFontFile {
public:
    explicit CCFFFont(const StreamPtr& source, std::uint64_t offset = 0, std::uint32_t length = 0,
                      std::u16string_view name = {});

    /// False when a number in its first dictionary has no digits, which other programs don't forgive.
    bool HasUsualForm() const { return !has_empty_numbers_; }
    /// Its glyphs have numbers of a character collection, not names.
    bool IsCIDKeyed() const { return is_cid_keyed_; }
    /// The CID of a glyph; the glyph itself in fonts that have none.
    std::uint16_t GetCID(std::uint16_t glyph) const;

    bool IsValid() const override { return glyph_count_ != 0; }
    FontKind GetFontKind() const override { return FontKind::CFF; }
    std::u16string GetName() const override;
    std::u16string GetFullName() const override;
    std::uint16_t FindGlyph(std::uint32_t code, std::string_view name, char32_t character) const override;
    std::uint16_t GetGlyphIndex(char32_t code) const override;
    std::uint16_t GetGlyphCount() const override { return glyph_count_; }
    void GetGlyphOutline(std::uint16_t glyph, IGlyphBuilder& builder, double width = 0) const override;
    bool GetGlyphNames(std::set<std::string>& names) const override;
    bool GetBuiltInEncoding(std::array<std::string, 256>& names) const override;
    double GetAdvanceWidth(std::uint16_t glyph) const override;
    void WriteTrueType(IStream& target, const GlyphWidths* widths, const CharacterGlyphs* characters) const override
    {
        WriteOutlinesAsTrueType(*this, target, widths, characters, MakeNameSuffix());
    }

private:
    using GlyphNameMap = std::map<std::string, std::uint16_t, std::less<>>;
    /// What holds for all glyphs, or in CID-keyed fonts for some of them.
    struct FontDict {
        qv_matrix matrix = qv_matrix::Scaling(0.001, 0.001);
        bool has_matrix = false;
        double default_width = 0;
        double nominal_width = 0;
        CCFFIndex subrs;
    };
    class CSubrs;

    void ReadTopDict(const CFontData& dict);
    void SetFontDictValue(std::uint32_t op, std::span<const double> operands, FontDict& result) const;
    void ReadPrivateDict(const CFontData& dict, FontDict& result) const;
    void ReadFontDicts(const CCFFIndex& dicts);
    void ReadCharset(std::uint32_t offset);
    void ReadCIDs(std::uint32_t charset_offset);
    std::array<std::uint16_t, 256> ReadEncoding() const;
    const GlyphNameMap& GetGlyphMap() const;
    std::string_view GetString(std::uint32_t number) const;
    const FontDict& GetFontDict(std::uint16_t glyph) const;

    bool is_cid_keyed_ = false;
    bool has_empty_numbers_ = false;
    CharstringFormat charstring_format_ = CharstringFormat::Type2;
    std::uint16_t glyph_count_ = 0;
    std::uint32_t encoding_offset_ = 0;
    std::uint32_t select_offset_ = 0;
    std::string_view font_name_;
    std::string_view family_name_;
    std::u16string name_;
    CCFFIndex charstrings_, strings_, global_subrs_;
    FontDict top_dict_;
    std::vector<FontDict> font_dicts_;
    /// String number or CID of each glyph.
    std::vector<std::uint16_t> charset_;
    /// Glyph of each CID; empty when they are the same.
    std::vector<std::uint16_t> cids_;
    /// Made when the first name is asked for.
    mutable std::once_flag has_glyph_map_;
    mutable GlyphNameMap glyph_map_;
};

} // namespace QV
