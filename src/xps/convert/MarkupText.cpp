#include "xps/convert/MarkupText.h"

#include "base/Ascii.h"
#include "base/Exception.h"
#include "base/Numbers.h"
#include "base/Unicode.h"

#include <algorithm>
#include <cmath>

namespace QV::XPS {

using Drawing::Verb;

std::string FormatLength(double value)
{
    if (!std::isfinite(value)) ThrowError(Error::InvalidFormat);
    std::string text = FormatFixed(value, 4);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.back() == '.') text.pop_back();
    return text == "-0" ? "0" : text;
}

static std::u16string FormatNumbers(std::initializer_list<double> numbers)
{
    std::string text;
    for (const double value : numbers) {
        if (!std::isfinite(value)) ThrowError(Error::InvalidFormat);
        text.append(text.empty() ? "" : ",").append(FormatShortest(value));
    }
    return FromUtf8(text);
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
    std::string numbers = FormatLength(std::clamp(color.alpha, 0.0f, 1.0f));
    for (const float component : color.components) numbers.append(",").append(FormatLength(component));
    return std::u16string(u"ContextColor ").append(profile).append(u" ").append(FromUtf8(numbers));
}

std::u16string FormatColor(const SMarkupColor& color)
{
    std::u16string text = u"#";
    for (const float part : {color.alpha, color.rgb[0], color.rgb[1], color.rgb[2]})
        Ascii::AppendHex(text, std::uint32_t(std::lround(std::clamp(part, 0.0f, 1.0f) * 255)), 2);
    return text;
}

std::u16string FormatPath(const Drawing::Geometry& shape, bool precise)
{
    std::string text = shape.GetFillRule() == Drawing::FillRule::NonZero ? "F1" : "F0";
    const auto* point = shape.GetPath().points.data();
    const auto add_point = [&] {
        qv_point place{point->x, point->y};
        ++point;
        shape.GetMatrix().TransformPoint(place);
        if (!std::isfinite(place.x) || !std::isfinite(place.y)) ThrowError(Error::InvalidFormat);
        text.append(" ").append(precise ? FormatShortest(place.x) : FormatLength(place.x));
        text.append(",").append(precise ? FormatShortest(place.y) : FormatLength(place.y));
    };
    for (const Verb verb : shape.GetPath().verbs) {
        switch (verb) {
        case Verb::MoveTo:
        case Verb::MoveToHollow: text += " M"; break;
        case Verb::LineTo: text += " L"; break;
        case Verb::CubicTo: text += " C"; break;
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
        const bool is_pair = unit >= 0xD800 && unit < 0xDC00 && index + 1 < text.size() && text[index + 1] >= 0xDC00 &&
                             text[index + 1] < 0xE000;
        if (is_pair)
            out.append(text.substr(index++, 2));
        else
            out += unit < 0x20 || (unit >= 0xD800 && unit < 0xE000) || unit >= 0xFFFE ? u' ' : unit;
    }
}

} // namespace QV::XPS
