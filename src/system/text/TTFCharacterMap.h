// One subtable of a TrueType font's "cmap" table.
#pragma once

#include "base/FontData.h"

#include <vector>

namespace QV {

class CTTFCharacterMap {
public:
    CTTFCharacterMap() = default;
    /// The first subtable for a platform and encoding that can be read; empty when there is none.
    CTTFCharacterMap(const CFontData& cmap, std::uint16_t platform, std::uint16_t encoding);

    bool IsEmpty() const { return format_ == None; }
    /// 0 for a code without a glyph.
    std::uint16_t Find(std::uint32_t code) const;
    /// Symbol fonts keep their characters at U+F000 to U+F0FF: the high byte of the first code, to be added to the
    /// codes of a PDF font.
    std::uint32_t GetHighByte() const { return GetFirstCode() & 0xFF00; }
    /// Appends first and last code of each range.
    void GetRanges(std::vector<char32_t>& ranges) const;

private:
    enum Format : std::uint16_t { Bytes = 0, Segments = 4, Trimmed = 6, Groups = 12, None = 0xFFFF };

    std::uint16_t FindInSegments(std::uint32_t code) const;
    std::uint16_t FindInGroups(std::uint32_t code) const;
    std::uint16_t GetSegmentGlyph(std::uint32_t segment, std::uint32_t code) const;
    std::uint32_t GetSegmentCount() const { return table_.Get16(6) / 2; }
    std::uint32_t GetSegmentEnd(std::uint32_t segment) const { return table_.Get16(14 + 2 * segment); }
    std::uint32_t GetSegmentStart(std::uint32_t segment) const
    {
        return table_.Get16(16 + 2 * GetSegmentCount() + 2 * segment);
    }
    std::uint32_t GetFirstCode() const;

    /// Up to the end of the whole table: many fonts give a length that is too short.
    CFontData table_;
    Format format_ = None;
};

} // namespace QV
