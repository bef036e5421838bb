// Numbers of JBIG2 data that are written with prefix codes.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

namespace QV::Jbig2 {

/// Bits of a piece of data, the highest first; zeros behind its end.
class CBits {
public:
    explicit CBits(std::span<const std::uint8_t> data) : data_(data) {}

    std::uint32_t Read(std::uint32_t count);
    void AlignToByte() { position_ = (position_ + 7) & ~std::uint64_t(7); }
    /// The bytes from here on. Call it on a byte boundary only.
    std::span<const std::uint8_t> GetRest() const;
    void SkipBytes(std::uint64_t count) { position_ += 8 * count; }
    bool IsAtEnd() const { return position_ >= 8 * std::uint64_t(data_.size()); }

private:
    std::span<const std::uint8_t> data_;
    std::uint64_t position_ = 0;
};

/// A code, the number of bits behind it, and the value that these count from.
struct HuffmanLine {
    enum class Kind : std::uint8_t { Range, Below, OutOfBand };
    std::uint8_t code_length;
    std::uint8_t range_length;
    std::int32_t low;
    Kind kind = Kind::Range;
    std::uint32_t code = 0;
};

class CHuffmanTable {
public:
    explicit CHuffmanTable(std::vector<HuffmanLine> lines);
    /// One that the file brings along.
    static CHuffmanTable Read(std::span<const std::uint8_t> data);
    /// The tables 1 to 15 that every decoder knows.
    static const CHuffmanTable& GetStandard(std::size_t number);

    /// Nothing stands for "out of band". Code 0x4005 for bits that are no code.
    std::optional<std::int32_t> ReadValue(CBits& bits) const;

private:
    /// By length, then by code.
    std::vector<HuffmanLine> lines_;
};

} // namespace QV::Jbig2
