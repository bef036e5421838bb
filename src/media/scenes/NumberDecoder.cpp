/*
 * Turns bits of a block into numbers, either straight from the bytes or through an adaptive
 * arithmetic decoder. A packed number takes its context's histogram, finds where the code ahead
 * falls in it, narrows the range to that share and takes the bits this settles. Symbol 0 says that
 * the value is new: it follows without a histogram and is then added to it. The range, the waiting
 * bits and the bit position carry over from one number to the next, so calls must come in the
 * order of the file.
 */
#include "media/scenes/NumberDecoder.h"

namespace QV::U3D {

namespace {

// Turns round the lowest `bits` bits, 16 at most: four nibbles are swapped and mirrored by table,
// then the surplus is shifted out. For 1 with 8 bits, 0x8000 becomes 0x80.
std::uint32_t Reverse(std::uint32_t value, unsigned bits)
{
    constexpr std::uint8_t nibbles[16] = {0, 8, 4, 12, 2, 10, 6, 14, 1, 9, 5, 13, 3, 11, 7, 15};
    const std::uint32_t reversed = nibbles[value & 15] << 12 | nibbles[value >> 4 & 15] << 8 |
                                   nibbles[value >> 8 & 15] << 4 | nibbles[value >> 12 & 15];
    return reversed >> (16 - bits);
}

} // namespace

std::uint8_t CNumberDecoder::ReadU8(std::uint32_t context)
{
    budget_.Take();
    if (!is_packed_) return ReadPlainU8();
    CHistogram& histogram = GetHistogram(context);
    // Symbols are one above their values, which leaves 0 free for new ones: symbol 6 stands for 5.
    if (const std::uint32_t symbol = ReadSymbol(histogram)) return std::uint8_t(symbol - 1);
    const std::uint8_t value = ReadPlainU8();
    histogram.Add(value + 1u, budget_);
    return value;
}

std::uint32_t CNumberDecoder::ReadU32(std::uint32_t context)
{
    budget_.Take();
    if (!is_packed_) return ReadPlainU32();
    CHistogram& histogram = GetHistogram(context);
    if (const std::uint32_t symbol = ReadSymbol(histogram)) return symbol - 1;
    const std::uint32_t value = ReadPlainU32();
    histogram.Add(value + 1, budget_);
    return value;
}

std::uint32_t CNumberDecoder::ReadIndex(std::uint32_t end)
{
    constexpr std::uint32_t most_packed = 0x3FFE;
    budget_.Take();
    if (end == 0) ThrowError(Error::InvalidFormat);
    // Ends above 0x3FFE come as four plain bytes even in packed files. Those can hold any number,
    // hence the check below.
    const std::uint32_t index = is_packed_ && end <= most_packed ? ReadUniform(end) : ReadPlainU32();
    if (index >= end) ThrowError(Error::InvalidFormat);
    return index;
}

CHistogram& CNumberDecoder::GetHistogram(std::uint32_t context)
{
    // Growing may move the histograms, so a reference from here is good only until the next call.
    if (context >= histograms_.size()) histograms_.resize(context + 1);
    return histograms_[context];
}

/// The coder can't hand over to plain bytes before it is back where it began.
std::uint8_t CNumberDecoder::ReadPlainU8()
{
    if (!IsAtStart()) return std::uint8_t(Reverse(ReadUniform(256), 8));
    const std::uint32_t bits = PeekCode();
    TakeBits(8);
    return std::uint8_t(Reverse(bits >> 8, 8));
}

std::uint32_t CNumberDecoder::ReadPlainU32()
{
    std::uint32_t value = 0;
    // Lowest byte first. Each byte asks anew whether the coder is at its start.
    for (unsigned shift = 0; shift < 32; shift += 8) value |= std::uint32_t(ReadPlainU8()) << shift;
    return value;
}

std::uint32_t CNumberDecoder::ReadSymbol(CHistogram& histogram)
{
    const std::uint32_t total = histogram.GetTotal();
    const SShare share = histogram.Find(FindPlace(total));
    Narrow(share, total);
    // Only now, as the share was measured against the old total; `FindPlace` and `Narrow` must see
    // the same one.
    histogram.Add(share.symbol, budget_);
    return share.symbol;
}

std::uint32_t CNumberDecoder::ReadUniform(std::uint32_t count)
{
    const std::uint32_t place = FindPlace(count);
    Narrow({place, place, 1}, count);
    return place;
}

std::uint32_t CNumberDecoder::FindPlace(std::uint32_t total)
{
    // Scales the code's place in the range to 0 up to `total` - 1. With the full range, code
    // 0x8000 and a total of 4, it is (32769 * 4 - 1) / 65536 = 2.
    return ((PeekCode() - low_ + 1) * total - 1) / (high_ - low_ + 1);
}

void CNumberDecoder::Narrow(const SShare& share, std::uint32_t total)
{
    const std::uint32_t range = high_ - low_ + 1;
    // Before `low_`, whose old value it needs. Place 2 of 4 in the full range gives 0x8000 to
    // 0xBFFF; two settled bits are then shifted out and the range is full again.
    high_ = low_ - 1 + (share.below + share.count) * range / total;
    low_ += share.below * range / total;
    std::uint32_t known = 0;
    for (; ((high_ ^ low_) & Top) == 0; ++known) {
        high_ = (high_ << 1 | 1) & 0xFFFF;
        low_ = low_ << 1 & 0xFFFF;
    }
    // The waiting bits lie right behind the first settled one and are decided with it, so they are
    // taken together.
    if (known) TakeBits(known + std::exchange(pending_, 0));
    // Around the middle: the next bit will decide these, too.
    for (; (low_ & ~high_ & Top / 2) != 0; ++pending_) {
        // Drops the second highest bit and keeps the highest: 0x4000 to 0xBFFF becomes 0 to 0xFFFF
        // with one more bit waiting.
        high_ = (high_ << 1 & 0x7FFF) | Top | 1;
        low_ = low_ << 1 & 0x7FFF;
    }
}

/// The 16 bits ahead, without those that wait.
std::uint32_t CNumberDecoder::PeekCode()
{
    const std::uint64_t position = data_.GetPosition();
    const std::uint32_t first = data_.PeekByte() >> bits_taken_ & 1;
    const std::uint64_t next = bits_taken_ + 1 + pending_;
    data_.SetPosition(std::min(position + next / 8, data_.GetEnd()));
    std::uint32_t bits = 0;
    // Three bytes, because 15 bits that begin up to 7 bits into a byte reach over 22.
    for (unsigned shift = 0; shift < 24 && !data_.IsAtEnd(); shift += 8) bits |= std::uint32_t(data_.Next()) << shift;
    data_.SetPosition(position);
    return first << 15 | Reverse(bits >> next % 8 & 0x7FFF, 15);
}

void CNumberDecoder::TakeBits(std::uint64_t count)
{
    const std::uint64_t next = bits_taken_ + count;
    // Rounded up, so that a byte used in part must exist as well. With 6 bits taken and 5 more,
    // two bytes are needed, the reader moves by one and 3 bits are taken of the next.
    if ((next + 7) / 8 > data_.GetEnd() - data_.GetPosition()) ThrowError(Error::OutOfRange);
    data_.SetPosition(data_.GetPosition() + next / 8);
    bits_taken_ = next % 8;
}

} // namespace QV::U3D
