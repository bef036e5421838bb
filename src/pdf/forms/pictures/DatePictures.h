// Dates and times in pictures: "date{D. MMMM YYYY}", "time{HH:MM}". Letters without a category are those of dates.
#pragma once

#include "pdf/forms/pictures/Picture.h"

namespace QV::PDF {

/// Nothing is null. All zero is midnight where the picture has a time alone, else null, too. Answers nothing when the
/// picture asks for what the date doesn't have.
std::optional<std::u16string> FormatDatePicture(const std::optional<qv_datetime>& date, std::u16string_view picture,
                                                OS::ILocale& locale);
/// What the picture doesn't name stays 0. Nothing for a text that doesn't fit, and for a day or time that doesn't
/// exist.
std::optional<qv_datetime> ReadDatePicture(std::u16string_view text, std::u16string_view picture, OS::ILocale& locale);

/// Whether the picture has times of day, but no date.
bool HasTimeAlone(std::u16string_view picture, OS::ILocale& locale);

} // namespace QV::PDF
