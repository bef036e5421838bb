// Tables of TrueType fonts that are written anew.
#pragma once

#include "fonts/programs/TTFTableSet.h"

#include <span>

namespace QV {

/// Most significant byte first.
class CFontDataWriter {
public:
    void Put8(std::uint32_t value) { bytes_.push_back(std::uint8_t(value)); }
    void Put16(std::uint32_t value) { Put8(value >> 8), Put8(value); }
    void Put32(std::uint32_t value) { Put16(value >> 16), Put16(value); }
    void PutZeros(std::size_t count) { bytes_.resize(bytes_.size() + count); }
    void PutBytes(const CFontData& data)
    {
        bytes_.insert(bytes_.end(), data.GetData(), data.GetData() + data.GetSize());
    }
    void Set16(std::size_t offset, std::uint32_t value)
    {
        bytes_[offset] = std::uint8_t(value >> 8);
        bytes_[offset + 1] = std::uint8_t(value);
    }

    std::size_t GetSize() const { return bytes_.size(); }
    std::vector<std::uint8_t> Take() { return std::move(bytes_); }

private:
    std::vector<std::uint8_t> bytes_;
};

/// Overwrites 16 bits of a table; nothing happens beyond its end.
void SetTableValue(std::vector<std::uint8_t>& table, std::size_t offset, std::uint32_t value);

/// The outlines of all glyphs, and where each of them begins, 32 bits a place, with the end behind the last one.
void SetGlyphs(CTTFTableSet& tables, CFontDataWriter&& outlines, CFontDataWriter&& places);

/// One glyph's entry of "hmtx", in the font's units.
struct GlyphMetric {
    std::uint16_t advance;
    std::int16_t bearing;
};
/// Every glyph gets a full record, which "hhea" then counts.
void SetHorizontalMetrics(CTTFTableSet& tables, std::span<const GlyphMetric> metrics);

std::vector<std::uint8_t> MakeNameTable(std::u16string_view family, std::u16string_view full_name);
/// With what "head" says about height and style.
std::vector<std::uint8_t> MakeOS2Table(const CFontData& head);
/// A character map for Unicode. Codes without a glyph below `glyph_count` are left out.
std::vector<std::uint8_t> MakeUnicodeCMap(const CharacterGlyphs& codes, std::uint32_t glyph_count);

/// Draws every glyph of a program of any kind into a TrueType font with the same glyph numbers. `widths` replace
/// advances; `characters` become its character map. With `glyphs` only these are drawn, and the others empty.
void WriteOutlinesAsTrueType(const IFontFile& font, IStream& target, const GlyphWidths* widths,
                             const CharacterGlyphs* characters, std::u16string_view name_suffix,
                             const GlyphSet* glyphs = nullptr);

} // namespace QV
