// Lays out tables row by row.
#pragma once

#include "ooxml/layout/LayoutContext.h"
#include "ooxml/layout/RenderObject.h"

namespace QV::OOXML {

struct CRenderTableRow;
struct CTableFrame;
struct STableHeads;

/// Keeps the rows that don't fit until the next page asks for them: a row is laid out once, as its lists count on.
class CTableBuilder {
public:
    /// `width`: of the column or the cell that the table stands in. `room`: how far its words may reach beyond that;
    /// wider tables become as wide as their column. The context must outlive the builder.
    CTableBuilder(std::shared_ptr<const Word::CTable> table, double width, double room, SLayoutContext& context);

    double GetTableWidth() const;
    /// From the left edge of its column.
    double GetIndent() const;
    /// Nothing is left.
    bool IsComplete() const { return next_ >= table_->rows.size(); }
    /// The rows that fit into the height; null when not even one does. Of a row that no column could hold as many lines
    /// as fit. With `force` something is always handed out, one line at least.
    RenderObjectPtr LayoutRows(double height, double column_height, bool force);
    /// The rows that stand above what comes next on each page. Null for none.
    std::shared_ptr<const STableHeads> GetHeads() const;

private:
    std::shared_ptr<const CRenderTableRow> BuildRow(std::size_t index);

    std::shared_ptr<const Word::CTable> table_;
    std::shared_ptr<const CTableFrame> frame_;
    SLayoutContext& context_;
    std::size_t next_ = 0;
    /// How many rows, from the first one on, are heads; and those of them that are laid out.
    std::size_t head_count_ = 0;
    std::vector<std::shared_ptr<const CRenderTableRow>> heads_;
    /// The next one, or what is left of it; null until somebody asks.
    std::shared_ptr<const CRenderTableRow> row_;
};

} // namespace QV::OOXML
