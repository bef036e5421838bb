#include "system/text/TTFCharacterMap.h"

namespace QV {

CTTFCharacterMap::CTTFCharacterMap(const CFontData& cmap, std::uint16_t platform, std::uint16_t encoding)
{
    const std::uint32_t count = cmap.Get16(2);
    for (std::uint32_t record = 4, end = 4 + 8 * count; record < end && cmap.Has(record, 8); record += 8) {
        if (cmap.Get16(record) != platform || cmap.Get16(record + 2) != encoding) continue;
        const CFontData table = cmap.GetPart(cmap.Get32(record + 4));
        const std::uint16_t format = table.Get16(0);
        const bool is_known = format == Bytes || format == Segments || format == Trimmed || format == Groups;
        if (!is_known || table.GetSize() < 6) continue;
        table_ = table;
        format_ = Format(format);
        return;
    }
}

std::uint16_t CTTFCharacterMap::Find(std::uint32_t code) const
{
    switch (format_) {
    case Bytes: return code < 256 ? table_.Get8(6 + code) : 0;
    case Segments: return FindInSegments(code);
    case Trimmed: {
        const std::uint32_t index = code - table_.Get16(6);
        return index < table_.Get16(8) ? table_.Get16(10 + 2 * index) : 0;
    }
    case Groups: return FindInGroups(code);
    case None: break;
    }
    return 0;
}

std::uint16_t CTTFCharacterMap::FindInSegments(std::uint32_t code) const
{
    if (code > 0xFFFF) return 0;
    const std::uint32_t count = GetSegmentCount();
    std::uint32_t first = 0, last = count;
    while (first < last) {
        const std::uint32_t middle = (first + last) / 2;
        if (GetSegmentEnd(middle) < code)
            first = middle + 1;
        else
            last = middle;
    }
    if (first < count && GetSegmentStart(first) <= code) return GetSegmentGlyph(first, code);
    // Some fonts have their segments out of order.
    for (std::uint32_t segment = 0; segment < count; ++segment)
        if (GetSegmentEnd(segment) >= code)
            return GetSegmentStart(segment) <= code ? GetSegmentGlyph(segment, code) : std::uint16_t(0);
    return 0;
}

std::uint16_t CTTFCharacterMap::GetSegmentGlyph(std::uint32_t segment, std::uint32_t code) const
{
    const std::uint32_t count = GetSegmentCount();
    const std::uint16_t delta = table_.Get16(16 + 4 * count + 2 * segment);
    const std::uint32_t range_entry = 16 + 6 * count + 2 * segment;
    const std::uint16_t range_offset = table_.Get16(range_entry);
    if (range_offset == 0) return std::uint16_t(code + delta);
    const std::uint16_t glyph = table_.Get16(range_entry + range_offset + 2 * (code - GetSegmentStart(segment)));
    return glyph ? std::uint16_t(glyph + delta) : 0;
}

std::uint16_t CTTFCharacterMap::FindInGroups(std::uint32_t code) const
{
    std::uint32_t first = 0;
    std::uint32_t last = std::uint32_t(std::min<std::size_t>(table_.Get32(12), table_.GetSize() / 12));
    while (first < last) {
        const std::uint32_t middle = first + (last - first) / 2;
        const std::uint64_t group = 16 + 12 * std::uint64_t(middle);
        if (code < table_.Get32(group))
            last = middle;
        else if (code > table_.Get32(group + 4))
            first = middle + 1;
        else
            return std::uint16_t(table_.Get32(group + 8) + code - table_.Get32(group));
    }
    return 0;
}

std::uint32_t CTTFCharacterMap::GetFirstCode() const
{
    if (format_ == Segments) return GetSegmentStart(0);
    return format_ == Trimmed ? table_.Get16(6) : 0;
}

void CTTFCharacterMap::GetRanges(std::vector<char32_t>& ranges) const
{
    if (format_ == Segments) {
        for (std::uint32_t segment = 0; segment < GetSegmentCount() && table_.Has(14 + 2 * segment, 2); ++segment) {
            ranges.push_back(GetSegmentStart(segment));
            ranges.push_back(GetSegmentEnd(segment));
        }
    } else if (format_ == Groups) {
        const std::uint64_t end = 16 + 12 * std::uint64_t(table_.Get32(12));
        for (std::uint64_t group = 16; group < end && table_.Has(group, 12); group += 12) {
            ranges.push_back(std::min<std::uint32_t>(table_.Get32(group), 0x10FFFF));
            ranges.push_back(std::min<std::uint32_t>(table_.Get32(group + 4), 0x10FFFF));
        }
    }
}

} // namespace QV
