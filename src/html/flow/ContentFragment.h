// What a line is made of before there are lines: texts, edges of inline elements, pictures, boxes and tables.
#pragma once

#include "html/flow/Anchor.h"
#include "html/flow/Picture.h"
#include "html/flow/PlacedObject.h"
#include "html/style/Style.h"

namespace QV::Content {
class CTextStyle;
} // namespace QV::Content

namespace QV::XHTML {

namespace FragmentFlag {
/// The number or the bullet of a list item.
constexpr std::uint32_t Marker = 1;
/// An inline element begins here, or ends.
constexpr std::uint32_t Opens = 2;
constexpr std::uint32_t Closes = 4;
} // namespace FragmentFlag

/// Either a text of one style, as long as it is, or one thing. Nobody has to measure texts or to cut them: the place
/// context does, once it has the whole paragraph.
class CContentFragment final : public CRefCounter<IRefObject> {
public:
    /// Without text it marks the edge of an inline element, or the place of an anchor. `text_style` says how the
    /// letters look; it belongs to a content that lives as long as the layout. Null for an empty text.
    CContentFragment(std::u16string_view text, Content::CTextStyle* text_style, const StylePtr& style,
                     const AnchorPtr& anchor, std::uint32_t flags = 0);
    /// A table or a `CXHTMLPlaceContext`, of this outer size.
    CContentFragment(const PlacedObjectPtr& object, const StylePtr& style, const AnchorPtr& anchor,
                     const qv_size& size);
    CContentFragment(const ImagePtr& image, const StylePtr& style, const AnchorPtr& anchor, const qv_size& size);

    /// Room before and behind it: margin, border and padding of inline elements, or an indent.
    void SetInsets(double leading, double trailing)
    {
        leading_ = leading;
        trailing_ = trailing;
    }
    double GetLeadingInset() const { return leading_; }
    double GetTrailingInset() const { return trailing_; }

    bool IsText() const { return !object_ && !image_; }
    bool IsTable() const { return object_ && object_->GetObjectType() == ObjectType::Table; }
    bool IsFloating() const;
    /// It takes no room, but may belong where the text is.
    bool IsPositioned() const;
    /// Blanks and line ends count as they are written.
    bool PreservesSpace() const;

    const std::u16string& GetText() const { return text_; }
    Content::CTextStyle* GetTextStyle() const { return text_style_; }
    const StylePtr& GetStyle() const { return style_; }
    const AnchorPtr& GetAnchor() const { return anchor_; }
    const PlacedObjectPtr& GetObject() const { return object_; }
    const ImagePtr& GetImage() const { return image_; }
    const qv_size& GetSize() const { return size_; }
    std::uint32_t GetFlags() const { return flags_; }

private:
    std::u16string text_;
    Content::CTextStyle* text_style_ = nullptr;
    StylePtr style_;
    AnchorPtr anchor_;
    PlacedObjectPtr object_;
    ImagePtr image_;
    qv_size size_;
    double leading_ = 0, trailing_ = 0;
    std::uint32_t flags_ = 0;
};

using FragmentPtr = ISmartPtr<CContentFragment>;

} // namespace QV::XHTML
