/*
 * Decodes bits whose probabilities are learnt on the way, and builds integers and symbol numbers
 * from them. `ReadBit` splits the current interval by the state of the given context, while
 * `ReadByte` refills the code register. The number readers choose the context of a bit by the bits
 * read before it. Contexts belong to the caller and carry what was learnt from one call to the
 * next, so numbers must be read in the order in which they were written.
 */
#include "codecs/jbig2/Arithmetic.h"

#include <limits>

namespace QV::Jbig2 {

namespace {

// `probability` is the share of the interval given to the less probable bit, and the two `after_`
// fields are the next rows of the table.
struct State {
    std::uint16_t probability;
    std::uint8_t after_expected;
    std::uint8_t after_surprise;
    // After a surprise in this state the other bit becomes the more probable one.
    bool switches;
};

/// As ITU-T T.88 prints it.
constexpr State States[47] = {
    {0x5601, 1, 1, true},    {0x3401, 2, 6, false},   {0x1801, 3, 9, false},   {0x0AC1, 4, 12, false},
    {0x0521, 5, 29, false},  {0x0221, 38, 33, false}, {0x5601, 7, 6, true},    {0x5401, 8, 14, false},
    {0x4801, 9, 14, false},  {0x3801, 10, 14, false}, {0x3001, 11, 17, false}, {0x2401, 12, 18, false},
    {0x1C01, 13, 20, false}, {0x1601, 29, 21, false}, {0x5601, 15, 14, true},  {0x5401, 16, 14, false},
    {0x5101, 17, 15, false}, {0x4801, 18, 16, false}, {0x3801, 19, 17, false}, {0x3401, 20, 18, false},
    {0x3001, 21, 19, false}, {0x2801, 22, 19, false}, {0x2401, 23, 20, false}, {0x2201, 24, 21, false},
    {0x1C01, 25, 22, false}, {0x1801, 26, 23, false}, {0x1601, 27, 24, false}, {0x1401, 28, 25, false},
    {0x1201, 29, 26, false}, {0x1101, 30, 27, false}, {0x0AC1, 31, 28, false}, {0x09C1, 32, 29, false},
    {0x08A1, 33, 30, false}, {0x0521, 34, 31, false}, {0x0441, 35, 32, false}, {0x02A1, 36, 33, false},
    {0x0221, 37, 34, false}, {0x0141, 38, 35, false}, {0x0111, 39, 36, false}, {0x0085, 40, 37, false},
    {0x0049, 41, 38, false}, {0x0025, 42, 39, false}, {0x0015, 43, 40, false}, {0x0009, 44, 41, false},
    {0x0005, 45, 42, false}, {0x0001, 45, 43, false}, {0x5601, 46, 46, false}};

} // namespace

// `data_` must be declared before `code_`, since `At` reads it here.
CArithmeticDecoder::CArithmeticDecoder(std::span<const std::uint8_t> data) : data_(data), code_(At(0) << 16)
{
    ReadByte();
    code_ <<= 7;
    bits_left_ -= 7;
}

void CArithmeticDecoder::ReadByte()
{
    const std::uint32_t next = At(position_ + 1);
    if (At(position_) != 0xFF) {
        ++position_;
        code_ += next << 8;
        bits_left_ = 8;
    } else if (next > 0x8F) {
        // A marker: the data end here.
        code_ += 0xFF00;
        // `position_` stays, so every later call ends here as well. Behind the end `At` gives
        // 0xFF, which leads to this branch, too.
        bits_left_ = 8;
    } else {
        ++position_;
        // A byte after 0xFF carries seven new bits; its top bit is added to the bits already there
        // as a carry.
        code_ += next << 9;
        bits_left_ = 7;
    }
}

bool CArithmeticDecoder::ReadBit(Context& context)
{
    const State& state = States[context >> 1];
    const std::uint32_t probability = state.probability;
    bool bit = context & 1;
    interval_ -= probability;
    bool is_surprise;
    if (code_ >> 16 < probability) {
        // When the rest is smaller than `probability`, the two parts swap meaning. In state 0 an
        // interval of 0x8000 leaves 0x29FF, less than 0x5601, so a code in the lower part gives
        // the expected bit.
        is_surprise = interval_ >= probability;
        interval_ = probability;
    } else {
        code_ -= probability << 16;
        // The interval is still large enough, so nothing is shifted and the context learns
        // nothing.
        if (interval_ & 0x8000) return bit;
        is_surprise = interval_ < probability;
    }
    if (is_surprise) {
        // From state 0 with bit 0 the context becomes 3: state 1, with 1 now more probable.
        context = std::uint8_t(state.after_surprise << 1 | (bit != state.switches));
        bit = !bit;
    } else {
        context = std::uint8_t(state.after_expected << 1 | bit);
    }
    // Doubles the interval until its top bit is set again: 0x29FF takes two steps to 0xA7FC.
    do {
        if (bits_left_ == 0) ReadByte();
        interval_ <<= 1;
        code_ <<= 1;
        --bits_left_;
    } while (!(interval_ & 0x8000));
    return bit;
}

std::optional<std::int32_t> ReadInteger(CArithmeticDecoder& decoder, IntegerContexts& contexts)
{
    std::uint32_t previous = 1;
    const auto read_bit = [&] {
        const bool bit = decoder.ReadBit(contexts[previous]);
        // Starts with a leading 1; from the ninth bit on it keeps the last eight bits plus 256, so
        // the index stays below 512.
        previous = previous < 256 ? previous << 1 | bit : ((previous << 1 | bit) & 511) | 256;
        return bit;
    };
    const bool is_negative = read_bit();
    static constexpr struct {
        std::uint8_t bits;
        std::uint16_t offset;
    } ranges[] = {{2, 0}, {4, 4}, {6, 20}, {8, 84}, {12, 340}, {32, 4436}};
    // Counts ones, at most five, to choose the range. The bits 0, 1, 0 and then 0101 mean
    // positive, second range, 5 + 4 = 9.
    std::size_t range = 0;
    while (range < 5 && read_bit()) ++range;
    std::int64_t value = 0;
    for (int left = ranges[range].bits; left; --left) value = value << 1 | read_bit();
    value += ranges[range].offset;
    // 32 bits plus 4436 can exceed the type, hence the wider sum and the clamping.
    if (!is_negative) return std::int32_t(std::min<std::int64_t>(value, std::numeric_limits<std::int32_t>::max()));
    // Minus zero is the sign "out of band".
    if (value == 0) return std::nullopt;
    return std::int32_t(std::max<std::int64_t>(-value, std::numeric_limits<std::int32_t>::min()));
}

std::uint32_t ReadSymbolId(CArithmeticDecoder& decoder, Contexts& contexts, std::uint32_t length)
{
    std::uint32_t previous = 1;
    // The leading 1 keeps beginnings of different lengths apart. With length 3 the bits 1, 0, 1
    // use contexts 1, 3 and 6 and end at 13, less 8 is 5.
    for (std::uint32_t left = length; left; --left) previous = previous << 1 | decoder.ReadBit(contexts[previous]);
    return previous - (1u << length);
}

} // namespace QV::Jbig2
