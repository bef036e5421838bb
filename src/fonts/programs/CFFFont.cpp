/*
 * Reads CFF programs: names, strings, subroutines and charstrings lie in indexes, and the
 * constructor finds each of the first four where the one before it ends. A damaged index answers 0
 * as its end, which leaves those behind it empty as well. Outlines and widths both come from
 * running a glyph's charstring with the font dictionary that holds for that glyph.
 */
#include "fonts/programs/CFFFont.h"

#include "base/Unicode.h"
#include "fonts/FontTables.h"

namespace QV {

CCFFIndex::CCFFIndex(const CFontData& font, std::uint64_t offset) : font_(font), start_(offset)
{
    if (offset == 0 || !font.Has(offset, 2)) {
        start_ = 0;
        return;
    }
    count_ = font.Get16(offset);
    offset_size_ = font.Get8(offset + 2);
    // An empty index is just its count, so the offset size matters only when there are entries.
    if (count_ != 0 && (offset_size_ < 1 || offset_size_ > 4)) count_ = 0, start_ = 0;
}

// Entries have big-endian offsets behind a header of 3 bytes. With start 10, two entries and
// offsets of 1 byte, these lie at 13 to 15, and offset 1 means 16, the first byte behind them. 0
// stands for failure.
std::uint64_t CCFFIndex::GetOffset(std::uint32_t index) const
{
    const std::uint64_t position = start_ + 3 + std::uint64_t(index) * offset_size_;
    if (!font_.Has(position, offset_size_)) return 0;
    std::uint32_t offset = 0;
    for (std::uint32_t byte = 0; byte < offset_size_; ++byte) offset = offset << 8 | font_.GetData()[position + byte];
    // Offsets count from the byte before the data.
    return offset ? start_ + 2 + (std::uint64_t(count_) + 1) * offset_size_ + offset : 0;
}

CFontData CCFFIndex::Get(std::uint32_t index) const
{
    if (index >= count_) return {};
    // Reading one entry further is fine even for the last, as there is one offset more than
    // entries.
    const std::uint64_t begin = GetOffset(index), end = GetOffset(index + 1);
    return begin && end > begin ? font_.GetPart(begin, end - begin) : CFontData();
}

std::uint64_t CCFFIndex::GetEnd() const
{
    if (start_ == 0) return 0;
    return count_ ? GetOffset(count_) : start_ + 2;
}

/// Subroutines as the charstrings of one glyph see them.
class CCFFFont::CSubrs final : public IPSSubrs {
public:
    CSubrs(const CCFFFont& font, const FontDict& dict) : font_(font), dict_(dict) {}

    CFontData GetSubr(std::int32_t number, bool is_global) const override
    {
        const CCFFIndex& subrs = is_global ? font_.global_subrs_ : dict_.subrs;
        // Negative numbers wrap around and the bias brings them back: -107 becomes 0 with a bias
        // of 107. What is still too low stays a huge index, for which Get answers nothing.
        std::uint32_t index = std::uint32_t(number);
        // Small numbers take less room, so the format counts from the middle.
        if (font_.charstring_format_ == CharstringFormat::Type2)
            index += subrs.GetCount() < 1240 ? 107 : subrs.GetCount() < 33900 ? 1131 : 32768;
        return subrs.Get(index);
    }
    CFontData GetComponent(std::string_view name) const override
    {
        return font_.charstrings_.Get(font_.FindGlyph(0, name, 0));
    }

private:
    const CCFFFont& font_;
    const FontDict& dict_;
};

CCFFFont::CCFFFont(const StreamPtr& source, std::uint64_t offset, std::uint32_t length, std::u16string_view name)
    : CFontFile(source, offset, length),
      name_(name)
{
    const CFontData& font = GetFontData();
    // Leaving here keeps the glyph count at 0, so IsValid answers false.
    if (font.GetSize() < 4 || font.Get8(0) != 1) return;
    const CCFFIndex names(font, font.Get8(2));
    const CCFFIndex dicts(font, names.GetEnd());
    strings_ = CCFFIndex(font, dicts.GetEnd());
    global_subrs_ = CCFFIndex(font, strings_.GetEnd());
    // A view and not a copy, so it depends on the font's data staying in place.
    font_name_ = names.Get(0).GetBytes();
    ReadTopDict(dicts.Get(0));
}

std::u16string CCFFFont::GetName() const
{
    return name_.empty() ? FromUtf8(family_name_) : name_;
}

std::u16string CCFFFont::GetFullName() const
{
    return name_.empty() ? FromUtf8(font_name_) : name_;
}

std::string_view CCFFFont::GetString(std::uint32_t number) const
{
    if (number < FontTables::CFFStringCount) return FontTables::GetCFFString(std::uint16_t(number));
    return strings_.Get(number - FontTables::CFFStringCount).GetBytes();
}

const CCFFFont::GlyphNameMap& CCFFFont::GetGlyphMap() const
{
    // Here the charset holds CIDs instead of string numbers, so the map stays empty and FindGlyph
    // answers 0.
    if (is_cid_keyed_) return glyph_map_;
    // Const methods may be called from several threads; the map is filled once, before any of them
    // reads it.
    std::call_once(has_glyph_map_, [&] {
        for (std::uint32_t glyph = 0; glyph < charset_.size(); ++glyph) {
            const std::string_view name = GetString(charset_[glyph]);
            // Beyond a charset that is too short, glyphs have no names.
            const bool has_name = !name.empty() && (charset_[glyph] != 0 || glyph == 0);
            // When two glyphs share a name, the later one wins.
            if (has_name) glyph_map_[std::string(name)] = std::uint16_t(glyph);
        }
    });
    return glyph_map_;
}

std::uint16_t CCFFFont::FindGlyph(std::uint32_t, std::string_view name, char32_t) const
{
    const GlyphNameMap& map = GetGlyphMap();
    const auto found = map.find(name);
    return found == map.end() ? 0 : found->second;
}

std::uint16_t CCFFFont::GetGlyphIndex(char32_t code) const
{
    // Without a table the code itself is the glyph, cut to 16 bits.
    if (cids_.empty()) return std::uint16_t(code);
    return code < cids_.size() ? cids_[code] : std::uint16_t(0);
}

std::uint16_t CCFFFont::GetCID(std::uint16_t glyph) const
{
    return !cids_.empty() && glyph < charset_.size() ? charset_[glyph] : glyph;
}

bool CCFFFont::GetGlyphNames(std::set<std::string>& names) const
{
    if (is_cid_keyed_) return false;
    for (const auto& [name, glyph] : GetGlyphMap()) names.insert(name);
    return true;
}

const CCFFFont::FontDict& CCFFFont::GetFontDict(std::uint16_t glyph) const
{
    if (font_dicts_.empty() || select_offset_ == 0) return top_dict_;
    const CFontData select = GetFontData().GetPart(select_offset_);
    std::uint32_t chosen = 0;
    if (select.Get8(0) == 0) {
        chosen = select.Get8(1u + glyph);
    } else if (select.Get8(0) == 3) {
        std::uint32_t first = 0, last = select.Get16(1);
        // The last range that starts at the glyph or before it.
        while (first < last) {
            const std::uint32_t middle = (first + last) / 2;
            if (select.Get16(3 + 3 * middle) <= glyph)
                first = middle + 1;
            else
                last = middle;
        }
        // Ranges take 3 bytes, the first glyph and then the dictionary, from byte 3 on. For starts
        // 0, 10 and 20 and glyph 15 the search ends at 2, so range 1 counts and its dictionary is
        // byte 8.
        if (first > 0) chosen = select.Get8(3 + 3 * (first - 1) + 2);
    }
    return chosen < font_dicts_.size() ? font_dicts_[chosen] : top_dict_;
}

void CCFFFont::GetGlyphOutline(std::uint16_t glyph, IGlyphBuilder& builder, double) const
{
    const CFontData charstring = charstrings_.Get(glyph);
    // The builder isn't called at all for a glyph without a charstring.
    if (charstring.IsEmpty()) return;
    const FontDict& dict = GetFontDict(glyph);
    const CSubrs subrs(*this, dict);
    builder.BeginGlyph(glyph);
    CCharstringParser parser(charstring_format_, &builder, dict.matrix, subrs);
    parser.Run(charstring);
    builder.EndGlyph();
}

double CCFFFont::GetAdvanceWidth(std::uint16_t glyph) const
{
    const CFontData charstring = charstrings_.Get(glyph);
    if (charstring.IsEmpty()) return 0;
    const FontDict& dict = GetFontDict(glyph);
    const CSubrs subrs(*this, dict);
    // No builder: the charstring runs only for its width.
    CCharstringParser parser(charstring_format_, nullptr, dict.matrix, subrs);
    parser.Run(charstring);
    double width = parser.GetWidth().value_or(0);
    // Type 2 charstrings give the width as a difference: 20 with a nominal width of 500 makes 520.
    // One that says nothing has the default width.
    if (charstring_format_ == CharstringFormat::Type2)
        width = parser.GetWidth() ? width + dict.nominal_width : dict.default_width;
    qv_point advance(std::fabs(width), 0);
    // The matrix turns font units into em: with the usual 0.001, 520 becomes 0.52.
    dict.matrix.TransformVectors(&advance, 1);
    return advance.GetLength();
}

} // namespace QV
