// The style of letters in formatted text, and of those in web pages that no sheet says anything about.
#pragma once

#include "platform/text/RichText.h"

namespace QV::XHTML {

/// Helvetica in 12 points, black and plain, unless something else is set.
class CXHTMLTextStyle : public CRefCounter<IRichTextStyle> {
public:
    std::u16string GetFontFamily() const override { return look_.family; }
    void SetFontFamily(std::u16string_view family) override { look_.family = family; }
    double GetFontSize() const override { return look_.size; }
    void SetFontSize(double size) override { look_.size = size; }
    bool IsItalic() const override { return look_.italic; }
    void SetItalic(bool italic) override { look_.italic = italic; }
    std::uint32_t GetWeight() const override { return look_.weight; }
    void SetWeight(std::uint32_t weight) override { look_.weight = weight; }
    std::uint32_t GetStretch() const override { return look_.stretch; }
    void SetStretch(std::uint32_t stretch) override { look_.stretch = stretch; }
    bool IsUnderline() const override { return look_.underline; }
    void SetUnderline(bool underline) override { look_.underline = underline; }
    bool IsStrikeOut() const override { return look_.strike_out; }
    void SetStrikeOut(bool strike_out) override { look_.strike_out = strike_out; }
    CColorValue GetColor() const override { return look_.color; }
    void SetColor(const CColorValue& color) override { look_.color = color.ToRGB(); }
    TextAlignment GetAlign() const override { return look_.alignment; }
    void SetAlign(TextAlignment alignment) override { look_.alignment = alignment; }
    SLineHeight GetLineHeight() const override { return look_.line_height; }
    void SetLineHeight(const SLineHeight& height) override { look_.line_height = height; }
    double GetLetterSpacing() const override { return look_.letter_spacing; }
    void SetLetterSpacing(double spacing) override { look_.letter_spacing = spacing; }
    double GetVerticalAlign() const override { return look_.vertical_align; }
    void SetVerticalAlign(double shift) override { look_.vertical_align = shift; }

    RichTextStylePtr Clone() const override;
    void ParseCSS(std::u16string_view css) override;
    std::u16string WriteCSS(std::uint32_t parts) const override;
    std::uint32_t Compare(const IRichTextStyle& other) const override;

private:
    struct Look {
        std::u16string family = u"Helvetica";
        double size = 12;
        double vertical_align = 0;
        double letter_spacing = 0;
        SLineHeight line_height;
        CColorValue color{ColorKind::RGB};
        TextAlignment alignment = TextAlignment::Left;
        std::uint32_t weight = 400;
        std::uint32_t stretch = 5;
        bool underline = false;
        bool strike_out = false;
        bool italic = false;
    };

    Look look_;
};

} // namespace QV::XHTML
