// How a widget or another annotation looks: colours, border, text, captions and icons.
#pragma once

#include "base/Matrix.h"
#include "base/RefObject.h"
#include "platform/graphics/ColorValue.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace QV::PDF {

class IFontEx;
class IImageObject;

/// Of borders and lines. The numbers are stored by hosts.
enum class BorderStyle : std::uint32_t { Solid = 1, Dashed = 2, Beveled = 3, Inset = 4, Underline = 5 };
/// What a click does to the look.
enum class HighlightMode : std::uint32_t { None = 0, Invert = 1, Outline = 2, Push = 3 };
/// Captions and icons may differ while the mouse is down or over a button.
enum class ButtonState : std::uint32_t { Normal = 0, Down = 1, Rollover = 2 };
enum class IconScaling : std::uint32_t { Always = 0, WhenBigger = 1, WhenSmaller = 2, Never = 3 };
enum class CaptionPlace : std::uint32_t {
    CaptionOnly = 0,
    IconOnly = 1,
    Below = 2,
    Above = 3,
    Right = 4,
    Left = 5,
    Over = 6
};

/// Reads the annotation at each call. Colours are of kind Gray, RGB, CMYK, or None. Setters write only what differs.
class IAnnotDesignEx : public IRefObject {
public:
    /// The font for its text, among those that the document's form knows; null when there is none of that name.
    virtual ISmartPtr<IFontEx> GetFont() const = 0;
    /// Code 0x4008 for a font of another document.
    virtual void SetFont(IFontEx& font) = 0;
    /// Whole points; 0 is the size that fits.
    virtual std::int32_t GetFontSize() const = 0;
    virtual void SetFontSize(std::uint32_t size) = 0;
    /// Black when the file says nothing.
    virtual CColorValue GetTextColor() const = 0;
    /// Code 0x4007 for none.
    virtual void SetTextColor(const CColorValue& color) = 0;

    virtual CColorValue GetBackgroundColor() const = 0;
    virtual void SetBackgroundColor(const CColorValue& color) = 0;
    virtual double GetBorderWidth() const = 0;
    virtual void SetBorderWidth(double width) = 0;
    virtual BorderStyle GetBorderStyle() const = 0;
    virtual void SetBorderStyle(BorderStyle style) = 0;
    /// Empty unless the border is dashed.
    virtual std::vector<float> GetBorderDashArray() const = 0;
    virtual CColorValue GetBorderColor() const = 0;
    virtual void SetBorderColor(const CColorValue& color) = 0;
    /// Counter-clockwise: 0, 90, 180 or 270.
    virtual std::int32_t GetRotation() const = 0;
    virtual void SetRotation(std::int32_t degrees) = 0;
    virtual HighlightMode GetHighlightMode() const = 0;
    virtual void SetHighlightMode(HighlightMode mode) = 0;
    /// Of the text: 0 left, 1 centre, 2 right. Fields inherit it.
    virtual std::int32_t GetQuadding() const = 0;
    virtual void SetQuadding(std::int32_t quadding) = 0;

    // Buttons. Code 0x4008 for changing captions of anything else, and icons of anything but push buttons.

    /// As the file has it: check boxes and radio buttons hold codes of a symbol font.
    virtual std::u16string GetCaption(ButtonState state = ButtonState::Normal) const = 0;
    /// What is drawn; nothing for what is no button.
    virtual std::optional<std::u16string> GetCaptionText(ButtonState state = ButtonState::Normal) const = 0;
    /// Nothing takes it away. Code 0x4007 for a text that the symbol font lacks.
    virtual void SetCaption(std::optional<std::u16string_view> text, ButtonState state = ButtonState::Normal) = 0;
    virtual ISmartPtr<IImageObject> GetIcon(ButtonState state = ButtonState::Normal) const = 0;
    virtual void SetIcon(IImageObject* icon, ButtonState state = ButtonState::Normal) = 0;
    virtual CaptionPlace GetCaptionPlace() const = 0;
    virtual void SetCaptionPlace(CaptionPlace place) = 0;
    virtual IconScaling GetIconScaling() const = 0;
    virtual void SetIconScaling(IconScaling scaling) = 0;
    virtual bool IsIconProportional() const = 0;
    virtual void SetIconProportional(bool proportional) = 0;
    /// Where the space is that the icon leaves: 0 it stands at the left and lower edge, 1 at the right and upper one.
    virtual qv_point GetIconAlignment() const = 0;
    virtual void SetIconAlignment(const qv_point& alignment) = 0;
    /// From an icon with this box to its place in the target.
    virtual qv_matrix GetIconMatrix(const qv_rect& icon, const qv_rect& target) const = 0;

protected:
    ~IAnnotDesignEx() = default;
};

} // namespace QV::PDF
