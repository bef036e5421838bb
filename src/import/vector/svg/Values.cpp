/*
 * Turns the texts of SVG attributes into numbers, lengths, places, colours and matrices, keeping
 * nothing between calls. Functions that get the text by reference cut off what they have read, so
 * lists and transformations are read by calling them in a loop and skipping separators in between.
 * The others work on a view of their own and leave the caller's text as it was. Numbers pass
 * through ParseNumber here, so its limit on size holds for angles, shares, lengths and matrices
 * too. Colours are left to the CSS reader.
 */
#include "import/vector/svg/Values.h"

#include "base/Ascii.h"
#include "base/Numbers.h"
#include "css/ColorText.h"
#include "import/vector/Limits.h"

namespace QV::SVG {

namespace {

constexpr std::string_view Blanks = " \t\r\n\f";

/// Takes a word in any case of letters.
bool TakeUnit(std::string_view& text, std::string_view unit)
{
    // Lowers the letters of the text alone, so `unit` must be given in lower case or it won't
    // match.
    const auto is_same = [](char letter, char wanted) { return Ascii::ToLower(letter) == wanted; };
    if (text.size() < unit.size() || !std::ranges::equal(text.substr(0, unit.size()), unit, is_same)) return false;
    text.remove_prefix(unit.size());
    return true;
}

// Case counts here, unlike in TakeUnit. When the word isn't there the text stays as it was, so
// callers can try one word after the other.
bool Take(std::string_view& text, std::string_view word)
{
    if (!text.starts_with(word)) return false;
    text.remove_prefix(word.size());
    return true;
}

} // namespace

std::string_view SkipSeparators(std::string_view text)
{
    while (!text.empty() && (Blanks.find(text.front()) != text.npos || text.front() == ',')) text.remove_prefix(1);
    return text;
}

std::string_view TrimBlanks(std::string_view text)
{
    // Once a first character is found there is a last one too, so the search from the end can't
    // fail.
    const std::size_t first = text.find_first_not_of(Blanks);
    if (first == text.npos) return {};
    return text.substr(first, text.find_last_not_of(Blanks) + 1 - first);
}

// On failure `text` stays where it was, also for a number that is readable but too large.
std::optional<double> ParseNumber(std::string_view& text)
{
    std::size_t length;
    const std::optional<double> number = QV::ParseNumber<double>(text, &length);
    if (!number || std::fabs(*number) > Limits::LargestNumber) return {};
    text.remove_prefix(length);
    return number;
}

// A number without a known unit counts as degrees: "100grad" gives 90, "0.5turn" gives 180, "45"
// gives 45.
std::optional<double> ParseAngle(std::string_view text)
{
    text = TrimBlanks(text);
    const std::optional<double> number = ParseNumber(text);
    if (!number) return {};
    constexpr std::pair<std::string_view, double> units[] = {
        {"deg", 1}, {"grad", 0.9}, {"rad", 180 / std::numbers::pi}, {"turn", 360}};
    for (const auto& [unit, degrees] : units)
        if (TakeUnit(text, unit)) return *number * degrees;
    return number;
}

std::optional<double> ParseShare(std::string_view text)
{
    text = TrimBlanks(text);
    const std::optional<double> number = ParseNumber(text);
    // The sign must follow the number at once, and nothing but blanks may come after it: "50%"
    // gives 0.5, "50 %" gives nothing. Values outside are clamped, so "150%" gives 1.
    const bool is_percentage = Take(text, "%");
    if (!number || !text.empty()) return {};
    return std::clamp(is_percentage ? *number / 100 : *number, 0.0, 1.0);
}

// With an inch of 72, "10pt" gives 10 and "1in" 72; with an em of 16, "2ex" gives 16. When the
// unit is refused the number has already been cut off `text`.
std::optional<double> ParseLength(std::string_view& text, const SLengthUnits& units)
{
    const std::optional<double> number = ParseNumber(text);
    if (!number) return {};
    // Taken before the units, as it depends on `whole`: "50%" of 200 is 100.
    if (Take(text, "%")) return *number * units.whole / 100;
    const std::pair<std::string_view, double> sizes[] = {
        {"px", 1},
        {"pt", units.inch / 72},
        {"pc", units.inch / 6},
        {"mm", units.inch / 25.4},
        {"cm", units.inch / 2.54},
        {"in", units.inch},
        {"em", units.em},
        {"ex", units.em / 2},
    };
    const auto size =
        std::ranges::find_if(sizes, [&](const auto& candidate) { return TakeUnit(text, candidate.first); });
    // Another unit: the number alone says nothing.
    if (!text.empty() && Ascii::IsLetter(text.front())) return {};
    return *number * (size == std::end(sizes) ? 1 : size->second);
}

// Ends at the first thing `read` refuses and keeps what came before: "1, 2 x 3" gives 1 and 2. The
// loop comes to an end because each successful read shortens the text.
template<class Read>
static std::vector<double> ParseList(std::string_view text, Read read)
{
    std::vector<double> numbers;
    for (text = SkipSeparators(text); const std::optional<double> number = read(text); text = SkipSeparators(text))
        numbers.push_back(*number);
    return numbers;
}

std::vector<double> ParseNumberList(std::string_view text)
{
    return ParseList(text, [](std::string_view& rest) { return ParseNumber(rest); });
}

std::vector<double> ParseLengthList(std::string_view text, const SLengthUnits& units)
{
    return ParseList(text, [&](std::string_view& rest) { return ParseLength(rest, units); });
}

std::optional<qv_rect> ParseViewBox(std::string_view text)
{
    const std::vector<double> numbers = ParseNumberList(text);
    // Numbers after the fourth are ignored.
    if (numbers.size() < 4) return {};
    return qv_rect(numbers[0], numbers[1], numbers[2], numbers[3]);
}

// For example "xMaxYMin slice" gives x = 1, y = 0 and a picture that covers its box. Words must
// have exactly this case.
SAspectRatio ParsePreserveAspectRatio(std::string_view text)
{
    text = SkipSeparators(text);
    if (Take(text, "defer")) text = SkipSeparators(text);
    if (text.starts_with("none")) return {.keeps = false};
    SAspectRatio ratio;
    // Reads one axis with its place, such as "xMid", and sets `place` only when both parts are
    // there.
    const auto take_place = [&](std::string_view axis, double& place) {
        if (!Take(text, axis)) return false;
        constexpr std::pair<std::string_view, double> places[] = {{"Min", 0}, {"Mid", 0.5}, {"Max", 1}};
        for (const auto& [name, value] : places)
            if (Take(text, name)) return place = value, true;
        return false;
    };
    // Returns a fresh default, so an x that was already read is dropped when the y part is
    // unreadable.
    if (!take_place("x", ratio.x) || !take_place("Y", ratio.y)) return {};
    ratio.meets = !SkipSeparators(text).starts_with("slice");
    return ratio;
}

std::optional<SColor> ParseColor(std::string_view text)
{
    const std::optional<CColorValue> color = CSS::ParseColor(text);
    if (!color) return {};
    // The first three parts become the colour, the fourth its alpha.
    const std::span<const float> parts = color->GetFloats();
    return SColor{{parts[0], parts[1], parts[2]}, parts[3]};
}

std::optional<SColor> ParsePaintColor(std::string_view text, const SColor& current)
{
    text = TrimBlanks(text);
    // TakeUnit is used for its indifference to case, hence the lower-case word.
    return TakeUnit(text, "currentcolor") ? current : ParseColor(text);
}

bool IsInBoxUnits(const std::optional<std::string>& text, bool usually)
{
    // An absent or unknown text gives `usually`: when that is true only "userSpaceOnUse" turns it
    // off, when it is false only "objectBoundingBox" turns it on.
    return text == "objectBoundingBox" || (usually && text != "userSpaceOnUse");
}

namespace {

/// A transformation by its name and the numbers in its parentheses. Missing numbers are 0 where nothing else is said.
std::optional<qv_matrix> MakeTransform(std::string_view name, const std::vector<double>& numbers)
{
    const auto get = [&](std::size_t index) { return index < numbers.size() ? numbers[index] : 0; };
    // Angles come in degrees, std::tan wants radians: 45 gives a slope of 1.
    const auto get_slope = [&] { return std::tan(get(0) * std::numbers::pi / 180); };
    if (name == "matrix") return qv_matrix(get(0), get(1), get(2), get(3), get(4), get(5));
    if (name == "translate") return qv_matrix::Translation(get(0), get(1));
    // A single number scales both directions: "scale(2)" is the same as "scale(2 2)". A missing
    // second number must not become 0 here, as that would flatten the drawing.
    if (name == "scale") return qv_matrix::Scaling(get(0), numbers.size() < 2 ? get(0) : get(1));
    if (name == "skewX") return qv_matrix(1, 0, get_slope(), 1, 0, 0);
    if (name == "skewY") return qv_matrix(1, get_slope(), 0, 1, 0, 0);
    // Without a centre the missing numbers are 0, which turns around the origin.
    if (name == "rotate") return qv_matrix().RotateAt({get(1), get(2)}, get(0), true);
    return {};
}

} // namespace

// One unreadable part makes the whole text count as absent, while an empty text gives the starting
// matrix.
std::optional<qv_matrix> ParseTransform(std::string_view text)
{
    qv_matrix matrix;
    for (text = SkipSeparators(text); !text.empty(); text = SkipSeparators(text)) {
        const std::size_t open = text.find('('), close = text.find(')');
        if (open == text.npos || close == text.npos || close < open) return {};
        const std::string_view name = TrimBlanks(text.substr(0, open));
        std::string_view arguments = SkipSeparators(text.substr(open + 1, close - open - 1));
        std::vector<double> numbers;
        for (; !arguments.empty(); arguments = SkipSeparators(arguments)) {
            const std::optional<double> number = ParseNumber(arguments);
            // No transformation takes more than six numbers, so a seventh refuses the text.
            if (!number || numbers.size() == 6) return {};
            numbers.push_back(*number);
        }
        const std::optional<qv_matrix> part = MakeTransform(name, numbers);
        if (!part) return {};
        // The new part goes to the left, so that it acts before those already read: "translate(10)
        // scale(2)" takes x = 1 to 2 and then to 12.
        matrix = *part * matrix;
        text.remove_prefix(close + 1);
    }
    return matrix;
}

} // namespace QV::SVG
