/*
 * Builds the tables that a written font needs and puts a table set together as a file. The Make
 * functions return finished bytes for CTTFTableSet::Set(), while SetGlyphs() and
 * SetHorizontalMetrics() also correct the counts and formats in "head", "maxp" and "hhea" that
 * have to agree with the data. Write() lays out the directory and the tables and computes the
 * checksums last. All numbers are big-endian, and offsets are those of the OpenType format.
 */
#include "fonts/programs/TTFTables.h"

#include "system/CodePages.h"

#include <bit>

namespace QV {

namespace {

// Adds big-endian words of 32 bits and lets the sum wrap. A last word that is cut short counts as
// if filled with zeros: of 5 bytes, the fifth is shifted by 24 bits.
std::uint32_t GetChecksum(const CFontData& data)
{
    std::uint32_t sum = 0;
    const std::size_t whole = data.GetSize() / 4 * 4;
    for (std::size_t offset = 0; offset < whole; offset += 4) sum += data.Get32(offset);
    for (std::size_t offset = whole; offset < data.GetSize(); ++offset)
        sum += std::uint32_t(data.Get8(offset)) << (24 - 8 * (offset - whole));
    return sum;
}

constexpr std::uint32_t FileChecksum = 0xB1B0AFBA;
constexpr std::size_t AdjustmentOffset = 8;

} // namespace

// Writes the low 16 bits and drops the rest, so a 32-bit value takes two calls. A place outside
// the table is skipped, which leaves tables that are too short unchanged.
void SetTableValue(std::vector<std::uint8_t>& table, std::size_t offset, std::uint32_t value)
{
    if (offset + 2 > table.size()) return;
    table[offset] = std::uint8_t(value >> 8);
    table[offset + 1] = std::uint8_t(value);
}

// `places` holds 32-bit offsets, one more than there are glyphs: 12 bytes mean 2 glyphs. It must
// have at least one entry, or the count would wrap. The count is taken before Take() hands the
// bytes over.
void SetGlyphs(CTTFTableSet& tables, CFontDataWriter&& outlines, CFontDataWriter&& places)
{
    constexpr std::uint32_t long_places = 1;
    SetTableValue(tables.Edit(MakeTag("head")), 50, long_places);
    SetTableValue(tables.Edit(MakeTag("maxp")), 4, std::uint32_t(places.GetSize() / 4 - 1));
    tables.Set(MakeTag("glyf"), outlines.Take());
    tables.Set(MakeTag("loca"), places.Take());
}

void CTTFTableSet::Write(IStream& target) const
{
    const std::uint32_t count = std::uint32_t(tables_.size());
    const std::uint32_t power = count ? std::bit_floor(count) : 0;
    CFontDataWriter file;
    file.Put32(Has(MakeTag("CFF ")) ? MakeTag("OTTO") : 0x00010000);
    file.Put16(count);
    // The next three values help a binary search over the records of 16 bytes: 10 tables give 16 *
    // 8 = 128, log2(8) = 3 and 16 * (10 - 8) = 32.
    file.Put16(16 * power);
    file.Put16(power ? std::uint32_t(std::bit_width(power)) - 1 : 0);
    file.Put16(16 * (count - power));

    // The adjustment in "head" makes the sum over the whole file a fixed one; it counts as 0 itself.
    std::map<std::uint32_t, std::vector<std::uint8_t>> changed;
    // Tables start right behind the directory, which has 12 bytes and 16 for each table.
    std::uint32_t offset = 12 + 16 * count;
    std::uint32_t sum = 0;
    // The map yields the tags in ascending order, as the directory requires. The second loop below
    // must go the same way, or the offsets would point to the wrong tables.
    for (const auto& [tag, table] : tables_) {
        CFontData data = table.GetData();
        if (tag == MakeTag("head") && data.GetSize() >= AdjustmentOffset + 4) {
            // Works on a copy, since the set itself is const and must not change.
            std::vector<std::uint8_t>& head = changed[tag];
            head.assign(data.GetData(), data.GetData() + data.GetSize());
            std::fill_n(head.begin() + AdjustmentOffset, 4, 0);
            data = CFontData(head.data(), head.size());
        }
        const std::uint32_t checksum = GetChecksum(data);
        file.Put32(tag);
        file.Put32(checksum);
        file.Put32(offset);
        file.Put32(std::uint32_t(data.GetSize()));
        sum += checksum;
        // The directory states the true length, but the next table starts at a multiple of four:
        // behind 54 bytes it is 56 further on.
        offset += (std::uint32_t(data.GetSize()) + 3) / 4 * 4;
    }
    const std::vector<std::uint8_t> directory = file.Take();
    // The directory can be summed only now that it holds the checksums of all tables. The
    // subtraction may wrap, as the sums do.
    const std::uint32_t adjustment = FileChecksum - sum - GetChecksum({directory.data(), directory.size()});
    for (auto& [tag, head] : changed) {
        SetTableValue(head, AdjustmentOffset, adjustment >> 16);
        SetTableValue(head, AdjustmentOffset + 2, adjustment);
    }

    target.Write(directory.data(), std::uint32_t(directory.size()));
    for (const auto& [tag, table] : tables_) {
        const auto own = changed.find(tag);
        const CFontData data =
            own == changed.end() ? table.GetData() : CFontData(own->second.data(), own->second.size());
        // Some fonts have tables without anything in them.
        if (!data.IsEmpty()) target.Write(data.GetData(), std::uint32_t(data.GetSize()));
        if (data.GetSize() & 3) target.Write("\0\0\0", std::uint32_t(-data.GetSize() & 3));
    }
}

// Each glyph gets an advance of its own, so the number of long metrics at offset 34 is the number
// of glyphs. "hhea" must already have its 36 bytes; in a shorter one these values would be
// dropped.
void SetHorizontalMetrics(CTTFTableSet& tables, std::span<const GlyphMetric> metrics)
{
    CFontDataWriter hmtx;
    std::uint16_t widest = 0;
    for (const GlyphMetric& metric : metrics) {
        hmtx.Put16(metric.advance);
        hmtx.Put16(std::uint16_t(metric.bearing));
        widest = std::max(widest, metric.advance);
    }
    tables.Set(MakeTag("hmtx"), hmtx.Take());
    std::vector<std::uint8_t>& hhea = tables.Edit(MakeTag("hhea"));
    SetTableValue(hhea, 10, widest);
    SetTableValue(hhea, 34, std::uint32_t(metrics.size()));
}

std::vector<std::uint8_t> MakeNameTable(std::u16string_view family, std::u16string_view full_name)
{
    constexpr std::uint32_t mac_roman = 10000;
    struct Name {
        std::uint32_t id;
        std::u16string_view text;
    };
    const Name names[] = {{1, family},          {2, u""},      {3, u"Unique ID"}, {4, full_name},
                          {5, u"Version 5.00"}, {6, full_name}};
    const std::uint32_t count = 2 * std::size(names);
    CFontDataWriter table;
    table.Put16(0);
    table.Put16(count);
    // Where the texts begin: behind 6 bytes of header and 12 for each record, here 6 + 12 * 12 =
    // 150.
    table.Put16(6 + 12 * count);
    std::string storage;
    const auto put = [&](const Name& name, bool is_mac) {
        std::string text = is_mac ? OS::WideToMultiByte(name.text, mac_roman) : std::string();
        // Windows names are UTF-16 with the high byte first.
        if (!is_mac)
            for (const char16_t unit : name.text) text += {char(unit >> 8), char(unit)};
        table.Put16(is_mac ? 1 : 3);
        table.Put16(is_mac ? 0 : 1);
        table.Put16(is_mac ? 0 : 0x409);
        table.Put16(name.id);
        table.Put16(std::uint32_t(text.size()));
        // Taken before the text is added, so it is where this text starts within the storage.
        table.Put16(std::uint32_t(storage.size()));
        storage += text;
    };
    // Records have to be sorted by platform, so those for the Macintosh (1) come before those for
    // Windows (3).
    for (const Name& name : names) put(name, true);
    for (const Name& name : names) put(name, false);
    table.PutBytes({reinterpret_cast<const std::uint8_t*>(storage.data()), storage.size()});
    return table.Take();
}

std::vector<std::uint8_t> MakeOS2Table(const CFontData& head)
{
    constexpr std::uint32_t may_be_embedded = 0x000C;
    const bool has_head = head.GetSize() >= 54;
    const std::uint32_t style = head.Get16(44);
    std::vector<std::uint8_t> table(96);
    SetTableValue(table, 0, 3);
    SetTableValue(table, 4, 400);
    SetTableValue(table, 6, 5);
    SetTableValue(table, 8, may_be_embedded);
    // All scripts and code pages.
    std::fill(table.begin() + 42, table.begin() + 58, 0xFF);
    std::fill(table.begin() + 78, table.begin() + 86, 0xFF);
    // Bold is bit 0 in the style of "head" but bit 5 here; italic is bit 1 there and bit 0 here.
    SetTableValue(table, 62, (style & 1 ? 0x20 : 0) | (style & 2 ? 1 : 0));
    SetTableValue(table, 74, has_head ? head.Get16(42) : 2047);
    // This descent counts downwards: a lowest point of -200 becomes 200.
    SetTableValue(table, 76, has_head ? std::uint16_t(-head.GetSigned16(38)) : 2047);
    return table;
}

namespace {

struct Segment {
    std::uint32_t first;
    std::uint32_t last;
    /// Of the first code; with `is_consecutive` those behind it follow.
    std::uint16_t glyph;
};

/// Codes that follow each other. With `by_glyph` their glyphs must follow too.
std::vector<Segment> MakeSegments(const CharacterGlyphs& codes, std::uint32_t glyph_count, bool by_glyph)
{
    // Relies on the codes coming in ascending order. Codes without a usable glyph are left out and
    // end the run. With 65 to glyph 10, 66 to 11 and 67 to 20 there is one segment, but with
    // `by_glyph` there are two: 65 to 66 and 67 alone.
    std::vector<Segment> segments;
    for (const auto& [code, glyph] : codes) {
        if (glyph == 0 || glyph >= glyph_count) continue;
        Segment* last = segments.empty() ? nullptr : &segments.back();
        const bool follows = last && last->last + 1 == code;
        if (follows && (!by_glyph || last->glyph + (code - last->first) == glyph))
            last->last = code;
        else
            segments.push_back({code, code, glyph});
    }
    return segments;
}

void PutSegmentTable(CFontDataWriter& table, const CharacterGlyphs& codes, std::vector<Segment> segments, bool by_glyph)
{
    // The format demands a last segment that ends at 0xFFFF. The one added leads to glyph 0.
    const bool has_end = !segments.empty() && segments.back().last == 0xFFFF;
    if (!has_end) segments.push_back({0xFFFF, 0xFFFF, 0});
    const std::uint32_t count = std::uint32_t(segments.size());
    std::vector<std::uint16_t> glyphs;
    std::vector<std::uint32_t> range_offsets;
    for (std::uint32_t i = 0; i < count; ++i) {
        // Counts in bytes from its own slot to the segment's first glyph, past the slots still to
        // come and the glyphs already listed. With two segments, the first of 3 codes, the offsets
        // are 2 * 2 = 4 and 2 * (1 + 3) = 8. An offset of 0 means that the delta alone gives the
        // glyph.
        range_offsets.push_back(by_glyph ? 0 : 2 * (count - i + std::uint32_t(glyphs.size())));
        // The code has 32 bits, so that the loop can step past 0xFFFF and end.
        for (std::uint32_t code = segments[i].first; !by_glyph && code <= segments[i].last; ++code) {
            const auto found = codes.find(char16_t(code));
            glyphs.push_back(found == codes.end() ? std::uint16_t(0) : found->second);
        }
    }
    const std::uint32_t power = std::bit_floor(count);
    table.Put16(4);
    table.Put16(16 + 8 * count + 2 * std::uint32_t(glyphs.size()));
    table.Put16(0);
    table.Put16(2 * count);
    table.Put16(2 * power);
    table.Put16(std::uint32_t(std::bit_width(power)) - 1);
    table.Put16(2 * (count - power));
    for (const Segment& segment : segments) table.Put16(segment.last);
    // Padding that the format wants between the last and the first codes.
    table.Put16(0);
    for (const Segment& segment : segments) table.Put16(segment.first);
    // The delta is added modulo 65536: for code 65 and glyph 10 it is 65481, and 65 + 65481 wraps
    // to 10.
    for (const Segment& segment : segments)
        table.Put16(by_glyph ? std::uint16_t(segment.glyph - segment.first) : std::uint16_t(0));
    for (const std::uint32_t offset : range_offsets) table.Put16(offset);
    for (const std::uint16_t glyph : glyphs) table.Put16(glyph);
}

// Format 12, with lengths and codes of 32 bits, so the number of segments doesn't limit it. It
// needs segments made with `by_glyph`, since a group states just its first glyph.
void PutGroupTable(CFontDataWriter& table, const std::vector<Segment>& segments)
{
    table.Put32(12 << 16);
    table.Put32(16 + 12 * std::uint32_t(segments.size()));
    table.Put32(0);
    table.Put32(std::uint32_t(segments.size()));
    for (const Segment& segment : segments) {
        table.Put32(segment.first);
        table.Put32(segment.last);
        table.Put32(segment.glyph);
    }
}

} // namespace

// The usual table counts its bytes with 16 bits: large fonts need a denser form, and the largest a second table.
std::vector<std::uint8_t> MakeUnicodeCMap(const CharacterGlyphs& codes, std::uint32_t glyph_count)
{
    constexpr std::size_t largest_table = 0xFFFF, segment_size = 8;
    std::vector<Segment> segments = MakeSegments(codes, glyph_count, false);
    // 16 bytes of header, 8 for the added end segment and 2 for its glyph make 26; the form
    // without a glyph list needs 24. A single run of 32750 codes takes 65534 bytes and still fits.
    const bool by_glyph = 26 + segment_size * segments.size() + 2 * codes.size() > largest_table;
    if (by_glyph) segments = MakeSegments(codes, glyph_count, true);
    const bool needs_groups = by_glyph && 24 + segment_size * segments.size() > largest_table;

    CFontDataWriter table;
    table.Put16(0);
    table.Put16(needs_groups ? 2 : 1);
    table.Put32(3 << 16 | 1);
    // Behind 4 bytes of header and 8 for each subtable record.
    table.Put32(needs_groups ? 20 : 12);
    if (!needs_groups) {
        PutSegmentTable(table, codes, segments, by_glyph);
        return table.Take();
    }
    const std::vector<Segment> all = segments;
    // Leaves 8188 segments, so that with the end segment the table has 65528 bytes. The codes cut
    // off here are found through the second table alone, which gets the full list copied above.
    segments.resize((largest_table - 24) / segment_size);
    CFontDataWriter first;
    PutSegmentTable(first, codes, segments, true);
    table.Put32(3 << 16 | 10);
    table.Put32(std::uint32_t(20 + first.GetSize()));
    const std::vector<std::uint8_t> bytes = first.Take();
    table.PutBytes({bytes.data(), bytes.size()});
    PutGroupTable(table, all);
    return table.Take();
}

} // namespace QV
