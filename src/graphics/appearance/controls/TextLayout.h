// The text of a control in its lines: where each letter stands, where carets go, and what a click hits.
#pragma once

#include "platform/graphics/Region.h"
#include "platform/text/RichText.h"
#include "system/text/Layout.h"

namespace QV::Content {
class IObjectTrunk;
}

namespace QV::Controls {

struct ControlLook;

enum class CaretMove : std::uint32_t { Up, Down, Left, Right, LineStart, LineEnd };

/// Where a line goes on below without a blank, the place behind its last letter and the one before the next letter are
/// the same in the text.
struct CaretPosition {
    CaretPosition(std::uint32_t new_index = 0, bool follows_letter = false) : index(new_index), follows(follows_letter)
    {}
    bool operator==(const CaretPosition&) const = default;

    std::uint32_t index;
    /// The caret belongs to the letter before it, and shows at the end of that line.
    bool follows;
};

struct CaretPlace {
    /// The character at which the caret stands.
    qv_rect box;
    /// The caret belongs to the right edge of the box.
    bool is_at_right = false;
    /// How far below the upper edge of the text the line begins.
    double line_top = 0;
};

/// Positions count UTF-16 units of the text that was laid out last. Controls keep one, give it place and text whenever
/// they are placed, and may ask it before anything is drawn; the same text in the same place costs nothing.
///
/// Two kinds: one breaks the text of a field or a note into lines, the other finds that of a page where it stands.
class ITextLayout : public IRefObject {
public:
    /// Counts from the next layout on.
    virtual void SetLook(const ControlLook&) {}

    // Laying out. These answer true when the text has outgrown its rectangle.

    /// For page text, which lays itself out: to be called after each change of the text.
    virtual bool Refresh() { return false; }
    /// The font size of the format multiplies those of the styles, and so do the pixels a point with `in_pixels`.
    virtual bool LayoutRichText(XHTML::IRichText&, bool /*in_pixels*/) { return false; }
    /// The scale multiplies the font size of the format.
    virtual bool LayoutPlainText(std::u16string_view, double /*scale*/) { return false; }
    /// `font` is a family or the name that a PDF file has for a font. Without `spacing`, a share of the font size,
    /// lines are as high as the font wants them. Size, font and spacing are for plain text.
    virtual void SetTextFormat(const qv_rect& rect, double size, std::u16string_view font,
                               const std::optional<Text::LineSpacing>& spacing) = 0;
    /// Where the fonts of all texts come from; null for those of the machine. `face` takes the place of `font` for
    /// plain text.
    virtual void SetFaces(const ISmartPtr<Text::FaceSource>&, const std::optional<SFontChoice>& /*face*/ = {}) {}
    /// For rich text, see `PDF::SBoxText`.
    virtual void SetOverhang(double) {}
    /// For plain text in one line.
    virtual void SetComb(const std::optional<Text::Comb>&) {}
    virtual const qv_rect& GetRect() const = 0;
    virtual void SetRect(const qv_rect& rect) = 0;
    virtual bool IsMultiline() const = 0;
    virtual void SetMultiline(bool) {}
    /// For plain text; the other kind brings its own.
    virtual void SetAlignment(TextAlignment) {}
    /// Whether the lines of rich text are as high as its styles want them, where these agree. That is how it looks when
    /// it is finished; notes are easier to read as their fonts want them.
    virtual void SetStyledLines(bool) {}

    // What came of it.

    virtual const std::u16string& GetText() = 0;
    /// With the blanks at the ends of lines.
    virtual qv_size GetSize() const = 0;
    /// How high a line is.
    virtual double GetScaledValue() const = 0;
    /// To be drawn; null before the first layout, and for page text.
    virtual Text::Layout* GetTextLayout() { return nullptr; }
    virtual bool IsRichContentLayout() const { return false; }

    /// In the space of the rectangle. Nothing where there is no text yet.
    virtual std::optional<CaretPlace> GetCaretRect(const CaretPosition& position) = 0;
    /// Points count from the rectangle's corner, or in the space to which the matrix leads. With `after` a hit on the
    /// half where reading goes on gives the position behind the character.
    virtual std::optional<CaretPosition> HitTest(const qv_point& point, bool after) = 0;
    virtual bool IsInside(const qv_point& point) = 0;
    virtual CaretPosition MoveCaret(const CaretPosition& position, CaretMove move) = 0;

    // Page text alone has these.

    /// From the text's own space to that of the points.
    virtual void SetMatrix(const qv_matrix&) {}
    virtual qv_matrix GetMatrix() const { return {}; }
    /// Codes 0x4007 for nothing to insert or to delete, 0x4003 for positions that aren't in the text.
    virtual void InsertText(std::uint32_t /*position*/, std::u16string_view) {}
    virtual void DeleteText(std::uint32_t /*position*/, std::uint32_t /*count*/) {}
    /// In the text's own space; null for an empty range.
    virtual Graphics::RegionPtr GetRangeRegion(std::uint32_t /*start*/, std::uint32_t /*end*/) { return nullptr; }
    /// As extraction of the page gives it, with blanks and line ends where there are only gaps.
    virtual std::u16string GetRangeText(std::uint32_t /*start*/, std::uint32_t /*end*/) { return {}; }

protected:
    ~ITextLayout() = default;
};

using TextLayoutPtr = ISmartPtr<ITextLayout>;

TextLayoutPtr CreateTextLayout(bool multiline, TextAlignment alignment);
/// For a text object, which is asked each time: undoing may take it away, and what is left is an empty text.
TextLayoutPtr CreateRichContentTextLayout(const ISmartPtr<Content::IObjectTrunk>& text);

} // namespace QV::Controls
