#include "content/richtext/XHTMLTextStyle.h"

#include "content/richtext/StyleText.h"

#include <algorithm>
#include <cmath>

namespace QV::XHTML {

RichTextStylePtr CXHTMLTextStyle::Clone() const
{
    const auto clone = MakeRef<CXHTMLTextStyle>();
    clone->look_ = look_;
    return clone;
}

void CXHTMLTextStyle::ParseCSS(std::u16string_view css)
{
    ApplyStyleText(*this, css);
}

std::u16string CXHTMLTextStyle::WriteCSS(std::uint32_t parts) const
{
    return FormatStyleText(*this, parts);
}

std::uint32_t CXHTMLTextStyle::Compare(const IRichTextStyle& other) const
{
    if (&other == this) return 0;
    const auto is_near = [](double a, double b) { return std::abs(a - b) < 0.001; };
    const CColorValue color = other.GetColor();
    const auto mine = look_.color.GetFloats(), theirs = color.GetFloats();
    const SLineHeight line_height = other.GetLineHeight();
    const bool has_same_height =
        line_height.unit == look_.line_height.unit && is_near(line_height.value, look_.line_height.value);

    std::uint32_t parts = 0;
    const auto add = [&](std::uint32_t part, bool is_same) { parts |= is_same ? 0 : part; };
    add(StylePart::Align, look_.alignment == other.GetAlign());
    add(StylePart::VerticalAlign, is_near(look_.vertical_align, other.GetVerticalAlign()));
    add(StylePart::FontSize, is_near(look_.size, other.GetFontSize()));
    add(StylePart::Italic, look_.italic == other.IsItalic());
    add(StylePart::Weight, look_.weight == other.GetWeight());
    add(StylePart::FontFamily, look_.family == other.GetFontFamily());
    add(StylePart::Color, std::equal(mine.begin(), mine.end(), theirs.begin(), theirs.end(), is_near));
    add(StylePart::Underline, look_.underline == other.IsUnderline());
    add(StylePart::StrikeOut, look_.strike_out == other.IsStrikeOut());
    add(StylePart::Stretch, look_.stretch == other.GetStretch());
    add(StylePart::LineHeight, has_same_height);
    add(StylePart::LetterSpacing, is_near(look_.letter_spacing, other.GetLetterSpacing()));
    return parts;
}

} // namespace QV::XHTML
