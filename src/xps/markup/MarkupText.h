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

/// A length on the page: a ten-thousandth of a unit is seen nowhere. Where it will be enlarged it needs more decimals.
std::string FormatLength(double value, int decimals = 4);
std::u16string FormatFontSize(double size);
std::u16string FormatMatrix(const qv_matrix& matrix);
std::u16string FormatPoint(const qv_point& point);
std::u16string FormatRect(const qv_rect& rect);
std::u16string FormatColor(const SMarkupColor& color);
/// As its own profile has the colour, which the markup finds at this address.
std::u16string FormatProfileColor(const SMarkupColor& color, std::u16string_view profile);
/// `scale` is how much larger the shape will be on the page.
std::u16string FormatPath(const Drawing::Geometry& shape, double scale = 1);
/// Characters that XML can't hold become blanks, one for each, since the letters are counted.
void AppendMarkupText(std::u16string_view text, std::u16string& out);

} // namespace QV::XPS
