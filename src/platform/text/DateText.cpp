#include "platform/text/DateText.h"

#include "base/Numbers.h"
#include "platform/App.h"

namespace QV {

namespace {

std::string Pad(int value, std::size_t digits)
{
    const std::string text = std::to_string(value);
    return std::string(digits - std::min(digits, text.size()), '0') + text;
}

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
        if (field.empty() || field[0] < '0' || field[0] > '9') return 0;
        const int value = ParseNumber<int>(field, &used).value_or(0);
        text_.remove_prefix(used);
        return value;
    }
    void SkipFraction()
    {
        if (!Skip('.')) return;
        text_.remove_prefix(std::min(text_.find_first_not_of("0123456789"), text_.size()));
    }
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

} // namespace

std::string FormatDateTime(const qv_datetime& time, bool pdf_form)
{
    if (time.year < 1900 || time.year > 3000 || time.month < 1 || time.month > 12 || time.day < 1 || time.day > 31)
        return {};
    const int offset = GetZoneOffset();
    const std::string zone_hours = (offset < 0 ? "-" : "+") + Pad(std::abs(offset) / 60, 2);
    const std::string zone_minutes = Pad(std::abs(offset) % 60, 2);
    const std::string year = Pad(time.year, 4), month = Pad(time.month, 2), day = Pad(time.day, 2);
    const std::string hour = Pad(time.hour, 2), minute = Pad(time.minute, 2), second = Pad(time.second, 2);
    if (!pdf_form)
        return year + "-" + month + "-" + day + "T" + hour + ":" + minute + ":" + second + zone_hours + ":" +
               zone_minutes;
    const std::string zone = offset ? zone_hours + "'" + zone_minutes + "'" : "Z";
    return "D:" + year + month + day + hour + minute + second + zone;
}

bool ParsePDFDate(qv_datetime& time, std::string_view date_text, int* zone_offset)
{
    time = {};
    if (zone_offset) *zone_offset = 0;
    CDateText text(date_text);
    if (text.Skip('D')) text.Skip(':');
    const int year = text.ReadField(4);
    if (year < 1900 || year > 3000) return false;
    text.Skip('-');
    const int month = std::clamp(text.ReadField(2), 1, 12);
    text.Skip('-');
    const int day = std::clamp(text.ReadField(2), 1, qv_datetime(year, 1, 1).GetMonthLength(month));
    int hour, minute, second;
    ReadClock(text, hour, minute, second);
    text.SkipFraction();
    const int zone = text.ReadZone();
    if (zone_offset) *zone_offset = zone;
    time = qv_datetime(year, month, day, hour, minute, second);
    OS::AddMinutes(time, GetZoneOffset() - zone);
    return true;
}

qv_datetime GetCurrentLocalTime()
{
    qv_datetime time = OS::GetSystemTime();
    OS::AddMinutes(time, GetZoneOffset());
    return time;
}

std::string FormatCurrentDateTime()
{
    return FormatDateTime(GetCurrentLocalTime(), true);
}

} // namespace QV
