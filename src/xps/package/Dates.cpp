/*
 * Converts between dates and their W3CDTF text. Writing prints the full date and time, cuts it to
 * the length of the chosen pattern, and adds a fraction and time zone where the pattern has them.
 */
#include "xps/package/Dates.h"

#include "base/Exception.h"
#include "base/Unicode.h"
#include "platform/App.h"
#include "platform/text/DateText.h"

#include <cstdio>

namespace QV::XPS {

bool ParseW3CDTF(std::u16string_view text, qv_datetime& time)
{
    time = ParseIsoDateTime(ToUtf8(text));
    // Year 0 stands for a text that couldn't be read as a date.
    return time.year != 0;
}

std::u16string FormatW3CDTF(const qv_datetime& time, std::u16string_view pattern)
{
    // How much of the full form a pattern has, and what follows in place of the rest.
    static constexpr struct {
        std::u16string_view pattern;
        std::size_t length;
        const char* fraction;
        bool has_zone;
    } forms[] = {{u"YYYY-MM-DDThh:mm:ssTZD", 19, "", true},
                 {u"YYYY-MM-DDThh:mm:ss.sTZD", 19, ".0", true},
                 {u"YYYY-MM-DDThh:mmTZD", 16, "", true},
                 {u"YYYY-MM-DD", 10, "", false},
                 {u"YYYY-MM", 7, "", false},
                 {u"YYYY", 4, "", false}};
    for (const auto& form : forms) {
        if (form.pattern != pattern) continue;
        char text[64];
        std::snprintf(text, sizeof text, "%04d-%02d-%02dT%02d:%02d:%02d", time.year, time.month, time.day, time.hour,
                      time.minute, time.second);
        // With length 16, "2024-05-06T07:08:09" becomes "2024-05-06T07:08". The cut relies on
        // years of four digits.
        std::string result = std::string(text, form.length) + form.fraction;
        const std::int32_t offset = CApp::Instance().GetSettings().GetTimeZoneOffset(), minutes = std::abs(offset);
        // The offset is in minutes, and its sign is written apart: -90 gives "-01:30". The time
        // itself isn't shifted.
        std::snprintf(text, sizeof text, "%c%02d:%02d", offset < 0 ? '-' : '+', minutes / 60, minutes % 60);
        return FromUtf8(form.has_zone ? result + text : result);
    }
    ThrowError(Error::InvalidParam);
}

} // namespace QV::XPS
