/*
 * Turns the font properties of a declaration into text fields of its style. `ApplyFont` picks a
 * function by the property name. The one for "font" steps the shared reader through the value and
 * calls the functions of the single properties wherever it stands, so these look at the current
 * value and leave the stepping to their caller. Sizes become points here, with relative ones
 * counted from the parent.
 */
#include "html/style/StyleDeclaration.h"

#include "base/Numbers.h"
#include "html/Limits.h"

#include <algorithm>

namespace QV::XHTML {

namespace {

using CSS::Group;

void ApplyFamily(CStyleDeclaration& declaration)
{
    if (declaration.Keeps(StyleOption::KeepFontFamily)) return;
    if (declaration.Inherit(&TextFields::font_family, &TextFields::font)) return;
    const std::u16string families = CSS::ReadFontFamilies(declaration.reader.GetRest());
    // The same list again keeps the font object that the style has; a new list drops it through
    // the null pointer.
    if (families.empty() || families == declaration.style.GetFontFamily()) return;
    // The font of the parent's family is another one.
    declaration.style.SetFont(families, nullptr);
}

double GetParentSize(const CStyleDeclaration& declaration)
{
    // The outermost style has no parent, so its own size so far is the base.
    const CXHTMLStyle* parent = declaration.style.GetParentStyle();
    return parent ? parent->GetFontSize() : declaration.style.GetFontSize();
}

/// In points.
std::optional<double> ReadSize(const CStyleDeclaration& declaration)
{
    constexpr double step = 1.2, points_of_pixel = 72 / 96.0;
    const CSS::CValueReader& reader = declaration.reader;
    if (reader.IsMedium()) return 12;
    if (const std::optional<std::uint32_t> word = ReadWord(reader, Group::FontSize)) {
        // Words above 1 are pixels: 16 gives 16 * 0.75 = 12 points. 0 and 1 go a step up or down
        // from the parent: 12 points become 14.4 or 10.
        if (*word > 1) return *word * points_of_pixel;
        return *word == 0 ? GetParentSize(declaration) * step : GetParentSize(declaration) / step;
    }
    const std::optional<StyleLength> length = ReadLength(reader);
    if (!length || length->value < 0) return std::nullopt;
    switch (length->unit) {
    case StyleLength::Points: return length->value;
    // Fractions of a pixel are cut off: 15.9 counts as 15 and gives 11.25 points.
    case StyleLength::Pixels: return std::trunc(length->value) * points_of_pixel;
    case StyleLength::Em:
    case StyleLength::Fraction: return length->value * GetParentSize(declaration);
    default: return std::nullopt;
    }
}

void ApplySize(CStyleDeclaration& declaration)
{
    if (declaration.Inherit(&TextFields::font_size)) return;
    if (const std::optional<double> size = ReadSize(declaration))
        declaration.Set(&TextFields::font_size, std::min(*size, Limits::Length));
}

void ApplyWeight(CStyleDeclaration& declaration)
{
    if (declaration.Inherit(&TextFields::font_weight)) return;
    const CSS::CValueReader& reader = declaration.reader;
    const CXHTMLStyle* parent = declaration.style.GetParentStyle();
    const std::optional<std::uint32_t> word = ReadWord(reader, Group::FontWeight);
    // Stays as it is when no branch fits, such as a relative word without a parent.
    std::uint32_t weight = declaration.style.GetFontWeight();
    if (reader.IsNormal())
        weight = 400;
    else if (word == 0u)
        weight = 700;
    else if (word && parent)
        weight = parent->GetFontWeight() + (word == 1u ? 100 : -100);
    else if (reader.GetKind() == CSS::ValueKind::Number)
        weight = ClampTo<std::uint32_t>(reader.GetNumber());
    // Subtracting 100 wraps around in unsigned arithmetic and still comes out right: 400 gives
    // 300. The clamp takes care of the ends: 900 + 100 stays 900, and 100 - 100 goes back to 100.
    declaration.Set(&TextFields::font_weight, std::clamp(weight, 100u, 900u));
}

void ApplySlant(CStyleDeclaration& declaration)
{
    if (declaration.Inherit(&TextFields::font_style)) return;
    if (declaration.reader.IsNormal()) declaration.Set(&TextFields::font_style, 0u);
    if (const auto slant = ReadWord(declaration.reader, Group::FontStyle))
        declaration.Set(&TextFields::font_style, *slant);
}

void ApplyStretch(CStyleDeclaration& declaration)
{
    if (declaration.Inherit(&TextFields::font_stretch)) return;
    if (declaration.reader.IsNormal()) declaration.Set(&TextFields::font_stretch, 5u);
    if (const auto stretch = ReadWord(declaration.reader, Group::FontStretch))
        declaration.Set(&TextFields::font_stretch, *stretch);
}

/// "font": style and weight, the size with a line height behind a "/", then the families.
void ApplyWholeFont(CStyleDeclaration& declaration)
{
    if (declaration.Inherit(&TextFields::font_style, &TextFields::font_weight, &TextFields::font_size,
                            &TextFields::font_family, &TextFields::font, &TextFields::line_height))
        return;
    CSS::CValueReader& reader = declaration.reader;
    // "caption" and the like: fonts of the desktop.
    if (reader.IsKeyword(Group::SystemFont)) return;
    // What the shorthand leaves out returns to its default instead of keeping the value of an
    // earlier declaration.
    const TextFields plain;
    declaration.Set(&TextFields::font_style, plain.font_style);
    declaration.Set(&TextFields::font_weight, plain.font_weight);
    declaration.Set(&TextFields::line_height, plain.line_height);
    // Everything before the first readable size is tried as a slant and as a weight.
    for (; reader.HasValue() && !ReadSize(declaration); reader.Next()) {
        ApplySlant(declaration);
        // "normal" must not reach the weight: in "bold normal 12px" it would turn 700 back into
        // 400.
        if (!reader.IsNormal()) ApplyWeight(declaration);
    }
    // Size and line height come as a list, so the reader has to step inside before the size can be
    // read.
    const bool has_line_height = reader.GetKind() == CSS::ValueKind::ListStart;
    if (has_line_height) reader.Next();
    ApplySize(declaration);
    reader.Next();
    if (has_line_height) {
        ApplyLineHeight(declaration);
        while (reader.GetKind() > CSS::ValueKind::ListEnd) reader.Next();
        // Leaves the list, so that the families are next.
        reader.Next();
    }
    // Comes last because `ApplyFamily` takes the whole rest of the value.
    if (reader.GetKind() != CSS::ValueKind::End) ApplyFamily(declaration);
}

} // namespace

void ApplyFont(CStyleDeclaration& declaration)
{
    // Already in lower case from the constructor. Other names that begin with "font" change
    // nothing.
    const std::string& name = declaration.name;
    if (name == "font") return ApplyWholeFont(declaration);
    if (name == "font-family") return ApplyFamily(declaration);
    if (name == "font-size") return ApplySize(declaration);
    if (name == "font-weight") return ApplyWeight(declaration);
    if (name == "font-style") return ApplySlant(declaration);
    if (name == "font-stretch") return ApplyStretch(declaration);
}

} // namespace QV::XHTML
