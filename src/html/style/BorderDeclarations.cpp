// border, border-width, border-left, border-left-width and so on.
#include "html/style/StyleDeclaration.h"

namespace QV::XHTML {

namespace {

/// "border-left-color" is "left" and "color", "border-color" only the latter. Nothing for other names.
struct SBorderName {
    // Without a value all four sides are meant.
    std::optional<Side> side;
    // With its hyphen, as in "-color", or empty for the whole line. It is a view of the
    // declaration's name and mustn't outlive it.
    std::string_view part;
};

// The name has to begin with "border", which is cut off unseen. "border-left-color" leaves
// "-left-color", then side Left and "-color". "border-radius" leaves "-radius" and gives nothing.
std::optional<SBorderName> ReadName(std::string_view name)
{
    // Indexed by Side, so the names have to stand in the order of its values.
    static constexpr std::string_view Sides[] = {"-top", "-right", "-bottom", "-left"};
    SBorderName result;
    name.remove_prefix(std::string_view("border").size());
    for (const Side side : {Top, Right, Bottom, Left}) {
        if (!name.starts_with(Sides[side])) continue;
        result.side = side;
        name.remove_prefix(Sides[side].size());
        break;
    }
    if (!name.empty() && name != "-color" && name != "-style" && name != "-width") return std::nullopt;
    result.part = name;
    return result;
}

/// Width, style and colour in any order. Nothing when there is none of them.
std::optional<BorderSide> ReadLine(CStyleDeclaration& declaration)
{
    BorderSide line;
    // Without a colour of its own the line gets that of the text as it is now; a "color" that is
    // declared later doesn't reach it.
    line.color = declaration.style.GetTextFields().color;
    bool is_read = false;
    for (CSS::CValueReader& reader = declaration.reader; reader.HasValue(); reader.Next()) {
        if (const std::optional<StyleColor> color = ReadColor(reader)) {
            // A colour that may not be used still counts as read, so the declaration isn't refused
            // for it.
            if (!declaration.Keeps(StyleOption::KeepBorderColors)) line.color = *color;
        } else if (const std::optional<StyleLength> width = ReadBorderWidth(reader)) {
            line.width = *width;
        } else if (const std::optional<std::uint32_t> style = ReadBorderStyle(reader)) {
            line.style = *style;
        } else {
            // Unknown words are skipped and don't spoil the rest of the value.
            continue;
        }
        is_read = true;
    }
    return is_read ? std::optional(line) : std::nullopt;
}

// Sets one member of BorderSide, chosen by `part`, on one side or on all; `read` has to give
// values of the type of that member.
template<class Value>
void SetPart(CStyleDeclaration& declaration, const SBorderName& name, Value BorderSide::*part,
             std::optional<Value> (*read)(const CSS::CValueReader&))
{
    const auto values = ReadSides(declaration.reader, read);
    // Leaving before ChangeBoxFields spares a copy of shared fields when nothing changes.
    if (!values) return;
    std::array<BorderSide, 4>& borders = declaration.style.ChangeBoxFields().borders;
    // Without a side each one gets its own value. "border-left-color" has a single value, which is
    // taken from the place of Top and written to Left.
    for (const Side side : {Top, Right, Bottom, Left})
        if (name.side.value_or(side) == side) borders[side].*part = (*values)[name.side ? Top : side];
}

// Box fields don't come from the parent by themselves, so they are copied here. The outermost
// style has no parent and stays as it is.
void InheritBorder(CStyleDeclaration& declaration, const SBorderName& name)
{
    const CXHTMLStyle* parent = declaration.style.GetParentStyle();
    if (!parent) return;
    std::array<BorderSide, 4>& borders = declaration.style.ChangeBoxFields().borders;
    for (const Side side : {Top, Right, Bottom, Left}) {
        if (name.side.value_or(side) != side) continue;
        const BorderSide& source = parent->GetBoxFields().borders[side];
        // Each member is left out only if the name asks for another one. An empty part, as in
        // "border-left", therefore copies all three.
        if (name.part != "-style" && name.part != "-width") borders[side].color = source.color;
        if (name.part != "-color" && name.part != "-width") borders[side].style = source.style;
        if (name.part != "-color" && name.part != "-style") borders[side].width = source.width;
    }
}

} // namespace

void ApplyBorder(CStyleDeclaration& declaration)
{
    const std::optional<SBorderName> name = ReadName(declaration.name);
    // Width and style may still change when the colours are kept.
    if (!name || (name->part == "-color" && declaration.Keeps(StyleOption::KeepBorderColors))) return;
    // This has to come before the parts are read, since "inherit" is no colour, style or width.
    if (declaration.reader.IsInherit()) return InheritBorder(declaration, *name);
    if (name->part == "-color") return SetPart(declaration, *name, &BorderSide::color, ReadColor);
    if (name->part == "-style") return SetPart(declaration, *name, &BorderSide::style, ReadBorderStyle);
    if (name->part == "-width") return SetPart(declaration, *name, &BorderSide::width, ReadBorderWidth);
    const std::optional<BorderSide> line = ReadLine(declaration);
    if (!line) return;
    // The whole line is replaced: a width or style that "border" doesn't name goes back to its
    // default, whatever was declared before.
    for (const Side side : {Top, Right, Bottom, Left})
        if (name->side.value_or(side) == side) declaration.style.ChangeBoxFields().borders[side] = *line;
}

} // namespace QV::XHTML
