// Plain values in the blocks of a 3D file.
#pragma once

#include "base/Unicode.h"
#include "platform/streams/StreamReaders.h"

#include <array>
#include <bit>

namespace QV::U3D {

/// Where the data of a block lie in the file.
struct SBlock {
    std::uint32_t type = 0;
    std::uint64_t start = 0;
    std::uint32_t size = 0;

    std::uint64_t GetEnd() const { return start + size; }
};

/// Code 0x4003 behind the end of the block.
class CBlockReader : public CStreamIterator {
public:
    CBlockReader(const StreamPtr& file, const SBlock& block) : CStreamIterator(file, block.start)
    {
        SetEnd(block.GetEnd());
    }

    std::uint8_t ReadU8() { return Next(); }
    std::uint16_t ReadU16()
    {
        const std::uint8_t low = Next();
        return std::uint16_t(Next() << 8 | low);
    }
    std::uint32_t ReadU32()
    {
        const std::uint16_t low = ReadU16();
        return std::uint32_t(ReadU16()) << 16 | low;
    }
    float ReadF32() { return std::bit_cast<float>(ReadU32()); }
    double ReadF64()
    {
        const std::uint32_t low = ReadU32();
        return std::bit_cast<double>(std::uint64_t(ReadU32()) << 32 | low);
    }
    template<std::size_t Count>
    std::array<float, Count> ReadFloats()
    {
        std::array<float, Count> values;
        for (float& value : values) value = ReadF32();
        return values;
    }
    std::u16string ReadString()
    {
        std::string bytes(ReadU16(), '\0');
        for (char& byte : bytes) byte = char(Next());
        return FromUtf8(bytes);
    }
};

} // namespace QV::U3D
