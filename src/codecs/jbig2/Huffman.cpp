/*
 * Reads single bits and prefix-coded numbers. A table gets its lines from the built-in lists or
 * from data in the file. Its constructor sorts them and works out the codes from the lengths
 * alone, and decoding then walks the sorted lines, taking further bits whenever the length grows.
 * Tables do not change once built, so one can serve many readers, while the position lives in the
 * bit reader.
 */
#include "codecs/jbig2/Huffman.h"

#include "base/Exception.h"

#include <algorithm>

namespace QV::Jbig2 {

// A count of 0 gives 0 and moves nothing; 32 is the most that the result can hold. The position
// also moves on behind the end, which is how IsAtEnd notices it. Of the byte 0xA0, the first three
// bits give 5.
std::uint32_t CBits::Read(std::uint32_t count)
{
    std::uint32_t value = 0;
    for (; count; --count, ++position_) {
        const std::uint64_t byte = position_ / 8;
        // Position 10 is bit 5 of byte 1, as the highest bit of a byte comes first.
        const std::uint32_t bit = byte < data_.size() ? data_[byte] >> (7 - position_ % 8) & 1 : 0;
        value = value << 1 | bit;
    }
    return value;
}

std::span<const std::uint8_t> CBits::GetRest() const
{
    // The position may lie behind the end; the clamp then gives an empty span.
    return data_.subspan(std::size_t(std::min<std::uint64_t>(position_ / 8, data_.size())));
}

// The lines come without codes, which follow from the lengths and from the order of lines with the
// same length.
CHuffmanTable::CHuffmanTable(std::vector<HuffmanLine> lines) : lines_(std::move(lines))
{
    // Length 0 marks an unused line. Left in, it would sort to the front and match before any bit
    // is read.
    std::erase_if(lines_, [](const HuffmanLine& line) { return line.code_length == 0; });
    // The sort must be stable, since lines of one length get their codes in the order given. It
    // also puts the longest code last, where one test covers all lines.
    std::stable_sort(lines_.begin(), lines_.end(),
                     [](const HuffmanLine& a, const HuffmanLine& b) { return a.code_length < b.code_length; });
    // Codes of one length follow each other; longer ones go on behind the last shorter one.
    if (!lines_.empty() && lines_.back().code_length > 32) ThrowError(Error::InvalidFormat);
    // Lengths 1, 2, 3, 3 get the codes 0, 10, 110 and 111: after each code comes the next number,
    // shifted left by the growth in length.
    std::uint64_t code = 0;
    std::uint32_t length = 0;
    for (HuffmanLine& line : lines_) {
        code <<= line.code_length - length;
        length = line.code_length;
        line.code = std::uint32_t(code++);
    }
}

// No bit beyond the code and its offset is taken, so other data can follow directly. In standard
// table 1, the bits 10 and then 00000101 fail the first line, match {2, 8, 16} and give 16 + 5 =
// 21.
std::optional<std::int32_t> CHuffmanTable::ReadValue(CBits& bits) const
{
    std::uint64_t code = 0;
    std::uint32_t length = 0;
    for (const HuffmanLine& line : lines_) {
        if (line.code_length > length) {
            // Lines of the same length share the bits already read; just the difference to a
            // longer length is fetched.
            code = code << (line.code_length - length) | bits.Read(line.code_length - length);
            length = line.code_length;
        }
        if (line.code != code) continue;
        if (line.kind == HuffmanLine::Kind::OutOfBand) return std::nullopt;
        // A `Below` line counts downwards: low -257 with offset 3 is -260. Offsets have up to 32
        // bits, so the sum is made in 64 bits and clamped, not wrapped.
        const std::int64_t offset = bits.Read(line.range_length);
        const std::int64_t value = line.kind == HuffmanLine::Kind::Below ? line.low - offset : line.low + offset;
        return std::int32_t(std::clamp<std::int64_t>(value, INT32_MIN, INT32_MAX));
    }
    // Reached when no line matches, which an incomplete set of codes or an empty table allows.
    ThrowError(Error::InvalidFormat);
}

CHuffmanTable CHuffmanTable::Read(std::span<const std::uint8_t> data)
{
    CBits bits(data);
    const std::uint32_t flags = bits.Read(8);
    // Both widths are stored less one. Flags 0x42 mean 2 bits for each code length and 5 bits for
    // each range length.
    const std::uint32_t code_bits = (flags >> 1 & 7) + 1, range_bits = (flags >> 4 & 7) + 1;
    const std::int32_t low = std::int32_t(bits.Read(32)), high = std::int32_t(bits.Read(32));
    std::vector<HuffmanLine> lines;
    const auto add = [&](std::uint32_t length, std::uint32_t range, std::int64_t from, HuffmanLine::Kind kind) {
        lines.push_back({std::uint8_t(length), std::uint8_t(range), std::int32_t(from), kind});
    };
    // Kept in 64 bits, because a range length of 32 moves it on by 2^32.
    std::int64_t next = low;
    // Each line covers 2^range values, and the next begins right behind it. From 0 to 20, range
    // lengths 4 and 2 cover 0 to 15 and 16 to 19. No range line is read when `low` is not below
    // `high`.
    while (next < high) {
        // Behind the end the reader gives zeros, which would add one line for each single value up
        // to `high`.
        if (bits.IsAtEnd()) ThrowError(Error::InvalidFormat);
        const std::uint32_t length = bits.Read(code_bits), range = bits.Read(range_bits);
        // The field can be 8 bits wide, and a shift by 64 or more would be undefined.
        if (range > 32) ThrowError(Error::InvalidFormat);
        add(length, range, next, HuffmanLine::Kind::Range);
        next += std::int64_t(1) << range;
    }
    // The open ends and the out-of-band line have no range length in the data. Their order matters
    // twice: for reading the lengths, and for the codes among equal lengths.
    add(bits.Read(code_bits), 32, std::int64_t(low) - 1, HuffmanLine::Kind::Below);
    add(bits.Read(code_bits), 32, high, HuffmanLine::Kind::Range);
    if (flags & 1) add(bits.Read(code_bits), 0, 0, HuffmanLine::Kind::OutOfBand);
    return CHuffmanTable(std::move(lines));
}

// Numbers start at 1. The tables are built together at the first call and last as long as the
// program, so the reference may be kept.
const CHuffmanTable& CHuffmanTable::GetStandard(std::size_t number)
{
    if (number < 1 || number > 15) ThrowError(Error::InvalidFormat);
    // Each entry below gives code length, range length, lowest value and, where needed, the kind.
    // {2, 8, 16} is a two-bit code with eight more bits for 16 to 271. Do not reorder entries of
    // equal length, as that changes their codes.
    constexpr auto below = HuffmanLine::Kind::Below, end = HuffmanLine::Kind::OutOfBand;
    // clang-format off
    static const CHuffmanTable tables[15] = {
        CHuffmanTable({{1, 4, 0}, {2, 8, 16}, {3, 16, 272}, {3, 32, 65808}}),
        CHuffmanTable({{1, 0, 0}, {2, 0, 1}, {3, 0, 2}, {4, 3, 3}, {5, 6, 11}, {6, 32, 75}, {6, 0, 0, end}}),
        CHuffmanTable({{8, 8, -256}, {1, 0, 0}, {2, 0, 1}, {3, 0, 2}, {4, 3, 3}, {5, 6, 11}, {8, 32, -257, below},
                       {7, 32, 75}, {6, 0, 0, end}}),
        CHuffmanTable({{1, 0, 1}, {2, 0, 2}, {3, 0, 3}, {4, 3, 4}, {5, 6, 12}, {5, 32, 76}}),
        CHuffmanTable({{7, 8, -255}, {1, 0, 1}, {2, 0, 2}, {3, 0, 3}, {4, 3, 4}, {5, 6, 12}, {7, 32, -256, below},
                       {6, 32, 76}}),
        CHuffmanTable({{5, 10, -2048}, {4, 9, -1024}, {4, 8, -512}, {4, 7, -256}, {5, 6, -128}, {5, 5, -64},
                       {4, 5, -32}, {2, 7, 0}, {3, 7, 128}, {3, 8, 256}, {4, 9, 512}, {4, 10, 1024},
                       {6, 32, -2049, below}, {6, 32, 2048}}),
        CHuffmanTable({{4, 9, -1024}, {3, 8, -512}, {4, 7, -256}, {5, 6, -128}, {5, 5, -64}, {4, 5, -32}, {4, 5, 0},
                       {5, 5, 32}, {5, 6, 64}, {4, 7, 128}, {3, 8, 256}, {3, 9, 512}, {3, 10, 1024},
                       {5, 32, -1025, below}, {5, 32, 2048}}),
        CHuffmanTable({{8, 3, -15}, {9, 1, -7}, {8, 1, -5}, {9, 0, -3}, {7, 0, -2}, {4, 0, -1}, {2, 1, 0}, {5, 0, 2},
                       {6, 0, 3}, {3, 4, 4}, {6, 1, 20}, {4, 4, 22}, {4, 5, 38}, {5, 6, 70}, {5, 7, 134}, {6, 7, 262},
                       {7, 8, 390}, {6, 10, 646}, {9, 32, -16, below}, {9, 32, 1670}, {2, 0, 0, end}}),
        CHuffmanTable({{8, 4, -31}, {9, 2, -15}, {8, 2, -11}, {9, 1, -7}, {7, 1, -5}, {4, 1, -3}, {3, 1, -1},
                       {3, 1, 1}, {5, 1, 3}, {6, 1, 5}, {3, 5, 7}, {6, 2, 39}, {4, 5, 43}, {4, 6, 75}, {5, 7, 139},
                       {5, 8, 267}, {6, 8, 523}, {7, 9, 779}, {6, 11, 1291}, {9, 32, -32, below}, {9, 32, 3339},
                       {2, 0, 0, end}}),
        CHuffmanTable({{7, 4, -21}, {8, 0, -5}, {7, 0, -4}, {5, 0, -3}, {2, 2, -2}, {5, 0, 2}, {6, 0, 3}, {7, 0, 4},
                       {8, 0, 5}, {2, 6, 6}, {5, 5, 70}, {6, 5, 102}, {6, 6, 134}, {6, 7, 198}, {6, 8, 326},
                       {6, 9, 582}, {6, 10, 1094}, {7, 11, 2118}, {8, 32, -22, below}, {8, 32, 4166},
                       {2, 0, 0, end}}),
        CHuffmanTable({{1, 0, 1}, {2, 1, 2}, {4, 0, 4}, {4, 1, 5}, {5, 1, 7}, {5, 2, 9}, {6, 2, 13}, {7, 2, 17},
                       {7, 3, 21}, {7, 4, 29}, {7, 5, 45}, {7, 6, 77}, {7, 32, 141}}),
        CHuffmanTable({{1, 0, 1}, {2, 0, 2}, {3, 1, 3}, {5, 0, 5}, {5, 1, 6}, {6, 1, 8}, {7, 0, 10}, {7, 1, 11},
                       {7, 2, 13}, {7, 3, 17}, {7, 4, 25}, {8, 5, 41}, {8, 32, 73}}),
        CHuffmanTable({{1, 0, 1}, {3, 0, 2}, {4, 0, 3}, {5, 0, 4}, {4, 1, 5}, {3, 3, 7}, {6, 1, 15}, {6, 2, 17},
                       {6, 3, 21}, {6, 4, 29}, {6, 5, 45}, {7, 6, 77}, {7, 32, 141}}),
        CHuffmanTable({{3, 0, -2}, {3, 0, -1}, {1, 0, 0}, {3, 0, 1}, {3, 0, 2}}),
        CHuffmanTable({{7, 4, -24}, {6, 2, -8}, {5, 1, -4}, {4, 0, -2}, {3, 0, -1}, {1, 0, 0}, {3, 0, 1}, {4, 0, 2},
                       {5, 1, 3}, {6, 2, 5}, {7, 4, 9}, {7, 32, -25, below}, {7, 32, 25}}),
    };
    // clang-format on
    return tables[number - 1];
}

} // namespace QV::Jbig2
