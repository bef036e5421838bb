#include "ebooks/HuffDecoder.h"

namespace QV::PALM {

namespace {

constexpr std::uint32_t LongestCode = 32;

/// All codes of a length from this one on, as they begin a word of 32 bits.
std::uint32_t FillWord(std::uint64_t code, std::uint32_t length)
{
    return std::uint32_t(((code + 1) << (LongestCode - length)) - 1);
}

/// 64 bits from a place on; behind the end come zeros.
std::uint64_t ReadWindow(std::string_view bytes, std::size_t position)
{
    std::uint64_t window = 0;
    for (std::size_t index = position; index < position + 8; ++index)
        window = window << 8 | (index < bytes.size() ? std::uint8_t(bytes[index]) : 0);
    return window;
}

} // namespace

void HuffDecoder::LoadHuff(std::string_view record)
{
    const CBytes bytes(record);
    if (!bytes.Has(0, "HUFF")) ThrowError(Error::InvalidFormat);
    const std::uint64_t codes = bytes.Get32(8), limits = bytes.Get32(12);
    for (std::size_t index = 0; index < codes_.size(); ++index) codes_[index] = bytes.Get32(codes + 4 * index);
    limits_[0] = {0, 0xFFFFFFFF};
    for (std::uint32_t length = 1; length <= LongestCode; ++length) {
        const std::uint64_t place = limits + 8 * (length - 1);
        limits_[length] = {std::uint32_t(std::uint64_t(bytes.Get32(place)) << (LongestCode - length)),
                           FillWord(bytes.Get32(place + 4), length)};
    }
}

void HuffDecoder::LoadCdic(std::string_view record)
{
    texts_.push_back(std::make_unique<const std::string>(record));
    const CBytes bytes(*texts_.back());
    const std::uint32_t count = bytes.Get32(8), bits = bytes.Get32(12);
    if (!bytes.Has(0, "CDIC") || count == 0 || bits == 0 || bits > 16) ThrowError(Error::InvalidFormat);
    if (phrases_.empty()) {
        phrase_count_ = count;
        bits_ = bits;
    } else if (count != phrase_count_ || bits != bits_) {
        ThrowError(Error::InvalidFormat);
    }
    const std::uint32_t here = std::min(phrase_count_ - std::uint32_t(phrases_.size()), 1u << bits_);
    constexpr std::uint32_t head = 16;
    for (std::uint32_t index = 0; index < here; ++index) {
        const std::uint64_t place = head + bytes.Get16(head + 2 * std::uint64_t(index));
        const std::uint16_t word = bytes.Get16(place);
        phrases_.push_back({bytes.GetPart(place + 2, word & 0x7FFF), word & 0x8000 ? Phrase::Plain : Phrase::Packed});
    }
}

std::string HuffDecoder::Decompress(std::string_view packed, COutputBudget& budget)
{
    std::string text;
    Decode(packed, text, 0, budget);
    return text;
}

void HuffDecoder::Decode(std::string_view packed, std::string& text, std::uint32_t depth, COutputBudget& budget)
{
    if (depth > Limits::PhraseDepth) ThrowError(Error::InvalidFormat);
    constexpr int step = 32;
    std::uint64_t bits_left = 8 * std::uint64_t(packed.size());
    std::size_t position = 0;
    std::uint64_t window = ReadWindow(packed, position);
    for (int shift = step; bits_left > 0;) {
        if (shift <= 0) {
            shift += step;
            position += 4;
            window = ReadWindow(packed, position);
        }
        const std::uint32_t code = std::uint32_t(window >> shift), entry = codes_[code >> 24];
        std::uint32_t length = entry & 0x1F, most = 0;
        if (length == 0) ThrowError(Error::InvalidFormat);
        if (entry & 0x80) {
            most = FillWord(entry >> 8, length);
        } else {
            while (length <= LongestCode && code < limits_[length].least) ++length;
            if (length > LongestCode) ThrowError(Error::InvalidFormat);
            most = limits_[length].most;
        }
        if (bits_left < length) return;
        bits_left -= length;
        shift -= int(length);
        const std::string_view phrase = GetPhrase(std::uint32_t(most - code) >> (LongestCode - length), depth, budget);
        // Empty ones take time, too.
        budget.Take(std::max<std::size_t>(phrase.size(), 1));
        text += phrase;
    }
}

std::string_view HuffDecoder::GetPhrase(std::uint64_t number, std::uint32_t depth, COutputBudget& budget)
{
    if (number >= phrases_.size()) ThrowError(Error::InvalidFormat);
    Phrase& phrase = phrases_[std::size_t(number)];
    if (phrase.state == Phrase::Plain) return phrase.bytes;
    // It is made of itself.
    if (phrase.state == Phrase::Unpacking) ThrowError(Error::InvalidFormat);
    phrase.state = Phrase::Unpacking;
    std::string text;
    Decode(phrase.bytes, text, depth + 1, budget);
    phrase_memory_.Take(text.size());
    texts_.push_back(std::make_unique<const std::string>(std::move(text)));
    phrase.bytes = *texts_.back();
    phrase.state = Phrase::Plain;
    return phrase.bytes;
}

} // namespace QV::PALM
