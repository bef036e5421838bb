/*
 * Reads a TrueType or OpenType program, or one face of a collection, and keeps its metrics as
 * fractions of the em. The constructor does all the reading, in an order that matters: the
 * directory, the glyph count, then "head", whose units divide what "hhea" and "OS/2" say. A glyph
 * count of zero marks the font as unusable and ends the reading early. The methods behind it
 * answer from the fields and table views kept here.
 */
#include "fonts/programs/TrueTypeFont.h"

#include "base/Unicode.h"

namespace QV {

/// A file that lost bytes on its way keeps its directory, but every table is shifted: a substitute shows more.
static bool IsGarbage(const CFontData& head)
{
    // All three signs must meet: a table of full length, a wrong magic number and impossible
    // units. A wrong magic number alone doesn't condemn a font.
    constexpr std::uint32_t magic = 0x5F0F3CF5;
    const std::uint16_t units_per_em = head.Get16(18);
    return head.GetSize() >= 54 && head.Get32(12) != magic && (units_per_em < 16 || units_per_em > 16384);
}

CTrueTypeFont::CTrueTypeFont(const StreamPtr& source, const TrueTypeOptions& options, std::uint64_t offset,
                             std::uint32_t length)
    : CFontFile(source, offset, length),
      name_(options.name),
      lookup_by_code_(options.lookup_by_code),
      prefers_names_(options.prefers_names),
      is_from_document_(options.is_from_document)
{
    face_count_ = tables_.Parse(GetFontData(), face_, options.face);
    const CFontData maxp = tables_.Get(MakeTag("maxp"));
    // Six bytes reach just past the count, so the short "maxp" of CFF fonts will do too.
    if (maxp.GetSize() >= 6) glyph_count_ = maxp.Get16(4);
    if (glyph_count_ == 0) return;
    const CFontData head = tables_.Get(MakeTag("head"));
    if (IsGarbage(head)) {
        // This makes `IsValid` false.
        glyph_count_ = 0;
        return;
    }

    ReadHead(head);
    ReadHorizontalHeader(tables_.Get(MakeTag("hhea")));
    loca_ = tables_.Get(MakeTag("loca"));
    glyf_ = tables_.Get(MakeTag("glyf"));
    hmtx_ = tables_.Get(MakeTag("hmtx"));
    if (const CFontData cff = tables_.Get(MakeTag("CFF ")); !cff.IsEmpty()) {
        // The table is a view into the font's bytes, so the distance between the pointers is its
        // place in them. The stream needs the font's own offset on top.
        const std::uint64_t position = std::uint64_t(cff.GetData() - GetFontData().GetData());
        cff_ = MakeRef<CCFFFont>(GetSourceStream(), GetFontOffset() + position, std::uint32_t(cff.GetSize()));
        // Without it the font counts as plain TrueType, and lookups go by its maps and "post".
        if (!cff_->IsValid()) cff_ = nullptr;
    }

    const CFontData cmap = tables_.Get(MakeTag("cmap"));
    // The map with 32-bit codes goes first, since the other one ends at U+FFFF.
    unicode_map_ = CTTFCharacterMap(cmap, 3, 10);
    if (unicode_map_.IsEmpty()) unicode_map_ = CTTFCharacterMap(cmap, 3, 1);
    // Fonts made on a Macintosh may have these alone.
    for (const std::uint16_t encoding : {4, 3, 1, 0, 2})
        if (unicode_map_.IsEmpty()) unicode_map_ = CTTFCharacterMap(cmap, 0, encoding);
    symbol_map_ = CTTFCharacterMap(cmap, 3, 0);
    mac_map_ = CTTFCharacterMap(cmap, 1, 0);

    const CFontData post = tables_.Get(MakeTag("post"));
    // A fixed-point number with 16 bits of fraction: 0xFFF40000 gives -12 degrees.
    if (post.GetSize() >= 32) italic_angle_ = post.GetSigned32(4) / 65536.0;
    // Has to follow "hhea", whose ascent, descent and line gap it replaces.
    ReadOS2(tables_.Get(MakeTag("OS/2")));
    ReadGlyphRemap(tables_.Get(MakeTag("dttf")));
}

void CTrueTypeFont::ReadHead(const CFontData& head)
{
    if (head.GetSize() < 54) return;
    has_long_offsets_ = head.Get16(50) != 0;
    // Zero would become a divisor, so the default stays instead.
    if (const std::uint16_t units = head.Get16(18)) units_per_em_ = units;
    const double em = units_per_em_;
    const double left = head.GetSigned16(36) / em, bottom = head.GetSigned16(38) / em;
    // The table has corners, the rectangle a size: with 1000 units, edges at -200 and 1000 give
    // left -0.2 and width 1.2.
    bbox_ = {left, bottom, head.GetSigned16(40) / em - left, head.GetSigned16(42) / em - bottom};
}

void CTrueTypeFont::ReadHorizontalHeader(const CFontData& hhea)
{
    if (hhea.GetSize() < 36) return;
    metric_count_ = hhea.Get16(34);
    const double em = units_per_em_;
    ascent_ = hhea.GetSigned16(4) / em;
    descent_ = hhea.GetSigned16(6) / em;
    line_gap_ = hhea.GetSigned16(8) / em;
}

void CTrueTypeFont::ReadOS2(const CFontData& os2)
{
    if (os2.GetSize() < 78) return;
    width_class_ = os2.Get16(6);
    is_italic_ = os2.Get16(62) & 1;
    // Without these two heights the values of "hhea" stand, and weight, average width and
    // strikeout keep their defaults.
    if (os2.Get16(74) == 0 || os2.Get16(76) == 0) return;
    const double em = units_per_em_;
    weight_ = os2.Get16(4);
    ascent_ = os2.Get16(74) / em;
    descent_ = os2.Get16(76) / em;
    line_gap_ = os2.GetSigned16(72) / em;
    average_width_ = os2.GetSigned16(2) / em;
    strikeout_position_ = os2.GetSigned16(28) / em;
    strikeout_thickness_ = os2.GetSigned16(26) / em;
}

void CTrueTypeFont::ReadGlyphRemap(const CFontData& remap)
{
    const std::uint32_t count = remap.Get16(16);
    if (remap.Get16(12) != 1 || !remap.Has(18, 2 * count)) return;
    // The table gives the full font's number for each glyph here, and the map turns this round: 57
    // in entry 3 leads from 57 to 3.
    for (std::uint32_t glyph = 0; glyph < count; ++glyph)
        glyph_remap_[remap.Get16(18 + 2 * glyph)] = std::uint16_t(glyph);
}

std::uint16_t CTrueTypeFont::Remap(std::uint16_t glyph) const
{
    if (glyph_remap_.empty()) return glyph;
    const auto found = glyph_remap_.find(glyph);
    // Numbers that the table doesn't list pass unchanged.
    return found == glyph_remap_.end() ? glyph : found->second;
}

void CTrueTypeFont::RemapGlyphs(std::span<std::uint16_t> glyphs) const
{
    for (std::uint16_t& glyph : glyphs) glyph = Remap(glyph);
}

std::u16string CTrueTypeFont::GetName() const
{
    return name_.empty() ? ReadNameString(tables_.Get(MakeTag("name")), 1) : name_;
}

std::u16string CTrueTypeFont::GetFullName() const
{
    if (!name_.empty()) return name_;
    const CFontData names = tables_.Get(MakeTag("name"));
    std::u16string name = ReadNameString(names, 6);
    if (name.empty()) {
        name = ReadNameString(names, 4);
        // Entry 6 is the PostScript name, which has no spaces, so the full name in its place loses
        // them too.
        std::erase(name, u' ');
    }
    return name;
}

// The faces of a collection share their bytes.
std::string CTrueTypeFont::GetDigest() const
{
    return face_count_ > 1 ? CFontFile::GetDigest() + std::to_string(face_) : CFontFile::GetDigest();
}

// Glyphs beyond the records are as wide as the last one.
std::uint16_t CTrueTypeFont::GetAdvanceUnits(std::uint16_t glyph) const
{
    // A record has 4 bytes: with 3 records, glyph 10 reads at offset 8. The test for zero also
    // keeps the subtraction from wrapping.
    return metric_count_ ? hmtx_.Get16(4 * std::min<std::uint32_t>(glyph, metric_count_ - 1u)) : std::uint16_t(0);
}

double CTrueTypeFont::GetAdvanceWidth(std::uint16_t glyph) const
{
    return GetAdvanceUnits(glyph) / double(units_per_em_);
}

std::uint32_t CTrueTypeFont::CountMappedCodes(std::u16string_view text) const
{
    std::uint32_t count = 0;
    // `NextCodePoint` moves the index on, so the loop has no step of its own.
    for (std::size_t index = 0; index < text.size();) count += GetGlyphIndex(NextCodePoint(text, index)) != 0;
    return count;
}

void CTrueTypeFont::GetUnicodeRanges(std::vector<char32_t>& ranges) const
{
    unicode_map_.GetRanges(ranges);
    if (ranges.empty()) ranges = {0, 0xFFFF};
}

} // namespace QV
