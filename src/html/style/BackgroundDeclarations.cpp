/*
 * Applies "background" and the properties that belong to it to the style of a declaration.
 * ApplyBackground chooses by name, and the helpers take their values from the one reader of the
 * declaration, so that its position is shared between them. They ask Inherit first and leave when
 * it has dealt with the value. A value that can't be read leaves the field as it was.
 */
#include "html/style/StyleDeclaration.h"

namespace QV::XHTML {

namespace {

/// Gradients aren't drawn, but what is written on them in white has to be read.
void ApplyGradient(CStyleDeclaration& declaration)
{
    const std::string_view gradient = declaration.reader.GetText();
    // A colour that can be seen already wins over the gradient.
    if (gradient.find("gradient(") == gradient.npos || declaration.style.GetBoxFields().background_color.alpha > 0)
        return;
    // The first part that reads as a colour is taken, so in "linear-gradient(to right, red, blue)"
    // the direction is passed over and red fills the background.
    for (const std::string_view stop : CSS::SplitAtCommas(gradient.substr(gradient.find('(') + 1))) {
        const std::optional<StyleColor> color = ReadColor(CSS::CValueReader(stop));
        if (color) return declaration.Set(&BoxFields::background_color, *color);
    }
}

void ApplyImage(CStyleDeclaration& declaration)
{
    if (declaration.Inherit(&BoxFields::background_image)) return;
    // An empty address stands for no image, and replaces one set earlier.
    if (declaration.reader.IsNone())
        declaration.Set(&BoxFields::background_image, std::u16string());
    else if (declaration.reader.GetKind() == CSS::ValueKind::Url)
        declaration.Set(&BoxFields::background_image, declaration.reader.GetWideString());
    else
        ApplyGradient(declaration);
}

void ApplyRepeat(CStyleDeclaration& declaration)
{
    if (declaration.Inherit(&BoxFields::background_repeat)) return;
    if (const auto repeat = ReadWord(declaration.reader, CSS::Group::BackgroundRepeat))
        declaration.Set(&BoxFields::background_repeat, BackgroundRepeat(*repeat));
}

// At least one of the two has to be wanted. With both, the values are read in the order x, y.
void ApplyPosition(CStyleDeclaration& declaration, bool has_x, bool has_y)
{
    if (has_x && has_y ? declaration.Inherit(&BoxFields::background_x, &BoxFields::background_y)
                       : declaration.Inherit(has_x ? &BoxFields::background_x : &BoxFields::background_y))
        return;
    for (const auto field : {&BoxFields::background_x, &BoxFields::background_y}) {
        if (!(field == &BoxFields::background_x ? has_x : has_y)) continue;
        const std::optional<std::uint8_t> position = ReadBackgroundPosition(declaration.reader);
        // If only the second value is unreadable, the first has been set and stays.
        if (!position) return;
        declaration.Set(field, *position);
        declaration.reader.Next();
    }
}

/// "background": everything in any order.
void ApplyWholeBackground(CStyleDeclaration& declaration)
{
    if (declaration.Inherit(&BoxFields::background_color, &BoxFields::background_repeat, &BoxFields::background_image,
                            &BoxFields::background_x, &BoxFields::background_y))
        return;
    bool has_x = false, has_y = false, has_color = false;
    // A reference, not a copy: ApplyImage and ApplyRepeat read `declaration.reader` at the place
    // where this loop stands.
    for (CSS::CValueReader& reader = declaration.reader; reader.GetKind() != CSS::ValueKind::End; reader.Next()) {
        if (const std::optional<StyleColor> color = ReadColor(reader)) {
            declaration.Set(&BoxFields::background_color, *color);
            has_color = true;
        } else if (reader.IsNone()) {
            declaration.Set(&BoxFields::background_image, std::u16string());
            // "none" clears the colour, too, unless this declaration named one before: "red none"
            // stays red.
            if (!has_color) declaration.Set(&BoxFields::background_color, BoxFields().background_color);
        } else if (const std::optional<std::uint8_t> position = ReadBackgroundPosition(reader); position && !has_y) {
            // The first position is x: `has_y` takes the old `has_x`, false, before that turns
            // true. The second finds `has_x` set, goes to y and sets both. A third one no longer
            // gets in here.
            declaration.Set(has_x ? &BoxFields::background_y : &BoxFields::background_x, *position);
            has_y = has_x;
            has_x = true;
        } else if (reader.GetKind() == CSS::ValueKind::Url || reader.GetText().find("gradient(") != std::string::npos) {
            ApplyImage(declaration);
        } else {
            // What is left can only be a word for repeating; one that ReadWord doesn't know is
            // passed over.
            ApplyRepeat(declaration);
        }
    }
}

} // namespace

// With KeepBackground none of these properties has any effect, clipping included.
void ApplyBackground(CStyleDeclaration& declaration)
{
    const std::string& name = declaration.name;
    if (declaration.Keeps(StyleOption::KeepBackground)) return;
    if (name == "background") return ApplyWholeBackground(declaration);
    // Also matches names with a prefix, such as "-webkit-background-clip".
    if (name.ends_with("background-clip")) {
        const bool is_clipped = declaration.reader.GetText() == "text";
        // Both flags change together, and any value but "text" clears them. The box then answers
        // the default colour for its background, while the letters, and those of elements inside,
        // become opaque.
        declaration.Set(&BoxFields::is_background_clipped, is_clipped);
        return declaration.Set(&TextFields::shows_background, is_clipped);
    }
    if (name == "background-image") return ApplyImage(declaration);
    if (name == "background-repeat") return ApplyRepeat(declaration);
    if (name == "background-position") return ApplyPosition(declaration, true, true);
    if (name == "background-position-x") return ApplyPosition(declaration, true, false);
    if (name == "background-position-y") return ApplyPosition(declaration, false, true);
    if (name != "background-color" || declaration.Inherit(&BoxFields::background_color)) return;
    if (const std::optional<StyleColor> color = ReadColor(declaration.reader))
        declaration.Set(&BoxFields::background_color, *color);
}

} // namespace QV::XHTML
