// Samples of 1, 2, 4 and 8 bits inside packed rows.
#pragma once

#include <cstddef>
#include <cstdint>

namespace QV::Graphics {

template<unsigned Bits>
inline std::uint32_t ReadSample(const std::uint8_t* row, std::size_t index)
{
    constexpr unsigned per_byte = 8 / Bits;
    return row[index / per_byte] >> (8 - Bits - index % per_byte * Bits) & ((1u << Bits) - 1);
}

using SampleReader = std::uint32_t (*)(const std::uint8_t* row, std::size_t index);
/// Null for other depths than 1, 2, 4 and 8.
SampleReader GetSampleReader(std::uint32_t bits);

/// Spreads the samples of a row over whole bytes, their values unchanged.
void UnpackSamples(const std::uint8_t* row, std::size_t first, std::size_t count, std::uint32_t bits,
                   std::uint8_t* out);
/// The reverse. Bits behind the last sample become 0.
void PackSamples(const std::uint8_t* samples, std::size_t count, std::uint32_t bits, std::uint8_t* row);

} // namespace QV::Graphics
