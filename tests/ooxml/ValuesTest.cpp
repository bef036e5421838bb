#include "ooxml/Values.h"

#include "base/Exception.h"
#include "ooxml/CellNumbers.h"
#include "platform/Application.h"

#include <gtest/gtest.h>

using namespace QV;
using namespace QV::OOXML;

TEST(OfficeValues, SerialDates)
{
    const auto at = [](int year, int month, int day, int hour = 0, int minute = 0, int second = 0, int part = 0) {
        return qv_datetime(year, month, day, hour, minute, second, part);
    };
    EXPECT_EQ(SerialToDateTime(1.5, false), at(1899, 12, 31, 12));
    EXPECT_EQ(SerialToDateTime(0, true), at(1904, 1, 1));
    EXPECT_EQ(SerialToDateTime(-0.25, false), at(1899, 12, 29, 18));
    // Every minute of a day, none of which a binary fraction holds exactly.
    for (int minute = 0; minute < 1440; ++minute)
        ASSERT_EQ(SerialToDateTime(45000 + minute / 1440.0, false), at(2023, 3, 15, minute / 60, minute % 60));
    EXPECT_EQ(SerialToDateTime(0.99999999999, false), at(1899, 12, 31));
    EXPECT_EQ(SerialToDateTime(2958465, false), at(9999, 12, 31));
    for (const double serial : {2958466.0, 2958465.9999999999, -800000.0, 1e300, std::nan("")})
        EXPECT_THROW(SerialToDateTime(serial, false), CException) << serial;
}

TEST(OfficeValues, Numbers)
{
    EXPECT_EQ(FormatDigits(-3.14159, 2).text, u"314");
    EXPECT_EQ(FormatDigits(9.999, 2).text, u"1000");
    EXPECT_EQ(FormatDigits(9.999, 2).integer_count, 2u);
    EXPECT_EQ(FormatDigits(0.5, 0).integer_count, 1u);
    EXPECT_EQ(FormatTrimmed(-3.5, 3), u"-3.5");
    EXPECT_EQ(FormatTrimmed(3, 2), u"3");
    EXPECT_EQ(FormatTrimmed(100, 0), u"100");
    for (const auto& [value, mantissa, exponent] :
         {std::tuple(0.0, 0.0, 0), {-1000.0, -1.0, 3}, {0.00025, 2.5, -4}, {9.5e300, 9.5, 300}}) {
        EXPECT_EQ(SplitExponent(value).mantissa, mantissa);
        EXPECT_EQ(SplitExponent(value).exponent, exponent);
    }
}

TEST(OfficeValues, DatesAreReadAsFarAsTheyGo)
{
    EXPECT_EQ(ParseDateTime(u"2018-08-17T10:20:30Z").hour, 10);
    EXPECT_EQ(ParseDateTime(u"2018-08-17T10:20:30.5").milliseconds, 500);
    const qv_datetime short_one = ParseDateTime(u"2018-8-7T1:2:3Z");
    EXPECT_EQ(std::tuple(short_one.month, short_one.day, short_one.hour, short_one.second), std::tuple(8, 7, 1, 3));
    const std::int32_t zone = EntryPoint()->GetSettings().GetTimeZoneOffset();
    EntryPoint()->GetSettings().SetTimeZoneOffset(60);
    const qv_datetime shifted = ParseDateTime(u"2018-08-17T10:20:30.250+02:00");
    EXPECT_EQ(shifted.hour, 9);
    EXPECT_EQ(ParseDateTime(u"2018-08-17T10:20:30").hour, 10);
    EntryPoint()->GetSettings().SetTimeZoneOffset(zone);
    EXPECT_EQ(ParseDateTime(u"2018"), [] {
        qv_datetime time;
        time.year = 2018;
        time.month = time.day = 1;
        return time;
    }());
    EXPECT_EQ(ParseDateTime(u"never"), qv_datetime());
}

TEST(OfficeValues, HexadecimalOnes)
{
    EXPECT_EQ(ParseHexNumber(u"407x"), 0x407u);
    EXPECT_EQ(ParseHexColorRGB(u"FF8"), (SHexColor{255, 8, 0}));
    EXPECT_TRUE(ParseHexColorARGB(u"80FF0000").IsEqual({ColorKind::RGBA, {1, 0, 0, 128 / 255.0f}}));
}

TEST(OfficeValues, LengthsMayNameTheirUnit)
{
    for (const auto& [text, points] : {std::pair(u"8.5in", 612.0), {u"-12pt", -12}, {u"25.4mm", 72}, {u"2pi", 24}})
        EXPECT_NEAR(ParseLengthWithUnit(text).value_or(0), points, 1e-9);
    for (const char16_t* text : {u"720", u"", u"50%", u"in", u"3em"}) EXPECT_FALSE(ParseLengthWithUnit(text));
}
