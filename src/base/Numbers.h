// Numbers as files hold them: always with a point, whatever locale the host has set.
#pragma once

#include <charconv>
#include <cmath>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

namespace QV {

/// The nearest value of an integer type; 0 for what is not a number. Fractions are cut off.
template<class Integer, class Float>
constexpr Integer ClampTo(Float value) noexcept
{
    static_assert(std::is_integral_v<Integer> && std::is_floating_point_v<Float>);
    // The largest integers are not exact in floating point: compare with the power of two above them.
    constexpr Float above = Float(std::numeric_limits<Integer>::max() / 2 + 1) * 2;
    if (value != value) return 0;
    if (value >= above) return std::numeric_limits<Integer>::max();
    if (value <= Float(std::numeric_limits<Integer>::min())) return std::numeric_limits<Integer>::min();
    return Integer(value);
}

/// Of lists and pages: files may begin with the largest number there is, and counting stops there.
constexpr std::int32_t GetNextNumber(std::int32_t number) noexcept
{
    return number < std::numeric_limits<std::int32_t>::max() ? number + 1 : number;
}

/// The number at the start of a text, with an optional "+" as files write it; nothing when there is none. Words such as
/// "inf" are none. `used` gets the length read.
template<class Number>
std::optional<Number> ParseNumber(std::string_view text, std::size_t* used = nullptr) noexcept
{
    if (used) *used = 0;
    const std::size_t sign = text.starts_with('+') || text.starts_with('-') ? 1 : 0;
    const char first = text.size() > sign ? text[sign] : '\0';
    if (first != '.' && (first < '0' || first > '9')) return std::nullopt;
    const char* begin = text.data() + (text.front() == '+' ? 1 : 0);
    Number value{};
    const auto result = std::from_chars(begin, text.data() + text.size(), value);
    if (result.ptr == begin) return std::nullopt;
    if (used) *used = std::size_t(result.ptr - text.data());
    if (result.ec == std::errc::result_out_of_range) return std::nullopt;
    return value;
}

/// As "%.*f" writes it in the "C" locale.
std::string FormatFixed(double value, int decimals);
/// As "%.*e" writes it in the "C" locale.
std::string FormatExponent(double value, int decimals);
/// With zeros in front until it has so many digits.
std::string FormatPadded(std::uint64_t value, std::size_t digits);
/// The shortest text that reads back as the same value.
std::string FormatShortest(double value);

/// A number as people see it: the digits of its shortest text, so that 1.005 is not a little less.
struct SDecimal {
    /// 0 for what is not finite.
    explicit SDecimal(double value);
    /// Halves go away from zero. What becomes 0 loses its sign.
    void Round(int decimals);

    bool is_negative = false;
    /// Without zeros at either end; none for 0.
    std::string digits;
    /// How many digits stand in front of the decimal point; below 0 for zeros behind it.
    int point = 0;
};
/// Rounded in this way, with exactly that many decimals.
std::string FormatRounded(double value, int decimals);

} // namespace QV
