// Values as parts of office documents write them.
#pragma once

#include "base/DateTime.h"
#include "platform/graphics/ColorValue.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

namespace QV::OOXML {

struct SHexColor {
    std::uint8_t red = 0, green = 0, blue = 0;

    CColorValue ToColorValue() const { return {ColorKind::RGB, {red / 255.0f, green / 255.0f, blue / 255.0f}}; }
    bool operator==(const SHexColor&) const = default;
};

// All of these stop where the digits do.

/// Pairs of digits; answers how many there were, or as many as have room.
std::size_t ParseHexBytes(std::u16string_view text, std::span<std::uint8_t> bytes);
std::uint32_t ParseHexNumber(std::u16string_view text);
/// "RRGGBB"; what is missing is 0.
SHexColor ParseHexColorRGB(std::u16string_view text);
/// "AARRGGBB", as a colour of kind RGBA.
CColorValue ParseHexColorARGB(std::u16string_view text);

/// So much of `color` on `ground`: 1 is all of it.
SHexColor MixColors(const SHexColor& color, const SHexColor& ground, double share);

/// "210mm" in points; nothing for a number without a unit.
std::optional<double> ParseLengthWithUnit(std::u16string_view text);

/// "2018-08-17T10:20:30Z", or the beginning of it; zeros for what is no date. A time with another offset becomes that
/// of the application's zone, all others stay as they are written.
qv_datetime ParseDateTime(std::u16string_view text);

} // namespace QV::OOXML
