// Dates as packages write them, in the time zone of the application's settings.
#pragma once

#include "base/DateTime.h"

#include <string>
#include <string_view>

namespace QV::XPS {

/// False, and zeros, for a text without a year.
bool ParseW3CDTF(std::u16string_view text, qv_datetime& time);
/// `pattern` is one of those that signatures name: "YYYY-MM-DDThh:mm:ssTZD" and shorter ones. Code 0x4007 for others.
std::u16string FormatW3CDTF(const qv_datetime& time, std::u16string_view pattern = u"YYYY-MM-DDThh:mm:ssTZD");

} // namespace QV::XPS
