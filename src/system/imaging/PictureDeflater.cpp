#include "system/imaging/PictureDeflater.h"

#include "system/imaging/PrefixCode.h"

#include <bit>

namespace QV::Imaging {

namespace {

static_assert(std::endian::native == std::endian::little, "bytes are read and written as little-endian numbers");

constexpr std::size_t MaxDistance = 32768;
constexpr std::size_t MaxLength = 258;
constexpr std::size_t Lookahead = 65536;
constexpr std::size_t OutputSize = 65536;
constexpr std::size_t TokensPerBlock = 16384;
constexpr int HashBits = 13;
/// Blocks with fewer bytes a token look like photographs.
constexpr std::size_t BytesOfDenseToken = 3;
constexpr std::uint32_t EndOfBlock = 256;
constexpr std::size_t SymbolCount = 286;
constexpr std::size_t DistanceCount = 30;

template<class Number>
Number Load(const std::uint8_t* from)
{
    Number number;
    std::memcpy(&number, from, sizeof number);
    return number;
}

/// How many bytes are equal from here on.
std::size_t CountEqual(const std::uint8_t* one, const std::uint8_t* other, std::size_t limit)
{
    std::size_t count = 0;
    for (; count + 8 <= limit; count += 8)
        if (const auto difference = Load<std::uint64_t>(one + count) ^ Load<std::uint64_t>(other + count))
            return count + std::size_t(std::countr_zero(difference)) / 8;
    while (count < limit && one[count] == other[count]) ++count;
    return count;
}

std::size_t CountZeros(const std::uint8_t* from, std::size_t limit)
{
    std::size_t count = 0;
    for (; count + 32 <= limit; count += 32) {
        const auto* at = from + count;
        if (Load<std::uint64_t>(at) | Load<std::uint64_t>(at + 8) | Load<std::uint64_t>(at + 16) |
            Load<std::uint64_t>(at + 24))
            break;
    }
    for (; count + 8 <= limit; count += 8)
        if (const auto bytes = Load<std::uint64_t>(from + count))
            return count + std::size_t(std::countr_zero(bytes)) / 8;
    while (count < limit && !from[count]) ++count;
    return count;
}

/// The symbol of a length or distance, and the bits that say which of its values is meant.
struct Step {
    std::uint16_t symbol;
    std::uint16_t extra;
    std::uint16_t extra_bits;
};

/// Both scales grow alike: each doubling of the value has two to the power of `StepBits` symbols.
template<int StepBits>
constexpr Step GetStep(std::uint32_t value)
{
    if (value < (2u << StepBits)) return {std::uint16_t(value), 0, 0};
    const int bits = int(std::bit_width(value)) - 1 - StepBits;
    return {std::uint16_t((std::uint32_t(bits) << StepBits) + (value >> bits)),
            std::uint16_t(value & ((1u << bits) - 1)), std::uint16_t(bits)};
}

constexpr auto LengthSteps = [] {
    std::array<Step, MaxLength + 1> steps{};
    for (std::uint32_t length = 3; length < MaxLength; ++length) {
        steps[length] = GetStep<2>(length - 3);
        steps[length].symbol += EndOfBlock + 1;
    }
    steps[MaxLength] = {SymbolCount - 1, 0, 0};
    return steps;
}();

inline Step GetDistanceStep(std::uint32_t distance)
{
    return GetStep<1>(distance - 1);
}

/// Equal lengths of codes, as the head of a block names them.
struct LengthRun {
    std::size_t count;
    std::uint32_t symbol;
    std::uint32_t extra = 0;
    std::uint32_t extra_bits = 0;
};

LengthRun FindRun(const std::uint8_t* lengths, std::size_t at, std::size_t end)
{
    const std::uint8_t length = lengths[at];
    std::size_t count = 1;
    while (at + count < end && count < 138 && lengths[at + count] == length) ++count;
    if (!length && count >= 11) return {count, 18, std::uint32_t(count - 11), 7};
    if (!length && count >= 3) return {count, 17, std::uint32_t(count - 3), 3};
    // As the one before.
    if (at > 0 && lengths[at - 1] == length && count >= 3) {
        count = std::min<std::size_t>(count, 6);
        return {count, 16, std::uint32_t(count - 3), 2};
    }
    return {1, length};
}

} // namespace

struct PictureDeflater::State {
    explicit State(IByteSink& sink) : sink(sink) {}

    void PutBits(std::uint64_t value, std::uint32_t count)
    {
        pending |= value << pending_bits;
        pending_bits += count;
    }
    /// At most 7 bits stay.
    void StoreBits()
    {
        std::memcpy(output + output_size, &pending, 8);
        output_size += pending_bits / 8;
        pending >>= pending_bits & ~7u;
        pending_bits &= 7;
        if (output_size > OutputSize - 8) FlushOutput();
    }
    void FlushOutput()
    {
        if (!output_size) return;
        sink.Write(output, output_size);
        output_size = 0;
    }

    void AddToken(std::uint32_t token)
    {
        tokens[token_count++] = token;
        if (token_count == TokensPerBlock) WriteBlock(false);
    }
    void AddLiteral(std::uint8_t byte)
    {
        ++symbols.frequencies[byte];
        AddToken(byte);
    }
    void AddMatch(std::size_t length, std::size_t distance)
    {
        ++symbols.frequencies[LengthSteps[length].symbol];
        ++distances.frequencies[GetDistanceStep(std::uint32_t(distance)).symbol];
        AddToken(std::uint32_t(length << 16 | distance));
    }
    void AddZeros(std::size_t count, bool follow_another);
    std::uint32_t& FindPlace(std::size_t at);
    /// Answers how many bytes it covers.
    std::size_t AddMatchAt(std::size_t at);
    void Compress();
    /// The checksum at the end of the stream, over the part that is to be compressed.
    void UpdateSum();
    void WriteBlock(bool is_last);
    void WriteCodes();

    IByteSink& sink;
    PrefixCode<SymbolCount> symbols;
    PrefixCode<DistanceCount> distances;
    std::size_t token_count = 0;
    std::size_t output_size = 0;
    std::uint64_t pending = 0;
    std::uint32_t pending_bits = 0;
    std::uint32_t low_sum = 1, high_sum = 0;
    /// The part of the window that is still to be compressed. Matches may refer to what lies before it.
    std::size_t start = 0, end = 0;
    /// The place of the window's first byte in the stream; it may overflow.
    std::uint32_t base = 0;
    /// Where the present block began, and whether the last one looked like a photograph.
    std::uint32_t block_place = 0;
    bool is_dense = false;
    /// Where three bytes stood last, by their hash; 0 for those that never did.
    std::uint32_t places[1 << HashBits]{};
    /// The length of a match above its distance, or a byte alone.
    std::uint32_t tokens[TokensPerBlock];
    std::uint8_t window[MaxDistance + Lookahead];
    std::uint8_t output[OutputSize];
};

void PictureDeflater::State::AddZeros(std::size_t count, bool follow_another)
{
    if (!follow_another) {
        AddLiteral(0);
        --count;
    }
    while (count >= 3) {
        // What stays must be long enough for a match of its own.
        const std::size_t length = count <= MaxLength ? count : std::min(MaxLength, count - 3);
        AddMatch(length, 1);
        count -= length;
    }
    while (count-- > 0) AddLiteral(0);
}

std::uint32_t& PictureDeflater::State::FindPlace(std::size_t at)
{
    // Of three bytes, since these are a pixel of most coloured pages.
    return places[(Load<std::uint32_t>(window + at) << 8) * 0x9E3779B1u >> (32 - HashBits)];
}

std::size_t PictureDeflater::State::AddMatchAt(std::size_t at)
{
    const std::size_t limit = std::min(end - at, MaxLength);
    if (limit < 4) return 0;
    std::uint32_t& place = FindPlace(at);
    const std::uint32_t position = base + std::uint32_t(at), distance = position - place;
    place = position;
    // What lies there may be something else, or older than the window.
    if (distance - 1 >= std::min(at, MaxDistance)) return 0;
    const std::size_t length = CountEqual(window + at, window + at - distance, limit);
    if (length < 3) return 0;
    AddMatch(length, distance);
    // Photographs have short matches alone, and lose by each that isn't found.
    if (is_dense && length <= 16 && length < limit - 4)
        for (std::size_t next = at + 1; next < at + length; ++next) FindPlace(next) = base + std::uint32_t(next);
    return length;
}

void PictureDeflater::State::Compress()
{
    UpdateSum();
    while (start < end) {
        const std::size_t zeros = window[start] ? 0 : CountZeros(window + start, end - start);
        if (zeros >= 3) {
            AddZeros(zeros, start > 0 && !window[start - 1]);
            start += zeros;
        } else if (const std::size_t length = AddMatchAt(start)) {
            start += length;
        } else {
            AddLiteral(window[start++]);
        }
    }
}

void PictureDeflater::State::UpdateSum()
{
    constexpr std::uint32_t prime = 65521;
    std::uint64_t low = low_sum, high = high_sum;
    for (std::size_t at = start; at < end;) {
        const std::size_t zeros = CountZeros(window + at, end - at);
        high += low * zeros;
        for (at += zeros; at < end && window[at]; ++at) {
            low += window[at];
            high += low;
        }
    }
    // A window is too short for an overflow.
    low_sum = std::uint32_t(low % prime);
    high_sum = std::uint32_t(high % prime);
}

void PictureDeflater::State::WriteCodes()
{
    std::uint8_t all[SymbolCount + DistanceCount];
    std::copy_n(symbols.lengths, SymbolCount, all);
    std::copy_n(distances.lengths, DistanceCount, all + SymbolCount);
    PrefixCode<19> code;
    LengthRun runs[SymbolCount + DistanceCount];
    std::size_t run_count = 0;
    for (std::size_t at = 0; at < sizeof all; at += runs[run_count++].count) {
        runs[run_count] = FindRun(all, at, sizeof all);
        ++code.frequencies[runs[run_count].symbol];
    }
    code.Build(7);
    PutBits((SymbolCount - 257) | (DistanceCount - 1) << 5 | (19 - 4) << 10, 14);
    StoreBits();
    for (const int symbol : {16, 17, 18, 0, 8, 7, 9, 6, 10, 5, 11, 4, 12, 3, 13, 2, 14, 1, 15}) {
        PutBits(code.lengths[symbol], 3);
        StoreBits();
    }
    for (std::size_t index = 0; index < run_count; ++index) {
        const LengthRun& run = runs[index];
        PutBits(code.codes[run.symbol], code.lengths[run.symbol]);
        PutBits(run.extra, run.extra_bits);
        StoreBits();
    }
}

void PictureDeflater::State::WriteBlock(bool is_last)
{
    constexpr std::uint32_t own_codes = 2 << 1;
    symbols.frequencies[EndOfBlock] = 1;
    // Some readers refuse a code of a single symbol.
    ++symbols.frequencies[0];
    symbols.Build(15);
    distances.Build(15);
    PutBits(own_codes | std::uint32_t(is_last), 3);
    WriteCodes();
    for (std::size_t index = 0; index < token_count; ++index) {
        const std::uint32_t token = tokens[index], length = token >> 16;
        if (!length) {
            PutBits(symbols.codes[token], symbols.lengths[token]);
        } else {
            const Step step = LengthSteps[length], back = GetDistanceStep(token & 0xFFFF);
            PutBits(symbols.codes[step.symbol], symbols.lengths[step.symbol]);
            PutBits(step.extra, step.extra_bits);
            PutBits(distances.codes[back.symbol], distances.lengths[back.symbol]);
            PutBits(back.extra, back.extra_bits);
        }
        StoreBits();
    }
    PutBits(symbols.codes[EndOfBlock], symbols.lengths[EndOfBlock]);
    StoreBits();
    std::fill_n(symbols.frequencies, SymbolCount, 0);
    std::fill_n(distances.frequencies, DistanceCount, 0);
    const std::uint32_t place = base + std::uint32_t(start);
    is_dense = place - block_place < BytesOfDenseToken * token_count;
    block_place = place;
    token_count = 0;
}

PictureDeflater::PictureDeflater(IByteSink& sink) : state_(new State(sink))
{
    state_->PutBits(0x0178, 16);
}

PictureDeflater::~PictureDeflater() = default;

void PictureDeflater::Write(const std::uint8_t* data, std::size_t size)
{
    State& state = *state_;
    while (size > 0) {
        if (state.end == sizeof state.window) {
            state.Compress();
            const std::size_t dropped = state.end - MaxDistance;
            std::memmove(state.window, state.window + dropped, MaxDistance);
            state.base += std::uint32_t(dropped);
            state.start = state.end = MaxDistance;
        }
        const std::size_t part = std::min(size, sizeof state.window - state.end);
        std::memcpy(state.window + state.end, data, part);
        state.end += part;
        data += part;
        size -= part;
    }
}

void PictureDeflater::Finish()
{
    State& state = *state_;
    state.Compress();
    state.WriteBlock(true);
    state.PutBits(0, -state.pending_bits & 7);
    state.PutBits(std::uint64_t(__builtin_bswap32(state.high_sum << 16 | state.low_sum)), 32);
    state.StoreBits();
    state.FlushOutput();
}

} // namespace QV::Imaging
