// Which cell covers which place of a table.
#pragma once

#include "base/Guards.h"
#include "html/Limits.h"

#include <vector>

namespace QV::XHTML {

/// The first of the columns and rows that a cell covers, and how many these are.
struct SCellPlace {
    std::uint32_t column = 0, row = 0;
    std::uint32_t columns = 1, rows = 1;

    std::uint32_t GetEndColumn() const { return column + columns; }
    std::uint32_t GetEndRow() const { return row + rows; }
    bool operator==(const SCellPlace&) const = default;
};

/// Filled row by row, then closed by `Finish`. Cells get numbers from 0 on, in the order in which they come; they never
/// lie on each other.
class CCellGrid {
public:
    static constexpr std::uint32_t NoCell = 0xFFFFFFFF;

    /// All tables of a document share the places that they may fill.
    explicit CCellGrid(CStepBudget& places) : budget_(places) {}

    void AddRow();
    /// Into the last row, behind what stands there and what reaches down from above. Code 0x4005 for tables whose spans
    /// would fill the memory.
    void AddCell(std::uint32_t columns, std::uint32_t rows);
    /// Nothing reaches further down.
    void EndRowGroup();
    /// Cuts off what reaches beyond the last row, and columns where no cell begins at the right edge.
    void Finish();

    /// The first column becomes the last one.
    void Mirror();

    std::uint32_t GetRowCount() const { return std::uint32_t(rows_.size()); }
    /// Of the widest row.
    std::uint32_t GetColumnCount() const { return column_count_; }
    const std::vector<SCellPlace>& GetPlaces() const { return places_; }
    /// `NoCell` for gaps, and outside of the grid.
    std::uint32_t GetCell(std::uint32_t column, std::uint32_t row) const;

private:
    /// A cell that reaches down into the rows to come.
    struct SReach {
        std::uint32_t cell = NoCell;
        std::uint32_t rows = 0;
    };

    void FillFromAbove(std::vector<std::uint32_t>& row);
    void EndRow();

    std::vector<std::vector<std::uint32_t>> rows_;
    std::vector<SCellPlace> places_;
    /// By column.
    std::vector<SReach> reaches_;
    std::uint32_t column_count_ = 0;
    CStepBudget& budget_;
};

} // namespace QV::XHTML
