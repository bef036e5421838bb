/*
 * Turns the text of a colour into RGBA parts from 0 to 1, or into nothing when it can't be read.
 * ParseColor splits off a "#" and a run of name characters, makes the letters small once, and by
 * what follows picks one of three readers: hex digits, the table of names, or the numbers in
 * parentheses. Hue colours share the reader of numbers and are converted at its end. No state is
 * kept between calls.
 */
#include "css/ColorText.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "base/TableText.h"
#include "css/Tokenizer.h"

namespace QV::CSS {

namespace {

struct SNamedColor {
    TableText<char, 20> name;
    std::uint8_t rgb[3];
};

#include "css/ColorNames.inc"

// Takes small letters only. The binary search needs ColorNames sorted by name; an entry out of
// place could be missed.
std::optional<CColorValue> FindNamedColor(std::string_view name)
{
    // The table can't express this one: its entries hold no alpha and come out opaque.
    if (name == "transparent") return CColorValue(ColorKind::RGBA);
    const auto found = std::ranges::lower_bound(ColorNames, name, std::less<std::string_view>(), &SNamedColor::name);
    if (found == std::end(ColorNames) || found->name != name) return std::nullopt;
    const auto& rgb = found->rgb;
    return CColorValue(ColorKind::RGBA, {float(rgb[0]) / 255, float(rgb[1]) / 255, float(rgb[2]) / 255, 1});
}

/// One or two digits for each part; the fourth is alpha.
std::optional<CColorValue> ParseHexColor(std::string_view digits)
{
    // "f00" gives length 1 and count 3, "ff000080" length 2 and count 4. Five digits make count 5
    // and seven leave a remainder, so both are refused.
    const std::size_t length = digits.size() < 6 ? 1 : 2, count = digits.size() / length;
    if (digits.size() % length != 0 || count < 3 || count > 4) return std::nullopt;
    CColorValue color(ColorKind::RGBA, {0, 0, 0, 1});
    for (std::size_t part = 0; part < count; ++part) {
        const int high = Ascii::GetHexValue(digits[part * length]);
        // With one digit for a part this is the same digit again: "f" gives 15 * 16 + 15 = 255.
        const int low = Ascii::GetHexValue(digits[part * length + length - 1]);
        if (high < 0 || low < 0) return std::nullopt;
        color.GetFloats()[part] = float(high * 16 + low) / 255;
    }
    return color;
}

/// Hue in degrees, the others from 0 to 1.
CColorValue MakeColorOfHue(double hue, double saturation, double lightness, double alpha)
{
    // The offsets 0, 8 and 4 stand for red, green and blue on a circle of twelve steps, 30 degrees
    // each. Hue 120, saturation 1, lightness 0.5: green has place 0 and becomes 1, red and blue
    // have places 4 and 8 and become 0.
    const auto get_part = [&](double offset) {
        // fmod keeps the sign, so a negative hue needs the added 12: -30 degrees give -1, then 11.
        const double place = std::fmod(std::fmod(offset + hue / 30, 12) + 12, 12);
        const double reach = saturation * std::min(lightness, 1 - lightness);
        return float(lightness - reach * std::max(-1.0, std::min({place - 3, 9 - place, 1.0})));
    };
    return CColorValue(ColorKind::RGBA, {get_part(0), get_part(8), get_part(4), float(alpha)});
}

/// What stands in the parentheses. Commas, blanks and the "/" before alpha separate the numbers: older and newer texts
/// differ there.
std::optional<CColorValue> ParseComponents(std::string_view text, bool is_hue)
{
    double parts[4] = {0, 0, 0, 1};
    std::size_t count = 0;
    while (true) {
        while (!text.empty() && (IsBlank(text.front()) || text.front() == ',' || text.front() == '/'))
            text.remove_prefix(1);
        if (text.empty()) break;
        std::size_t used = 0;
        const std::optional<double> number = ParseNumber<double>(text, &used);
        // Checked before anything is stored, so a fifth number can't land behind the array.
        if (!number || count == 4) return std::nullopt;
        text.remove_prefix(used);
        const bool is_percentage = text.starts_with('%');
        if (is_percentage) text.remove_prefix(1);
        if (is_hue && count == 0) {
            if (Ascii::ToLower(std::string(text.substr(0, 3))) == "deg") text.remove_prefix(3);
            parts[count++] = *number;
            continue;
        }
        // Percentages of saturation and lightness often stand without their sign.
        const double full = is_percentage ? 100 : count == 3 ? 1 : is_hue ? 100 : 255;
        // "rgb(255 0 0 / 50%)" gives 1, 0, 0 and 0.5. Parts beyond the range move to its end: 300
        // gives 1.
        parts[count++] = std::clamp(*number / full, 0.0, 1.0);
    }
    if (count < 3) return std::nullopt;
    if (is_hue) return MakeColorOfHue(parts[0], parts[1], parts[2], parts[3]);
    return CColorValue(ColorKind::RGBA, {float(parts[0]), float(parts[1]), float(parts[2]), float(parts[3])});
}

std::string_view SkipColorBlanks(std::string_view text)
{
    while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
    return text;
}

} // namespace

std::optional<CColorValue> ParseColor(std::string_view text)
{
    text = SkipColorBlanks(text);
    const bool is_hex = text.starts_with('#');
    if (is_hex) text.remove_prefix(1);
    const auto end = std::ranges::find_if_not(text, IsNameCharacter);
    const std::string name = Ascii::ToLower(std::string(text.begin(), end));
    text.remove_prefix(name.size());
    // Must be settled before the blanks go: in "red solid" the next character would then be "s",
    // and the colour would be refused.
    const bool is_word = text.empty() || IsBlank(text.front()) || text.front() == ';';
    text = SkipColorBlanks(text);
    if (is_hex || !text.starts_with('(')) {
        if (!is_word) return std::nullopt;
        return is_hex ? ParseHexColor(name) : FindNamedColor(name);
    }
    const std::size_t close = text.find(')');
    const bool is_hue = name == "hsl" || name == "hsla";
    if (close == text.npos || (!is_hue && name != "rgb" && name != "rgba")) return std::nullopt;
    // The text starts with "(", so close is at least 1 and the length can't wrap. "rgb()" passes
    // on an empty text, which fails for want of three numbers.
    return ParseComponents(text.substr(1, close - 1), is_hue);
}

} // namespace QV::CSS
