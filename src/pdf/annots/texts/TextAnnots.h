// Text boxes on pages and marks for what is to be removed, as hosts hold them.
#pragma once

#include "pdf/annots/shapes/Shapes.h"

namespace QV::XHTML {
class IRichTextEx;
}

namespace QV::PDF {

class IFontEx;

/// How text looks, the formatted one of a text box too. See `IAnnotDesignEx`; code 0x4007 for a size below 2.
class ITextLook {
public:
    virtual ISmartPtr<IFontEx> GetFont() const = 0;
    virtual void SetFont(IFontEx& font) = 0;
    virtual std::int32_t GetFontSize() const = 0;
    virtual void SetFontSize(std::uint32_t size) = 0;
    virtual CColorValue GetTextColor() const = 0;
    virtual void SetTextColor(const CColorValue& color) = 0;
    /// 0 left, 1 centre, 2 right.
    virtual std::int32_t GetQuadding() const = 0;
    virtual void SetQuadding(std::int32_t quadding) = 0;

protected:
    ~ITextLook() = default;
};

/// A text that stands on the page in a box, whose colour is that of the annotation. A line of two or three points, the
/// callout, may lead from a place on the page to the box. Box and line lie inside the annotation's place, code 0x4007
/// for others; code 0x4008 for an annotation without a place, and for a knee without a callout.
class IFreeText : public IShapeAnnot, public ICloudyShape, public ITextLook {
public:
    /// The box; nothing without a place.
    virtual std::optional<qv_rect> GetTextRect() const = 0;
    virtual void SetTextRect(const qv_rect& rect) = 0;

    /// Changes the annotation's place as well. A knee at one of the ends is none.
    virtual void SetCallout(const qv_rect& place, const qv_rect& text_rect, const qv_point& end, const qv_point& knee,
                            const qv_point& start) = 0;
    virtual void RemoveCallout() = 0;
    /// At the box.
    virtual std::optional<qv_point> GetCalloutEnd() const = 0;
    virtual void SetCalloutEnd(const qv_point& point) = 0;
    virtual std::optional<qv_point> GetCalloutKnee() const = 0;
    /// Outside of the box.
    virtual void SetCalloutKnee(const qv_point& point) = 0;
    virtual void RemoveCalloutKnee() = 0;
    /// What the line points at, with the line ending.
    virtual std::optional<qv_point> GetCalloutStart() const = 0;
    virtual void SetCalloutStart(const qv_point& point) = 0;
    virtual LineEnding GetLineEnding() const = 0;
    virtual void SetLineEnding(LineEnding ending) = 0;

    /// Of text and box, counter-clockwise in degrees.
    virtual std::int32_t GetRotate() const = 0;
    virtual void SetRotate(std::int32_t degrees) = 0;
    /// What it is for, such as "FreeTextCallout".
    virtual std::optional<std::u16string> GetIntent() const = 0;
    /// Code 0x4007 for an empty one.
    virtual void SetIntent(std::u16string_view intent) = 0;
    virtual bool HasRichText() const = 0;
    /// How far beyond its room in the box a line may reach before it is broken.
    virtual double GetOverhang() const = 0;
    /// As `UpdateAppearance`, but with a text that is being edited; null for none.
    virtual void BuildAppearance(XHTML::IRichTextEx* text) = 0;

protected:
    ~IFreeText() = default;
};

/// Marks what is to be removed, and says what the page shows there afterwards: a form, or a colour with a text. See
/// `IPageEx::ApplyRedactions`.
class IRedact : public IMarkupAnnot, public ITextLook {
public:
    /// The areas, see `ITextMarkup`; nothing when it is the whole place.
    virtual std::optional<qv_quad_list> GetQuadPoints() const = 0;
    /// The place follows, and the mark is drawn anew. Nothing takes them away, with the mark.
    virtual void SetQuadPoints(const std::optional<qv_quad_list>& areas) = 0;

    // The mark.

    virtual CColorValue GetMarkFillColor() const = 0;
    virtual void SetMarkFillColor(const CColorValue& color) = 0;
    virtual CColorValue GetOutlineColor() const = 0;
    virtual void SetOutlineColor(const CColorValue& color) = 0;

    // What comes after it.

    virtual CColorValue GetInteriorColor() const = 0;
    virtual void SetInteriorColor(const CColorValue& color) = 0;
    virtual ISmartPtr<IXOForm> GetOverlayAppearance() const = 0;
    /// Null takes it away. Code 0x4007 for a form of another document.
    virtual void SetOverlayAppearance(const IXOForm* form) = 0;
    virtual std::optional<std::u16string> GetOverlayText() const = 0;
    virtual void SetOverlayText(std::optional<std::u16string_view> text) = 0;
    /// Whether the text fills the whole area.
    virtual bool GetRepeat() const = 0;
    virtual void SetRepeat(bool repeat) = 0;

protected:
    ~IRedact() = default;
};

} // namespace QV::PDF
