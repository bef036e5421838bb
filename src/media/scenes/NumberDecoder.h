// The numbers that make up the geometry of 3D files.
#pragma once

#include "media/scenes/BlockReader.h"
#include "media/scenes/Histogram.h"

namespace QV::U3D {

/// Undoes an arithmetic coder, which packs each number by what came before with the same context, 1 to 1023. Or reads
/// them as they are, from files that aren't packed.
///
/// Starts where the block's reader stands. Code 0x4003 when it takes bits behind the end; those that it only looks at
/// are 0 there. Each number is a step of the budget, since thousands fit into a bit.
class CNumberDecoder {
public:
    CNumberDecoder(CBlockReader& data, bool is_packed, CStepBudget& budget)
        : data_(data),
          budget_(budget),
          is_packed_(is_packed)
    {}

    std::uint8_t ReadU8(std::uint32_t context);
    std::uint32_t ReadU32(std::uint32_t context);
    /// Below `end`; code 0x4005 for others, and when there can't be one.
    std::uint32_t ReadIndex(std::uint32_t end);

private:
    static constexpr std::uint32_t Top = 0x8000;

    bool IsAtStart() const { return high_ == 0xFFFF && low_ == 0 && pending_ == 0; }
    std::uint8_t ReadPlainU8();
    std::uint32_t ReadPlainU32();
    std::uint32_t ReadSymbol(CHistogram& histogram);
    std::uint32_t ReadUniform(std::uint32_t count);
    std::uint32_t FindPlace(std::uint32_t total);
    void Narrow(const SShare& share, std::uint32_t total);
    std::uint32_t PeekCode();
    void TakeBits(std::uint64_t count);
    CHistogram& GetHistogram(std::uint32_t context);

    CBlockReader& data_;
    CStepBudget& budget_;
    const bool is_packed_;
    std::vector<CHistogram> histograms_;
    /// Of the byte where the reader stands.
    std::uint32_t bits_taken_ = 0;
    // The coder's range; 16 bits are in use.
    std::uint32_t high_ = 0xFFFF;
    std::uint32_t low_ = 0;
    /// How many bits behind the next one are its opposite. They wait until it is known.
    std::uint64_t pending_ = 0;
};

} // namespace QV::U3D
