// Pours paragraphs and tables into columns, one after the other.
#pragma once

#include "ooxml/layout/ParagraphBuilder.h"
#include "ooxml/layout/TableBuilder.h"

namespace QV::OOXML {

/// Of a column, a header or a cell, in the space of its area.
struct CContent {
    struct SDrawing {
        std::shared_ptr<const Word::CDrawing> drawing;
        /// Of its upper left corner, on the page.
        qv_point place;
    };
    struct SBookmark {
        std::u16string name;
        qv_point place;
    };

    std::vector<RenderObjectPtr> objects;
    std::vector<SDrawing> drawings;
    /// Of paragraphs that take no room.
    std::vector<SBookmark> bookmarks;

    /// 0 when it is empty.
    double GetBottom() const { return objects.empty() ? 0 : objects.back()->GetBottom(); }
    void Paint(CDrawingContext& context, const qv_point& origin) const;
    /// Takes what ends below `height`, and moves it to the top. With `force` something stays, whatever it is.
    CContent SplitOff(double height, bool force);
};

enum class FlowResult { Placed = 0, NewPage = 1, NewColumn = 2 };

/// What doesn't fit waits for the next column.
class CBodyFlow {
public:
    /// The context must outlive it.
    explicit CBodyFlow(SLayoutContext& context) : context_(context) {}

    /// `keeps_space`: the space before the first paragraph counts, as at the start of a section.
    void BeginColumn(const qv_rect& column, bool keeps_space);
    CContent TakeContent() { return std::exchange(content_, {}); }

    bool IsFull() const { return area_.IsFull(); }
    bool HasPending() const { return paragraph_ || table_; }
    /// What waits comes first; see `Continue`.
    FlowResult Place(const Word::CEntity& entity);
    FlowResult Continue() { return paragraph_ ? ContinueParagraph() : ContinueTable(); }

private:
    FlowResult ContinueParagraph();
    FlowResult ContinueTable();
    /// Nothing stands in the column, so that something has to.
    bool IsColumnEmpty() const { return content_.objects.empty(); }
    void BeginBelowLast();
    std::shared_ptr<CTextBlock> AddBlock();
    void DropBlock();
    /// False when no line fits.
    bool AddLine(CTextBlock& block);

    SLayoutContext& context_;
    CLayoutArea area_;
    bool keeps_space_ = false;
    CContent content_;
    std::unique_ptr<CParagraphBuilder> paragraph_;
    std::unique_ptr<CTableBuilder> table_;
};

} // namespace QV::OOXML
