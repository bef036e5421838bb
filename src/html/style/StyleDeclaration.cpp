/*
 * Applies one CSS declaration to a style. The constructor stores the name in lower case and sets
 * up a reader on the value; `Apply` looks up a handler by the name and runs it. Most handlers
 * first let `Inherit` deal with the value, then try the words and lengths they know, and write
 * through `Set`; a value they cannot read usually leaves the field as earlier declarations made
 * it. The reader is shared state: handlers of values with several parts move it on, and the
 * smaller ones they call read wherever it stands. Templates over field pointers cover the
 * properties that differ only in field and words.
 */
#include "html/style/StyleDeclaration.h"

#include "base/Ascii.h"

#include <cmath>
#include <unordered_map>

namespace QV::XHTML {

namespace {

using CSS::Group;
using Declaration = CStyleDeclaration;
namespace Word = CSS::General;

/// Where no word of the general group means anything.
constexpr std::uint32_t NoWord = ~0u;

// Has no body, as it is only named inside `decltype`, to get the type of a field from its member
// pointer.
template<class Owner, class Value>
Value GetValueType(Value Owner::*);

/// `word`, such as "normal", stands for the length `meaning`.
template<auto Field, std::uint32_t Word = NoWord>
void ApplyLength(Declaration& declaration, const StyleLength& meaning)
{
    // True means that the value has been dealt with, so nothing else may be read from it.
    if (declaration.Inherit(Field)) return;
    if (declaration.reader.IsGeneral(Word))
        declaration.Set(Field, meaning);
    else if (const std::optional<StyleLength> length = ReadLength(declaration.reader))
        declaration.Set(Field, *length);
}
template<auto Field, std::uint32_t Word = NoWord>
void ApplyLength(Declaration& declaration)
{
    // Here the word stands for a default `StyleLength`: "letter-spacing: normal" overwrites an
    // earlier spacing instead of leaving it.
    ApplyLength<Field, Word>(declaration, {});
}
/// The word `Unset` takes the length away, which is not the same as 0.
template<auto Field, std::uint32_t Unset = Word::None>
void ApplyLimit(Declaration& declaration)
{
    // "height: auto" ends up here and stores `Unset`, while "width: auto" goes through
    // `ApplyLength` and stores a default length. The height needs the difference, since
    // `HasZeroHeight` asks whether it was set to 0.
    ApplyLength<Field, Unset>(declaration, BoxFields::Unset);
}

/// The words of a group, and one of the general group that stands for 0.
template<auto Field, Group Words, std::uint32_t Zero = NoWord>
void ApplyWord(Declaration& declaration)
{
    // The number of a word is cast straight to the type of the field, so the enumerators in
    // Style.h have to keep the numbers of the word groups. For a bool field, 0 is false and other
    // numbers are true.
    if (declaration.Inherit(Field)) return;
    using Value = decltype(GetValueType(Field));
    // "display: none" takes this branch and becomes `Display::None`, which is 0.
    if (declaration.reader.IsGeneral(Zero))
        declaration.Set(Field, Value(0));
    else if (const std::optional<std::uint32_t> word = ReadWord(declaration.reader, Words))
        declaration.Set(Field, Value(*word));
}

// "auto" is the zero word here and gives `PageBreak::Auto`; the words of the group are cast to
// `PageBreak` by their number.
template<auto Field>
void ApplyPageBreak(Declaration& declaration)
{
    // A page on the left or on the right is a new page, too.
    if (declaration.reader.IsAlignKeyword())
        declaration.Set(Field, PageBreak::Always);
    else
        ApplyWord<Field, Group::PageBreak, Word::Auto>(declaration);
}

/// Margins without effect: "auto" would centre.
std::optional<StyleLength> ReadMargin(const CSS::CValueReader& reader)
{
    return reader.IsAuto() ? StyleLength() : ReadLength(reader);
}
std::optional<StyleLength> ReadOffset(const CSS::CValueReader& reader)
{
    // `Unset` is a result, not a failure: it replaces an earlier offset, while an empty optional
    // would leave that offset standing.
    return reader.IsAuto() ? BoxFields::Unset : ReadLength(reader);
}

using LengthReader = std::optional<StyleLength> (*)(const CSS::CValueReader&);

// All four sides are one field and change together; when `ReadSides` gives nothing, none of them
// does. `Read` decides what a single side may say, such as "auto" for margins.
template<auto Field, LengthReader Read>
void ApplySides(Declaration& declaration)
{
    if (declaration.Inherit(Field)) return;
    if (const auto sides = ReadSides(declaration.reader, Read)) declaration.Set(Field, *sides);
}

template<auto Field, Side Which, LengthReader Read>
void ApplySide(Declaration& declaration)
{
    // Works on a copy of all four sides, changes one and writes the whole field back, so the other
    // three keep what earlier declarations gave them.
    BoxFields::Lengths sides = declaration.style.GetBoxFields().*Field;
    // `Inherit` would work on the whole field, but only this side may come from the parent.
    // Without a parent the side stays as it is.
    if (declaration.reader.IsInherit()) {
        if (const CXHTMLStyle* parent = declaration.style.GetParentStyle())
            sides[Which] = (parent->GetBoxFields().*Field)[Which];
    } else if (const std::optional<StyleLength> length = Read(declaration.reader)) {
        sides[Which] = *length;
    }
    declaration.Set(Field, sides);
}

void ApplyColor(Declaration& declaration)
{
    // The option is asked first, so that a kept colour is not replaced by an inherited one either.
    if (declaration.Keeps(StyleOption::KeepColor) || declaration.Inherit(&TextFields::color)) return;
    if (declaration.reader.IsInitial())
        declaration.Set(&TextFields::color, StyleColor());
    else if (const std::optional<StyleColor> color = ReadColor(declaration.reader))
        declaration.Set(&TextFields::color, *color);
}

void ApplyFloat(Declaration& declaration)
{
    if (declaration.Inherit(&BoxFields::float_side)) return;
    // The words are numbered as in `TextAlign`, not as in `FloatSide`, so a cast would go wrong:
    // "right" is 3 there, and 3 is `FloatSide::Left` here. Other alignments, such as the centre,
    // leave the field alone.
    const std::optional<std::uint32_t> side = ReadWord(declaration.reader, Group::Align);
    if (declaration.reader.IsNone())
        declaration.Set(&BoxFields::float_side, FloatSide::None);
    else if (side == std::uint32_t(TextAlign::Left))
        declaration.Set(&BoxFields::float_side, FloatSide::Left);
    else if (side == std::uint32_t(TextAlign::Right))
        declaration.Set(&BoxFields::float_side, FloatSide::Right);
}

/// Lines begin where they are read from, unless they are told otherwise.
void ApplyDirection(Declaration& declaration)
{
    const std::string direction = Ascii::ToLower(declaration.reader.GetText());
    if (direction != "rtl" && direction != "ltr") return;
    const bool is_right_to_left = direction == "rtl";
    const TextAlign start = is_right_to_left ? TextAlign::Right : TextAlign::Left;
    const TextAlign end = is_right_to_left ? TextAlign::Left : TextAlign::Right;
    declaration.Set(&TextFields::is_right_to_left, is_right_to_left);
    // Only text that stands at the end side is turned: with "rtl", `Left` becomes `Right`, while
    // centred and justified text stays. A "text-align" that is applied after "direction" has the
    // last word.
    if (declaration.style.GetTextFields().text_align == end) declaration.Set(&TextFields::text_align, start);
}

void ApplyVisibility(Declaration& declaration)
{
    const std::string word = Ascii::ToLower(declaration.reader.GetText());
    // "unset" counts as "inherit" because visibility is an inherited property.
    const bool inherits = word == "inherit" || word == "unset";
    if (!inherits && word != "hidden" && word != "visible" && word != "initial") return;
    const CXHTMLStyle* parent = declaration.style.GetParentStyle();
    // The two fields may differ: "inherit" below a hidden parent makes `is_hidden` true but
    // `says_hidden` false, since the element does not say so itself. Without a parent, "inherit"
    // means visible.
    declaration.Set(&TextFields::is_hidden, inherits ? parent && parent->IsHidden() : word == "hidden");
    declaration.Set(&BoxFields::says_hidden, word == "hidden");
}

void ApplyVerticalAlign(Declaration& declaration)
{
    if (declaration.Inherit(&TextFields::baseline_shift, &TextFields::vertical_align)) return;
    const std::optional<std::uint32_t> word = ReadWord(declaration.reader, Group::VerticalAlign);
    const std::optional<StyleLength> length = ReadLength(declaration.reader);
    if (!word && !length) return;
    // Both fields are written each time so that no half of an earlier declaration survives:
    // "super" after "3pt" clears the shift, and "3pt" after "super" returns to the baseline.
    declaration.Set(&TextFields::baseline_shift, length.value_or(StyleLength()));
    declaration.Set(&TextFields::vertical_align, word ? VerticalAlign(*word) : VerticalAlign::Baseline);
}

void ApplyDecoration(Declaration& declaration)
{
    // The index is the number of the word in `Group::TextDecoration`, so the order must not
    // change.
    static constexpr bool TextFields::*Lines[] = {&TextFields::is_underline, &TextFields::is_overline,
                                                  &TextFields::is_line_through};
    if (declaration.Inherit(Lines[0], Lines[1], Lines[2])) return;
    // Several words may follow each other, as in "underline overline"; the first value that is no
    // keyword ends the loop.
    for (CSS::CValueReader& reader = declaration.reader; reader.IsKeyword(); reader.Next()) {
        if (reader.IsNone())
            for (const auto line : Lines) declaration.Set(line, false);
        const std::optional<std::uint32_t> line = ReadWord(reader, Group::TextDecoration);
        // The group may hold words without a line here; the bound keeps them from reading past the
        // array.
        if (line && *line < std::size(Lines)) declaration.Set(Lines[*line], true);
    }
}

void ApplyListStyle(Declaration& declaration)
{
    if (declaration.Inherit(&TextFields::list_style_type, &TextFields::is_marker_outside)) return;
    constexpr std::uint32_t Disc = 2;
    // Both parts start from their defaults, so "list-style: inside" also brings the disc back.
    declaration.Set(&TextFields::list_style_type, Disc);
    declaration.Set(&TextFields::is_marker_outside, true);
    // Each value is tried as a type and as a position. The handler it does not fit changes
    // nothing, so the order of the parts is free.
    for (; declaration.reader.HasValue(); declaration.reader.Next()) {
        ApplyWord<&TextFields::list_style_type, Group::ListStyle, Word::None>(declaration);
        ApplyWord<&TextFields::is_marker_outside, Group::ListPosition>(declaration);
    }
}

void ApplySpacing(Declaration& declaration)
{
    if (declaration.Inherit(&BoxFields::horizontal_spacing, &BoxFields::vertical_spacing)) return;
    const std::optional<StyleLength> horizontal = ReadLength(declaration.reader);
    if (!horizontal) return;
    // The first length must be read before this step, as the reader only shows the current value.
    // "2pt 4pt" gives 2 across and 4 down; "2pt" alone gives 2 for both.
    declaration.reader.Next();
    declaration.Set(&BoxFields::horizontal_spacing, *horizontal);
    declaration.Set(&BoxFields::vertical_spacing, ReadLength(declaration.reader).value_or(*horizontal));
}

void ApplyCollapse(Declaration& declaration)
{
    if (declaration.Inherit(&BoxFields::is_collapsed)) return;
    // Word 0 means collapsed, the reverse of the cast in `ApplyWord`, which would make it false.
    if (const std::optional<std::uint32_t> word = ReadWord(declaration.reader, Group::BorderCollapse))
        declaration.Set(&BoxFields::is_collapsed, *word == 0);
}

void ApplyTableLayout(Declaration& declaration)
{
    if (!declaration.Inherit(&BoxFields::is_auto_layout))
        declaration.Set(&BoxFields::is_auto_layout, declaration.reader.IsAuto());
}

using Handler = void (*)(Declaration&);

Handler FindHandler(const std::string& name)
{
    // Built once, at the first call. The keys are views of string literals, which last as long as
    // the program.
    static const std::unordered_map<std::string_view, Handler> handlers = {
        {"border-spacing", ApplySpacing},
        {"border-collapse", ApplyCollapse},
        {"bottom", ApplySide<&BoxFields::offsets, Bottom, ReadOffset>},
        {"color", ApplyColor},
        {"direction", ApplyDirection},
        {"display", ApplyWord<&BoxFields::display, Group::Display, Word::None>},
        {"float", ApplyFloat},
        {"height", ApplyLimit<&BoxFields::height, Word::Auto>},
        {"left", ApplySide<&BoxFields::offsets, Left, ReadOffset>},
        {"letter-spacing", ApplyLength<&TextFields::letter_spacing, Word::Normal>},
        {"line-height", ApplyLineHeight},
        {"list-style", ApplyListStyle},
        {"list-style-type", ApplyWord<&TextFields::list_style_type, Group::ListStyle, Word::None>},
        {"list-style-position", ApplyWord<&TextFields::is_marker_outside, Group::ListPosition>},
        {"max-width", ApplyLimit<&BoxFields::max_width>},
        {"max-height", ApplyLimit<&BoxFields::max_height>},
        {"min-width", ApplyLimit<&BoxFields::min_width>},
        {"min-height", ApplyLimit<&BoxFields::min_height>},
        {"margin", ApplySides<&BoxFields::margins, ReadMargin>},
        {"margin-left", ApplySide<&BoxFields::margins, Left, ReadMargin>},
        {"margin-right", ApplySide<&BoxFields::margins, Right, ReadMargin>},
        {"margin-top", ApplySide<&BoxFields::margins, Top, ReadMargin>},
        {"margin-bottom", ApplySide<&BoxFields::margins, Bottom, ReadMargin>},
        {"position", ApplyWord<&BoxFields::position, Group::Position>},
        {"padding", ApplySides<&BoxFields::paddings, ReadLength>},
        {"padding-left", ApplySide<&BoxFields::paddings, Left, ReadLength>},
        {"padding-right", ApplySide<&BoxFields::paddings, Right, ReadLength>},
        {"padding-top", ApplySide<&BoxFields::paddings, Top, ReadLength>},
        {"padding-bottom", ApplySide<&BoxFields::paddings, Bottom, ReadLength>},
        {"page-break-after", ApplyPageBreak<&BoxFields::break_after>},
        {"page-break-before", ApplyPageBreak<&BoxFields::break_before>},
        {"page-break-inside", ApplyPageBreak<&BoxFields::break_inside>},
        {"right", ApplySide<&BoxFields::offsets, Right, ReadOffset>},
        {"top", ApplySide<&BoxFields::offsets, Top, ReadOffset>},
        {"text-indent", ApplyLength<&TextFields::text_indent, Word::Initial>},
        {"text-transform", ApplyWord<&TextFields::text_transform, Group::TextTransform, Word::None>},
        {"text-decoration", ApplyDecoration},
        {"text-align", ApplyWord<&TextFields::text_align, Group::Align>},
        {"table-layout", ApplyTableLayout},
        {"vertical-align", ApplyVerticalAlign},
        {"width", ApplyLength<&BoxFields::width, Word::Auto>},
        {"-webkit-background-clip", ApplyBackground},
        {"visibility", ApplyVisibility},
        {"white-space", ApplyWord<&TextFields::white_space, Group::WhiteSpace, Word::Normal>},
    };
    // Full names go before the prefixes: "border-spacing" and "border-collapse" would otherwise
    // end up in `ApplyBorder`. "-webkit-background-clip" needs its entry because it does not begin
    // with "background".
    const auto found = handlers.find(name);
    if (found != handlers.end()) return found->second;
    if (name.starts_with("border")) return ApplyBorder;
    if (name.starts_with("background")) return ApplyBackground;
    if (name.starts_with("font")) return ApplyFont;
    // Tells `Apply` that the property is unknown.
    return nullptr;
}

} // namespace

// Only the name is put in lower case. The value goes to the reader as written, so handlers that
// compare its text, like `ApplyDirection`, convert it themselves.
CStyleDeclaration::CStyleDeclaration(std::string_view property, std::string_view value, CXHTMLStyle& target)
    : name(Ascii::ToLower(std::string(property))),
      reader(value),
      style(target)
{}

void CStyleDeclaration::Apply()
{
    // Meant to run once for each declaration, because handlers may leave the reader further on in
    // the value.
    if (const Handler apply = FindHandler(name)) apply(*this);
}

void ApplyLineHeight(CStyleDeclaration& declaration)
{
    // "normal" is the default of `TextFields` here, not a default `StyleLength`, hence the
    // explicit meaning. `ApplyWholeFont` calls this too, with the reader inside the "font" value.
    ApplyLength<&TextFields::line_height, Word::Normal>(declaration, TextFields().line_height);
}

} // namespace QV::XHTML
