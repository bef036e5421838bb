/*
 * Reads and writes whole numbers in one to five bytes, where a set high bit announces another
 * byte.
 */
#include "media/InkNumbers.h"

namespace QV::ISF {

// Bytes AC 02 give 0x2C + (2 << 7) = 300. Of a fifth byte only the low four bits fit into the
// value.
std::uint32_t ReadMultiByte(CStreamIterator& data)
{
    std::uint32_t value = 0;
    for (unsigned shift = 0; shift < 35; shift += 7) {
        const std::uint8_t byte = data.Next();
        value |= std::uint32_t(byte & 0x7F) << shift;
        if (!(byte & 0x80)) return value;
    }
    ThrowError(Error::InvalidFormat);
}

std::int32_t ReadSignedMultiByte(CStreamIterator& data)
{
    const std::uint32_t value = ReadMultiByte(data);
    // 11 is 5 with the sign bit set, so -5.
    return value & 1 ? -std::int32_t(value >> 1) : std::int32_t(value >> 1);
}

void WriteMultiByte(std::string& target, std::uint32_t value)
{
    for (; value >= 0x80; value >>= 7) target += char(value | 0x80);
    target += char(value);
}

// 31 bits remain beside the sign.
void WriteSignedMultiByte(std::string& target, std::int32_t value)
{
    // -2^31 has no positive counterpart in 32 bits, so it is written as -(2^31 - 1).
    constexpr std::int32_t most = 0x7FFFFFFF;
    const std::uint32_t magnitude = std::uint32_t(value < 0 ? -std::max(value, -most) : value);
    WriteMultiByte(target, magnitude << 1 | (value < 0));
}

} // namespace QV::ISF
