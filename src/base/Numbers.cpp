#include "base/Numbers.h"

#include <algorithm>

namespace QV {

// The longest fixed form is that of the largest double: 309 digits, a sign, a point and the decimals.
template<class... Format>
static std::string ToText(double value, Format... format)
{
    char buffer[512];
    const auto result = std::to_chars(buffer, buffer + sizeof buffer, value, format...);
    return result.ec == std::errc() ? std::string(buffer, result.ptr) : "0";
}

std::string FormatFixed(double value, int decimals)
{
    return ToText(value, std::chars_format::fixed, std::min(decimals, 100));
}

std::string FormatExponent(double value, int decimals)
{
    return ToText(value, std::chars_format::scientific, std::min(decimals, 100));
}

std::string FormatPadded(std::uint64_t value, std::size_t digits)
{
    const std::string text = std::to_string(value);
    return std::string(digits - std::min(digits, text.size()), '0') + text;
}

std::string FormatShortest(double value)
{
    return ToText(value);
}

SDecimal::SDecimal(double value)
{
    if (!std::isfinite(value) || value == 0) return;
    const std::string text = ToText(std::abs(value), std::chars_format::scientific);
    const std::size_t exponent = text.find('e');
    digits = text.substr(0, 1);
    if (exponent > 1) digits += text.substr(2, exponent - 2);
    point = int(*ParseNumber<double>(std::string_view(text).substr(exponent + 1))) + 1;
    is_negative = value < 0;
}

void SDecimal::Round(int decimals)
{
    const std::int64_t kept = std::int64_t(point) + decimals;
    if (kept >= std::int64_t(digits.size())) return;
    const bool up = kept >= 0 && digits[std::size_t(kept)] >= '5';
    digits.resize(std::size_t(std::max<std::int64_t>(kept, 0)));
    if (up) {
        while (digits.ends_with('9')) digits.pop_back();
        if (digits.empty()) {
            digits = "1";
            ++point;
        } else {
            ++digits.back();
        }
    }
    while (digits.ends_with('0')) digits.pop_back();
    if (digits.empty()) *this = SDecimal(0);
}

std::string FormatRounded(double value, int decimals)
{
    decimals = std::clamp(decimals, 0, 100);
    SDecimal number(value);
    number.Round(decimals);
    const int whole = std::max(number.point, 1);
    std::string text = std::string(std::size_t(whole - number.point), '0') + number.digits;
    text.resize(std::size_t(whole + decimals), '0');
    if (decimals > 0) text.insert(std::size_t(whole), ".");
    return number.is_negative ? '-' + text : text;
}

} // namespace QV
