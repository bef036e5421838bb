// The style of one element, made of what it inherits and of its declarations.
#pragma once

#include "css/Variables.h"
#include "html/style/StyleFields.h"

#include <memory>
#include <vector>

namespace QV::XHTML {

class CImportProps;

/// What declarations may not change, in all styles of a document, and how it counts pixels.
namespace StyleOption {
// Each option is a bit of its own, so that they can be combined in one number.
constexpr std::uint32_t KeepFontFamily = 1;
constexpr std::uint32_t KeepBackground = 2;
constexpr std::uint32_t KeepColor = 4;
// Stops "border-color" and its kind, and the colour within "border". Widths and styles go on being
// read.
constexpr std::uint32_t KeepBorderColors = 8;
// Doesn't hold back declarations; it changes what GetResolution answers to callers that ask for
// fine pixels.
constexpr std::uint32_t FinePixels = 0x10;
} // namespace StyleOption

/// What styles of a document had last, so that the next ones can have it, too.
template<class Fields>
class CRecentFields {
public:
    // Puts an equal object that is known already in the place of `fields`, or remembers this one.
    // The pointer may therefore lead elsewhere afterwards.
    void Share(std::shared_ptr<Fields>& fields);

private:
    // Holds its entries, so the last ones stay alive even when no style uses them.
    std::vector<std::shared_ptr<Fields>> recent_;
    // The place that is overwritten next. It stays 0 until the list is full.
    std::size_t oldest_ = 0;
};
// One for all styles of a document, passed from parent to child. Text and box are kept apart,
// because a style may share its letters with one element and its box with another.
struct SRecentFields {
    CRecentFields<TextFields> text;
    CRecentFields<BoxFields> box;
};

/// Holds its parent. Pages have thousands of elements that look alike: styles share what they have in common, and copy
/// it when they change it.
class CXHTMLStyle final : public CRefCounter<IStyle> {
public:
    /// The outermost one of a document, with the letters that its import begins with.
    explicit CXHTMLStyle(const CImportProps& props, std::uint32_t options = 0);
    // Takes a reference to the parent, which therefore has to be a counted object and not one on
    // the stack.
    explicit CXHTMLStyle(CXHTMLStyle& parent);

    // The reference is for reading at once. After a change it may still show the old fields, and
    // after Settle they may be gone.
    const TextFields& GetTextFields() const { return *text_; }
    const BoxFields& GetBoxFields() const { return *box_; }
    // Copies the fields first if anyone else holds them, so call it only when something is about
    // to be written.
    TextFields& ChangeTextFields() { return Change(text_); }
    BoxFields& ChangeBoxFields() { return Change(box_); }
    // Null for the outermost style.
    const CXHTMLStyle* GetParentStyle() const { return parent_.Get(); }

    // IStyle

    void SetProperty(std::string_view name, std::string_view value) override;
    StylePtr CreateStyle() override { return MakeRef<CXHTMLStyle>(*this); }
    IStyle* GetParent() const override { return parent_.Get(); }
    void SetFont(std::u16string_view family, const Content::TextFontPtr& font) override;
    void Settle() override;

    CColorValue GetColor() const override
    {
        StyleColor color = text_->color;
        // Letters that let a clipped background show through are often transparent themselves.
        // Made opaque, they can be read although the background isn't drawn in them.
        if (text_->shows_background) color.alpha = 1;
        return color.ToValue();
    }
    const Content::TextFontPtr& GetFontObject() const override { return text_->font; }
    const std::u16string& GetFontFamily() const override { return text_->font_family; }
    const CEastAsianFamily& GetEastAsianFamily() const override { return text_->east_asian_family; }
    double GetFontSize() const override { return text_->font_size; }
    std::uint32_t GetFontStretch() const override { return text_->font_stretch; }
    std::uint32_t GetFontStyle() const override { return text_->font_style; }
    std::uint32_t GetFontWeight() const override { return text_->font_weight; }
    bool IsLineThrough() const override { return text_->is_line_through; }
    bool IsUnderline() const override { return text_->is_underline; }
    bool IsOverline() const override { return text_->is_overline; }
    // Percentages are of the font size here, not of a width.
    double GetLetterSpacing() const override { return Resolve(text_->letter_spacing, GetFontSize()); }
    double GetLineHeight() const override;
    double GetBaselineShift() const override;
    double GetTextIndent(double reference) const override { return Resolve(text_->text_indent, reference); }
    bool IsRightToLeft() const override { return text_->is_right_to_left; }
    bool IsJustified() const override { return text_->text_align == TextAlign::Justify; }
    // Justified text answers Left, for instance for its last line; callers have to ask IsJustified
    // as well to tell the two apart.
    TextAlign GetTextAlign() const override { return IsJustified() ? TextAlign::Left : text_->text_align; }
    VerticalAlign GetVerticalAlign() const override { return text_->vertical_align; }
    double GetVerticalOffset(double outer, double inner) const override;
    WhiteSpace GetWhiteSpace() const override { return text_->white_space; }
    TextTransform GetTextTransform() const override { return text_->text_transform; }
    std::uint32_t GetListStyleType() const override { return text_->list_style_type; }
    bool IsListMarkerOutside() const override { return text_->is_marker_outside; }

    Display GetDisplay() const override { return box_->display; }
    Position GetPosition() const override { return box_->position; }
    // Kept with the text, so elements inside are hidden, too. SaysHidden is kept with the box and
    // tells only of this element's own declarations.
    bool IsHidden() const override { return text_->is_hidden; }
    bool SaysHidden() const override { return box_->says_hidden; }
    FloatSide GetFloat() const override { return box_->float_side; }
    double GetMarginBottom(double reference) const override { return GetMargin(Bottom, reference); }
    double GetMarginLeft(double reference) const override { return GetMargin(Left, reference); }
    double GetMarginRight(double reference) const override { return GetMargin(Right, reference); }
    double GetMarginTop(double reference) const override { return GetMargin(Top, reference); }
    double GetPaddingBottom(double reference) const override { return GetPadding(Bottom, reference); }
    double GetPaddingLeft(double reference) const override { return GetPadding(Left, reference); }
    double GetPaddingRight(double reference) const override { return GetPadding(Right, reference); }
    double GetPaddingTop(double reference) const override { return GetPadding(Top, reference); }
    // Padding, margin and border together: 4, 10 and 1 make 15. Each part is resolved against the
    // same reference.
    double GetLeftInset(double reference) const override { return GetInset(Left, reference); }
    double GetRightInset(double reference) const override { return GetInset(Right, reference); }
    double GetTopInset(double reference) const override { return GetInset(Top, reference); }
    double GetBottomInset(double reference) const override { return GetInset(Bottom, reference); }

    double GetWidth(double reference, bool fine_pixels) const override;
    double GetHeight(double reference, bool fine_pixels) const override;
    // Tells "height: 0" from no height at all, since GetHeight answers 0 to both.
    bool HasZeroHeight() const override { return box_->height.unit != StyleLength::None && box_->height.value == 0; }
    // Is 0 for widths in other units as well, so 0 doesn't mean that there is no width.
    double GetWidthFraction() const override;
    double GetHeightFraction() const override;
    double GetContentWidth(double reference, bool fill) const override;
    double GetHeightBase(double reference) const override;
    std::optional<double> GetMaxWidth(double reference) const override { return GetLimit(box_->max_width, reference); }
    std::optional<double> GetMaxHeight(double reference) const override
    {
        return GetLimit(box_->max_height, reference);
    }
    std::optional<double> GetMinWidth(double reference) const override { return GetLimit(box_->min_width, reference); }
    std::optional<double> GetMinHeight(double reference) const override
    {
        return GetLimit(box_->min_height, reference);
    }
    // Nothing if the side has no offset, which differs from an offset of 0. Unlike margins,
    // offsets may be negative.
    std::optional<double> GetLeft(double reference) const override { return GetOffset(Left, reference); }
    std::optional<double> GetTop(double reference) const override { return GetOffset(Top, reference); }
    std::optional<double> GetRight(double reference) const override { return GetOffset(Right, reference); }
    std::optional<double> GetBottom(double reference) const override { return GetOffset(Bottom, reference); }

    PageBreak GetPageBreakAfter() const override { return box_->break_after; }
    PageBreak GetPageBreakBefore() const override { return box_->break_before; }
    PageBreak GetPageBreakInside() const override { return box_->break_inside; }

    CColorValue GetBackgroundColor() const override
    {
        // The colour of a clipped background would otherwise fill the whole box behind the
        // letters, so the default stands in for it.
        return (box_->is_background_clipped ? BoxFields().background_color : box_->background_color).ToValue();
    }
    const std::u16string& GetBackgroundImage() const override { return box_->background_image; }
    BackgroundRepeat GetBackgroundRepeat() const override { return box_->background_repeat; }
    qv_point GetBackgroundPosition(const qv_size& room) const override;

    bool HasBorder() const override;
    bool HasUniformBorder() const override;
    // Widths are 0 for styles 0 and 1, whatever width was declared.
    double GetBorderLeftWidth() const override { return GetBorderWidth(Left); }
    double GetBorderRightWidth() const override { return GetBorderWidth(Right); }
    double GetBorderTopWidth() const override { return GetBorderWidth(Top); }
    double GetBorderBottomWidth() const override { return GetBorderWidth(Bottom); }
    std::uint32_t GetBorderLeftStyle() const override { return GetBorderStyle(Left); }
    std::uint32_t GetBorderRightStyle() const override { return GetBorderStyle(Right); }
    std::uint32_t GetBorderTopStyle() const override { return GetBorderStyle(Top); }
    std::uint32_t GetBorderBottomStyle() const override { return GetBorderStyle(Bottom); }
    // Colours are answered even where no border is drawn; ask for the style or the width first.
    CColorValue GetBorderLeftColor() const override { return box_->borders[Left].color.ToValue(); }
    CColorValue GetBorderRightColor() const override { return box_->borders[Right].color.ToValue(); }
    CColorValue GetBorderTopColor() const override { return box_->borders[Top].color.ToValue(); }
    CColorValue GetBorderBottomColor() const override { return box_->borders[Bottom].color.ToValue(); }

    // The reference is 0, so spacing in percent counts as none.
    double GetHorizontalSpacing() const override { return Resolve(box_->horizontal_spacing, 0); }
    double GetVerticalSpacing() const override { return Resolve(box_->vertical_spacing, 0); }
    bool IsBorderCollapse() const override { return box_->is_collapsed; }
    bool IsTableLayoutAuto() const override { return box_->is_auto_layout; }

    std::uint32_t GetResolution(bool fine_pixels) const override;

private:
    template<class Fields>
    static Fields& Change(std::shared_ptr<Fields>& fields)
    {
        // More than one holder means that another style, the recent fields or the plain box has
        // it, and writing in place would change those, too. The count is no lock: styles that
        // share fields must not be changed on several threads at once.
        if (fields.use_count() > 1) fields = std::make_shared<Fields>(*fields);
        return *fields;
    }
    // `reference` is what a fraction is a part of, and `resolution` matters for pixels alone. A
    // length without a unit gives 0.
    double Resolve(const StyleLength& length, double reference, std::uint32_t resolution = 96) const;
    /// Nothing is pulled out of its place.
    double GetMargin(Side side, double reference) const
    {
        // A margin of -5 therefore counts as 0, which GetInset relies on as well.
        return std::max(Resolve(box_->margins[side], reference), 0.0);
    }
    double GetPadding(Side side, double reference) const;
    double GetInset(Side side, double reference) const;
    double GetBorderWidth(Side side) const;
    std::uint32_t GetBorderStyle(Side side) const;
    std::optional<double> GetLimit(const StyleLength& length, double reference) const;
    std::optional<double> GetOffset(Side side, double reference) const;

    // Ownership goes upwards only. A style doesn't know its children, so there is no cycle that
    // would keep a document's styles alive.
    ISmartPtr<CXHTMLStyle> parent_;
    // Begins as the parent's. Neither this pointer nor `box_` is ever null, which the getters
    // count on.
    std::shared_ptr<TextFields> text_;
    // Begins as the plain defaults, so what a box has isn't inherited unless a declaration asks
    // for it.
    std::shared_ptr<BoxFields> box_;
    std::shared_ptr<SRecentFields> recent_;
    // Begins with the parent's variables, as custom properties are inherited.
    CSS::CVariables variables_;
};

} // namespace QV::XHTML
