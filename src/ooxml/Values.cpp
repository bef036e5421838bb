#include "ooxml/Values.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "base/Unicode.h"
#include "platform/text/DateText.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace QV::OOXML {

std::size_t ParseHexBytes(std::u16string_view text, std::span<std::uint8_t> bytes)
{
    std::size_t count = 0;
    for (; count < bytes.size() && text.size() >= 2; ++count, text.remove_prefix(2)) {
        const int high = Ascii::GetHexValue(text[0]), low = Ascii::GetHexValue(text[1]);
        if (high < 0 || low < 0) break;
        bytes[count] = std::uint8_t(high << 4 | low);
    }
    return count;
}

std::uint32_t ParseHexNumber(std::u16string_view text)
{
    std::uint32_t value = 0;
    for (const char16_t digit : text) {
        if (Ascii::GetHexValue(digit) < 0) break;
        value = value << 4 | std::uint32_t(Ascii::GetHexValue(digit));
    }
    return value;
}

/// The last byte may have a single digit.
template<std::size_t Count>
static std::array<std::uint8_t, Count> ParseComponents(std::u16string_view text)
{
    std::array<std::uint8_t, Count> components{};
    const std::size_t count = ParseHexBytes(text, components);
    if (count < Count) components[count] = std::uint8_t(ParseHexNumber(text.substr(2 * count, 1)));
    return components;
}

SHexColor ParseHexColorRGB(std::u16string_view text)
{
    const auto [red, green, blue] = ParseComponents<3>(text);
    return {red, green, blue};
}

CColorValue ParseHexColorARGB(std::u16string_view text)
{
    const auto [alpha, red, green, blue] = ParseComponents<4>(text);
    return {ColorKind::RGBA, {red / 255.0f, green / 255.0f, blue / 255.0f, alpha / 255.0f}};
}

SHexColor MixColors(const SHexColor& color, const SHexColor& ground, double share)
{
    const auto mix = [share](std::uint8_t part, std::uint8_t other) {
        return std::uint8_t(std::lround(part * share + other * (1 - share)));
    };
    return {mix(color.red, ground.red), mix(color.green, ground.green), mix(color.blue, ground.blue)};
}

std::optional<double> ParseLengthWithUnit(std::u16string_view text)
{
    constexpr std::pair<std::string_view, double> units[] = {{"pt", 1},         {"in", 72}, {"mm", 72 / 25.4},
                                                             {"cm", 72 / 2.54}, {"pc", 12}, {"pi", 12}};
    if (text.empty() || !Ascii::IsLetter(text.back())) return std::nullopt;
    const std::string bytes = ToUtf8(text);
    std::size_t used = 0;
    const auto value = ParseNumber<double>(bytes, &used);
    for (const auto& [name, points] : units)
        if (value && bytes.substr(used) == name) return *value * points;
    return std::nullopt;
}

/// Some programs write no zeros in front: "2018-8-7T1:2:3".
static std::string CompleteFields(std::string text)
{
    const auto is_digit = [&](std::size_t index) { return index < text.size() && Ascii::IsDigit(text[index]); };
    for (std::size_t index = 1; index < text.size(); ++index)
        if (is_digit(index) && !is_digit(index - 1) && !is_digit(index + 1) && text[index - 1] != '.')
            text.insert(index++, 1, '0');
    return text;
}

qv_datetime ParseDateTime(std::u16string_view text)
{
    if (text.ends_with(u'Z')) text.remove_suffix(1);
    qv_datetime time = ParseIsoDateTime(CompleteFields(ToUtf8(text)));
    if (time.year == 0) return {};
    time.month = std::clamp<std::uint16_t>(time.month, 1, 12);
    time.day = std::clamp<std::uint16_t>(time.day, 1, 31);
    if (time.hour > 23) time.hour = 23, time.minute = time.second = 59;
    if (time.minute > 59) time.minute = time.second = 59;
    time.second = std::min<std::uint16_t>(time.second, 59);
    return time;
}

} // namespace QV::OOXML
