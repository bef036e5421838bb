#include "base/Unicode.h"
#include "platform/TextBuilder.h"
#include "platform/UrlText.h"

#include "base/Exception.h"

using namespace QV;

TEST(TextBuilder, NumberFormat)
{
    const std::pair<double, const char*> cases[] = {
        {0, "0"},           {0.0000004, "0"}, {0.0000005, ".000001"}, {0.9999996, "1"}, {123.456, "123.456"},
        {-2, "-2"},         {0.5, ".5"},      {-0.25, "-.25"},        {0.005, ".005"},  {1e300, "9200000000000"},
        {std::nan(""), "0"}};
    for (const auto& [value, text] : cases) EXPECT_EQ(FormatNumber(value), text) << value;
}

TEST(TextBuilder, HexadecimalDigits)
{
    EXPECT_EQ(HexToBytes(u"0aFF"), "\x0A\xFF");
    EXPECT_EQ(HexToBytes(u"0AzZ12"), "\x0A");
    EXPECT_THROW(HexToBytes(u"0a1"), CException);
    EXPECT_EQ(ToHexWString("\x01\xAB"), u"01AB");
    EXPECT_EQ(ParseBase32(u"12X4"), 34u);
}

TEST(Unicode, RoundTripAndDamage)
{
    const std::u16string text = u"a\u00e4\u20ac\U0001F600";
    EXPECT_EQ(FromUtf8(ToUtf8(text)), text);
    EXPECT_EQ(FromUtf8("a\xFFz"), u"a\uFFFDz");
    EXPECT_FALSE(IsValidUtf8("\xC0\x80"));
    EXPECT_FALSE(IsValidUtf8("\xED\xA0\x80"));
    EXPECT_EQ(DecodeName("M\xFCller"), u"M\u00fcller");
    EXPECT_EQ(DecodeName("M\xC3\xBCller"), u"M\u00fcller");
    EXPECT_EQ(ToUtf8(std::u16string(1, char16_t(0xD800))), "\xEF\xBF\xBD");
}

TEST(UrlText, Segments)
{
    EXPECT_EQ(OS::UrlEscape(u"a b/ü?x=1"), u"a%20b%2F%C3%BC%3Fx=1");
    EXPECT_EQ(OS::UrlUnescape(u"a%20b%2f%C3%BC%3"), u"a b/ü%3");
    EXPECT_EQ(OS::UrlUnescape(u"100%, %zz%41"), u"100%, %zzA");
}
