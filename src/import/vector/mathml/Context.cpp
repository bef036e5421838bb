/*
 * Turns attribute texts into lengths, colours and evenly spaced words, and keeps the values that
 * pass from an element to those inside it. Handlers copy the context, apply an element's
 * attributes to the copy and hand that on, so the changes end with the element. Font size and
 * script level are kept apart: the size is the em for lengths, and GetScriptFontSize joins both
 * when letters are made.
 */
#include "import/vector/mathml/Context.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "css/ColorText.h"
#include "import/vector/Limits.h"

#include <cmath>

namespace QV::SVG {

/// In eighteenths of an em; negative ones have "negative" in front.
constexpr std::u16string_view Spaces[] = {
    u"veryverythinmathspace", u"verythinmathspace",  u"thinmathspace",          u"mediummathspace",
    u"thickmathspace",        u"verythickmathspace", u"veryverythickmathspace",
};

// A unit that isn't in the list counts as none, so "2" and "2q" both give twice the `base`.
std::optional<double> ParseMathLength(std::u16string_view text, const SMathUnits& units, double base)
{
    constexpr std::u16string_view negative = u"negative";
    const bool is_negative = text.starts_with(negative);
    const auto space = std::ranges::find(Spaces, is_negative ? text.substr(negative.size()) : text);
    // The place in the list gives the width: "mediummathspace" is the fourth, so with an em of 12
    // it makes 12 * 4 / 18 = 2.67 points, and -2.67 with "negative" in front.
    if (space != std::end(Spaces)) return units.em * double(space - std::begin(Spaces) + 1) / (is_negative ? -18 : 18);

    const std::string bytes = NormalizeMathText(text).empty() ? std::string() : ToUtf8(NormalizeMathText(text));
    std::size_t length;
    const std::optional<double> number = ParseNumber<double>(bytes, &length);
    if (!number || std::fabs(*number) > Limits::LargestNumber) return {};
    const std::string_view unit = std::string_view(bytes).substr(length, 2);
    // Points for one of each unit. Pixels depend on the resolution: at 144 an inch, one is 72 /
    // 144 = 0.5 points.
    const std::pair<std::string_view, double> sizes[] = {
        {"%", base / 100}, {"cm", 72 / 2.54}, {"em", units.em}, {"ex", units.ex},        {"in", 72},
        {"mm", 72 / 25.4}, {"pc", 12},        {"pt", 1},        {"px", 72 / units.inch},
    };
    for (const auto& [name, size] : sizes)
        if (unit == name) return *number * size;
    return *number * base;
}

// A colour with an alpha of 0 counts as none, so ApplyColors keeps the inherited colour for
// letters and leaves the background out.
std::optional<CColorValue> ParseMathColor(std::u16string_view text)
{
    // Formulas are opaque.
    const std::optional<CColorValue> color = CSS::ParseColor(ToUtf8(text));
    return color && color->GetFloats()[3] > 0 ? std::optional(color->ToRGB()) : std::nullopt;
}

std::u16string NormalizeMathText(std::u16string_view text)
{
    std::u16string words;
    // A blank is only noted here and written before the next letter, so those at the end are
    // dropped.
    bool has_blank = false;
    for (const char16_t character : text) {
        const bool is_blank = character == ' ' || character == '\t' || character == '\n' || character == '\r';
        if (!is_blank) {
            if (has_blank && !words.empty()) words += u' ';
            words += character;
        }
        has_blank = is_blank;
    }
    return words;
}

CMathContext::CMathContext(double resolution, double font_size, const XML::Node& math)
    : resolution_(resolution),
      font_size_(font_size),
      is_display_style_(math.GetAttributeValue(u"display") == u"block")
{
    ApplyStyleAttributes(math);
}

void CMathContext::ApplyColors(const XML::Node& element)
{
    if (const auto color = ParseMathColor(element.GetAttributeValue(u"mathcolor"))) color_ = *color;
    // Assigned even when there is none: an inherited background would be painted again by each
    // group inside.
    background_ = ParseMathColor(element.GetAttributeValue(u"mathbackground"));
}

void CMathContext::ApplyDir(const XML::Node& element)
{
    const std::u16string_view direction = element.GetAttributeValue(u"dir");
    if (direction == u"ltr" || direction == u"rtl") is_right_to_left_ = direction == u"rtl";
}

// Percentages and plain numbers refer to the size so far, so "150%" makes 18 of 12. Applied twice
// for one element, they would count twice.
void CMathContext::ApplyMathSize(const XML::Node& element)
{
    constexpr double smallest = 1, largest = 1000;
    const std::u16string_view size = element.GetAttributeValue(u"mathsize");
    if (size == u"small")
        font_size_ -= 1;
    else if (size == u"big")
        font_size_ += 1;
    else if (const auto length = ParseMathLength(size, GetUnits(), font_size_))
        font_size_ = *length;
    font_size_ = std::clamp(font_size_, smallest, largest);
}

void CMathContext::ApplyTokenAttributes(const XML::Node& element)
{
    ApplyColors(element);
    ApplyMathSize(element);
    ApplyDir(element);
}

void CMathContext::AddScriptLevel(int levels)
{
    constexpr int most = 10;
    // The inner clamp keeps the sum from overflowing; 20 levels still reach from one end of the
    // range to the other.
    script_level_ = std::clamp(script_level_ + std::clamp(levels, -2 * most, 2 * most), -most, most);
}

void CMathContext::ApplyStyleAttributes(const XML::Node& element)
{
    // Has to come first, since "scriptminsize" below is read with the em of this element's own
    // size.
    ApplyTokenAttributes(element);
    if (std::u16string_view level = element.GetAttributeValue(u"scriptlevel"); !level.empty()) {
        const bool is_relative = level.starts_with(u'+') || level.starts_with(u'-');
        // A sign means a change of the inherited level; without one the number counts from 0.
        if (!is_relative) script_level_ = 0;
        AddScriptLevel(ClampTo<int>(ParseNumber<double>(ToUtf8(level)).value_or(0)));
    }
    const std::u16string_view display = element.GetAttributeValue(u"displaystyle");
    if (display == u"true" || display == u"false") is_display_style_ = display == u"true";
    // Values of outer styles don't reach in here.
    constexpr double usual_size = 8;
    script_factor_ = std::clamp(ParseNumber<double>(ToUtf8(element.GetAttributeValue(u"scriptsizemultiplier")))
                                    .value_or(std::numbers::sqrt2 / 2),
                                0.0, 10.0);
    smallest_size_ =
        ParseMathLength(element.GetAttributeValue(u"scriptminsize"), GetUnits(), usual_size).value_or(usual_size);
}

double CMathContext::GetScriptFontSize() const
{
    constexpr double smallest = 1, largest = 1000;
    const double size = font_size_ * std::pow(script_factor_, script_level_);
    // With 12 points and the usual factor, level 1 gives 8.49, and level 2 gives 6, which the
    // smallest size raises to 8. A factor of 0 with a negative level makes the power infinite, and
    // the clamp brings that down to 1000.
    return std::clamp(std::max(size, smallest_size_), smallest, largest);
}

} // namespace QV::SVG
