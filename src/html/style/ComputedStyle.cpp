/*
 * Builds the style of an element from its parent and its declarations, and answers in points what
 * layout asks for. SetProperty fills in variables and hands the declaration on to
 * CStyleDeclaration, which writes to the text and box fields. These are shared between styles and
 * copied at the first change; Settle looks for equal ones once the declarations are done. Lengths
 * keep their units until a getter is called, because only then is the reference for percentages
 * known.
 */
#include "html/style/ComputedStyle.h"

#include "html/ImportProps.h"
#include "html/Limits.h"
#include "html/style/StyleDeclaration.h"

#include <algorithm>
#include <cmath>

namespace QV::XHTML {

namespace {

/// Nobody changes it, since it has more than one user from the start.
const std::shared_ptr<BoxFields>& GetPlainBox()
{
    static const std::shared_ptr<BoxFields> plain = std::make_shared<BoxFields>();
    return plain;
}

bool AreSame(const StyleColor& a, const StyleColor& b)
{
    return IsNearZero(a.red - b.red) && IsNearZero(a.green - b.green) && IsNearZero(a.blue - b.blue) &&
           IsNearZero(a.alpha - b.alpha);
}

StyleLength MakeLineHeight(const SLineHeight& height)
{
    // Points and picas are kept as a length. Other units become a factor, which GetLineHeight
    // multiplies by the font size.
    const bool is_absolute = height.unit == SLineHeight::Points || height.unit == SLineHeight::Picas;
    return {float(height.ToPoints(1)), is_absolute ? StyleLength::Points : StyleLength::Number};
}

} // namespace

template<class Fields>
void CRecentFields<Fields>::Share(std::shared_ptr<Fields>& fields)
{
    // Pages have few kinds of elements, but lists of addresses or tables thousands of each.
    constexpr std::size_t most = 32;
    // Others have it already.
    if (fields.use_count() > 1) return;
    // Compares contents, not pointers. With 32 entries at most the search stays short, however
    // large the page is.
    const auto known = std::ranges::find_if(recent_, [&](const auto& other) { return *other == *fields; });
    if (known != recent_.end()) {
        // The style's own copy is released here, so references to it must not be used any longer.
        fields = *known;
    } else if (recent_.size() < most) {
        // From now on the fields have two holders, and the next change by the style copies them
        // instead of altering what others may get.
        recent_.push_back(fields);
    } else {
        // The places are used in turn: after 31 comes 0 again. Styles that hold the replaced
        // fields keep them alive.
        recent_[oldest_] = fields;
        oldest_ = (oldest_ + 1) % most;
    }
}

StyleColor StyleColor::From(const CColorValue& color)
{
    // The conversion comes first, so that there are four parts to read, and its result is kept in
    // a variable because the span doesn't own them.
    const CColorValue value = color.ToRGBA();
    const std::span<const float> parts = value.GetFloats();
    return {parts[0], parts[1], parts[2], parts[3]};
}

CXHTMLStyle::CXHTMLStyle(const CImportProps& props, std::uint32_t options)
    : text_(std::make_shared<TextFields>()),
      box_(GetPlainBox()),
      recent_(std::make_shared<SRecentFields>())
{
    // The letters have to be there: the pointer isn't checked.
    const IRichTextStyle& letters = *props.GetLetters();
    text_->color = StyleColor::From(letters.GetColor());
    text_->font_family = letters.GetFontFamily();
    text_->font_size = letters.GetFontSize();
    text_->font_stretch = letters.GetStretch();
    text_->font_style = letters.IsItalic() ? 1 : 0;
    text_->font_weight = letters.GetWeight();
    text_->letter_spacing = {float(letters.GetLetterSpacing())};
    text_->line_height = MakeLineHeight(letters.GetLineHeight());
    text_->baseline_shift = {float(letters.GetVerticalAlign())};
    text_->text_align = TextAlign(letters.GetAlign());
    text_->is_line_through = letters.IsStrikeOut();
    text_->is_underline = letters.IsUnderline();
    // Options are kept with the text fields, and so reach every style below without being passed
    // on.
    text_->options = options;
}

// Letters are inherited by sharing the parent's fields, while the box starts from the defaults. A
// declaration that the parent gets later doesn't reach this style, as the parent then changes a
// copy. Its own declarations have to be applied first.
CXHTMLStyle::CXHTMLStyle(CXHTMLStyle& parent)
    : parent_(&parent),
      text_(parent.text_),
      box_(GetPlainBox()),
      recent_(parent.recent_),
      variables_(parent.variables_)
{}

void CXHTMLStyle::SetProperty(std::string_view name, std::string_view value)
{
    if (name.starts_with("--")) return variables_.Set(name, value);
    // Variables are replaced at once, so they have to be set before the declarations that use
    // them. If Replace gives nothing, the value goes on as it was written.
    if (CSS::HasVariables(value))
        if (const std::optional<std::string> replaced = variables_.Replace(value))
            return CStyleDeclaration(name, *replaced, *this).Apply();
    CStyleDeclaration(name, value, *this).Apply();
}

void CXHTMLStyle::SetFont(std::u16string_view family, const Content::TextFontPtr& font)
{
    TextFields& text = ChangeTextFields();
    text.font_family = family;
    text.font = font;
}

// Meant for the end of the declarations. A later change is still correct, but costs a copy.
void CXHTMLStyle::Settle()
{
    recent_->text.Share(text_);
    recent_->box.Share(box_);
}

double CXHTMLStyle::Resolve(const StyleLength& length, double reference, std::uint32_t resolution) const
{
    const auto get_points = [&] {
        switch (length.unit) {
        case StyleLength::Points: return double(length.value);
        case StyleLength::Em: return length.value * GetFontSize();
        // Whole pixels only: 15.8 at 96 to the inch counts as 15 and gives 11.25 points, at 144 it
        // gives 7.5.
        case StyleLength::Pixels: return std::trunc(double(length.value)) * 72 / resolution;
        case StyleLength::Fraction: return length.value * reference;
        // A bare number counts as pixels at 96, whatever the resolution. Line height is the
        // exception and is dealt with by its getter.
        case StyleLength::Number: return std::trunc(double(length.value)) * 72 / 96;
        default: return 0.0;
        }
    };
    // Bounds what huge values in a page can do to sums made of lengths.
    return std::clamp(get_points(), -Limits::Length, Limits::Length);
}

double CXHTMLStyle::GetLineHeight() const
{
    const StyleLength& height = text_->line_height;
    const bool is_factor = height.unit == StyleLength::Number || height.unit == StyleLength::Fraction;
    // A factor of 1.5 has to become 1.5 em, 18 points with letters of 12. Resolve alone would take
    // the number for pixels and cut it to 1.
    return Resolve(is_factor ? StyleLength{height.value, StyleLength::Em} : height, 0);
}

// Downwards is positive: with letters of 12 points Sub gives 3 and Super -6. The shift in the
// fields counts upwards, hence the minus. Percentages are of the line height.
double CXHTMLStyle::GetBaselineShift() const
{
    if (text_->vertical_align == VerticalAlign::Sub) return GetFontSize() * 0.25;
    if (text_->vertical_align == VerticalAlign::Super) return GetFontSize() * -0.5;
    return -Resolve(text_->baseline_shift, GetLineHeight());
}

double CXHTMLStyle::GetVerticalOffset(double outer, double inner) const
{
    if (text_->vertical_align == VerticalAlign::Middle) return (outer - inner) / 2;
    return text_->vertical_align == VerticalAlign::Bottom ? outer - inner : 0;
}

double CXHTMLStyle::GetPadding(Side side, double reference) const
{
    return std::max(0.0, Resolve(box_->paddings[side], reference));
}

double CXHTMLStyle::GetInset(Side side, double reference) const
{
    return GetPadding(side, reference) + GetMargin(side, reference) + GetBorderWidth(side);
}

double CXHTMLStyle::GetWidth(double reference, bool fine_pixels) const
{
    return Resolve(box_->width, reference, GetResolution(fine_pixels));
}

double CXHTMLStyle::GetHeight(double reference, bool fine_pixels) const
{
    return Resolve(box_->height, reference, GetResolution(fine_pixels));
}

double CXHTMLStyle::GetWidthFraction() const
{
    return box_->width.unit == StyleLength::Fraction ? box_->width.value : 0;
}

double CXHTMLStyle::GetHeightFraction() const
{
    return box_->height.unit == StyleLength::Fraction ? box_->height.value : 0;
}

double CXHTMLStyle::GetContentWidth(double reference, bool fill) const
{
    double width = GetWidth(reference, false);
    // A limit of 0 is treated like none.
    const double most = GetMaxWidth(reference).value_or(0);
    if (most > 0 && width > most) return most;
    // Without a width the room is filled: of 300 points, insets of 20 and 10 leave 270. The result
    // is held at 0 if the insets need more than there is.
    if (fill && width <= 0) width = reference - GetLeftInset(reference) - GetRightInset(reference);
    return std::max(0.0, width);
}

// Finds what a height in percent is a part of. If the parent and its parent have 50% each and the
// next one has 400 points, the result is 0.5 * 0.5 * 400 = 100.
double CXHTMLStyle::GetHeightBase(double reference) const
{
    double part = 1;
    for (const CXHTMLStyle* style = parent_.Get(); style; style = style->parent_.Get()) {
        // With a reference of 0 percentages come out as 0, so only a fixed height ends the search
        // here.
        const double height = style->GetHeight(0, false);
        if (height > 0) return part * height;
        const double fraction = style->GetHeightFraction();
        // An ancestor without any height ends the search; the fractions found so far then apply to
        // `reference`.
        if (fraction <= 0) break;
        part *= fraction;
    }
    return part * reference;
}

std::optional<double> CXHTMLStyle::GetLimit(const StyleLength& length, double reference) const
{
    // No limit is not the same as a limit of 0, so callers get nothing instead of a number.
    if (length.unit == StyleLength::None) return std::nullopt;
    return std::fabs(Resolve(length, reference));
}

std::optional<double> CXHTMLStyle::GetOffset(Side side, double reference) const
{
    const StyleLength& offset = box_->offsets[side];
    if (offset.unit == StyleLength::None) return std::nullopt;
    return Resolve(offset, reference);
}

qv_point CXHTMLStyle::GetBackgroundPosition(const qv_size& room) const
{
    return {room.width * box_->background_x / 100, room.height * box_->background_y / 100};
}

std::uint32_t CXHTMLStyle::GetBorderStyle(Side side) const
{
    const BorderSide& border = box_->borders[side];
    // A border without width counts as none. Style 1 is the exception and is answered all the
    // same, though GetBorderWidth gives it no room.
    return border.style != 1 && IsNearZero(border.width.value) ? 0 : border.style;
}

double CXHTMLStyle::GetBorderWidth(Side side) const
{
    const BorderSide& border = box_->borders[side];
    return border.style <= 1 ? 0 : Resolve(border.width, 1);
}

bool CXHTMLStyle::HasBorder() const
{
    return GetBorderStyle(Left) || GetBorderStyle(Right) || GetBorderStyle(Top) || GetBorderStyle(Bottom);
}

bool CXHTMLStyle::HasUniformBorder() const
{
    // Three comparisons with Top cover all four sides. Widths are compared in points, so 16 pixels
    // and 12 points are equal.
    return std::ranges::all_of(std::array{Right, Bottom, Left}, [&](Side side) {
        return GetBorderStyle(side) == GetBorderStyle(Top) && IsNearZero(GetBorderWidth(side) - GetBorderWidth(Top)) &&
               AreSame(box_->borders[side].color, box_->borders[Top].color);
    });
}

std::uint32_t CXHTMLStyle::GetResolution(bool fine_pixels) const
{
    // Both the caller and the option have to ask for fine pixels. One is then half a point instead
    // of three quarters.
    return fine_pixels && text_->options & StyleOption::FinePixels ? 144 : 96;
}

} // namespace QV::XHTML
