// A region with a flow of its own: the content of a table cell, and so of the whole page; of what floats, is positioned
// or stands in a line as one block.
#pragma once

#include "html/flow/ContentFragment.h"
#include "html/flow/PlacedObject.h"

#include <limits>
#include <vector>

namespace QV::XHTML {

class CEntity;
class CXHTMLBlock;
class CXHTMLLine;

/// Filled once, from the start of its content to the end: fragments collect until `FlushLine` makes lines of them,
/// blocks open and close around these. `Finish` then says how large it is, and only then it goes to the pages.
class CXHTMLPlaceContext final : public CPlacedObject {
public:
    /// `width` is what there is room for; cells, the body and what floats or is positioned have no margins of their own
    /// in it.
    CXHTMLPlaceContext(double width, const ISmartPtr<IStyle>& style, const ISmartPtr<CEntity>& element);
    ~CXHTMLPlaceContext() override;

    ObjectType GetObjectType() const override { return ObjectType::Context; }
    IStyle* GetStyle() const override { return style_.Get(); }
    /// What has opened it.
    const ISmartPtr<CEntity>& GetElement() const { return element_; }

    // Inline content

    void AddFragment(const FragmentPtr& fragment) { pending_.push_back(fragment); }
    /// Makes lines of all that is pending; false when that was nothing. With `break_lines` they end where the room
    /// does.
    bool FlushLine(bool break_lines);
    /// An empty line, at least so high.
    void NewLine(double height);
    /// The marker of the list item that begins here: before the first line of its content, left of it when `outside`.
    void AddMarker(const FragmentPtr& marker, bool outside, double gap);
    /// A blank here would be the second one, or the first of a line, and isn't shown.
    bool SwallowsSpace() const;

    // Blocks

    void OpenBlock(const ISmartPtr<IStyle>& style, const ISmartPtr<CAnchor>& anchor);
    void CloseBlock();
    /// A horizontal rule, in a block of its own.
    void AddRule(const ISmartPtr<IStyle>& style);

    /// Of the inline elements that are open.
    void PushInlineStyle(const ISmartPtr<IStyle>& style);
    void PopInlineStyle();
    /// Null when none is open.
    IStyle* GetInlineStyle() const;

    double GetAvailableWidth() const;
    double GetBlockWidth() const;
    IStyle& GetCurrentBlockStyle() const;
    /// Nothing stands in the current block yet, so that its first line is indented.
    bool IsBlockStart() const { return is_block_start_; }
    void ClearBlockStart() { is_block_start_ = false; }

    /// Ends the filling. Answers the outer size, which the rectangle gets, too.
    qv_size Finish();

    // CPlacedObject

    /// Draws its own background and borders, too, as floats and positioned elements need them.
    PlaceState Place(Content::CRichCollection& target, const qv_point& origin, SPageArea& page) override;
    /// For cells, whose table draws these. `bottom` rises to the end of the last line that was put on the page.
    PlaceState PlaceContent(Content::CRichCollection& target, const qv_point& origin, SPageArea& page, double& bottom);

private:
    ISmartPtr<IStyle> style_;
    ISmartPtr<CEntity> element_;
    std::vector<FragmentPtr> pending_;
    bool is_block_start_ = true;
};

using PlaceContextPtr = ISmartPtr<CXHTMLPlaceContext>;

} // namespace QV::XHTML
