// Reads the rows of fax data.
#pragma once

#include "base/Guards.h"
#include "codecs/fax/FaxCodes.h"
#include "platform/streams/StreamReaders.h"

#include <algorithm>
#include <bit>
#include <vector>

namespace QV::Filters {

struct FaxParams {
    /// Below 0: Group 4; 0: Group 3; above 0: Group 3 with rows of both kinds.
    std::int32_t k = 0;
    std::uint32_t columns = 1728;
    /// How many rows the data have when no mark ends them.
    std::uint32_t rows = 0;
    /// How many rows are wanted; 0 for all.
    std::uint32_t height = 0;
    bool end_of_line = false;
    bool byte_align = false;
    bool end_of_block = true;
    bool black_is_1 = false;
};

/// Bits of a stream, the highest first, with zeros behind the end.
class CFaxBits {
public:
    explicit CFaxBits(const StreamPtr& source) : access_(source, 65536) {}

    /// The next bits, 1 to 24 of them, without taking them.
    std::uint32_t Look(unsigned count)
    {
        if (held_ < count) Fill();
        return std::uint32_t(bits_ >> (64 - count));
    }
    void Skip(unsigned count)
    {
        bits_ <<= count;
        held_ -= std::min(count, held_);
    }
    bool Take()
    {
        const bool bit = Look(1) != 0;
        Skip(1);
        return bit;
    }
    /// How many of the next bits are ones before a zero or the end of what is loaded.
    unsigned CountOnes() const { return std::min(unsigned(std::countl_one(bits_)), held_); }
    void AlignToByte() { Skip(held_ % 8); }
    /// Bytes taken so far, the current one among them.
    std::uint64_t GetPosition() const { return loaded_ - std::uint64_t(end_ - next_) - held_ / 8; }
    bool IsAtEnd()
    {
        if (held_ == 0) Fill();
        return held_ == 0;
    }

private:
    void Fill();

    CStreamAccess access_;
    const std::uint8_t* next_ = nullptr;
    const std::uint8_t* end_ = nullptr;
    std::uint64_t bits_ = 0;
    unsigned held_ = 0;
    std::uint64_t loaded_ = 0;
};

class CCCITTFaxDecoder {
public:
    CCCITTFaxDecoder(const StreamPtr& source, const FaxParams& params);
    /// Answers how many bytes the data took, the mark that ends a page among them.
    std::uint64_t DecodeTo(IStream& output, COutputBudget& budget);

private:
    void Start();
    void DecodeRow1D();
    void DecodeRow2D();
    void FinishRow();
    std::uint32_t ReadRun(bool black);
    void AddEdge(std::uint32_t position, bool black);
    void MoveEdgeBack(std::uint32_t position);
    /// Reads codes of one bit each, which put edges right below those above. Answers the colour behind them.
    bool CopyEdges(unsigned count, bool black);
    void KeepEdgesAbove();
    /// The next edge above that counts for the pixels behind the last edge of this row.
    void AdvanceAbove();
    void WriteRow(std::uint8_t* row, std::size_t size);
    /// Whether a row that was read from the one above has come out as the same pixels.
    bool IsLikeRowAbove() const;
    bool IsLineEnd() { return bits_.Look(EndOfLineCode.length) == EndOfLineCode.bits; }
    void ReadRowKind()
    {
        if (params_.k > 0) is_next_2d_ = !bits_.Take();
    }

    FaxParams params_;
    CFaxBits bits_;
    /// Where the colour changes: white ends at the even ones, black at the odd ones. The last is the row's end, which
    /// stands three times in the row above, since codes look ahead.
    std::vector<std::uint32_t> edges_;
    std::vector<std::uint32_t> above_;
    /// The row as pixels, the leftmost in the highest bit.
    std::vector<std::uint64_t> words_;
    std::size_t edge_ = 0;
    std::size_t above_edge_ = 0;
    std::uint32_t row_ = 0;
    bool is_next_2d_;
    bool is_at_end_ = false;
};

} // namespace QV::Filters
