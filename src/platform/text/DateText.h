// Dates as PDF files and ISO 8601 write them, in the time zone of the application's settings.
#pragma once

#include "base/DateTime.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV {

/// With the zone offset of the settings, which the time must have: "D:20230102030405+01'00'", or in ISO 8601 form
/// "2023-01-02T03:04:05+01:00". Empty for years before 1900 and after 3000.
std::string FormatDateTime(const qv_datetime& time, bool pdf_form);
/// Reads either form, with all the mistakes that files contain, and answers local time. `zone_offset` gets the minutes
/// that the text names. False, and a time of zeros, when there is no year.
bool ParsePDFDate(qv_datetime& time, std::string_view text, int* zone_offset = nullptr);
/// As XML forms have them: "20240131", "2024-01-31T10:30:00.25Z". Answers local time, and zeros for all behind the
/// first mistake. A date without a time belongs to no zone.
qv_datetime ParseIsoDateTime(std::string_view text);
/// The same, but nothing for a text with any mistake.
std::optional<qv_datetime> ReadIsoDateTime(std::string_view text);
/// The shortest form: "20240131", "20240131T103000+0100". Parts that can't be are left out.
std::string FormatIsoDateTime(const qv_datetime& time, bool with_time);
/// A time of day: "14", "14:05", "140500.25Z". Behind a date, that is passed over. Nothing for other texts.
std::optional<qv_datetime> ReadIsoTime(std::string_view text);
/// "140500", with milliseconds where there are any.
std::string FormatIsoTime(const qv_datetime& time);
qv_datetime GetCurrentLocalTime();
/// The current local time in the form of PDF files.
std::string FormatCurrentDateTime();

} // namespace QV
