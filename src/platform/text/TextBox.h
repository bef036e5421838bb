// A rectangle with formatted text, to be edited in a viewer and put on pages. Its size is its user's matter.
#pragma once

#include "platform/text/RichText.h"

namespace QV::XHTML {

enum class VerticalPlace : std::uint32_t { Top = 1, Middle = 2, Bottom = 3 };

enum class BoxBorder : std::uint32_t { None = 0, Solid = 1, Dotted = 2, Dashed = 3, DashDot = 4, DashDotDot = 5 };

namespace BoxSide {
constexpr std::uint32_t Left = 1;
constexpr std::uint32_t Top = 2;
constexpr std::uint32_t Right = 4;
constexpr std::uint32_t Bottom = 8;
constexpr std::uint32_t All = 15;
} // namespace BoxSide

/// Between the border and the text, in points.
struct SBoxMargins {
    double left = 0, bottom = 0, right = 0, top = 0;
};

/// `IAppFactory::CreateXHTMLTextBox` makes one without text, fill and border.
class ITextBox : public IRefObject {
public:
    virtual ISmartPtr<IRichTextEx> GetRichText() = 0;
    virtual VerticalPlace GetVerticalAlign() const = 0;
    virtual void SetVerticalAlign(VerticalPlace place) = 0;
    /// Of kind None without a fill.
    virtual const CColorValue& GetFillColor() const = 0;
    virtual void SetFillColor(const CColorValue& color) = 0;
    virtual const CColorValue& GetBorderColor() const = 0;
    /// No colour takes the border away, and so does a width of nearly nothing.
    virtual void SetBorderColor(const CColorValue& color) = 0;
    virtual double GetBorderWidth() const = 0;
    /// Code 0x4008 for a negative one.
    virtual void SetBorderWidth(double width) = 0;
    virtual BoxBorder GetBorderStyle() const = 0;
    virtual void SetBorderStyle(BoxBorder style) = 0;
    /// See `BoxSide`.
    virtual std::uint32_t GetBorderSides() const = 0;
    /// None means all.
    virtual void SetBorderSides(std::uint32_t sides) = 0;
    /// From 0 to 1, of the text.
    virtual double GetOpacity() const = 0;
    virtual void SetOpacity(double opacity) = 0;
    virtual const SBoxMargins& GetMargins() const = 0;
    /// Code 0x4007 when one is negative.
    virtual void SetMargins(const SBoxMargins& margins) = 0;

    /// Makes the text one that names a page number or a title, and answers its pattern. Null ends that, see
    /// `IRichTextEx::SetAutoTextSource`.
    virtual Content::IAutoTextPattern* EnableAutoText(Content::IAutoText* source) = 0;

protected:
    ~ITextBox() = default;
};

} // namespace QV::XHTML
