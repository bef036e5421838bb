// Numbers in pictures: "num{$z,zz9.99}". One table says what its signs stand for, so that writing, reading and counting
// agree.
#pragma once

#include "pdf/forms/pictures/Picture.h"

namespace QV::PDF {

/// What the first alternative with digits has room for.
struct SNumberRoom {
    std::uint32_t integer_digits = 0;
    std::uint32_t fraction_digits = 0;
    bool is_percent = false;
};
std::optional<SNumberRoom> GetNumberRoom(std::u16string_view picture, OS::ILocale& locale);

/// Nothing is null. Answers nothing when the number doesn't fit.
std::optional<std::u16string> FormatNumberPicture(std::optional<double> value, std::u16string_view picture,
                                                  OS::ILocale& locale);
/// Digits with an optional "-" in front and always a point, such as "-1234.5" or "12."; empty for null. Nothing when
/// the text doesn't fit.
std::optional<std::u16string> ReadNumberPicture(std::u16string_view text, std::u16string_view picture,
                                                OS::ILocale& locale);

} // namespace QV::PDF
