#include "base/Numbers.h"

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

std::string FormatShortest(double value)
{
    return ToText(value);
}

} // namespace QV
