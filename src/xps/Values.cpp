/*
 * Turns attribute text into numbers, points, rectangles, keys and bytes. A reader walks over the
 * text with one moving place: IsNumberStart skips separators, then ParseNumber takes the number
 * behind them, and points, rectangles and lists repeat these two. Texts in braces are cut by
 * GetArgument instead and come back as views into the caller's text, which must outlive them.
 * Malformed numbers end in a default, a short count or nothing; only hexadecimal text throws.
 */
#include "xps/Values.h"

#include "base/Ascii.h"
#include "base/Exception.h"

#include <cmath>

namespace QV::XPS {

namespace {

/// 10 to a power. Those up to 22 are exact, so that a number with few digits comes out exactly, too.
double ScaleByPower(double value, std::int32_t power)
{
    static constexpr double powers[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
                                        1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};
    // Zero must leave here: "0e999" would otherwise be 0 times infinity, which is no number.
    if (power == 0 || value == 0) return value;
    // Divided, because 0.01 has no exact double but 100 has: "1.25" arrives as 125 with power -2
    // and becomes 125 / 100.
    if (power < 0 && power >= -22) return value / powers[-power];
    if (power > 0 && power <= 22) return value * powers[power];
    return value * std::pow(10.0, power);
}

/// The text within "{keyword …}".
std::optional<std::u16string_view> GetArgument(std::u16string_view text, std::u16string_view keyword)
{
    if (!text.starts_with(u'{') || !text.substr(1).starts_with(keyword)) return std::nullopt;
    text.remove_prefix(1 + keyword.size());
    // With nothing but blanks left the search gives npos, and the text becomes empty.
    text.remove_prefix(std::min(text.find_first_not_of(u' '), text.size()));
    return text;
}

} // namespace

void CValueReader::SkipBlanks()
{
    while (place_ != end_ && *place_ <= ' ') ++place_;
}

// Looks at one character only, so a lone "-" or "." counts as a start, too. ParseNumber then takes
// at least that character, which keeps loops over the two moving on.
bool CValueReader::IsNumberStart()
{
    while (place_ != end_ && (*place_ <= ' ' || *place_ == ',')) ++place_;
    return place_ != end_ && (IsAtDigit() || *place_ == '-' || *place_ == '+' || *place_ == '.');
}

std::int32_t CValueReader::ParseExponent()
{
    constexpr std::int32_t beyond_all = 10000;
    const char16_t* const start = place_++;
    const bool is_negative = place_ != end_ && *place_ == '-';
    if (place_ != end_ && (*place_ == '-' || *place_ == '+')) ++place_;
    if (!IsAtDigit()) {
        // Without digits the "e" is no exponent and is given back: "2em" reads as 2 and leaves
        // "em".
        place_ = start;
        return 0;
    }
    std::int32_t exponent = 0;
    // Capped at every digit, so that a long exponent can't overflow.
    for (; IsAtDigit(); ++place_) exponent = std::min(exponent * 10 + (*place_ - '0'), beyond_all);
    return is_negative ? -exponent : exponent;
}

double CValueReader::ParseNumber()
{
    // Further digits change nothing.
    constexpr std::uint64_t most = 100'000'000'000'000'000;
    if (!IsNumberStart()) return 0;
    const bool is_negative = *place_ == '-';
    if (*place_ == '-' || *place_ == '+') ++place_;
    std::uint64_t digits = 0;
    std::int32_t power = 0;
    const auto add = [&] {
        // Below 10^17 one more digit still fits into 64 bits. A later one before the point only
        // raises the power; behind the point that cancels the loop's --power.
        if (digits < most)
            digits = digits * 10 + (*place_ - '0');
        else
            ++power;
    };
    for (; IsAtDigit(); ++place_) add();
    if (place_ != end_ && *place_ == '.')
        for (++place_; IsAtDigit(); ++place_, --power) add();
    if (place_ != end_ && (*place_ == 'e' || *place_ == 'E')) power += ParseExponent();
    // Far beyond all pages, and still a number when it is squared.
    constexpr double largest = 1e30;
    // This cuts an infinite result, too. The sign comes afterwards, so the limit holds in both
    // directions.
    const double value = std::min(ScaleByPower(double(digits), power), largest);
    return is_negative ? -value : value;
}

std::optional<qv_point> CValueReader::ParsePoint()
{
    if (!IsNumberStart()) return std::nullopt;
    const double x = ParseNumber();
    if (!IsNumberStart()) return std::nullopt;
    return qv_point(x, ParseNumber());
}

std::optional<std::int32_t> CValueReader::ParseInteger()
{
    if (!IsNumberStart() || !IsAtDigit()) return std::nullopt;
    // Cut before the conversion, which is undefined for a double beyond the range of the integer.
    // Fractions are dropped: "1.7" gives 1.
    return std::int32_t(std::min(ParseNumber(), 1e9));
}

double ParseNumberText(std::u16string_view text, double missing)
{
    CValueReader reader(text);
    return reader.IsNumberStart() ? reader.ParseNumber() : missing;
}

std::size_t ParseNumberList(std::u16string_view text, std::span<double> values)
{
    CValueReader reader(text);
    std::size_t count = 0;
    while (count < values.size() && reader.IsNumberStart()) values[count++] = reader.ParseNumber();
    return count;
}

std::optional<qv_point> ParsePoint(std::u16string_view text)
{
    return CValueReader(text).ParsePoint();
}

std::optional<qv_rect> ParseRect(std::u16string_view text)
{
    double values[4];
    if (ParseNumberList(text, values) < 4) return std::nullopt;
    return qv_rect(values[0], values[1], values[2], values[3]);
}

std::optional<std::u16string_view> ParseStaticResourceRef(std::u16string_view text)
{
    const auto key = GetArgument(text, u"StaticResource");
    // Without a closing brace the key runs to the end of the text.
    return key ? std::optional(key->substr(0, key->find(u'}'))) : std::nullopt;
}

std::optional<ConvertedBitmap> ParseColorConvertedBitmap(std::u16string_view text)
{
    const auto names = GetArgument(text, u"ColorConvertedBitmap");
    // A wrong keyword and a missing blank both end as npos.
    const std::size_t blank = names ? names->find(u' ') : std::u16string_view::npos;
    if (blank == std::u16string_view::npos) return std::nullopt;
    std::u16string_view profile = names->substr(blank);
    profile.remove_prefix(std::min(profile.find_first_not_of(u' '), profile.size()));
    const std::size_t end = profile.find(u'}');
    if (end == std::u16string_view::npos) return std::nullopt;
    return ConvertedBitmap{names->substr(0, blank), profile.substr(0, end)};
}

std::size_t ParseHexBytes(std::u16string_view text, std::span<std::uint8_t> bytes)
{
    std::size_t count = 0;
    int first = -1;
    // In "3F-A0" the 3 waits in `first`, F completes 63, the hyphen is skipped because no half
    // waits, and A0 gives 160. Once `bytes` is full, the rest of the text isn't looked at.
    for (const char16_t character : text) {
        if (count == bytes.size()) break;
        // Blanks are skipped only before the first digit; a later one is an error.
        if (character == ' ' && count == 0 && first < 0) continue;
        if (character == '-' && first < 0) continue;
        const int value = Ascii::GetHexValue(character);
        if (value < 0) ThrowError(Error::InvalidFormat);
        if (first < 0) {
            first = value;
            continue;
        }
        bytes[count++] = std::uint8_t(first * 16 + value);
        first = -1;
    }
    return count;
}

} // namespace QV::XPS
