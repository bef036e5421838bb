#include "ooxml/sheets/FormatWriter.h"

#include "base/Exception.h"
#include "base/Unicode.h"

#include <gtest/gtest.h>

using namespace QV;
using namespace QV::OOXML::Excel;

namespace {

std::string Write(std::u16string_view code, double value, bool counts_from_1904 = false)
{
    return ToUtf8(CFormatWriter(counts_from_1904).WriteNumber(CNumberFormat(code), value).text);
}

struct SCase {
    const char16_t* code;
    double value;
    const char* text;
};

} // namespace

TEST(SheetFormats, Numbers)
{
    const SCase cases[] = {
        {u"0.00", 2.675, "2.68"},
        {u"0.00", -3, "-3.00"},
        {u"0.00;@", -3, "-3.00"},
        {u"0.00", -0.001, "0.00"},
        {u"0.00", 1e15, "1000000000000000.00"},
        {u"#,##0", 1234567, "1,234,567"},
        {u"#,##0", 0.4, "0"},
        {u"#.##", 0.5, ".5"},
        {u"0%", 0.285, "29%"},
        {u"0.0,,", 1234567, "1.2"},
        {u"#,##0.00;(#,##0.00)", -1234.5, "(1,234.50)"},
        {u"0.00;-0.00;\"-\"", 0, "-"},
        {u"[>=100]0;0.0", 50, "50.0"},
        {u"[<=9999999]###-####;(###) ###-####", 5551234567, "(555) 123-4567"},
        {u"[<=9999999]###-####;(###) ###-####", 5551234, "555-1234"},
        {u"[<0](0.00);0.00", -3, "(3.00)"},
        {u"[<5]0;0.0", -3, "-3"},
        {u"#,##0.00 €", 1234.5, "1,234.50 €"},
        {u"0.00E+00", 12345, "1.23E+04"},
        {u"0.00E+00", 9.996, "1.00E+01"},
        {u"0.00E+00", 5, "5.00E+00"},
        {u"##0.0E+0", 12345, "12.3E+3"},
        {u"# ?/?", 12.5, "12 1/2"},
        {u"# ?/8", 0.25, " 2/8"},
        {u"# ?\?/??", -3.14, "-3  7/50"},
        {u"0/0", 12345678901, "12345678901/1"},
        {u"[$EUR-407] #,##0.00", 1234.5, "EUR 1.234,50"},
        {u"[$€-1] 0.0", 1.5, "€ 1.5"},
        {u"[$USD] 0", 7, "USD 7"},
        {u"General\" kg\"", 2.5, "2.5 kg"},
        {u"@", 2.5, "2.5"},
        {u"0_)", 7, "7 "},
    };
    for (const SCase& test : cases) EXPECT_EQ(Write(test.code, test.value), test.text) << ToUtf8(test.code);
    for (const char16_t* code : {u"\"0", u"0\\", u"0*", u"0_", u"[$0"})
        EXPECT_THROW(CNumberFormat{code}, CException) << ToUtf8(code);
}

TEST(SheetFormats, DatesAndTimes)
{
    const SCase cases[] = {
        {u"yyyy-mm-dd", 45000, "2023-03-15"},
        {u"DD/MM/YYYY", 45000, "15/03/2023"},
        {u"dd.mm.yyyy", 45000, "15.03.2023"},
        {u"yyyy年m月d日", 45000, "2023年3月15日"},
        {u"ddd, d mmm", 45000, "Wed, 15 Mar"},
        {u"[$-407]dddd, d. mmmm", 45000, "Mittwoch, 15. März"},
        {u"[$-F800]dddd", 45000, "Wednesday"},
        {u"d-mmm-yy", 45000, "15-Mar-23"},
        {u"dd/mm/yy", 37000, "19/04/01"},
        {u"h:mm AM/PM", 0.5451388889, "1:05 PM"},
        {u"h:mm AM/PM", 0.5208333333, "12:30 PM"},
        {u"h:mm AM/PM", 0.0208333333, "12:30 AM"},
        {u"mm:ss", 0.5, "00:00"},
        {u"m/d/yyyy h:mm", 45000.25, "3/15/2023 6:00"},
        {u"[h]:mm", 26.5 / 24, "26:30"},
        {u"[h]:mm;[Red]-[h]:mm", -26.5 / 24, "-26:30"},
        {u"[$-en-US]yyyy", 45000, "2023"},
        {u"[m]", 26.5 / 24, "1590"},
        {u"mm:ss.0", 59.96 / 86400, "01:00.0"},
        {u"[h]:mm:ss", 59.96 / 86400, "0:01:00"},
        {u"h:mm:ss", 59.96 / 86400, "0:00:59"},
        {u"aaa aaaa", 45000, "Wed Wednesday"},
        {u"e/m/d", 45000, "2023/3/15"},
        {u"[$-411]ggge年m月d日", 45000, "令和5年3月15日"},
        {u"[$-404]e/m/d", 45000, "112/3/15"},
    };
    for (const SCase& test : cases) EXPECT_EQ(Write(test.code, test.value), test.text) << ToUtf8(test.code);
    EXPECT_EQ(Write(u"yyyy-mm-dd", 45000, true), "2027-03-16");
    EXPECT_THROW(Write(u"yyyy", 1e9), CException);
}

TEST(SheetFormats, Texts)
{
    const CFormatWriter writer(false);
    const auto write = [&](std::u16string_view code) {
        return ToUtf8(writer.WriteText(CNumberFormat(code), u"abc").text);
    };
    EXPECT_EQ(write(u"0.00"), "abc");
    EXPECT_EQ(write(u"General\" kg\""), "abc");
    EXPECT_EQ(write(u";;;"), "");
    EXPECT_EQ(write(u"0;0;0;\"<\"@\">\""), "<abc>");
    EXPECT_EQ(write(u"@\" !\""), "abc !");
}

TEST(SheetFormats, TheGeneralOneUsesTheRoomThatThereIs)
{
    const CFormatWriter writer(false);
    const auto font = Graphics::CFontMetrics::CreateFromSystemFont({u"Liberation Mono"});
    const auto write = [&](double value, int characters) {
        return ToUtf8(writer.FormatGeneral(value, {*font, 10, characters * font->GetAdvance(u'0') * 10 + 0.1}));
    };
    EXPECT_EQ(write(123456, 10), "123456");
    EXPECT_EQ(write(1234.5678, 6), "1234.6");
    EXPECT_EQ(write(0.75, 1), "1");
    EXPECT_EQ(write(1.5e-5, 20), "1.5E-05");
    EXPECT_EQ(write(19999999999, 7), "2E+10");
    EXPECT_EQ(write(123456, 3), "###");
}
