// Numbers, shapes and colours as markup has them.
#pragma once

#include "base/Matrix.h"
#include "system/drawing/Geometry.h"

#include <string>
#include <vector>

namespace QV::XPS {

/// Alpha first, each 0 to 1.
struct SMarkupColor {
    float alpha = 1;
    float rgb[3] = {};
    /// The part of a colour profile, and the colour as that one has it; none for colours of the screen.
    std::string profile = {};
    std::vector<float> components = {};
    bool operator==(const SMarkupColor&) const = default;
};

// Code 0x4005 for numbers beyond all bounds: no reader knows them.

/// A length on the page: a ten-thousandth of a unit is seen nowhere.
std::string FormatLength(double value);
std::u16string FormatMatrix(const qv_matrix& matrix);
std::u16string FormatPoint(const qv_point& point);
std::u16string FormatRect(const qv_rect& rect);
std::u16string FormatColor(const SMarkupColor& color);
/// As its own profile has the colour, which the markup finds at this address.
std::u16string FormatProfileColor(const SMarkupColor& color, std::u16string_view profile);
/// `precise` for shapes that a matrix may enlarge.
std::u16string FormatPath(const Drawing::Geometry& shape, bool precise = false);
/// Characters that XML can't hold become blanks, one for each, since the letters are counted.
void AppendMarkupText(std::u16string_view text, std::u16string& out);

} // namespace QV::XPS
