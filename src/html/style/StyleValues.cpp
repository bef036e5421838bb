/*
 * Turns the value at which a style sheet reader stands into the compact forms that style fields
 * hold: lengths with a unit, colours, numbers of keywords and percents. The functions take the
 * reader as const, so going on to the next value is left to callers such as `ReadSides`. Lengths
 * pass through `MakeLength`, which keeps them in range, except for border words and "medium".
 */
#include "html/style/StyleValues.h"

#include "html/Limits.h"

#include <algorithm>

namespace QV::XHTML {

namespace {

// The limit is applied while the value is still a double, so that a huge number doesn't overflow
// the float.
StyleLength MakeLength(double value, StyleLength::Unit unit)
{
    return {float(std::clamp(value, -Limits::Length, Limits::Length)), unit};
}

std::optional<StyleLength> ReadDimension(const CSS::CValueReader& reader)
{
    // This relies on the order of the ids: units of length begin at `Centimetres`.
    if (reader.GetGroup() != CSS::Group::General || reader.GetId() < CSS::General::Centimetres) return std::nullopt;
    switch (reader.GetId()) {
    case CSS::General::Pixels: return MakeLength(reader.GetNumber(), StyleLength::Pixels);
    case CSS::General::Em: return MakeLength(reader.GetNumber(), StyleLength::Em);
    // An ex counts as half an em, so 3ex becomes 1.5 em.
    case CSS::General::Ex: return MakeLength(reader.GetNumber() / 2, StyleLength::Em);
    default: return MakeLength(reader.GetPoints(), StyleLength::Points);
    }
}

} // namespace

std::optional<StyleLength> ReadLength(const CSS::CValueReader& reader)
{
    switch (reader.GetKind()) {
    case CSS::ValueKind::Dimension: return ReadDimension(reader);
    case CSS::ValueKind::Percentage: return MakeLength(reader.GetNumber(), StyleLength::Fraction);
    case CSS::ValueKind::Number:
        // A bare 0 is a real length. Other bare numbers stay apart, because a line height of 1.5
        // means 1.5 times the font size.
        return MakeLength(reader.GetNumber(), reader.GetNumber() == 0 ? StyleLength::Points : StyleLength::Number);
    default: return std::nullopt;
    }
}

std::optional<StyleColor> ReadColor(const CSS::CValueReader& reader)
{
    if (reader.GetKind() != CSS::ValueKind::Color) return std::nullopt;
    return StyleColor::From(reader.GetColor());
}

std::optional<std::uint32_t> ReadWord(const CSS::CValueReader& reader, CSS::Group group)
{
    if (!reader.IsKeyword(group)) return std::nullopt;
    return reader.GetId();
}

std::optional<std::uint8_t> ReadBackgroundPosition(const CSS::CValueReader& reader)
{
    // 100% is 1 here, so 33.3% gives 33, and 150% gives 100.
    if (reader.GetKind() == CSS::ValueKind::Percentage)
        return std::uint8_t(std::clamp(reader.GetNumber(), 0.0, 1.0) * 100);
    if (!reader.IsAlignKeyword() && !reader.IsVerticalAlignKeyword()) return std::nullopt;
    switch (reader.GetId()) {
    case std::uint32_t(TextAlign::Left):
    case std::uint32_t(VerticalAlign::Top): return 0;
    case std::uint32_t(TextAlign::Center): return 50;
    case std::uint32_t(TextAlign::Right):
    case std::uint32_t(VerticalAlign::Bottom): return 100;
    default: return std::nullopt;
    }
}

std::optional<StyleLength> ReadBorderWidth(const CSS::CValueReader& reader)
{
    // Taken from the default of `BorderSide`, so that "medium" and an unset width can't differ.
    if (reader.IsMedium()) return BorderSide().width;
    // The words mean pixels.
    if (const auto pixels = ReadWord(reader, CSS::Group::BorderWidth)) return StyleLength{float(*pixels) * 72 / 96};
    if (reader.GetKind() == CSS::ValueKind::Percentage) return std::nullopt;
    const std::optional<StyleLength> width = ReadLength(reader);
    return width && width->value < 0 ? std::nullopt : width;
}

std::optional<std::uint32_t> ReadBorderStyle(const CSS::CValueReader& reader)
{
    // 0 is an answer, unlike nothing: it sets the side back to no line.
    if (reader.IsNone()) return 0;
    return ReadWord(reader, CSS::Group::BorderStyle);
}

} // namespace QV::XHTML
