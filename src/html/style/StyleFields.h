// What a computed style holds, in the form in which style sheets say it.
#pragma once

#include "html/style/Style.h"

#include <array>

namespace QV::XHTML {

struct StyleLength {
    enum Unit : std::uint32_t {
        /// Not set.
        None,
        Points,
        /// Of the style's own font size.
        Em,
        Pixels,
        /// Percents, 100% as 1.
        Fraction,
        /// Pixels too; for the height of lines how often the font size.
        Number
    };

    float value = 0;
    Unit unit = Points;

    bool operator==(const StyleLength&) const = default;
};

/// A colour in a quarter of the room of `CColorValue`.
struct StyleColor {
    static StyleColor From(const CColorValue& color);
    CColorValue ToValue() const { return {ColorKind::RGBA, {red, green, blue, alpha}}; }

    bool operator==(const StyleColor&) const = default;

    float red = 0, green = 0, blue = 0, alpha = 1;
};

struct BorderSide {
    /// See `BorderStyle`.
    std::uint32_t style = 0;
    StyleColor color;
    /// That of "medium".
    StyleLength width{2.25f};

    bool operator==(const BorderSide&) const = default;
};

/// The order in which style sheets name the sides of a box.
enum Side : std::uint8_t { Top, Right, Bottom, Left };

/// What children take over from their parent.
struct TextFields {
    bool operator==(const TextFields&) const = default;

    StyleColor color;
    /// Transparent letters are windows to the background. That isn't drawn in them, but they have to be read.
    bool shows_background = false;
    std::u16string font_family;
    Content::TextFontPtr font;
    CEastAsianFamily east_asian_family;
    /// In points: that of children counts from it, whatever it was written in.
    double font_size = 12;
    std::uint32_t font_stretch = 5;
    std::uint32_t font_style = 0;
    std::uint32_t font_weight = 400;
    StyleLength letter_spacing;
    StyleLength line_height{1.2f, StyleLength::Number};
    /// Upwards.
    StyleLength baseline_shift;
    StyleLength text_indent;
    WhiteSpace white_space = WhiteSpace::Normal;
    TextAlign text_align = TextAlign::Left;
    VerticalAlign vertical_align = VerticalAlign::Baseline;
    TextTransform text_transform = TextTransform::None;
    std::uint32_t list_style_type = 0;
    bool is_right_to_left = false;
    bool is_marker_outside = true;
    bool is_hidden = false;
    bool is_line_through = false;
    bool is_underline = false;
    bool is_overline = false;
    /// See `StyleOption`.
    std::uint32_t options = 0;
};

/// What every element begins anew.
struct BoxFields {
    bool operator==(const BoxFields&) const = default;

    using Lengths = std::array<StyleLength, 4>;
    static constexpr StyleLength Unset{0, StyleLength::None};

    Lengths margins;
    Lengths paddings;
    Lengths offsets{Unset, Unset, Unset, Unset};
    std::array<BorderSide, 4> borders;
    StyleLength width{Unset}, height{Unset};
    StyleLength max_width{Unset}, max_height{Unset};
    StyleLength min_width{Unset}, min_height{Unset};
    StyleLength horizontal_spacing, vertical_spacing;
    Display display = Display::Inline;
    Position position = Position::Static;
    FloatSide float_side = FloatSide::None;
    PageBreak break_after = PageBreak::Auto;
    PageBreak break_before = PageBreak::Auto;
    PageBreak break_inside = PageBreak::Auto;
    bool says_hidden = false;
    bool is_collapsed = false;
    bool is_auto_layout = true;
    StyleColor background_color{0, 0, 0, 0};
    std::u16string background_image;
    /// See `TextFields::shows_background`.
    bool is_background_clipped = false;
    BackgroundRepeat background_repeat = BackgroundRepeat::Both;
    /// In percent.
    std::uint8_t background_x = 0, background_y = 0;
};

} // namespace QV::XHTML
