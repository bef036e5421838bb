/*
 * Writes numbers, colours, shapes and text in the form that markup expects. Lengths and path
 * points get a fixed number of decimals through FormatLength, while matrices, points and
 * rectangles go through FormatNumbers, which rounds to significant digits and joins with commas.
 * Numbers are built as narrow text and widened at the end.
 */
#include "xps/markup/MarkupText.h"

#include "base/Ascii.h"
#include "base/Exception.h"
#include "base/Numbers.h"
#include "base/Unicode.h"

#include <algorithm>
#include <cmath>

namespace QV::XPS {

using Drawing::Verb;

std::string FormatLength(double value, int decimals)
{
    if (!std::isfinite(value)) ThrowError(Error::InvalidFormat);
    std::string text = FormatFixed(value, decimals);
    // Only with decimals: otherwise 100 would shrink to 1. So 2.5000 becomes 2.5, and 3.0000
    // becomes "3." and loses its point in the next step. A tiny negative value ends as "-0", which
    // is written as 0.
    if (decimals) text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    return text == "-0" ? "0" : text;
}

/// Without what calculating left behind its last digits: pages that are written again would never say the same.
static double DropNoise(double value, int digits = 12)
{
    // Zero has no logarithm. Returning a plain 0 also drops the sign of a negative zero.
    if (value == 0) return 0;
    // The power of ten that brings the wanted digits before the point: for 0.30000000000000004 and
    // 12 digits it is 10 to the 12th, and rounding gives 0.3.
    const double unit = std::pow(10., digits - 1 - std::floor(std::log10(std::fabs(value))));
    // For values as small as 1e-300 the unit overflows, and they are kept as they are.
    return std::isfinite(value * unit) ? std::round(value * unit) / unit : value;
}

static std::u16string FormatNumbers(std::initializer_list<double> numbers)
{
    std::string text;
    for (const double value : numbers) {
        if (!std::isfinite(value)) ThrowError(Error::InvalidFormat);
        text.append(text.empty() ? "" : ",").append(FormatShortest(DropNoise(value)));
    }
    return FromUtf8(text);
}

std::u16string FormatFontSize(double size)
{
    // As far as the single precision of page content goes.
    return FromUtf8(FormatShortest(DropNoise(size, 6)));
}

std::u16string FormatMatrix(const qv_matrix& matrix)
{
    return FormatNumbers({matrix.a, matrix.b, matrix.c, matrix.d, matrix.e, matrix.f});
}

std::u16string FormatPoint(const qv_point& point)
{
    return FormatNumbers({point.x, point.y});
}

std::u16string FormatRect(const qv_rect& rect)
{
    return FormatNumbers({rect.x, rect.y, rect.width, rect.height});
}

std::u16string FormatProfileColor(const SMarkupColor& color, std::u16string_view profile)
{
    // Only alpha is held within 0 to 1. The components are written as they come, and one that
    // isn't finite throws.
    std::string numbers = FormatLength(std::clamp(color.alpha, 0.0f, 1.0f));
    for (const float component : color.components) numbers.append(",").append(FormatLength(component));
    return std::u16string(u"ContextColor ").append(profile).append(u" ").append(FromUtf8(numbers));
}

std::u16string FormatColor(const SMarkupColor& color)
{
    std::u16string text = u"#";
    // Clamping first keeps each part at two digits. 0.5 becomes 127.5, rounded to 128 and written
    // as 80.
    for (const float part : {color.alpha, color.rgb[0], color.rgb[1], color.rgb[2]})
        Ascii::AppendHex(text, std::uint32_t(std::lround(std::clamp(part, 0.0f, 1.0f) * 255)), 2);
    return text;
}

std::u16string FormatPath(const Drawing::Geometry& shape, double scale)
{
    constexpr int on_page = 4, most = 15;
    // One more decimal for each started power of ten: a scale of 50 gives 6. The limit is applied
    // before the conversion to int, so a huge scale can't overflow it.
    const int decimals = scale > 1 ? int(std::min<double>(on_page + std::ceil(std::log10(scale)), most)) : on_page;
    std::string text = shape.GetFillRule() == Drawing::FillRule::NonZero ? "F1" : "F0";
    const auto* point = shape.GetPath().points.data();
    // Points lie in one row for all verbs, so each call has to move on by exactly one. The matrix
    // of the shape is worked into the numbers, since the text has no place for it.
    const auto add_point = [&] {
        qv_point place{point->x, point->y};
        ++point;
        shape.GetMatrix().TransformPoint(place);
        if (!std::isfinite(place.x) || !std::isfinite(place.y)) ThrowError(Error::InvalidFormat);
        text.append(" ").append(FormatLength(place.x, decimals));
        text.append(",").append(FormatLength(place.y, decimals));
    };
    for (const Verb verb : shape.GetPath().verbs) {
        switch (verb) {
        case Verb::MoveTo:
        case Verb::MoveToHollow: text += " M"; break;
        case Verb::LineTo: text += " L"; break;
        case Verb::CubicTo: text += " C"; break;
        // Close owns no point; "continue" goes to the next verb without taking one.
        case Verb::Close: text += " Z"; continue;
        }
        for (int count = verb == Verb::CubicTo ? 3 : 1; count; --count) add_point();
    }
    return FromUtf8(text);
}

void AppendMarkupText(std::u16string_view text, std::u16string& out)
{
    for (std::size_t index = 0; index < text.size(); ++index) {
        const char16_t unit = text[index];
        // The two halves of a pair are copied together, and index++ steps over the second. A half
        // that stands alone becomes a blank, as do tabs and line breaks.
        const bool is_pair = unit >= 0xD800 && unit < 0xDC00 && index + 1 < text.size() && text[index + 1] >= 0xDC00 &&
                             text[index + 1] < 0xE000;
        if (is_pair)
            out.append(text.substr(index++, 2));
        else
            out += unit < 0x20 || (unit >= 0xD800 && unit < 0xE000) || unit >= 0xFFFE ? u' ' : unit;
    }
}

} // namespace QV::XPS
