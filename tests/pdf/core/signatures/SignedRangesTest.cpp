#include "pdf/core/signatures/SignedRanges.h"

#include "TestTools.h"

using namespace QV;
using namespace QV::PDF;

TEST(SignedRanges, CoverAllButTheSignature)
{
    const std::string file = "0123456789 <AB c\n> <00> tail";
    const auto read = [&](const std::vector<std::int64_t>& numbers) {
        return ReadSignedRanges(Tools::MakeStream(file), numbers);
    };
    const auto ranges = read({0, 11, 18, 10});
    ASSERT_TRUE(ranges);
    EXPECT_EQ(ranges->GetContents(), "\xAB\xC0");
    EXPECT_TRUE(ranges->ReachesEnd());
    EXPECT_EQ(Tools::ReadAll(*ranges), "0123456789  <00> tail");
    EXPECT_FALSE(read({0, 11, 18, 5})->ReachesEnd());
    EXPECT_TRUE(read({0, 10, 5, 0, 19, 9})) << "blanks around the value, and an empty range";

    const std::int64_t huge = std::numeric_limits<std::int64_t>::max();
    const std::vector<std::int64_t> forgeries[] = {
        {},
        {0, 28},
        {0, 0, 28, 0},
        {0, 11, 18},
        {0, 9, 18, 10},        // a digit of the file in the gap
        {0, 11, 23, 5},        // two strings in the gap
        {0, 12, 18, 10},       // half of a string
        {1, 10, 18, 10},       // does not begin at the start
        {18, 10, 0, 11},       // backwards
        {0, 18, 11, 17},       // overlapping
        {0, 11, 18, 11},       // past the end
        {0, 11, 18, huge},     // around the corner
        {0, 11, -1, 10},       //
        {0, -huge, 18, 10},    //
        {0, 11, 18, 5, 23, 5}, // three
        std::vector<std::int64_t>(20000, 5),
    };
    for (const auto& numbers : forgeries) EXPECT_FALSE(read(numbers)) << testing::PrintToString(numbers).substr(0, 100);
}
