// What the elements of a formula hand down to those in them: size, colour, direction and so on.
#pragma once

#include "platform/graphics/ColorValue.h"
#include "platform/xml/XmlDocument.h"

#include <optional>

namespace QV::SVG {

/// What units mean, in points.
struct SMathUnits {
    /// In pixels.
    double inch = 72;
    double em = 12, ex = 12;
};
/// Named spaces, and numbers with a unit. Those without one are multiples of `base`, as percentages are. Nothing for
/// what can't be read.
std::optional<double> ParseMathLength(std::u16string_view text, const SMathUnits& units, double base);
std::optional<CColorValue> ParseMathColor(std::u16string_view text);
/// Without blanks at the ends, and with single ones between the words.
std::u16string NormalizeMathText(std::u16string_view text);

/// Each element changes a copy for its children.
class CMathContext {
public:
    /// `resolution` in pixels an inch.
    CMathContext(double resolution, double font_size, const XML::Node& math);
    /// For what stands in an element: its colours count.
    CMathContext(const CMathContext& parent, const XML::Node& element) : CMathContext(parent) { ApplyColors(element); }
    CMathContext(const CMathContext&) = default;
    CMathContext& operator=(const CMathContext&) = default;

    void ApplyColors(const XML::Node& element);
    void ApplyDir(const XML::Node& element);
    void ApplyMathSize(const XML::Node& element);
    /// All of them.
    void ApplyTokenAttributes(const XML::Node& element);
    /// Those of "mstyle" besides.
    void ApplyStyleAttributes(const XML::Node& element);

    double GetFontSize() const { return font_size_; }
    /// With what the script level makes of it: letters are written in this size.
    double GetScriptFontSize() const;
    SMathUnits GetUnits() const { return {resolution_, font_size_, font_size_}; }
    const CColorValue& GetColor() const { return color_; }
    /// Of this element alone.
    const std::optional<CColorValue>& GetBackground() const { return background_; }
    bool IsRightToLeft() const { return is_right_to_left_; }
    bool IsDisplayStyle() const { return is_display_style_; }
    void SetDisplayStyle(bool is_on) { is_display_style_ = is_on; }
    /// Smaller letters for a positive number of levels.
    void AddScriptLevel(int levels);

private:
    double resolution_;
    double font_size_;
    CColorValue color_{ColorKind::RGB, {0, 0, 0}};
    std::optional<CColorValue> background_;
    double script_factor_ = std::numbers::sqrt2 / 2;
    double smallest_size_ = 8;
    int script_level_ = 0;
    bool is_right_to_left_ = false;
    bool is_display_style_ = false;
};

} // namespace QV::SVG
