// Values as the fields of styles hold them. Each function reads the value at hand, and answers nothing when it is of
// another kind.
#pragma once

#include "css/ValueReader.h"
#include "html/style/StyleFields.h"

namespace QV::XHTML {

std::optional<StyleLength> ReadLength(const CSS::CValueReader& reader);
std::optional<StyleColor> ReadColor(const CSS::CValueReader& reader);
/// The number of a word of that group.
std::optional<std::uint32_t> ReadWord(const CSS::CValueReader& reader, CSS::Group group);

/// Percents from 0 to 100; words such as "left" and "bottom" mean some, too.
std::optional<std::uint8_t> ReadBackgroundPosition(const CSS::CValueReader& reader);

std::optional<StyleLength> ReadBorderWidth(const CSS::CValueReader& reader);
std::optional<std::uint32_t> ReadBorderStyle(const CSS::CValueReader& reader);

/// Up to four values, for top, right, bottom and left. Where some are missing, the opposite side's count. Nothing
/// without any.
template<class Value>
std::optional<std::array<Value, 4>> ReadSides(CSS::CValueReader& reader,
                                              std::optional<Value> (*read)(const CSS::CValueReader&))
{
    std::array<Value, 4> sides;
    std::size_t count = 0;
    for (; reader.HasValue() && count < 4; reader.Next())
        if (const std::optional<Value> value = read(reader)) sides[count++] = *value;
    if (count == 0) return std::nullopt;
    if (count < 2) sides[Right] = sides[Top];
    if (count < 3) sides[Bottom] = sides[Top];
    if (count < 4) sides[Left] = sides[Right];
    return sides;
}

} // namespace QV::XHTML
