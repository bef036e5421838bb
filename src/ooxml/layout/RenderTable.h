// Tables as they stand on a page.
#pragma once

#include "ooxml/layout/ColumnContent.h"

namespace QV::OOXML {

/// Nothing for a cell that shows what is below it.
std::optional<SHexColor> GetCellFill(const Word::CTableCellProperties& cell, const Word::CTableProperties& table);

struct CRenderTableCell {
    Word::CTableCellProperties properties;
    Word::SEdges margins;
    /// Columns of the grid.
    std::uint32_t column = 0, span = 1;
    /// From the corner inside the margins.
    CColumnContent content;
};

struct CRenderTableRow {
    std::vector<CRenderTableCell> cells;
    /// Room for the line above.
    double top_rule = 0;
    /// Of the contents, with their margins.
    double content_height = 0;
    /// What the file asks for at least.
    double least_height = 0;

    double GetHeight() const { return std::max(top_rule + content_height, least_height); }
    /// Null for a column that no cell covers.
    const CRenderTableCell* FindCell(std::uint32_t column) const;
    void Measure();
};
using RowPtr = std::shared_ptr<const CRenderTableRow>;

/// Never changes; all pieces of a table share it.
struct CTableFrame {
    Word::CTableProperties properties;
    /// Where the columns of the grid begin, and the end of the last one.
    std::vector<double> edges;

    double GetWidth() const { return edges.back(); }
    /// From the left side of the table.
    double GetPlace(std::uint32_t edge) const
    {
        return properties.right_to_left.value_or(false) ? GetWidth() - edges[edge] : edges[edge];
    }
    double GetSpanWidth(std::uint32_t column, std::uint32_t span) const { return edges[column + span] - edges[column]; }
};

/// Some rows of a table, or all.
class CRenderTable final : public CRenderObject {
public:
    CRenderTable(std::shared_ptr<const CTableFrame> frame, std::vector<RowPtr> rows);

    double GetHeight() const override { return height_; }
    void Paint(CDrawingContext& context, const qv_point& origin) const override;
    SParts Split(double height, bool force, bool cuts_rows) const override;
    /// Room for the line below the last row. Rows that follow at once have the same line above them.
    double GetBottomRule() const { return bottom_rule_; }

private:
    void PaintCells(CDrawingContext& context, const qv_point& origin, const CRenderTableRow& row) const;
    void PaintBorders(CDrawingContext& context, const qv_point& origin) const;
    BorderPtr GetHorizontalBorder(std::size_t edge, std::uint32_t column) const;
    BorderPtr GetVerticalBorder(const CRenderTableRow& row, std::uint32_t edge) const;

    std::shared_ptr<const CTableFrame> frame_;
    std::vector<RowPtr> rows_;
    double height_ = 0, bottom_rule_ = 0;
};

/// Rows that stand above the others on each page.
struct STableHeads {
    CRenderTable rows;
    std::uint64_t cost;
};

/// The same row at the top of a page, where the table's own border takes room.
RowPtr PutFirst(RowPtr row, const Word::CTableProperties& table);

/// What fits above a height, and the rest; either may be null. Something of each cell has to fit, unless `force` asks
/// for anything at all.
std::pair<RowPtr, RowPtr> SplitRow(const CRenderTableRow& row, double height, bool force);

} // namespace QV::OOXML
