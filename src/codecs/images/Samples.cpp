/*
 * Converts between packed rows and rows of one byte a sample, with the first sample of a byte in
 * its highest bits. Callers that need scattered samples fetch a reader for their depth once; whole
 * runs go through `Unpack`, which handles full bytes together.
 */
#include "codecs/images/Samples.h"

#include <cstring>

namespace QV::Graphics {

SampleReader GetSampleReader(std::uint32_t bits)
{
    switch (bits) {
    case 1: return ReadSample<1>;
    case 2: return ReadSample<2>;
    case 4: return ReadSample<4>;
    case 8: return ReadSample<8>;
    default: return nullptr;
    }
}

template<unsigned Bits>
static void Unpack(const std::uint8_t* row, std::size_t first, std::size_t count, std::uint8_t* out)
{
    constexpr unsigned per_byte = 8 / Bits, mask = (1u << Bits) - 1;
    std::size_t done = 0;
    // Single reads up to the next byte border: with 1 bit and `first` 3, five samples go this way
    // and whole bytes start at index 8.
    for (; done < count && (first + done) % per_byte; ++done)
        out[done] = std::uint8_t(ReadSample<Bits>(row, first + done));
    const std::uint8_t* byte = row + (first + done) / per_byte;
    for (; done + per_byte <= count; done += per_byte, ++byte)
        for (unsigned index = 0; index < per_byte; ++index)
            out[done + index] = std::uint8_t(*byte >> (8 - Bits - index * Bits) & mask);
    for (; done < count; ++done) out[done] = std::uint8_t(ReadSample<Bits>(row, first + done));
}

void UnpackSamples(const std::uint8_t* row, std::size_t first, std::size_t count, std::uint32_t bits, std::uint8_t* out)
{
    switch (bits) {
    case 1: Unpack<1>(row, first, count, out); break;
    case 2: Unpack<2>(row, first, count, out); break;
    case 4: Unpack<4>(row, first, count, out); break;
    default: std::memcpy(out, row + first, count); break;
    }
}

void PackSamples(const std::uint8_t* samples, std::size_t count, std::uint32_t bits, std::uint8_t* row)
{
    unsigned byte = 0, filled = 0;
    for (std::size_t index = 0; index < count; ++index) {
        // A sample must fit its depth, or its upper bits would change the sample packed before it.
        byte = byte << bits | samples[index];
        filled += bits;
        if (filled < 8) continue;
        *row++ = std::uint8_t(byte);
        byte = filled = 0;
    }
    // Moves a last partial byte to the left: the 1-bit samples 1, 0, 1 make 5, stored as 0xA0.
    if (filled) *row = std::uint8_t(byte << (8 - filled));
}

} // namespace QV::Graphics
