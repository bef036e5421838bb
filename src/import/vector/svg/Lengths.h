// Lengths in the attributes of one element.
#pragma once

#include "import/vector/svg/Tree.h"

namespace QV::SVG {

/// What a percentage refers to: width, height, or what lies between for all others.
enum class Axis : std::uint8_t { X, Y, None };

struct SLengths {
    double inch = 72;
    /// Of the nearest viewport.
    qv_size viewport;
    double em = 16;

    SLengthUnits GetUnits(Axis axis) const
    {
        const double whole = axis == Axis::X   ? viewport.width
                             : axis == Axis::Y ? viewport.height
                                               : viewport.GetLength() / std::numbers::sqrt2;
        return {inch, whole, em};
    }
    /// The length that a text begins with.
    std::optional<double> Read(std::string_view text, Axis axis) const
    {
        text = TrimBlanks(text);
        return ParseLength(text, GetUnits(axis));
    }
    /// That of an attribute; nothing when it is absent, or no length.
    std::optional<double> Find(const XML::Node& element, std::u16string_view name, Axis axis) const
    {
        const std::optional<std::string> text = GetAttribute(element, name);
        return text ? Read(*text, axis) : std::nullopt;
    }
    double Get(const XML::Node& element, std::u16string_view name, Axis axis) const
    {
        return Find(element, name, axis).value_or(0);
    }
};

} // namespace QV::SVG
