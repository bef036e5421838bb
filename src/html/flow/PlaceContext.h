// A region with a flow of its own: the content of a table cell, and so of the whole page; of what floats, is positioned
// or stands in a line as one block.
#pragma once

#include "html/flow/Block.h"
#include "html/flow/FlowBands.h"
#include "html/flow/LineBreaker.h"

#include <memory>
#include <vector>

namespace QV::XHTML {

class CEntity;

/// Filled once, from the start of its content to the end: fragments collect until `FlushLine` makes lines of them,
/// blocks open and close around these. `Finish` then says how large it is, and only then it goes to the pages.
///
/// While it is filled, it only has to know how far floats reach, so it guesses where lines will stand. `Finish` gives
/// them their places.
class CXHTMLPlaceContext final : public CPlacedObject {
public:
    /// `width` is what there is room for, margins included. Cells and the body have none of their own in it.
    CXHTMLPlaceContext(double width, const StylePtr& style, const ISmartPtr<CEntity>& element);
    ~CXHTMLPlaceContext() override;

    ObjectType GetObjectType() const override { return ObjectType::Context; }
    IStyle* GetStyle() const override { return style_.Get(); }
    /// What has opened it.
    const ISmartPtr<CEntity>& GetElement() const { return element_; }

    // Inline content

    void AddFragment(const FragmentPtr& fragment) { filling_->pending.push_back(fragment); }
    /// Makes lines of all that is pending; false when that was nothing to be seen. With `break_lines` they end where
    /// the room does.
    bool FlushLine(bool break_lines);
    /// An empty line, so high.
    void NewLine(double height);
    /// The marker of the list item that begins here: before the first line of its content, left of it when `outside`.
    void AddMarker(const FragmentPtr& marker, bool outside, double gap);
    /// A blank here would be the second one, or the first of a line, and isn't shown.
    bool SwallowsSpace() const;

    // Blocks

    void OpenBlock(const StylePtr& style, const AnchorPtr& anchor, CXHTMLBlock::Role role = CXHTMLBlock::Role::Plain);
    void CloseBlock();
    /// The innermost open block that positioned boxes count their places from; null when it is further outside.
    CXHTMLBlock* FindContainer() const;
    /// A horizontal rule, in a block of its own.
    void AddRule(const StylePtr& style);

    double GetAvailableWidth() const { return filling_->bands.GetLine().width; }
    double GetBlockWidth() const { return filling_->blocks.back()->GetWidth(); }
    IStyle& GetCurrentBlockStyle() const { return *filling_->blocks.back()->GetStyle(); }
    /// Nothing stands in the current block yet, so that its first line is indented.
    bool IsBlockStart() const { return filling_->is_block_start; }
    void ClearBlockStart() { filling_->is_block_start = false; }

    /// Takes over the blocks that are open in `before`, so that the content goes on in this context. False where that
    /// would be seen. `keeps_margin`: of the first block, which otherwise begins at the very top.
    bool GoOnFrom(const CXHTMLPlaceContext& before, bool keeps_margin);
    /// Between two lines with nothing beside them, once there is so much content.
    bool MayEnd(double height) const;
    /// Of what stands above on the same page, once that is finished: it meets the first margin here.
    void TakeMarginOf(const CXHTMLPlaceContext& above) { margin_above_ = above.end_margin_; }
    /// Something is to be seen in it.
    bool HasLines() const { return has_lines_; }
    /// Nothing comes any more: drops what only the filling needs. Tables may have many thousands of these, so cells
    /// with nothing but a text drop its lines, too, and make them again when they come to their page.
    void CloseFilling();
    /// Gives all of it a place. Answers the outer size, which the rectangle gets, too.
    qv_size Finish();

    // CPlacedObject

    /// Draws its own background and borders, too, as floats and positioned elements need them.
    PlaceState Place(Content::CRichCollection& target, const qv_point& origin, SPageArea& page) override;
    double GetBaseline() const override;
    /// How much of it the first page leaves out at the top.
    double GetSkippedTop() const { return keeps_margin_ ? 0 : root_->GetRect().y; }
    /// See `CXHTMLBlock`. For cells, too.
    void PassPositioned(const qv_rect& area, SPageArea& page)
    {
        if (root_) root_->PassPositioned(area, page);
    }
    /// For cells, whose table draws these. `bottom` rises to the end of the last line that was put on the page.
    PlaceState PlaceContent(Content::CRichCollection& target, const qv_point& origin, SPageArea& page, double& bottom);

private:
    void OpenFilling(bool is_body);
    void RestoreLines();
    CXHTMLBlock& GetBlock() const { return *filling_->blocks.back(); }
    double GetLineTop() const { return filling_->y + filling_->margin; }
    LinePtr OpenLine() const;
    void CloseLine(const LinePtr& line);
    void AddPieces(CXHTMLLine& line, const std::vector<CLineBreaker::SPiece>& pieces);

    /// What only the filling needs, with the guess where it stands.
    struct SFilling {
        explicit SFilling(const CFlowBands& room) : bands(room) {}

        /// The open ones, the root first.
        std::vector<CXHTMLBlock*> blocks;
        /// Blocks that were too deep to be opened.
        std::uint32_t ignored_blocks = 0;
        std::vector<FragmentPtr> pending;
        CFlowBands bands;
        double y = 0;
        double margin = 0;
        /// Of a list marker that the next line will have in front.
        double marker_width = 0;
        bool is_block_start = true;
        /// That `first_text_` has made.
        std::size_t first_lines = 0;
    };

    StylePtr style_;
    ISmartPtr<CEntity> element_;
    /// Null while there is only `first_text_`.
    BlockPtr root_;
    std::vector<FragmentPtr> first_text_;
    std::unique_ptr<SFilling> filling_;
    /// What there is room for: with margins, borders and paddings, and for the content alone.
    double full_width_, width_;
    double margin_above_ = 0;
    double end_margin_ = 0;
    /// It is as wide as its content, and has margins, borders and paddings.
    bool is_box_;
    bool has_lines_ = false;
    bool breaks_lines_ = false;
    bool keeps_margin_ = true;
};

using PlaceContextPtr = ISmartPtr<CXHTMLPlaceContext>;

} // namespace QV::XHTML
