#include "platform/App.h"
#include "platform/text/DateText.h"

#include "TestTools.h"

#include <ctime>

using namespace QV;

namespace {

class CZone {
public:
    explicit CZone(int minutes) : former_(CApp::Instance().GetSettings().GetTimeZoneOffset())
    {
        CApp::Instance().GetSettings().SetTimeZoneOffset(minutes);
    }
    ~CZone() { CApp::Instance().GetSettings().SetTimeZoneOffset(former_); }

private:
    int former_;
};

} // namespace

TEST(DateTime, ReadsTheDatesOfFiles)
{
    const std::tuple<int, const char*, qv_datetime> cases[] = {
        {120, "D:20230415103000+02'00'", {2023, 4, 15, 10, 30}},
        {120, "D:20230415083000Z", {2023, 4, 15, 10, 30}},
        {120, "2023-04-15T10:30:00+02:00", {2023, 4, 15, 10, 30}},
        {120, "2023-04-15T08:30:00.25", {2023, 4, 15, 10, 30}},
        {60, "D:20231340", {2023, 12, 31, 1}},
        {60, "D:20230231120000Z", {2023, 2, 28, 13}},
        {60, "D:20230101250000", {2023, 1, 2, 0, 59, 59}},
        {0, "D:2023", {2023, 1, 1}},
        {0, "D:1899", {}},
        {0, "yesterday", {}}};
    for (const auto& [zone, text, expected] : cases) {
        const CZone scope(zone);
        qv_datetime time;
        EXPECT_EQ(ParsePDFDate(time, text), expected.year != 0) << text;
        EXPECT_EQ(time, expected) << text;
    }
}

TEST(DateTime, WritesTheZoneOfTheSettings)
{
    const qv_datetime time(2023, 1, 2, 3, 4, 5);
    const std::tuple<int, const char*, const char*> cases[] = {
        {-330, "D:20230102030405-05'30'", "2023-01-02T03:04:05-05:30"},
        {0, "D:20230102030405Z", "2023-01-02T03:04:05+00:00"},
        {60, "D:20230102030405+01'00'", "2023-01-02T03:04:05+01:00"}};
    for (const auto& [zone, pdf, iso] : cases) {
        const CZone scope(zone);
        EXPECT_EQ(FormatDateTime(time, true), pdf);
        EXPECT_EQ(FormatDateTime(time, false), iso);
    }
    EXPECT_EQ(FormatDateTime({3001, 1, 1}, true), "");
}

TEST(DateTime, DatesOfFormsStayOnTheirDay)
{
    const std::tuple<int, const char*, const char*> cases[] = {
        {60, "2024-01-31", "20240131T000000+0100"},
        {60, "20240131T103000.5", "20240131T103000.500+0100"},
        {60, "2024-01-31T10:00:00Z", "20240131T110000+0100"},
        {0, "2024-12-31T23:30:00.1234-01:00", "20250101T003000.123Z"},
        {0, "20240131T100000+01", "20240131T090000Z"},
        {0, "2024-0131", "202401"},
        {120, "2024-01-31T01:27+02:00", "20240131T012700+0200"},
        {-300, "2024-01-31T01:27+02:00", "20240130T182700-0500"},
        {0, "20240131T0127-0100", "20240131T022700Z"},
        {0, "2024-01-31T10+02", "20240131T080000Z"},
        // No day of any calendar, so no zone to move it to.
        {60, "2024-02-31T10:00:00Z", "20240231T100000+0100"},
        {0, "soon", "0000"}};
    for (const auto& [zone, text, expected] : cases) {
        const CZone scope(zone);
        const qv_datetime time = ParseIsoDateTime(text);
        EXPECT_EQ(FormatIsoDateTime(time, time.day != 0), expected) << text;
        EXPECT_TRUE(!OS::IsValidSystemTime(time) || time.day_of_week == time.GetDayOfWeek()) << text;
    }
    EXPECT_EQ(FormatIsoDateTime({2024, 1, 31, 10}, false), "20240131");
}

TEST(DateTime, WeeksAgreeWithTheSystem)
{
    qv_datetime date(1901, 1, 1);
    for (int number = date.GetDayNumber(); date.year < 2200; date.FromDayNumber(++number)) {
        ASSERT_EQ(date.GetDayNumber(), number);
        std::tm day{};
        day.tm_year = date.year - 1900;
        day.tm_mon = date.month - 1;
        day.tm_mday = date.day;
        timegm(&day);
        char expected[16], found[16];
        std::strftime(expected, sizeof expected, "%G-%V-%w", &day);
        int year;
        const int week = date.GetISOWeek(year);
        std::snprintf(found, sizeof found, "%04d-%02d-%d", year, week, date.GetDayOfWeek());
        ASSERT_STREQ(found, expected);
        qv_datetime again(year, 7, 1);
        ASSERT_TRUE(again.SetFromISOWeek(week, (date.GetDayOfWeek() + 6) % 7 + 1));
        ASSERT_EQ(again.GetDayNumber(), number);
    }
}

TEST(DateTime, Minutes)
{
    qv_datetime time(2024, 3, 1, 1);
    EXPECT_TRUE(OS::AddMinutes(time, -90));
    EXPECT_EQ(time, qv_datetime(2024, 2, 29, 23, 30));
    EXPECT_EQ(OS::MinutesBetween({2024, 1, 1}, {2024, 1, 1, 0, 0, 59}), 0);
    qv_datetime none;
    EXPECT_FALSE(OS::AddMinutes(none, 1));
    EXPECT_EQ(CompareSystemTime({2024, 1, 1, 0, 0, 0, 10}, {2024, 1, 1, 0, 0, 0, 50}), 0);
    EXPECT_EQ(CompareSystemTime({2024, 1, 1, 0, 0, 0, 10}, {2024, 1, 1, 0, 0, 0, 160}), -1);
}
