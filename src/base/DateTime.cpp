#include "base/DateTime.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <ctime>
#include <optional>

namespace QV {

using namespace std::chrono;

namespace {

constexpr int month_lengths[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};

/// 1 is Monday, 7 is Sunday.
int GetISOWeekday(const qv_datetime& date)
{
    const int day = date.GetDayOfWeek();
    return day ? day : 7;
}

using Milliseconds = sys_time<milliseconds>;

std::optional<Milliseconds> ToTime(const qv_datetime& time)
{
    const year_month_day date(year(time.year), month(time.month), day(time.day));
    if (time.year < 1601 || time.year > 30827 || !date.ok()) return std::nullopt;
    if (time.hour > 23 || time.minute > 59 || time.second > 59 || time.milliseconds > 999) return std::nullopt;
    return sys_days(date) + hours(time.hour) + minutes(time.minute) + seconds(time.second) +
           milliseconds(time.milliseconds);
}

std::optional<qv_datetime> FromTime(Milliseconds time)
{
    constexpr sys_days first = year(1601) / 1 / 1;
    constexpr sys_days last = year(30827) / 12 / 31;
    const sys_days date = floor<days>(time);
    if (date < first || date > last) return std::nullopt;
    const year_month_day parts(date);
    const hh_mm_ss clock(time - date);
    return qv_datetime(int(parts.year()), int(unsigned(parts.month())), int(unsigned(parts.day())),
                       int(clock.hours().count()), int(clock.minutes().count()), int(clock.seconds().count()),
                       int(clock.subseconds().count()));
}

} // namespace

qv_datetime::qv_datetime(int year, int month, int day, int hour, int minute, int second, int milliseconds)
    : year(std::uint16_t(year)),
      month(std::uint16_t(month)),
      day(std::uint16_t(day)),
      hour(std::uint16_t(hour)),
      minute(std::uint16_t(minute)),
      second(std::uint16_t(second)),
      milliseconds(std::uint16_t(milliseconds))
{
    day_of_week = std::uint16_t(GetDayOfWeek());
}

int qv_datetime::GetDayNumber() const
{
    int number = 365 * year + year / 4 - year / 100 + year / 400 + day;
    for (int index = 1; index < month && index <= 12; ++index) number += month_lengths[index - 1];
    return month <= 2 && IsLeapYear() ? number - 1 : number;
}

void qv_datetime::FromDayNumber(int number)
{
    int new_year = number / 365;
    while (qv_datetime(new_year, 1, 1).GetDayNumber() > number) --new_year;
    int rest = number + 1 - qv_datetime(new_year, 1, 1).GetDayNumber();
    year = std::uint16_t(new_year);
    int new_month = 1;
    while (new_month < 12 && rest > GetMonthLength(new_month)) rest -= GetMonthLength(new_month++);
    month = std::uint16_t(new_month);
    day = std::uint16_t(rest);
}

int qv_datetime::GetDayOfWeek() const
{
    const int shift = (14 - month) / 12;
    const int y = year - shift;
    const int m = month + 12 * shift - 2;
    return (day + y + y / 4 - y / 100 + y / 400 + 31 * m / 12 + 7000) % 7;
}

bool qv_datetime::IsLeapYear() const
{
    return year % 400 == 0 || (year % 4 == 0 && year % 100 != 0);
}

int qv_datetime::GetMonthLength(int of_month) const
{
    return month_lengths[of_month - 1] + (of_month == 2 && IsLeapYear());
}

bool qv_datetime::IsValid() const
{
    return year >= 1901 && year <= 2199 && month >= 1 && month <= 12 && day >= 1 && day <= GetMonthLength(month);
}

int qv_datetime::GetISOWeek(int& week_year) const
{
    week_year = year;
    // The last days of December may belong to the first week of the next year.
    if (month == 12 && day >= 29 && GetISOWeekday(*this) - day + 31 < 4) {
        week_year = year + 1;
        return 1;
    }
    const qv_datetime first(year, 1, 1);
    const int weekday = GetISOWeekday(first);
    const int distance = GetDayNumber() - first.GetDayNumber();
    if (weekday <= 4) return (distance + weekday - 1) / 7 + 1;
    if (distance < 8 - weekday) return qv_datetime(year - 1, 12, 31).GetISOWeek(week_year);
    return (distance - 8 + weekday) / 7 + 1;
}

bool qv_datetime::SetFromISOWeek(int week, int weekday)
{
    if (week < 1 || week > 53 || weekday < 1 || weekday > 7) return false;
    const qv_datetime in_first_week(year, 1, 4);
    FromDayNumber(in_first_week.GetDayNumber() + weekday - 7 + 7 * week - GetISOWeekday(in_first_week));
    return true;
}

int CompareSystemTime(const qv_datetime& a, const qv_datetime& b)
{
    const auto fields = [](const qv_datetime& time) {
        return std::array{time.year,
                          time.month,
                          time.day,
                          time.hour,
                          time.minute,
                          time.second,
                          std::uint16_t(time.milliseconds / 100)};
    };
    return fields(a) < fields(b) ? -1 : fields(a) > fields(b);
}

namespace OS {

qv_datetime GetSystemTime()
{
    return FromTime(floor<milliseconds>(system_clock::now())).value_or(qv_datetime());
}

int GetTimeZoneBias()
{
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    return int(local.tm_gmtoff / 60);
}

bool AddMinutes(qv_datetime& time, std::int64_t count)
{
    constexpr std::int64_t whole_calendar = std::int64_t(30000) * 366 * 24 * 60;
    const std::optional<Milliseconds> start = ToTime(time);
    if (!start || count > whole_calendar || count < -whole_calendar) return false;
    const std::optional<qv_datetime> result = FromTime(*start + minutes(count));
    if (result) time = *result;
    return result.has_value();
}

std::int32_t MinutesBetween(const qv_datetime& a, const qv_datetime& b)
{
    const std::optional<Milliseconds> from = ToTime(a), to = ToTime(b);
    if (!from || !to) return 0;
    return std::int32_t(std::clamp<std::int64_t>((*to - *from).count() / 60000, INT32_MIN, INT32_MAX));
}

bool IsValidSystemTime(const qv_datetime& time)
{
    return ToTime(time).has_value();
}

std::uint32_t GetTickCount()
{
    return std::uint32_t(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

} // namespace OS

} // namespace QV
