// The "W" array of a composite font.
#pragma once

#include "pdf/core/objects/ObjectStorage.h"

namespace QV::PDF {

/// CIDs come in ascending order; those that follow each other share one list of widths.
class CWidthList {
public:
    explicit CWidthList(CObjectStorage& factory) : factory_(factory), array_(factory.MakeArray()) {}

    /// In em.
    void Add(std::uint32_t cid, double width)
    {
        constexpr std::uint32_t longest_run = 8191;
        if (!run_ || cid != next_ || run_->GetCount() >= longest_run) {
            run_ = factory_.MakeArray();
            array_->Add(factory_.MakeNumber(cid));
            array_->Add(run_);
        }
        run_->Add(factory_.MakeNumber(width * 1000));
        next_ = cid + 1;
    }
    IArray* GetArray() const { return array_; }

private:
    CObjectStorage& factory_;
    IArray* array_;
    IArray* run_ = nullptr;
    std::uint32_t next_ = 0;
};

/// How many widths the lists in a "W" array hold; 0 without one.
std::uint32_t CountWidths(const IArray* list);

/// From each CID to a glyph, as "CIDToGIDMap" has it.
class CGlyphTable {
public:
    void Set(std::uint32_t cid, std::uint16_t glyph)
    {
        bytes_[2 * cid] = char(glyph >> 8);
        bytes_[2 * cid + 1] = char(glyph);
    }
    std::uint16_t Get(std::uint32_t cid) const
    {
        return std::uint16_t(std::uint8_t(bytes_[2 * cid]) << 8 | std::uint8_t(bytes_[2 * cid + 1]));
    }
    StreamPtr MakeStream() const { return CreateMemoryStream(bytes_.data(), bytes_.size()); }

private:
    std::string bytes_ = std::string(2 * 65536, '\0');
};

} // namespace QV::PDF
