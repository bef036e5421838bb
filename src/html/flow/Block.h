// A block with its lines and the blocks inside.
#pragma once

#include "html/flow/Line.h"

namespace QV::XHTML {

class CXHTMLBlock;
using BlockPtr = ISmartPtr<CXHTMLBlock>;

/// Its rectangle is what its background covers, without borders, and counts from the place context.
class CXHTMLBlock final : public CBoxObject {
public:
    enum class Role : std::uint8_t {
        Plain,
        /// Holds a horizontal rule, which has the background and the borders itself.
        Rule,
        /// Holds a picture, which has them, and its link, in the same way.
        Picture,
        /// The outermost one of a context whose margins, borders and paddings are somebody else's.
        Bare
    };

    /// `width`: what there is room for; percentages count from it. Only in the flow of the page's body, `is_in_body`,
    /// styles may ask for a new page.
    CXHTMLBlock(const StylePtr& style, double width, Role role, bool is_in_body, const AnchorPtr& anchor)
        : style_(style),
          anchor_(anchor),
          width_(width),
          role_(role),
          is_in_body_(is_in_body)
    {}

    ObjectType GetObjectType() const override { return ObjectType::Block; }
    IStyle* GetStyle() const override { return style_.Get(); }
    double GetWidth() const { return width_; }
    bool IsInBody() const { return is_in_body_; }
    void MarkAsRule() { role_ = Role::Rule; }
    /// Its content goes on in `next`, which another place context has: above that, and below this one, is no edge.
    void GoOnIn(CXHTMLBlock& next)
    {
        goes_on_ = true;
        next.is_continued_ = true;
    }
    /// Nobody sees whether it is one block or two: it has no look, and is no link.
    bool IsPlain() const;
    /// For one that lies deep in others, before anything is in it: its insets leave so much for the content.
    void KeepRoom(double least);

    // Margin, border and padding together.

    double GetLeftInset() const { return IsBare() ? 0 : style_->GetLeftInset(width_) * inset_share_; }
    double GetRightInset() const { return IsBare() ? 0 : style_->GetRightInset(width_) * inset_share_; }
    /// With the insets.
    double GetOuterWidth() const;

    /// Blocks and lines.
    void Add(const BoxPtr& child) { children_.push_back(child); }
    /// Its offsets count from this block, whatever it stands in.
    void AddPositioned(const PlacedObjectPtr& box) { positioned_.push_back(box); }
    bool HasPositioned() const { return !positioned_.empty(); }
    /// On the page where the block begins, which covers `area` there.
    void PassPositioned(const qv_rect& area, SPageArea& page);
    bool IsEmpty() const { return children_.empty(); }
    std::size_t GetCount() const { return children_.size(); }
    /// The last child, if it is one; null otherwise.
    CXHTMLLine* GetLastLine() const;

    /// What goes up and down the tree while places are given out.
    struct SFlow {
        /// The end of what stands there.
        double y = 0;
        /// The largest of the margins that meet here; the next line comes that much lower.
        double margin = 0;
        double float_bottom = 0;
    };
    /// Gives all lines and blocks their rectangles, from `x` and `flow.y` on.
    void Arrange(double x, SFlow& flow);
    /// Of its last line, from the top of the place context.
    double GetLastBaseline() const { return last_baseline_; }
    /// Without insets what its content needs.
    double GetExtent() const;
    /// Its own, or that of a block inside.
    bool HasPageBreak() const;
    /// Before `Arrange`, for regions that are as wide as their content: `width` is what there is room for now.
    void ShrinkTo(double width);

    /// Puts on the page what fits, the first time from the start, then from where it has stopped. `bottom` rises to the
    /// end of the last whole line.
    PlaceState Render(Content::CRichCollection& target, const qv_point& origin, SPageArea& page, double& bottom);

private:
    bool IsBare() const { return role_ == Role::Bare; }

    struct SEdge {
        double margin = 0, border = 0, padding = 0;
        /// Margins of the content stay inside.
        bool IsThick() const { return border > 0 || padding > 0; }
    };
    SEdge GetTopEdge() const;
    SEdge GetBottomEdge() const;
    /// Without insets. What is positioned in a block takes no room, and would stand on the text that follows.
    double GetPositionedHeight() const;
    void JoinMarkers();
    /// Where it begins, with its border; nothing when it shows nothing.
    std::optional<double> ArrangeChild(CBoxObject& child, double x, double width, SFlow& flow);
    PlaceState RenderChild(Content::CRichCollection& target, const qv_point& origin, SPageArea& page, double& bottom,
                           CBoxObject& child);
    PlaceState RenderBlock(Content::CRichCollection& target, const qv_point& origin, SPageArea& page, double& bottom,
                           CXHTMLBlock& block);

    StylePtr style_;
    AnchorPtr anchor_;
    std::vector<BoxPtr> children_;
    std::vector<PlacedObjectPtr> positioned_;
    /// The first child that isn't on a page yet.
    std::uint32_t next_ = 0;
    double width_;
    double last_baseline_ = 0;
    /// See `KeepRoom`.
    double inset_share_ = 1;
    Role role_;
    bool is_in_body_;
    /// See `GoOnIn`.
    bool goes_on_ = false, is_continued_ = false;
    /// For the new page that its style wants.
    bool has_waited_ = false;
};

} // namespace QV::XHTML
