/*
 * Packs columns of whole numbers into bits and unpacks them again. A column starts with one byte
 * that names the packing, followed by numbers of equal width or by Huffman codes of second
 * differences. Decoding reads that byte, then the numbers, and at last sums the differences up;
 * encoding works out the differences, estimates the length of the codes and falls back to equal
 * widths when they don't pay. The tables and the difference rule serve both directions, so a
 * change to either must suit both.
 */
#include "media/InkColumns.h"

#include "base/Guards.h"
#include "media/InkNumbers.h"
#include "platform/streams/BitStreams.h"

#include <bit>

namespace QV::ISF {

// The first byte of a column: how it is packed, and the width or the table.
static constexpr std::uint8_t PackingMask = 0xC0, PlainPacking = 0x00, HuffmanPacking = 0x80;
// The low bits are a width for plain numbers, where 0 stands for 32, and a table index for Huffman
// codes. The flag matters for plain numbers only, as Huffman columns hold differences anyway.
static constexpr std::uint8_t DifferencesFlag = 0x20, WidthMask = 0x1F;

namespace {

/// Small numbers take few bits: a prefix of ones names a range, further bits the place in it and the sign.
class CHuffmanTable {
public:
    // Widths include the sign bit, so a range of width w holds 2^(w-1) magnitudes. In the first
    // table range 1 is just 1, range 2 is 2 to 3 and range 3 is 4 to 11. The first two starts are
    // set directly, as range 0 has no sign bit to subtract.
    template<std::size_t Count>
    explicit constexpr CHuffmanTable(const std::uint8_t (&widths)[Count]) : count_(Count)
    {
        for (std::size_t index = 0; index < Count; ++index) {
            widths_[index] = widths[index];
            starts_[index] = index < 2 ? std::uint32_t(index) : starts_[index - 1] + (1u << (widths[index - 1] - 1));
        }
    }
    std::uint32_t GetCount() const { return count_; }
    unsigned GetWidth(std::uint32_t range) const { return widths_[range]; }
    std::uint32_t GetStart(std::uint32_t range) const { return starts_[range]; }
    // The last range that starts at or below the magnitude. Range 0 starts at 0, which ends the
    // search.
    std::uint32_t FindRange(std::uint32_t magnitude) const
    {
        std::uint32_t range = count_ - 1;
        while (starts_[range] > magnitude) --range;
        return range;
    }

private:
    std::uint32_t count_;
    std::uint8_t widths_[10] = {};
    std::uint32_t starts_[10] = {};
};

constexpr CHuffmanTable HuffmanTables[] = {
    CHuffmanTable({0, 1, 2, 4, 6, 8, 12, 16, 24, 32}), CHuffmanTable({0, 1, 1, 2, 4, 8, 12, 16, 24, 32}),
    CHuffmanTable({0, 1, 1, 1, 2, 4, 8, 14, 22, 32}),  CHuffmanTable({0, 2, 2, 3, 5, 8, 12, 16, 24, 32}),
    CHuffmanTable({0, 3, 4, 5, 8, 12, 16, 24, 32}),    CHuffmanTable({0, 4, 6, 8, 12, 16, 24, 32}),
    CHuffmanTable({0, 6, 8, 12, 16, 24, 32}),          CHuffmanTable({0, 7, 8, 12, 16, 24, 32})};

/// From values to how much each step differs from the one before, and back. Overflows wrap, in both directions alike.
class CSecondDifferences {
public:
    // Both directions begin from two zeros and must go through a column in order, with a fresh
    // object for each. The values 10, 12, 15 become 10, -8, 1: the third was expected at 2 * 12 -
    // 10 = 14.
    std::int32_t ToValue(std::int32_t difference)
    {
        return Advance(2 * last_ - one_before_ + std::uint32_t(difference));
    }
    std::int32_t ToDifference(std::int32_t value)
    {
        // Must be worked out before Advance replaces the two values it rests on.
        const std::uint32_t expected = 2 * last_ - one_before_;
        return std::int32_t(std::uint32_t(Advance(std::uint32_t(value))) - expected);
    }

private:
    std::int32_t Advance(std::uint32_t value)
    {
        one_before_ = last_;
        last_ = value;
        return std::int32_t(value);
    }

    std::uint32_t last_ = 0, one_before_ = 0;
};

/// Bits that must be there.
class CColumnBits {
public:
    // The budget is the number of bits from the present position to the nearer of the two ends, so
    // the iterator must already stand behind the bytes read singly.
    explicit CColumnBits(CStreamIterator& data)
        : bits_(data),
          left_(8 * (std::min(data.GetEnd(), data.GetStreamSize()) - data.GetPosition()))
    {}
    std::uint32_t Read(unsigned count)
    {
        left_.Take(count);
        return bits_.ReadBits(count);
    }

private:
    CBitReader bits_;
    CStepBudget left_;
};

} // namespace

// Moves the number to the top and back, which spreads its sign bit: 11101 in 5 bits becomes -3.
// The width must be from 1 to 32.
static std::int32_t ReadPacked(CColumnBits& bits, unsigned width)
{
    const unsigned unused = 32 - width;
    return std::int32_t(bits.Read(width) << unused) >> unused;
}

static std::int32_t WithSign(std::uint32_t magnitude, bool is_negative)
{
    // Negated without a sign, so that 0x80000000 becomes the smallest number without an overflow.
    return std::int32_t(is_negative ? 0 - magnitude : magnitude);
}

static std::int32_t ReadHuffman(CColumnBits& bits, const CHuffmanTable& table, bool may_escape = true)
{
    std::uint32_t range = 0;
    // As many ones as the table has ranges announce a number in two parts; one more is an error,
    // which also bounds the loop.
    while (bits.Read(1))
        if (++range > table.GetCount()) ThrowError(Error::InvalidFormat);
    if (range == 0) return 0;
    if (range < table.GetCount()) {
        const std::uint32_t rest = bits.Read(table.GetWidth(range));
        return WithSign(table.GetStart(range) + (rest >> 1), rest & 1);
    }
    // Numbers of more than 32 bits come in two parts.
    if (!may_escape) ThrowError(Error::InvalidFormat);
    // Of the first part only the lowest bit counts, as the sign; the second is the magnitude.
    // Neither may be split again, so the recursion goes one level deep.
    const std::int32_t sign = ReadHuffman(bits, table, false), value = ReadHuffman(bits, table, false);
    return WithSign(std::uint32_t(value), sign & 1);
}

std::vector<std::int32_t> DecodePacketColumn(CStreamIterator& data, std::uint32_t count)
{
    const std::uint8_t packing = data.Next();
    const std::uint8_t parameter = packing & WidthMask;
    const bool is_huffman = (packing & PackingMask) == HuffmanPacking;
    if (is_huffman ? parameter >= std::size(HuffmanTables) : (packing & PackingMask) != PlainPacking)
        ThrowError(Error::InvalidFormat);

    std::vector<std::int32_t> values;
    const bool has_differences = is_huffman || packing & DifferencesFlag;
    // With plain differences the first two stand as multi-byte numbers before the bits. They must
    // be read before the bit reader is made, which takes over at the iterator's position.
    if (!is_huffman && has_differences)
        while (values.size() < std::min(count, 2u)) values.push_back(ReadSignedMultiByte(data));
    CColumnBits bits(data);
    while (values.size() < count)
        values.push_back(is_huffman ? ReadHuffman(bits, HuffmanTables[parameter])
                                    : ReadPacked(bits, parameter ? parameter : 32));
    if (CSecondDifferences differences; has_differences)
        for (std::int32_t& value : values) value = differences.ToValue(value);
    return values;
}

/// The table for strokes that are about as even as this one.
static std::uint32_t ChooseHuffmanTable(std::span<const std::int32_t> differences)
{
    double squares = 0;
    // The first two differences hold the start and the first step, which say nothing about
    // evenness. Callers must pass more than two numbers.
    for (const std::int32_t difference : differences.subspan(2)) squares += double(difference) * difference;
    const double unevenness = 0.205625 / double(differences.size() - 1) * squares;
    constexpr double thresholds[] = {1, 1, 1, 4, 9, 16, 36};
    // Goes down to the last threshold below the unevenness: 10 passes 36 and 16, stops at 9 with
    // index 4 and gives table 5. The results lie between 2 and 7.
    std::uint32_t index = 6;
    while (index > 1 && thresholds[index] >= unevenness) --index;
    return index + 1;
}

static std::uint32_t GetMagnitude(std::int32_t value)
{
    return value < 0 ? 0 - std::uint32_t(value) : std::uint32_t(value);
}

static std::uint64_t GetHuffmanLength(const CHuffmanTable& table, std::span<const std::int32_t> differences)
{
    std::uint64_t bits = 0;
    for (const std::int32_t difference : differences) {
        const std::uint32_t range = table.FindRange(GetMagnitude(difference));
        // As WriteHuffman writes it: a one for each range, a closing zero, then the place and
        // sign.
        bits += range + 1 + table.GetWidth(range);
    }
    return (bits + 7) / 8;
}

static void WriteHuffman(CBitWriter& bits, const CHuffmanTable& table, std::int32_t difference)
{
    const std::uint32_t magnitude = GetMagnitude(difference), range = table.FindRange(magnitude);
    // Shifted ones with a zero at the end: range 3 gives 1110. In the first table 5 lies one above
    // the start of that range, so 0010 follows, and for -5 it is 0011.
    bits.WriteBits(range + 1, (1u << (range + 1)) - 2);
    if (range) bits.WriteBits(table.GetWidth(range), (magnitude - table.GetStart(range)) << 1 | (difference < 0));
}

static unsigned GetPackedWidth(std::span<const std::int32_t> values)
{
    std::uint32_t largest = 0;
    for (const std::int32_t value : values) largest = std::max(largest, GetMagnitude(value));
    // One bit more than the largest magnitude needs, for the sign: 3 and -3 take 3 bits. Zeros
    // alone still take one.
    return std::min(1 + unsigned(std::bit_width(largest)), 32u);
}

void EncodePacketColumn(std::string& stroke, std::span<const std::int32_t> values)
{
    CBitWriter bits;
    std::uint8_t packing = 0;
    if (values.size() > 2) {
        std::vector<std::int32_t> differences;
        CSecondDifferences state;
        for (const std::int32_t value : values) differences.push_back(state.ToDifference(value));
        const std::uint32_t index = ChooseHuffmanTable(differences);
        const CHuffmanTable& table = HuffmanTables[index];
        // Compares with four bytes for each value. What `stroke` already holds counts too: when it
        // is empty, 100 values may take up to 403 bytes.
        if ((stroke.size() + GetHuffmanLength(table, differences)) / 4 <= values.size()) {
            packing = std::uint8_t(HuffmanPacking | index);
            for (const std::int32_t difference : differences) WriteHuffman(bits, table, difference);
        }
    }
    // A Huffman byte has its top bit set and can't be 0, so 0 means that nothing was chosen yet.
    if (!packing) {
        const unsigned width = GetPackedWidth(values);
        // A width of 32 becomes 0 under the mask, which DecodePacketColumn reads as 32 again.
        packing = width & WidthMask;
        for (const std::int32_t value : values) bits.WriteBits(width, std::uint32_t(value));
    }
    // The bits were collected apart from `stroke`, since this byte must stand before them.
    stroke += char(packing);
    stroke += ReadWholeStream(*bits.DetachStream());
}

} // namespace QV::ISF
