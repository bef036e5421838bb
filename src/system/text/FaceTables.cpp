#include "system/text/FaceTables.h"

#include <cstdlib>

namespace QV::Text {

namespace {

/// The directory of one face; empty when it isn't there.
CFontData FindDirectory(const CFontData& font, std::uint32_t index)
{
    if (font.Get32(0) != MakeTag("ttcf")) return index == 0 ? font : CFontData();
    return index < font.Get32(8) ? font.GetPart(font.Get32(12 + 4 * std::uint64_t(index))) : CFontData();
}

CFontData FindTable(const CFontData& font, const CFontData& directory, std::uint32_t tag)
{
    const std::uint32_t count = directory.Get16(4);
    for (std::uint32_t record = 12; record < 12 + 16 * count; record += 16)
        if (directory.Get32(record) == tag)
            return font.GetPart(directory.Get32(record + 8), directory.Get32(record + 12));
    return {};
}

bool HasMap(const CFontData& cmap, std::uint16_t platform, std::uint16_t encoding)
{
    return !CTTFCharacterMap(cmap, platform, encoding).IsEmpty();
}

} // namespace

std::optional<CFaceTables> CFaceTables::Read(std::span<const std::uint8_t> font, std::uint32_t index)
{
    const CFontData data(font.data(), font.size()), directory = FindDirectory(data, index);
    const auto find = [&](const char(&tag)[5]) { return FindTable(data, directory, MakeTag(tag)); };
    CFaceTables tables;
    tables.head_ = find("head"), tables.hhea_ = find("hhea"), tables.hmtx_ = find("hmtx");
    tables.os2_ = find("OS/2"), tables.post_ = find("post");
    const CFontData maxp = find("maxp"), cmap = find("cmap");
    tables.glyph_count_ = maxp.Get16(4);
    const std::uint16_t units_per_em = tables.head_.Get16(18), widths = tables.hhea_.Get16(34);
    const bool is_complete = tables.head_.GetSize() >= 54 && units_per_em >= 16 && units_per_em <= 16384 &&
                             tables.hhea_.GetSize() >= 36 && tables.os2_.GetSize() >= 78 &&
                             tables.post_.GetSize() >= 32 && widths != 0 && widths <= tables.glyph_count_ &&
                             tables.hmtx_.GetSize() >= 2u * widths + 2u * tables.glyph_count_;
    if (!is_complete || !find("fvar").IsEmpty()) return std::nullopt;
    // Fonts of signs, and those with a map that counts before the one for Windows.
    if (HasMap(cmap, 3, 0)) return std::nullopt;
    tables.characters_ = CTTFCharacterMap(cmap, 3, 10);
    if (tables.characters_.IsEmpty() && !HasMap(cmap, 0, 6) && !HasMap(cmap, 0, 4))
        tables.characters_ = CTTFCharacterMap(cmap, 3, 1);
    const FontMetrics metrics = tables.GetMetrics();
    if (tables.characters_.IsEmpty() || (metrics.ascent == 0 && metrics.descent == 0)) return std::nullopt;
    return tables;
}

FontMetrics CFaceTables::GetMetrics() const
{
    constexpr std::uint16_t use_typographic = 0x80;
    const bool is_typographic = os2_.Get16(62) & use_typographic;
    const CFontData lines = is_typographic ? os2_.GetPart(68) : hhea_.GetPart(4);
    FontMetrics metrics;
    metrics.units_per_em = head_.Get16(18);
    // Some fonts have the wrong sign.
    metrics.ascent = std::abs(lines.GetSigned16(0));
    metrics.descent = std::abs(lines.GetSigned16(2));
    metrics.line_gap = lines.GetSigned16(4);
    metrics.underline_position = post_.GetSigned16(8);
    metrics.underline_thickness = post_.GetSigned16(10);
    metrics.strikeout_position = os2_.GetSigned16(28);
    metrics.strikeout_thickness = os2_.GetSigned16(26);
    return metrics;
}

std::int32_t CFaceTables::GetAdvance(std::uint16_t glyph) const
{
    if (glyph >= glyph_count_) return 0;
    return hmtx_.Get16(4 * std::min<std::uint32_t>(glyph, hhea_.Get16(34) - 1u));
}

} // namespace QV::Text
