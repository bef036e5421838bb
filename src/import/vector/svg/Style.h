// The properties of one element of a drawing, as far as they matter here.
#pragma once

#include "css/Variables.h"
#include "import/vector/svg/Values.h"

#include <map>
#include <memory>
#include <string>

namespace QV::SVG {

enum class TextAnchor : std::uint8_t { Start, Middle, End };

class CStyle;
using StylePtr = std::shared_ptr<const CStyle>;

/// Begins with what the parent hands down. Then come the element's attributes, style sheets and its "style", each of
/// them over the one before.
///
/// Paints, references and lengths stay texts: what they mean depends on where they are used.
class CStyle {
public:
    /// For the outermost element: all values are the initial ones. `inch` is in units of the drawing.
    explicit CStyle(double inch);
    explicit CStyle(StylePtr parent);

    /// Names in small letters; others than those of the table in `Style.cpp` mean nothing here,
    /// but "--accent" and the like are names for values that follow, here and in all descendants.
    void SetProperty(std::string_view name, std::string_view value);

    bool IsDisplayed() const { return own_.is_displayed; }
    bool IsVisible() const { return inherited_->is_visible; }
    bool IsOverflowVisible() const { return own_.shows_overflow; }
    const SColor& GetColor() const { return inherited_->color; }
    double GetOpacity() const { return own_.opacity; }

    const std::string& GetFill() const { return inherited_->fill; }
    double GetFillOpacity() const { return inherited_->fill_opacity; }
    bool IsFillEvenOdd() const { return inherited_->is_fill_even_odd; }
    /// Whether areas lie on their lines.
    bool IsStrokeFirst() const { return inherited_->is_stroke_first; }
    const std::string& GetStroke() const { return inherited_->stroke; }
    double GetStrokeOpacity() const { return inherited_->stroke_opacity; }
    /// As PDF counts them.
    int GetStrokeLineCap() const { return inherited_->line_cap; }
    int GetStrokeLineJoin() const { return inherited_->line_join; }
    double GetStrokeMiterLimit() const { return inherited_->miter_limit; }
    const std::string& GetStrokeWidth() const { return inherited_->stroke_width; }
    const std::string& GetStrokeDashOffset() const { return inherited_->dash_offset; }
    const std::string& GetStrokeDashArray() const { return inherited_->dash_array; }
    const std::string& GetStopColor() const { return own_.stop_color; }
    double GetStopOpacity() const { return own_.stop_opacity; }

    const std::string& GetMask() const { return own_.mask; }
    /// Of a mask: what shows through is opaque, not light.
    bool IsAlphaMask() const { return own_.is_alpha_mask; }
    const std::string& GetClipPath() const { return own_.clip_path; }
    bool IsClipEvenOdd() const { return inherited_->is_clip_even_odd; }
    const std::string& GetMarkerStart() const { return inherited_->marker_start; }
    const std::string& GetMarkerMid() const { return inherited_->marker_mid; }
    const std::string& GetMarkerEnd() const { return inherited_->marker_end; }

    /// 1 to 9, 5 for normal.
    int GetFontStretch() const { return inherited_->font_stretch; }
    /// 100 to 900.
    int GetFontWeight() const { return inherited_->font_weight; }
    /// 0 upright, 1 oblique, 2 italic.
    int GetFontStyle() const { return inherited_->font_style; }
    const std::string& GetFontFamily() const { return inherited_->font_family; }
    double GetFontSize() const { return inherited_->font_size; }
    const std::string& GetLetterSpacing() const { return inherited_->letter_spacing; }
    const std::string& GetWordSpacing() const { return inherited_->word_spacing; }
    TextAnchor GetTextAnchor() const { return inherited_->text_anchor; }
    const std::string& GetTextDecoration() const { return inherited_->text_decoration; }
    /// "sub", "super" or a length.
    const std::string& GetBaselineShift() const { return own_.baseline_shift; }

private:
    /// Shared by all elements that change nothing of it: large drawings have many of them.
    struct SInherited {
        double inch = 72;
        SColor color;
        std::string fill = "black", stroke = "none", stroke_width = "1", dash_offset = "0", dash_array = "none";
        std::string marker_start = "none", marker_mid = "none", marker_end = "none";
        std::string font_family, letter_spacing = "normal", word_spacing = "normal", text_decoration = "none";
        double fill_opacity = 1, stroke_opacity = 1, miter_limit = 4, font_size = 16;
        CSS::CVariables variables;
        int line_cap = 0, line_join = 0, font_stretch = 5, font_weight = 400, font_style = 0;
        TextAnchor text_anchor = TextAnchor::Start;
        bool is_visible = true, is_fill_even_odd = false, is_clip_even_odd = false, is_stroke_first = false;
    };
    struct SOwn {
        std::string stop_color = "black", mask = "none", clip_path = "none", baseline_shift = "baseline";
        double opacity = 1, stop_opacity = 1;
        bool is_displayed = true, shows_overflow = false, is_alpha_mask = false;
    };
    struct SSetters;

    SInherited& ChangeInherited();

    StylePtr parent_;
    std::shared_ptr<SInherited> inherited_;
    SOwn own_;
};

} // namespace QV::SVG
