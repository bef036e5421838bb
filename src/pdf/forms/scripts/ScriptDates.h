// Dates in the pictures of form scripts, such as "mm/dd/yy HH:MM", with English or German months as the settings say.
#pragma once

#include "base/DateTime.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::PDF {

/// Months may be written out or as numbers, and stand where they like; the other numbers come in the picture's order,
/// with anything between them. Nothing for what is no such date. What the picture lacks is 0.
std::optional<qv_datetime> ReadDate(std::u16string_view text, std::u16string_view picture);
std::u16string WriteDate(const qv_datetime& date, std::u16string_view picture);
/// "9:05", "9:05:30 PM".
std::optional<qv_datetime> ReadTime(std::u16string_view text);

} // namespace QV::PDF
