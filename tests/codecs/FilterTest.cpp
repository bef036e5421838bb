#include "codecs/Filter.h"
#include "codecs/filters/LZ77Filter.h"

#include "TestTools.h"

#include <random>

using namespace QV;
using namespace Tools;

namespace {

std::string Decode(Filters::IFilter& filter, std::string_view data)
{
    const auto output = CreateMemoryStream();
    filter.Decode(MakeStream(data), *output);
    return ReadAll(*output);
}

std::string Encode(Filters::IFilter& filter, std::string_view data)
{
    const auto output = CreateMemoryStream();
    filter.Encode(MakeStream(data), *output);
    return ReadAll(*output);
}

TEST(Filter, ByteFiltersDecode)
{
    using namespace std::string_literals;
    const struct {
        const char* name;
        std::string data;
        std::string expected;
    } cases[] = {
        {"AHx", "4 1 4>55", "A@"},
        {"ASCIIHexDecode", "41\x80"s + "42", "A"},
        {"A85", "9jqo^~>zz", "Man "},
        {"ASCII85Decode", "z9jn~>", "\0\0\0\0Ma"s},
        {"A85", "9jqo^9jn", "Man "},
        {"RL", "\x02"s + "abc\xFEx\x80zz", "abcxxx"},
        {"RunLengthDecode", "\x05"s + "ab", "ab"},
    };
    for (const auto& item : cases)
        EXPECT_EQ(Decode(*Filters::CreateFilter(item.name), item.data), item.expected) << item.name << item.data;
}

TEST(Filter, DamagedTextIsReported)
{
    const auto filter = Filters::CreateFilter("A85");
    const auto output = CreateMemoryStream();
    EXPECT_EQ(CodeOf([&] { filter->Decode(MakeStream("9jqo^!z"), *output); }), Error::InvalidFormat);
    EXPECT_EQ(ReadAll(*output), "Man ");
    for (const char* name : {"A", "AX", "J", "Xx", "fl", ""})
        EXPECT_EQ(CodeOf([&] { (void)Filters::CreateFilter(name); }), Error::NotImplemented) << name;
}

TEST(Filter, RunLengthEncodes)
{
    const auto filter = Filters::CreateFilter("RunLengthDecode");
    EXPECT_EQ(Encode(*filter, ""), "\x80");
    EXPECT_EQ(Encode(*filter, "aaaaab"), std::string("\xFC"
                                                     "a\0b\x80",
                                                     5));
    EXPECT_EQ(Encode(*filter, std::string(300, 'x')), "\x81x\x81x\xD5x\x80");
    std::mt19937 random(1);
    std::string data;
    while (data.size() < 200000) data.append(random() % 3 ? 1 : random() % 400, char(random() % 7));
    EXPECT_EQ(Decode(*filter, Encode(*filter, data)), data);
}

TEST(Filter, LZ77RefusesWhatReachesOutside)
{
    Filters::CLZ77Filter filter;
    using namespace std::string_literals;
    EXPECT_EQ(Decode(filter, "\x03"s + "\xFF\x80\x01" + "a\x80\x0F\xC1\0"s), "\xFF\x80\x01"
                                                                             "aaaaaaaaaaa A\0"s);
    for (const std::string& data : {"a\x80"s, "a\x80\x17"s, "\x04"s + "abc", "a\x80\x01"s})
        EXPECT_EQ(CodeOf([&] { Decode(filter, data); }), Error::InvalidFormat);
}

/// Rows that hold every run length in both colours.
std::string MakeRows(int columns, int rows)
{
    std::mt19937 random(7);
    std::string data;
    for (int row = 0; row < rows; ++row) {
        std::string bits(std::size_t(columns + 7) / 8 * 8, '\0');
        if (row % 3 == 2) {
            data += data.substr(data.size() - bits.size() / 8);
            data.back() = 0;
            continue;
        }
        bool black = random() % 2;
        for (int x = 0; x < columns; black = !black)
            for (int left = row % 2 ? int(random() % 40) : row * 4 + int(random() % 4); left-- > 0 && x < columns; ++x)
                bits[std::size_t(x)] = char(black);
        for (std::size_t index = 0; index < bits.size(); index += 8) {
            int byte = 0;
            for (std::size_t bit = 0; bit < 8; ++bit) byte = byte << 1 | bits[index + bit];
            data.push_back(char(byte));
        }
    }
    return data;
}

TEST(Filter, FaxDecodesWhatItEncodes)
{
    for (const int columns : {1, 8, 9, 1728, 5304, 40000}) {
        const int rows = columns > 9 ? 700 : 20;
        const std::string picture = MakeRows(columns, rows);
        Filters::CFilterParams params;
        params.SetInteger("Columns", columns);
        params.SetInteger("Rows", rows);
        params.SetInteger("K", -1);
        params.SetBoolean("BlackIs1", true);
        const auto filter = Filters::CreateFilter("CCITTFaxDecode");
        filter->SetParams(&params);
        std::string decoded = Decode(*filter, Encode(*filter, picture));
        // The bits behind a row have no meaning.
        if (const int rest = columns % 8)
            for (std::size_t end = std::size_t(columns + 7) / 8; end <= decoded.size();
                 end += std::size_t(columns + 7) / 8)
                decoded[end - 1] = char(decoded[end - 1] & 0xFF << (8 - rest));
        EXPECT_TRUE(decoded == picture) << columns;
    }
}

std::string FromHex(std::string_view digits)
{
    return Decode(*Filters::CreateFilter("AHx"), digits);
}

TEST(Filter, FaxReadsAllKinds)
{
    // One picture as other programs write it.
    const std::string picture = FromHex("00f001f00000924992490fff");
    const struct {
        const char* what;
        int k;
        bool byte_align;
        const char* data;
    } cases[] = {
        {"rows of one dimension", 0, false, "0019bb001f3b001a8004d53a74e9d3a001354e9d3a74e8006c38"},
        {"the same with filled lines", 0, true, "00019bb001f3b001a80001354e9d3a74e80001354e9d3a74e80001b0e0"},
        {"rows of both kinds", 4, false, "001cdd80096003a80044d51745d1745d2800cd53a74e9d3a0010b11180"},
        {"the same with filled lines", 4, true, "0001cdd800012c0001d4000113545d1745d174a0019aa74e9d3a7400010b1118"},
        {"Group 4", -1, false, "33758c9aa2e8ba2e8ba5fff16223001001"},
    };
    for (const auto& item : cases) {
        Filters::CFilterParams params;
        params.SetInteger("Columns", 16);
        params.SetInteger("K", item.k);
        params.SetBoolean("BlackIs1", true);
        params.SetBoolean("EncodedByteAlign", item.byte_align);
        const auto filter = Filters::CreateFilter("CCF");
        filter->SetParams(&params);
        EXPECT_EQ(Decode(*filter, FromHex(item.data)), picture) << item.what << item.k;
    }
}

TEST(Filter, FaxStaysWithinBounds)
{
    Filters::CFilterParams params;
    params.SetInteger("Columns", 2147483645);
    params.SetInteger("K", -1);
    const auto filter = Filters::CreateFilter("CCF");
    filter->SetParams(&params);
    EXPECT_EQ(CodeOf([&] { Decode(*filter, std::string(1000, '\xFF')); }), Error::InvalidFormat);
    params.SetInteger("Columns", 1 << 20);
    COutputBudget budget(1 << 20);
    filter->SetBudget(&budget);
    EXPECT_EQ(CodeOf([&] { Decode(*filter, std::string(1000, '\xFF')); }), Error::InvalidFormat);
    params.SetInteger("Height", 3);
    COutputBudget second_budget(1 << 20);
    filter->SetBudget(&second_budget);
    EXPECT_EQ(Decode(*filter, std::string(1000, '\xFF')), std::string(3 << 17, '\xFF'));
}

} // namespace
