#include "platform/streams/BitStreams.h"

#include <gtest/gtest.h>

using namespace QV;

TEST(BitArrayWriter, PutsTheHighestBitFirst)
{
    std::vector<std::uint8_t> bytes{0xFF};
    CBitArrayWriter writer(bytes);
    writer.WriteBits(3, 5);
    writer.WriteBits(5, 1);
    writer.WriteBits(12, 0xFFABC);
    writer.AlignToByte();
    writer.WriteBits(32, 0x12345678);
    EXPECT_EQ(bytes, (std::vector<std::uint8_t>{0xFF, 0xA1, 0xAB, 0xC0, 0x12, 0x34, 0x56, 0x78}));
}
