#include "css/ColorText.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "css/Tokenizer.h"

namespace QV::CSS {

namespace {

std::optional<CColorValue> ParseHexColor(std::string_view digits)
{
    if (digits.size() != 3 && digits.size() != 6) return std::nullopt;
    const std::size_t length = digits.size() / 3;
    CColorValue color(ColorKind::RGBA, {0, 0, 0, 1});
    for (std::size_t index = 0; index < digits.size(); index += length) {
        const int high = Ascii::GetHexValue(digits[index]), low = Ascii::GetHexValue(digits[index + length - 1]);
        if (high < 0 || low < 0) return std::nullopt;
        color.GetFloats()[index / length] = float(high * 16 + low) / 255;
    }
    return color;
}

/// Commas, blanks and the "/" before the alpha value separate the numbers: older and newer texts differ there.
std::optional<CColorValue> ParseComponents(std::string_view text)
{
    CColorValue color(ColorKind::RGBA, {0, 0, 0, 1});
    std::size_t count = 0;
    while (true) {
        while (!text.empty() && (IsBlank(text.front()) || text.front() == ',' || text.front() == '/'))
            text.remove_prefix(1);
        if (text.empty()) break;
        std::size_t used = 0;
        const std::optional<double> number = ParseNumber<double>(text, &used);
        if (!number || count == 4) return std::nullopt;
        text.remove_prefix(used);
        const bool is_percentage = text.starts_with('%');
        if (is_percentage) text.remove_prefix(1);
        const double full = is_percentage ? 100 : count == 3 ? 1 : 255;
        color.GetFloats()[count++] = float(std::clamp(*number / full, 0.0, 1.0));
    }
    return count >= 3 ? std::optional(color) : std::nullopt;
}

} // namespace

std::optional<CColorValue> GetKeywordColor(const SKeyword& keyword)
{
    if (keyword.group == Group::General && keyword.id == General::Transparent)
        return CColorValue(ColorKind::RGBA, {0, 0, 0, 0});
    if (keyword.group != Group::Color) return std::nullopt;
    const auto get_part = [&](int shift) { return float(keyword.id >> shift & 255) / 255; };
    return CColorValue(ColorKind::RGBA, {get_part(16), get_part(8), get_part(0), 1});
}

std::optional<CColorValue> ParseColor(std::string_view text)
{
    if (text.starts_with('#')) return ParseHexColor(text.substr(1));
    if (!text.ends_with(')')) return std::nullopt;
    const std::size_t start = std::min(text.find('('), text.size());
    const std::string name = Ascii::ToLower(std::string(text.substr(0, start)));
    if (name != "rgb" && name != "rgba") return std::nullopt;
    return ParseComponents(text.substr(start + 1, text.size() - start - 2));
}

} // namespace QV::CSS
