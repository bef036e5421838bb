// Writing TrueType fonts: whole under new names, or cut to some of their glyphs.
#include "base/Numbers.h"
#include "fonts/programs/TTFTables.h"
#include "fonts/programs/TrueTypeComponents.h"
#include "fonts/programs/TrueTypeFont.h"

namespace QV {

void CTrueTypeFont::WriteTrueType(IStream& target, const GlyphWidths*, const CharacterGlyphs* characters) const
{
    // The file goes out unchanged if it is no document's font, has one face and no characters are
    // to be set; otherwise a changed copy of the tables is written.
    if (!is_from_document_ && !characters && face_count_ == 1) return WriteProgram(target);
    CTTFTableSet tables = tables_;
    const std::u16string suffix = MakeNameSuffix();
    const std::u16string family = GetName(), full_name = GetFullName();
    tables.Set(MakeTag("name"), MakeNameTable((family.empty() ? u"qv" : family) + suffix,
                                              (full_name.empty() ? u"qv" : full_name) + suffix));
    constexpr std::uint32_t may_be_embedded = 0x000C;
    if (tables.Get(MakeTag("OS/2")).GetSize() >= 78)
        SetTableValue(tables.Edit(MakeTag("OS/2")), 8, may_be_embedded);
    else
        tables.Set(MakeTag("OS/2"), MakeOS2Table(tables.Get(MakeTag("head"))));
    // A font without any cmap gets an empty one rather than no table.
    if (characters)
        tables.Set(MakeTag("cmap"), MakeUnicodeCMap(*characters, glyph_count_));
    else if (!HasCMap())
        tables.Set(MakeTag("cmap"), MakeUnicodeCMap({}, 0));
    tables.Write(target);
}

// The caller must go by the numbers returned: with glyphs 0, 5 and 9 kept, 9 becomes 2. A CFF
// font, or one without glyf or loca, keeps all its glyphs.
GlyphNumbers CTrueTypeFont::WriteSubset(IStream& target, const GlyphSet* glyphs, const GlyphWidths* widths,
                                        const CharacterGlyphs* characters) const
{
    CTTFTableSet tables = tables_;
    tables.KeepOnly({MakeTag("head"), MakeTag("hhea"), MakeTag("loca"), MakeTag("maxp"), MakeTag("cvt "),
                     MakeTag("prep"), MakeTag("glyf"), MakeTag("CFF "), MakeTag("hmtx"), MakeTag("fpgm"),
                     MakeTag("cmap"), MakeTag("post")});
    const bool is_cut = glyphs && !cff_ && !loca_.IsEmpty() && !glyf_.IsEmpty();
    const std::vector<std::uint16_t> kept = ListKeptGlyphs(is_cut ? glyphs : nullptr);
    const GlyphNumbers numbers = is_cut ? GlyphNumbers(kept) : GlyphNumbers();
    if (is_cut) {
        WriteGlyphs(kept, numbers, tables);
        // Without it glyphs that are found by name only would be lost; a cut font has no names.
        tables.Remove(MakeTag("post"));
    }
    // The hmtx table goes by glyph number, so a cut font needs a new one even when no widths are
    // given.
    if (is_cut || widths) WriteMetrics(kept, widths, tables);
    if (is_cut || characters) {
        CharacterGlyphs codes;
        if (HasCMap())
            ForEachCharacter(*this, [&](char16_t code, std::uint16_t glyph) {
                // Number 0 means that the glyph was dropped, and its character goes too. The hint
                // can only save a search; the order of the codes doesn't depend on it.
                if (const std::uint16_t number = numbers.Get(glyph)) codes.emplace_hint(codes.end(), code, number);
            });
        // Set after the font's own codes, so these win where both have the same character.
        for (const auto& [code, glyph] : characters ? *characters : CharacterGlyphs()) codes[code] = numbers.Get(glyph);
        tables.Set(MakeTag("cmap"), MakeUnicodeCMap(codes, std::uint32_t(kept.size())));
    }
    tables.Write(target);
    return numbers;
}

void CTrueTypeFont::WriteWithGlyphs(IStream& target, const GlyphSet& glyphs, const GlyphWidths& widths) const
{
    // Glyph numbers stay as they are: glyphs outside the set lose their outlines but not their
    // places. A CFF font has its outlines elsewhere, so it is written whole.
    if (cff_ || loca_.IsEmpty() || glyf_.IsEmpty()) return WriteProgram(target);
    CTTFTableSet tables = tables_;
    tables.KeepOnly({MakeTag("head"), MakeTag("hhea"), MakeTag("loca"), MakeTag("maxp"), MakeTag("cvt "),
                     MakeTag("prep"), MakeTag("glyf"), MakeTag("hmtx"), MakeTag("fpgm"), MakeTag("cmap"),
                     MakeTag("post"), MakeTag("name"), MakeTag("OS/2")});
    // The names of all glyphs would take more room than the few that show.
    std::vector<std::uint8_t>& names = tables.Edit(MakeTag("post"));
    names.resize(32);
    SetTableValue(names, 0, 3);
    // `shown` also has glyph 0 and the components of the set, and is in ascending order, as the
    // binary search in `WriteGlyphs` needs.
    const std::vector<std::uint16_t> shown = ListKeptGlyphs(&glyphs), all = ListKeptGlyphs(nullptr);
    WriteGlyphs(all, {}, tables, &shown);
    WriteMetrics(all, &widths, tables);
    tables.Write(target);
}

// The glyphs asked for, those that they are composed of, and glyph 0, in their order; all without a set.
std::vector<std::uint16_t> CTrueTypeFont::ListKeptGlyphs(const GlyphSet* glyphs) const
{
    // Without a set all are marked from the start, so `keep` adds nothing and no components are
    // followed.
    std::vector<bool> is_kept(glyph_count_, !glyphs);
    std::vector<std::uint16_t> pending;
    const auto keep = [&](std::uint16_t glyph) {
        if (glyph >= glyph_count_ || is_kept[glyph]) return;
        // Marked before it is queued, so a glyph is queued once at most, and components that refer
        // back to it end there.
        is_kept[glyph] = true;
        pending.push_back(glyph);
    };
    keep(0);
    // Real glyphs have a few components each.
    CStepBudget components(100 * std::uint64_t(glyph_count_));
    if (glyphs)
        for (const std::uint16_t glyph : *glyphs) keep(glyph);
    while (!pending.empty()) {
        const CFontData data = GetGlyphData(pending.back());
        pending.pop_back();
        for (CComponentReader component(data); component.Next() && components.TryTake();) keep(component.GetGlyph());
    }

    std::vector<std::uint16_t> kept;
    for (std::uint32_t glyph = 0; glyph < glyph_count_; ++glyph)
        if (is_kept[glyph]) kept.push_back(std::uint16_t(glyph));
    return kept;
}

/// Where glyphs begin, in the order of the table.
std::vector<const std::uint8_t*> CTrueTypeFont::ListGlyphStarts() const
{
    std::vector<const std::uint8_t*> starts;
    for (std::uint32_t glyph = 0; glyph < glyph_count_; ++glyph)
        if (const CFontData data = GetGlyphData(std::uint16_t(glyph)); !data.IsEmpty())
            starts.push_back(data.GetData());
    std::sort(starts.begin(), starts.end());
    return starts;
}

void CTrueTypeFont::WriteGlyphs(std::span<const std::uint16_t> kept, const GlyphNumbers& numbers, CTTFTableSet& tables,
                                const std::vector<std::uint16_t>* shown) const
{
    CFontDataWriter glyf, loca;
    // A damaged font may give the whole table to each of its glyphs.
    CStepBudget bytes(4 * std::uint64_t(glyf_.GetSize()));
    const std::vector<const std::uint8_t*> starts = ListGlyphStarts();
    const std::uint8_t* const end = glyf_.GetData() + glyf_.GetSize();
    for (const std::uint16_t glyph : kept) {
        loca.Put32(std::uint32_t(glyf.GetSize()));
        // With starts at 0, 100 and 300 in a table of 500 bytes, a glyph at 100 that runs to the
        // end is cut to 200 bytes; the one at 300 has no next start and keeps its size.
        CFontData data = GetGlyphData(glyph);
        // Glyphs out of order seem to go on to the end of all.
        if (data.GetData() + data.GetSize() == end)
            if (const auto next = std::upper_bound(starts.begin(), starts.end(), data.GetData()); next != starts.end())
                data = data.GetPart(0, std::size_t(*next - data.GetData()));
        const bool is_shown = !shown || std::binary_search(shown->begin(), shown->end(), glyph);
        // An emptied glyph still has its loca entry, equal to the next, so the numbers behind it
        // don't shift.
        if (!is_shown || !bytes.TryTake(data.GetSize())) data = {};
        const std::size_t start = glyf.GetSize();
        glyf.PutBytes(data);
        // Components are read from the source and renumbered in the copy just made; `start` is
        // where that copy begins.
        for (CComponentReader component(data); component.Next();)
            glyf.Set16(start + component.GetGlyphOffset(), numbers.Get(component.GetGlyph()));
        // Pads to a multiple of 4: after 30 bytes, -30 & 3 gives 2.
        glyf.PutZeros(-glyf.GetSize() & 3);
    }
    // One entry more than there are glyphs, as the end of a glyph is the start of the next.
    loca.Put32(std::uint32_t(glyf.GetSize()));
    SetGlyphs(tables, std::move(glyf), std::move(loca));
}

void CTrueTypeFont::WriteMetrics(std::span<const std::uint16_t> kept, const GlyphWidths* widths,
                                 CTTFTableSet& tables) const
{
    std::vector<GlyphMetric> metrics;
    for (const std::uint16_t glyph : kept) {
        GlyphMetric metric{GetAdvanceUnits(glyph), GetBearing(glyph)};
        // Widths are in em: 0.5 with 2048 units per em gives an advance of 1024. The bearing
        // stays.
        if (widths)
            if (const auto found = widths->find(glyph); found != widths->end())
                metric.advance = ClampTo<std::uint16_t>(std::round(found->second * units_per_em_));
        metrics.push_back(metric);
    }
    SetHorizontalMetrics(tables, metrics);
}

std::int16_t CTrueTypeFont::GetBearing(std::uint16_t glyph) const
{
    // The first `metric_count_` glyphs have advance and bearing, 4 bytes; those behind have a
    // bearing alone. With 3 such metrics glyph 1 is at byte 6 and glyph 5 at 12 + 2 * 2 = 16.
    const std::uint32_t offset =
        glyph < metric_count_ ? 4u * glyph + 2 : 4u * metric_count_ + 2u * (glyph - metric_count_);
    // Other programs move a glyph to its bearing, so where there is none it must be the glyph's own edge.
    return hmtx_.Has(offset, 2) ? hmtx_.GetSigned16(offset) : GetGlyphData(glyph).GetSigned16(2);
}

} // namespace QV
