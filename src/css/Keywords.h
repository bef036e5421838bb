// The words that values of properties know, each with its group and its number there. Styles store the numbers, and
// whoever reads values compares them.
#pragma once

#include "base/TableText.h"

#include <cstdint>
#include <string_view>

namespace QV::CSS {

enum class Group : std::uint32_t {
    General = 0,
    BorderWidth = 2,
    BorderStyle = 3,
    FontFamily = 4,
    FontSize = 5,
    FontStyle = 6,
    FontWeight = 7,
    FontStretch = 8,
    ListStyle = 9,
    TextDecoration = 10,
    PageBreak = 11,
    SystemFont = 12,
    ListPosition = 13,
    Display = 14,
    BorderCollapse = 15,
    Position = 16,
    WhiteSpace = 17,
    TextTransform = 18,
    BackgroundRepeat = 19,
    Align = 20,
    VerticalAlign = 21
};

/// Numbers of `Group::General`: words that many properties share, and units.
namespace General {
enum : std::uint32_t { Normal, Auto, None, Inherit, Initial, Medium };
enum : std::uint32_t { Centimetres = 10, Millimetres, Inches, Pixels, Points, Picas, Em, Ex };
} // namespace General

struct SKeyword {
    TableText<char, 20> text;
    Group group;
    std::uint32_t id;
};

/// In any letter case; null for other words.
const SKeyword* FindKeyword(std::string_view text);

} // namespace QV::CSS
