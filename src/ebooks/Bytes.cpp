/*
 * Reads the seven-bit numbers of Palm records from either end, through the range checks of CBytes,
 * so that a number cut off by the record's edge is code 0x4005.
 */
#include "ebooks/Bytes.h"

namespace QV::PALM {

constexpr std::uint32_t LongestVarint = 4;

std::uint32_t ReadVarint(const CBytes& bytes, std::uint64_t& position)
{
    std::uint32_t number = 0;
    for (std::uint32_t count = 0; count < LongestVarint; ++count) {
        const std::uint8_t byte = bytes.Get8(position++);
        number = number << 7 | (byte & 0x7F);
        if (byte & 0x80) break;
    }
    return number;
}

std::uint32_t ReadVarintBackward(const CBytes& bytes, std::uint64_t& end)
{
    std::uint32_t number = 0;
    for (std::uint32_t count = 0; count < LongestVarint; ++count) {
        if (end == 0) ThrowError(Error::InvalidFormat);
        const std::uint8_t byte = bytes.Get8(--end);
        // The bytes 0x84 0x22, read from the end, give 0x22, then 0x04 << 7: 0x222.
        number |= std::uint32_t(byte & 0x7F) << 7 * count;
        if (byte & 0x80) break;
    }
    return number;
}

} // namespace QV::PALM
