// What the attributes and properties of drawings say, as numbers.
//
// Each reader takes UTF-8 from the front of a text and leaves the rest. What can't be read counts as absent.
#pragma once

#include "base/Matrix.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace QV::SVG {

/// Blanks and commas: between values any number of them may stand.
std::string_view SkipSeparators(std::string_view text);
/// Without blanks at either end.
std::string_view TrimBlanks(std::string_view text);

std::optional<double> ParseNumber(std::string_view& text);
/// In degrees, whatever unit the text has.
std::optional<double> ParseAngle(std::string_view text);
/// A share of 1; percentages are divided by 100.
std::optional<double> ParseShare(std::string_view text);
std::vector<double> ParseNumberList(std::string_view text);

/// What the units of a length stand for, in units of the drawing.
struct SLengthUnits {
    double inch = 72;
    /// That percentages refer to.
    double whole = 1;
    double em = 16;
};
std::optional<double> ParseLength(std::string_view& text, const SLengthUnits& units);
std::vector<double> ParseLengthList(std::string_view text, const SLengthUnits& units);

/// Nothing unless there are four numbers. The sizes may be anything.
std::optional<qv_rect> ParseViewBox(std::string_view text);

/// How a picture of other proportions lies in its box.
struct SAspectRatio {
    /// Otherwise it is stretched.
    bool keeps = true;
    /// 0 at the left or at the top, 1/2 in the middle, 1 at the other end.
    double x = 0.5, y = 0.5;
    /// All of it shows; otherwise it covers the box.
    bool meets = true;
};
SAspectRatio ParsePreserveAspectRatio(std::string_view text);

struct SColor {
    /// Red, green and blue from 0 to 1.
    float rgb[3] = {};
    float alpha = 1;
    auto operator<=>(const SColor&) const = default;
};
/// Nothing for "none" and for all else that is no colour.
std::optional<SColor> ParseColor(std::string_view text);
/// The same where "currentColor" may stand.
std::optional<SColor> ParsePaintColor(std::string_view text, const SColor& current);

/// Whether lengths are shares of the box of what is painted, or masked; `usually` where the text says neither.
bool IsInBoxUnits(const std::optional<std::string>& text, bool usually);

/// Of several transformations the last one acts first.
std::optional<qv_matrix> ParseTransform(std::string_view text);

} // namespace QV::SVG
