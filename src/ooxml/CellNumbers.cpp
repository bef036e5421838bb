#include "ooxml/CellNumbers.h"

#include "base/Exception.h"
#include "base/Numbers.h"
#include "base/Unicode.h"

#include <algorithm>
#include <cmath>

namespace QV::OOXML {

qv_datetime SerialToDateTime(double serial, bool counts_from_1904)
{
    constexpr std::int64_t day_length = 24 * 60 * 60 * 1000;
    const int first_day = (counts_from_1904 ? qv_datetime(1904, 1, 1) : qv_datetime(1899, 12, 30)).GetDayNumber();
    const double days = std::floor(serial);
    auto time = std::int64_t(std::floor((serial - days) * double(day_length) + 0.5));
    // Not a number is neither.
    const double first = qv_datetime(1, 1, 1).GetDayNumber() - first_day;
    const double last = qv_datetime(9999, 12, 31).GetDayNumber() - first_day;
    if (!(days >= first && days <= last)) ThrowError(Error::InvalidFormat);
    int day = int(days);
    if (time == day_length) time = 0, ++day;
    if (day > last) ThrowError(Error::InvalidFormat);

    qv_datetime result;
    result.FromDayNumber(first_day + day);
    result.day_of_week = std::uint16_t(result.GetDayOfWeek());
    result.hour = std::uint16_t(time / 3600000);
    result.minute = std::uint16_t(time / 60000 % 60);
    result.second = std::uint16_t(time / 1000 % 60);
    result.milliseconds = std::uint16_t(time % 1000);
    return result;
}

SDigits FormatDigits(double value, int decimals)
{
    std::string text = FormatRounded(std::abs(value), decimals);
    const std::size_t point = std::min(text.find('.'), text.size());
    std::erase(text, '.');
    return {std::u16string(text.begin(), text.end()), point};
}

std::u16string FormatTrimmed(double value, int decimals)
{
    std::string text = FormatRounded(value, decimals);
    if (text.find('.') != text.npos) {
        text.resize(text.find_last_not_of('0') + 1);
        if (text.back() == '.') text.pop_back();
    }
    return {text.begin(), text.end()};
}

SScientific SplitExponent(double value)
{
    const SDecimal decimal(value);
    if (decimal.digits.empty()) return {0, 0};
    const std::string mantissa = decimal.digits.substr(0, 1) + "." + decimal.digits.substr(1);
    return {std::copysign(ParseNumber<double>(mantissa).value_or(0), value), decimal.point - 1};
}

double GetTextWidth(std::u16string_view text, const Graphics::CFontMetrics& font, double size)
{
    double width = 0;
    for (std::size_t index = 0; index < text.size();) width += font.GetAdvance(NextCodePoint(text, index)) * size;
    return width;
}

std::optional<std::size_t> FitTextLength(std::u16string_view text, const Graphics::CFontMetrics& font, double size,
                                         double width)
{
    for (std::size_t index = 0; index < text.size();) {
        const std::size_t first = index;
        width -= font.GetAdvance(NextCodePoint(text, index)) * size;
        if (width < 0) return first;
    }
    return std::nullopt;
}

} // namespace QV::OOXML
