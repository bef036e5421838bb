// The computed style of an element, a text or a box, as the layout reads it.
#pragma once

#include "content/text/TextFont.h"
#include "fonts/matching/EastAsianFamily.h"
#include "platform/graphics/ColorValue.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::XHTML {

enum class Display : std::uint8_t {
    None = 0,
    Inline = 1,
    Block = 2,
    ListItem = 3,
    InlineBlock = 4,
    Table = 5,
    InlineTable = 6,
    TableRowGroup = 7,
    TableHeaderGroup = 8,
    TableFooterGroup = 9,
    TableRow = 10,
    TableColumnGroup = 11,
    TableColumn = 12,
    TableCell = 13,
    TableCaption = 14
};

enum class Position : std::uint8_t { Absolute = 0, Fixed = 1, Relative = 2, Static = 3 };

enum class FloatSide : std::uint8_t { None = 0, Left = 3, Right = 4 };

enum class TextAlign : std::uint8_t { Left = 1, Center = 2, Right = 3, Justify = 4 };

enum class VerticalAlign : std::uint8_t {
    Top = 4,
    Middle = 5,
    Bottom = 6,
    Baseline = 7,
    Sub = 8,
    Super = 9,
    TextTop = 10,
    TextBottom = 11
};

enum class PageBreak : std::uint8_t { Auto = 0, Always = 1, Avoid = 2 };

enum class WhiteSpace : std::uint8_t {
    Normal = 0,
    NoWrap = 1,
    /// Blanks and line ends count as they are written: pre, pre-line and pre-wrap.
    Pre = 2
};

enum class TextTransform : std::uint8_t { None = 0, Capitalize = 1, Uppercase = 2, Lowercase = 3 };

enum class BackgroundRepeat : std::uint8_t { None = 0, Both = 1, Horizontal = 2, Vertical = 3 };

/// Lengths are in points. `reference` is what percentages count from.
class IStyle : public IRefObject {
public:
    // Filling it, in the order of the cascade

    /// One declaration. What nobody knows changes nothing.
    virtual void SetProperty(std::string_view name, std::string_view value) = 0;
    /// A style that inherits from this one.
    virtual ISmartPtr<IStyle> CreateStyle() = 0;
    /// Null for the outermost one.
    virtual IStyle* GetParent() const = 0;
    /// The font that was found for the family.
    virtual void SetFont(std::u16string_view family, const Content::TextFontPtr& font) = 0;
    /// Most declarations have come: from here on it takes less memory.
    virtual void Settle() = 0;

    // Text

    virtual CColorValue GetColor() const = 0;
    /// Null for installed fonts.
    virtual const Content::TextFontPtr& GetFontObject() const = 0;
    /// Names with commas between them, or the one that was found.
    virtual const std::u16string& GetFontFamily() const = 0;
    /// Of the document.
    virtual const CEastAsianFamily& GetEastAsianFamily() const = 0;
    virtual double GetFontSize() const = 0;
    /// 1 to 9; 5 is normal.
    virtual std::uint32_t GetFontStretch() const = 0;
    /// 0 normal, 1 oblique, 2 italic.
    virtual std::uint32_t GetFontStyle() const = 0;
    /// 100 to 900.
    virtual std::uint32_t GetFontWeight() const = 0;
    virtual bool IsLineThrough() const = 0;
    virtual bool IsUnderline() const = 0;
    virtual bool IsOverline() const = 0;
    virtual double GetLetterSpacing() const = 0;
    virtual double GetLineHeight() const = 0;
    /// Downwards.
    virtual double GetBaselineShift() const = 0;
    virtual double GetTextIndent(double reference) const = 0;
    /// Its lines are read from the right.
    virtual bool IsRightToLeft() const = 0;
    virtual bool IsJustified() const = 0;
    /// Justified text counts as `Left`.
    virtual TextAlign GetTextAlign() const = 0;
    virtual VerticalAlign GetVerticalAlign() const = 0;
    /// How far something `inner` high stands below the top of a room `outer` high.
    virtual double GetVerticalOffset(double outer, double inner) const = 0;
    virtual WhiteSpace GetWhiteSpace() const = 0;
    virtual TextTransform GetTextTransform() const = 0;
    /// See `BuildMarker`.
    virtual std::uint32_t GetListStyleType() const = 0;
    virtual bool IsListMarkerOutside() const = 0;

    // Boxes

    virtual Display GetDisplay() const = 0;
    virtual Position GetPosition() const = 0;
    /// By its own "visibility", or by that of the nearest element around it that has one.
    virtual bool IsHidden() const = 0;
    /// By its own alone.
    virtual bool SaysHidden() const = 0;
    virtual FloatSide GetFloat() const = 0;
    virtual double GetMarginBottom(double reference) const = 0;
    virtual double GetMarginLeft(double reference) const = 0;
    virtual double GetMarginRight(double reference) const = 0;
    virtual double GetMarginTop(double reference) const = 0;
    virtual double GetPaddingBottom(double reference) const = 0;
    virtual double GetPaddingLeft(double reference) const = 0;
    virtual double GetPaddingRight(double reference) const = 0;
    virtual double GetPaddingTop(double reference) const = 0;
    /// Padding, margin and border together.
    virtual double GetLeftInset(double reference) const = 0;
    virtual double GetRightInset(double reference) const = 0;
    virtual double GetTopInset(double reference) const = 0;
    virtual double GetBottomInset(double reference) const = 0;

    /// 0 when it is not set; percentages are 0 where the reference is. With `fine_pixels` pixels may be smaller, as
    /// those of pictures in some books.
    virtual double GetWidth(double reference, bool fine_pixels = false) const = 0;
    virtual double GetHeight(double reference, bool fine_pixels = false) const = 0;
    /// It is set, and to 0.
    virtual bool HasZeroHeight() const = 0;
    /// The percentage as a fraction; 0 for other lengths.
    virtual double GetWidthFraction() const = 0;
    virtual double GetHeightFraction() const = 0;
    /// Within the limits that the style sets. With `fill` all that margins, borders and paddings leave when no width is
    /// set.
    virtual double GetContentWidth(double reference, bool fill) const = 0;
    /// What percentages of the height count from, where `reference` is the height of the page.
    virtual double GetHeightBase(double reference) const = 0;
    virtual std::optional<double> GetMaxWidth(double reference) const = 0;
    virtual std::optional<double> GetMaxHeight(double reference) const = 0;
    virtual std::optional<double> GetMinWidth(double reference) const = 0;
    virtual std::optional<double> GetMinHeight(double reference) const = 0;
    // Of positioned elements.
    virtual std::optional<double> GetLeft(double reference) const = 0;
    virtual std::optional<double> GetTop(double reference) const = 0;
    virtual std::optional<double> GetRight(double reference) const = 0;
    virtual std::optional<double> GetBottom(double reference) const = 0;

    virtual PageBreak GetPageBreakAfter() const = 0;
    virtual PageBreak GetPageBreakBefore() const = 0;
    virtual PageBreak GetPageBreakInside() const = 0;

    // Backgrounds and borders

    virtual CColorValue GetBackgroundColor() const = 0;
    /// Empty for none.
    virtual const std::u16string& GetBackgroundImage() const = 0;
    virtual BackgroundRepeat GetBackgroundRepeat() const = 0;
    /// Of a picture that leaves so much room.
    virtual qv_point GetBackgroundPosition(const qv_size& room) const = 0;

    virtual bool HasBorder() const = 0;
    virtual bool HasUniformBorder() const = 0;
    virtual double GetBorderLeftWidth() const = 0;
    virtual double GetBorderRightWidth() const = 0;
    virtual double GetBorderTopWidth() const = 0;
    virtual double GetBorderBottomWidth() const = 0;
    /// See `BorderStyle`.
    virtual std::uint32_t GetBorderLeftStyle() const = 0;
    virtual std::uint32_t GetBorderRightStyle() const = 0;
    virtual std::uint32_t GetBorderTopStyle() const = 0;
    virtual std::uint32_t GetBorderBottomStyle() const = 0;
    virtual CColorValue GetBorderLeftColor() const = 0;
    virtual CColorValue GetBorderRightColor() const = 0;
    virtual CColorValue GetBorderTopColor() const = 0;
    virtual CColorValue GetBorderBottomColor() const = 0;

    // Tables

    virtual double GetHorizontalSpacing() const = 0;
    virtual double GetVerticalSpacing() const = 0;
    virtual bool IsBorderCollapse() const = 0;
    virtual bool IsTableLayoutAuto() const = 0;

    /// Dots per inch that pixels count as; see `GetWidth`.
    virtual std::uint32_t GetResolution(bool fine_pixels) const = 0;

protected:
    ~IStyle() = default;
};

using StylePtr = ISmartPtr<IStyle>;

} // namespace QV::XHTML
