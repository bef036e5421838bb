// A rectangle with formatted text.
#pragma once

#include "platform/text/TextBox.h"

namespace QV::XHTML {

// Holds the look of a box and its text, with no link between the two. The border shows the one
// dependence among the values: its style starts as none and is set on its own, but setting an
// empty color or a width near 0 resets it.
class CXHTMLTextBox final : public CRefCounter<ITextBox> {
public:
    ISmartPtr<IRichTextEx> GetRichText() override;
    VerticalPlace GetVerticalAlign() const override { return vertical_align_; }
    void SetVerticalAlign(VerticalPlace place) override { vertical_align_ = place; }
    const CColorValue& GetFillColor() const override { return fill_color_; }
    void SetFillColor(const CColorValue& color) override { fill_color_ = color; }
    const CColorValue& GetBorderColor() const override { return border_color_; }
    void SetBorderColor(const CColorValue& color) override;
    double GetBorderWidth() const override { return border_width_; }
    void SetBorderWidth(double width) override;
    BoxBorder GetBorderStyle() const override { return border_style_; }
    void SetBorderStyle(BoxBorder style) override { border_style_ = style; }
    std::uint32_t GetBorderSides() const override { return border_sides_; }
    // No sides at all means every side, so a border is hidden by its style and not here.
    void SetBorderSides(std::uint32_t sides) override { border_sides_ = sides ? sides : BoxSide::All; }
    double GetOpacity() const override { return opacity_; }
    // Negative values and NaN become 0.
    void SetOpacity(double opacity) override { opacity_ = opacity > 0 ? opacity : 0; }
    const SBoxMargins& GetMargins() const override { return margins_; }
    void SetMargins(const SBoxMargins& margins) override;
    // Makes the text if needed. Answers null when the source is null, as there is no pattern then.
    Content::IAutoTextPattern* EnableAutoText(Content::IAutoText* source) override;

private:
    // Null until GetRichText or EnableAutoText is called.
    ISmartPtr<IRichTextEx> text_;
    CColorValue fill_color_, border_color_;
    SBoxMargins margins_;
    double border_width_ = 0;
    double opacity_ = 1;
    std::uint32_t border_sides_ = BoxSide::All;
    BoxBorder border_style_ = BoxBorder::None;
    VerticalPlace vertical_align_ = VerticalPlace::Top;
};

} // namespace QV::XHTML
