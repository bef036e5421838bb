// Dates and times: the record, the calendar and the clock. `platform/text/DateText.h` has their texts.
#pragma once

#include <cstdint>

namespace QV {

/// A date and time. Which zone it belongs to is a matter of context: "local" is the zone of the application's settings,
/// not that of the machine.
struct qv_datetime {
    std::uint16_t year = 0;
    std::uint16_t month = 0;
    /// 0 is Sunday.
    std::uint16_t day_of_week = 0;
    std::uint16_t day = 0;
    std::uint16_t hour = 0;
    std::uint16_t minute = 0;
    std::uint16_t second = 0;
    std::uint16_t milliseconds = 0;

    qv_datetime() = default;
    /// Works out the day of the week.
    qv_datetime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0, int milliseconds = 0);
    bool operator==(const qv_datetime&) const = default;

    /// A count of days, for differences and for `FromDayNumber`.
    int GetDayNumber() const;
    /// Sets year, month and day alone.
    void FromDayNumber(int number);
    int GetDayOfWeek() const;
    bool IsLeapYear() const;
    /// Days of a month (1 to 12) in this record's year.
    int GetMonthLength(int of_month) const;
    /// For dates from 1901 to 2199.
    bool IsValid() const;
    /// The week (1 to 53), and the year that it belongs to.
    int GetISOWeek(int& week_year) const;
    /// Sets year, month and day to a weekday (1 is Monday) of a week of this record's year; false for a week or a
    /// weekday out of range.
    bool SetFromISOWeek(int week, int weekday);
};

/// -1, 0 or 1. Times within the same tenth of a second are equal.
int CompareSystemTime(const qv_datetime& a, const qv_datetime& b);

namespace OS {

/// Universal time.
qv_datetime GetSystemTime();
/// The machine's local time minus universal time, in minutes.
int GetTimeZoneBias();
/// False, and nothing changed, when the time is none or leaves the calendar (1601 to 30827).
bool AddMinutes(qv_datetime& time, std::int64_t minutes);
/// From `a` to `b`, cut towards zero.
std::int32_t MinutesBetween(const qv_datetime& a, const qv_datetime& b);
bool IsValidSystemTime(const qv_datetime& time);
/// Milliseconds of a clock that never jumps.
std::uint32_t GetTickCount();

} // namespace OS

} // namespace QV
