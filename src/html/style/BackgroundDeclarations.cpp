#include "html/style/StyleDeclaration.h"

namespace QV::XHTML {

namespace {

void ApplyImage(CStyleDeclaration& declaration)
{
    if (declaration.Inherit(&BoxFields::background_image)) return;
    if (declaration.reader.IsNone())
        declaration.Set(&BoxFields::background_image, std::u16string());
    else if (declaration.reader.GetKind() == CSS::ValueKind::Url)
        declaration.Set(&BoxFields::background_image, declaration.reader.GetWideString());
}

void ApplyRepeat(CStyleDeclaration& declaration)
{
    if (declaration.Inherit(&BoxFields::background_repeat)) return;
    if (const auto repeat = ReadWord(declaration.reader, CSS::Group::BackgroundRepeat))
        declaration.Set(&BoxFields::background_repeat, BackgroundRepeat(*repeat));
}

void ApplyPosition(CStyleDeclaration& declaration, bool has_x, bool has_y)
{
    if (has_x && has_y ? declaration.Inherit(&BoxFields::background_x, &BoxFields::background_y)
                       : declaration.Inherit(has_x ? &BoxFields::background_x : &BoxFields::background_y))
        return;
    for (const auto field : {&BoxFields::background_x, &BoxFields::background_y}) {
        if (!(field == &BoxFields::background_x ? has_x : has_y)) continue;
        const std::optional<std::uint8_t> position = ReadBackgroundPosition(declaration.reader);
        if (!position) return;
        declaration.Set(field, *position);
        declaration.reader.Next();
    }
}

/// "background": everything in any order.
void ApplyAll(CStyleDeclaration& declaration)
{
    if (declaration.Inherit(&BoxFields::background_color, &BoxFields::background_repeat, &BoxFields::background_image,
                            &BoxFields::background_x, &BoxFields::background_y))
        return;
    bool has_x = false, has_y = false;
    for (CSS::CValueReader& reader = declaration.reader; reader.GetKind() != CSS::ValueKind::End; reader.Next()) {
        if (const std::optional<StyleColor> color = ReadColor(reader)) {
            declaration.Set(&BoxFields::background_color, *color);
        } else if (const std::optional<std::uint8_t> position = ReadBackgroundPosition(reader); position && !has_y) {
            declaration.Set(has_x ? &BoxFields::background_y : &BoxFields::background_x, *position);
            has_y = has_x;
            has_x = true;
        } else if (reader.GetKind() == CSS::ValueKind::Url) {
            ApplyImage(declaration);
        } else {
            ApplyRepeat(declaration);
        }
    }
}

} // namespace

void ApplyBackground(CStyleDeclaration& declaration)
{
    const std::string& name = declaration.name;
    if (declaration.Keeps(StyleOption::KeepBackground)) return;
    if (name == "background") return ApplyAll(declaration);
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
