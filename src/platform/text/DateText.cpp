/*
 * Converts between date texts and qv_datetime, with two readers that eat a text from its front.
 * CDateText serves PDF dates and puts up with nearly everything: missing parts become 0 and
 * ParsePDFDate then forces them into range. CIsoText wants exact digit counts and, at the first
 * mistake, drops the rest of the text, so that later fields read as 0 and IsRead fails. Times that
 * name a zone are moved by the settings' offset minus their own, both in minutes. The formatters
 * convert nothing: they write the settings' offset behind a time that is taken to be local.
 */
#include "platform/text/DateText.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "platform/App.h"

namespace QV {

namespace {

int GetZoneOffset()
{
    return CApp::Instance().GetSettings().GetTimeZoneOffset();
}

/// Reads the parts of a date text, which may lack any of them.
class CDateText {
public:
    explicit CDateText(std::string_view text) : text_(text) {}

    bool Skip(char character)
    {
        if (!text_.starts_with(character)) return false;
        text_.remove_prefix(1);
        return true;
    }
    /// The digits among the next characters; 0 when there are none.
    int ReadField(std::size_t length)
    {
        std::size_t used = 0;
        const std::string_view field = text_.substr(0, length);
        // Nothing is consumed here, so a sign that stands where a field is missing is still there
        // for ReadZone.
        if (field.empty() || field[0] < '0' || field[0] > '9') return 0;
        const int value = ParseNumber<int>(field, &used).value_or(0);
        text_.remove_prefix(used);
        return value;
    }
    void SkipFraction()
    {
        if (!Skip('.')) return;
        // When only digits follow, the search answers npos, which the minimum turns into the rest
        // of the text.
        text_.remove_prefix(std::min(text_.find_first_not_of("0123456789"), text_.size()));
    }
    // In minutes: "+05'30'" gives 330. "Z" and a missing zone both give 0.
    int ReadZone()
    {
        const int sign = Skip('+') ? 1 : Skip('-') ? -1 : 0;
        if (!sign) return 0;
        const int hours = ReadField(2);
        const int minutes = Skip('\'') || Skip(':') ? ReadField(2) : 0;
        return sign * (hours * 60 + minutes);
    }

private:
    std::string_view text_;
};

// Values that are too large become the last moment that fits instead of running over: hour 25
// gives 23:59:59, and 10:61:30 gives 10:59:59.
void ReadClock(CDateText& text, int& hour, int& minute, int& second)
{
    text.Skip('T');
    hour = text.ReadField(2);
    text.Skip(':');
    minute = text.ReadField(2);
    text.Skip(':');
    second = text.ReadField(2);
    if (hour > 23) {
        hour = 23;
        minute = second = 59;
    } else if (minute > 59) {
        minute = second = 59;
    } else {
        second = std::min(second, 59);
    }
}

/// Reads fields of a fixed number of digits, and nothing any more behind the first mistake.
class CIsoText {
public:
    explicit CIsoText(std::string_view text) : text_(text) {}

    std::uint16_t ReadField(std::size_t length)
    {
        // A text that ends before a field is no mistake, but one that ends inside it is: "2024"
        // passes, "2024-1" fails.
        if (text_.empty()) return 0;
        std::uint16_t value = 0;
        for (; length && IsDigit(); --length) value = std::uint16_t(value * 10 + (Take() - '0'));
        if (length) Fail();
        return value;
    }
    bool Skip(char separator) { return text_.starts_with(separator) && Take(); }
    /// Between fields: all have one, or none.
    void Expect(bool has_separators, char separator)
    {
        // Without separators nothing is checked here; a stray one makes the next ReadField fail,
        // as it is no digit. So "2024-0131" and "202401-31" are both refused.
        if (has_separators && !text_.empty() && !Skip(separator)) Fail();
    }
    std::uint16_t ReadMilliseconds()
    {
        std::uint16_t value = 0;
        // "25" gives 200 + 50 = 250. From the fourth digit on the unit is 0, so further digits are
        // consumed without counting.
        for (int unit = 100; IsDigit(); unit /= 10) value = std::uint16_t(value + (Take() - '0') * unit);
        return value;
    }
    /// In minutes; nothing without one.
    std::optional<int> ReadZone()
    {
        if (Skip('Z') || Skip('z')) return 0;
        const int sign = Skip('+') ? 1 : Skip('-') ? -1 : 0;
        // No zone differs from a zone of 0: callers leave the time unshifted in the first case and
        // convert it from UTC in the second.
        if (!sign || !IsDigit()) return {};
        const int hours = ReadField(2);
        Skip(':');
        return sign * (hours * 60 + (IsDigit() ? ReadField(2) : 0));
    }
    /// All of it, without a mistake. Fields that are missing at the end are none.
    bool IsRead() const { return !has_failed_ && text_.empty(); }
    bool IsDigit() const { return !text_.empty() && Ascii::IsDigit(text_[0]); }

private:
    void Fail()
    {
        text_ = {};
        has_failed_ = true;
    }
    char Take()
    {
        const char character = text_[0];
        text_.remove_prefix(1);
        return character;
    }

    std::string_view text_;
    bool has_failed_ = false;
};

void ReadIsoClock(CIsoText& reader, qv_datetime& time)
{
    time.hour = reader.ReadField(2);
    // The first separator decides for the whole clock: "14:05:00" or "140500". The seconds must
    // follow the same way, or the clock ends after the minutes.
    const bool has_colons = reader.Skip(':');
    // The zone may follow at once.
    if (!has_colons && !reader.IsDigit()) return;
    time.minute = reader.ReadField(2);
    if (has_colons ? !reader.Skip(':') : !reader.IsDigit()) return;
    time.second = reader.ReadField(2);
    if (reader.Skip('.')) time.milliseconds = reader.ReadMilliseconds();
}

qv_datetime ReadIsoParts(CIsoText& reader)
{
    qv_datetime time;
    time.year = reader.ReadField(4);
    const bool has_hyphens = reader.Skip('-');
    time.month = reader.ReadField(2);
    reader.Expect(has_hyphens, '-');
    time.day = reader.ReadField(2);
    // Stays empty for a date alone or a clock without a zone, which then count as local. With a
    // settings offset of 60, "2024-01-31T23:30Z" becomes 00:30 on February 1.
    std::optional<int> zone;
    if (reader.Skip('T')) {
        ReadIsoClock(reader, time);
        zone = reader.ReadZone();
    }
    // This finds the day of the week, too.
    OS::AddMinutes(time, zone ? GetZoneOffset() - *zone : 0);
    return time;
}

} // namespace

qv_datetime ParseIsoDateTime(std::string_view text)
{
    CIsoText reader(text);
    return ReadIsoParts(reader);
}

std::optional<qv_datetime> ReadIsoDateTime(std::string_view text)
{
    CIsoText reader(text);
    const qv_datetime time = ReadIsoParts(reader);
    // Anything left unread, such as text behind the zone, also counts as a mistake.
    return reader.IsRead() ? std::optional(time) : std::nullopt;
}

std::optional<qv_datetime> ReadIsoTime(std::string_view text)
{
    // Without this, an empty text would pass as midnight, since missing fields are no mistake.
    if (text.empty()) return {};
    // Without a 'T', find answers npos, and adding 1 wraps to 0, so the whole text is read.
    CIsoText reader(text.substr(text.find('T') + 1));
    qv_datetime time;
    ReadIsoClock(reader, time);
    const std::optional<int> zone = reader.ReadZone();
    if (!reader.IsRead() || time.hour > 23 || time.minute > 59 || time.second > 59) return {};
    if (!zone) return time;
    constexpr int day = 24 * 60;
    // Wraps around midnight, as there is no date to carry into. With a settings offset of 0,
    // "00:30+02:00" gives 30 - 120 = -90, which becomes 1350, or 22:30. The added day is needed
    // because % keeps the minus sign.
    const int minutes = ((time.hour * 60 + time.minute + GetZoneOffset() - *zone) % day + day) % day;
    time.hour = std::uint16_t(minutes / 60);
    time.minute = std::uint16_t(minutes % 60);
    return time;
}

std::string FormatIsoTime(const qv_datetime& time)
{
    const std::string text = FormatPadded(time.hour, 2) + FormatPadded(time.minute, 2) + FormatPadded(time.second, 2);
    return time.milliseconds ? text + "." + FormatPadded(time.milliseconds, 3) : text;
}

std::string FormatIsoDateTime(const qv_datetime& time, bool with_time)
{
    std::string text = FormatPadded(time.year % 10000, 4);
    // A day is written only behind a valid month, since on its own it would read as the month.
    if (time.month >= 1 && time.month <= 12) {
        text += FormatPadded(time.month, 2);
        if (time.day >= 1 && time.day <= 31) text += FormatPadded(time.day, 2);
    }
    if (!with_time || time.hour > 23 || time.minute > 59 || time.second > 59) return text;
    text += "T" + FormatIsoTime(time);
    const int offset = GetZoneOffset();
    if (!offset) return text + "Z";
    // The sign comes from the whole offset, because the hours of -30 minutes are 0: the result is
    // "-0030".
    return text + (offset < 0 ? "-" : "+") + FormatPadded(std::abs(offset) / 60, 2) +
           FormatPadded(std::abs(offset) % 60, 2);
}

std::string FormatDateTime(const qv_datetime& time, bool pdf_form)
{
    // The day is checked against 31 only, whatever the month; the clock is written as it comes.
    if (time.year < 1900 || time.year > 3000 || time.month < 1 || time.month > 12 || time.day < 1 || time.day > 31)
        return {};
    const int offset = GetZoneOffset();
    const std::string zone_hours = (offset < 0 ? "-" : "+") + FormatPadded(std::abs(offset) / 60, 2);
    const std::string zone_minutes = FormatPadded(std::abs(offset) % 60, 2);
    const std::string year = FormatPadded(time.year, 4), month = FormatPadded(time.month, 2),
                      day = FormatPadded(time.day, 2);
    const std::string hour = FormatPadded(time.hour, 2), minute = FormatPadded(time.minute, 2),
                      second = FormatPadded(time.second, 2);
    if (!pdf_form)
        return year + "-" + month + "-" + day + "T" + hour + ":" + minute + ":" + second + zone_hours + ":" +
               zone_minutes;
    // Only the PDF form shortens an offset of 0 to "Z"; the other form writes "+00:00".
    const std::string zone = offset ? zone_hours + "'" + zone_minutes + "'" : "Z";
    return "D:" + year + month + day + hour + minute + second + zone;
}

bool ParsePDFDate(qv_datetime& time, std::string_view date_text, int* zone_offset)
{
    // Both results are cleared before anything can fail, so a caller never sees old values after
    // false.
    time = {};
    if (zone_offset) *zone_offset = 0;
    CDateText text(date_text);
    if (text.Skip('D')) text.Skip(':');
    const int year = text.ReadField(4);
    if (year < 1900 || year > 3000) return false;
    text.Skip('-');
    // A missing month or day reads as 0 and becomes 1, so "D:2023" means January 1.
    const int month = std::clamp(text.ReadField(2), 1, 12);
    text.Skip('-');
    // The month must be known first, as it limits the day: "20230231" becomes February 28.
    const int day = std::clamp(text.ReadField(2), 1, qv_datetime(year, 1, 1).GetMonthLength(month));
    int hour, minute, second;
    ReadClock(text, hour, minute, second);
    text.SkipFraction();
    const int zone = text.ReadZone();
    if (zone_offset) *zone_offset = zone;
    time = qv_datetime(year, month, day, hour, minute, second);
    // A text without a zone counts as UTC here, unlike in the ISO readers. With a settings offset
    // of 120, 03:04:05+01'00' moves by 120 - 60 minutes to 04:04:05.
    OS::AddMinutes(time, GetZoneOffset() - zone);
    return true;
}

qv_datetime GetCurrentLocalTime()
{
    qv_datetime time = OS::GetSystemTime();
    // The system time is taken as UTC, and the zone comes from the settings. FormatDateTime writes
    // the same offset, so the two agree.
    OS::AddMinutes(time, GetZoneOffset());
    return time;
}

std::string FormatCurrentDateTime()
{
    return FormatDateTime(GetCurrentLocalTime(), true);
}

} // namespace QV
