/*
 * Builds small JP2 headers box by box and checks which of them IsArchiveJpx accepts, with and
 * without a colour space given from outside.
 */
#include "pdf/content/images/ArchiveJpx.h"

#include <gtest/gtest.h>

#include <string>

using namespace QV::PDF;

static std::string MakeBox(const std::string& name, const std::string& data)
{
    // The length is big-endian and counts the 8 bytes of the box header: 8 bytes of data give 16.
    // With a single byte for it, data may have at most 247 bytes.
    return std::string(3, '\0') + char(data.size() + 8) + name + data;
}

TEST(ArchiveJpx, ColoursThatArchivesTake)
{
    // One entry: channel 3 is opacity for the whole picture. The explicit length keeps the zero
    // bytes.
    const std::string alpha = MakeBox("cdef", std::string("\0\1\0\3\0\1\0\0", 8));
    // The last case has depths of 8, 8 and 5 bits, as bpcc stores them less one.
    const struct {
        char channels, method;
        std::string more;
        bool is_good, is_good_with_space;
    } cases[] = {
        {3, 1, "", true, true},
        {5, 1, "", false, false},
        {3, 4, "", false, true},
        {2, 1, "", false, false},
        {2, 1, alpha, false, false},
        {4, 1, alpha, true, true},
        {3, 1, MakeBox("bpcc", "\7\7\4"), false, false},
    };
    for (const auto& test : cases) {
        const std::string size(8, '\1'), zeros(4, '\0');
        const std::string header = MakeBox("ihdr", size + '\0' + test.channels + "\7\7" + zeros) +
                                   MakeBox("colr", test.method + zeros + "\0\20") + test.more;
        const std::string file = MakeBox("jP  ", "\r\n\x87\n") + MakeBox("jp2h", header);
        EXPECT_EQ(IsArchiveJpx(file, false), test.is_good) << int(test.channels) << int(test.method);
        EXPECT_EQ(IsArchiveJpx(file, true), test.is_good_with_space) << int(test.channels) << int(test.method);
    }
    // Data without a file around them say nothing.
    EXPECT_FALSE(IsArchiveJpx("\xFF\x4F\xFF\x51\1\2\3\4\5", true));
}
