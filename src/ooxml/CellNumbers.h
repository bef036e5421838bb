// Numbers, dates and widths for those who write values as their formats ask for it.
#pragma once

#include "base/DateTime.h"
#include "fonts/matching/FontMetrics.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace QV::OOXML {

/// Days since 1899-12-30, or since 1904-01-01, to the nearest millisecond. Code 0x4005 outside of the years 1 to 9999.
qv_datetime SerialToDateTime(double serial, bool counts_from_1904);

/// Of a value without its sign, rounded: all digits without the point, and how many stand in front of it.
struct SDigits {
    std::u16string text;
    std::size_t integer_count;
};
SDigits FormatDigits(double value, int decimals);
/// Rounded, without zeros at the end of its decimals.
std::u16string FormatTrimmed(double value, int decimals);

/// A value as 1 to below 10, with its sign, times a power of ten; 0 is 0 times 1.
struct SScientific {
    double mantissa;
    int exponent;
};
SScientific SplitExponent(double value);

// In points, by characters. Nothing is joined or kerned.

double GetTextWidth(std::u16string_view text, const Graphics::CFontMetrics& font, double size);
/// Where the first character begins that goes beyond the width; nothing when all fit.
std::optional<std::size_t> FitTextLength(std::u16string_view text, const Graphics::CFontMetrics& font, double size,
                                         double width);

} // namespace QV::OOXML
