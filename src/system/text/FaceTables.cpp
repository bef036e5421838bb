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

/// Tables of other kinds, or out of order, the module reads otherwise or not at all, and then nothing would be drawn.
bool IsOfUsualKind(const CFontData& directory)
{
    const std::uint32_t kind = directory.Get32(0), end = 12 + 16u * directory.Get16(4);
    if (kind != 0x10000 && kind != MakeTag("OTTO") && kind != MakeTag("true")) return false;
    for (std::uint32_t record = 28; record < end; record += 16)
        if (directory.Get32(record - 16) >= directory.Get32(record)) return false;
    return true;
}

bool HasUsualMaximums(const CFontData& maxp)
{
    return (maxp.Get32(0) == 0x10000 && maxp.GetSize() >= 32) || maxp.Get32(0) == 0x5000;
}

bool HasUsualHead(const CFontData& head)
{
    constexpr std::uint32_t mark = 0x5F0F3CF5;
    const std::uint16_t units_per_em = head.Get16(18);
    return head.GetSize() >= 54 && head.Get16(0) == 1 && head.Get32(12) == mark && units_per_em >= 16 &&
           units_per_em <= 16384;
}

bool HasUsualLines(const CFontData& os2, const CFontData& post)
{
    const std::uint16_t version = os2.Get16(0);
    const std::size_t os2_size = version == 0 ? 78 : version < 5 ? 96 : 100;
    const std::uint32_t names = post.Get32(0);
    return os2.GetSize() >= os2_size && post.GetSize() >= 32 &&
           (names == 0x10000 || names == 0x20000 || names == 0x30000);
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
    const std::uint16_t widths = tables.hhea_.Get16(34);
    const bool has_widths = tables.hhea_.GetSize() >= 36 && tables.hhea_.Get16(0) == 1 && widths != 0 &&
                            widths <= tables.glyph_count_ &&
                            tables.hmtx_.GetSize() >= 2u * widths + 2u * tables.glyph_count_;
    const bool is_usual = IsOfUsualKind(directory) && HasUsualHead(tables.head_) && HasUsualMaximums(maxp) &&
                          HasUsualLines(tables.os2_, tables.post_);
    if (!is_usual || !has_widths || !find("fvar").IsEmpty()) return std::nullopt;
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
