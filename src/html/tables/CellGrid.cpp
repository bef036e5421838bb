/*
 * Lays the cells of a table on a grid, row by row. `reaches_` holds for each column the cell that
 * still covers it and for how many rows, which `AddCell` sets and `EndRow` counts down. `AddRow`
 * must come before the first `AddCell`, and `Mirror` after `Finish`, since it needs places that
 * lie within the columns.
 */
#include "html/tables/CellGrid.h"

#include <algorithm>

namespace QV::XHTML {

void CCellGrid::FillFromAbove(std::vector<std::uint32_t>& row)
{
    while (row.size() < reaches_.size() && reaches_[row.size()].rows > 0) row.push_back(reaches_[row.size()].cell);
}

void CCellGrid::AddRow()
{
    EndRow();
    rows_.emplace_back();
}

// If columns 0 and 2 are covered from above, a cell that wants 3 columns begins at 1 and gets just
// that one.
void CCellGrid::AddCell(std::uint32_t columns, std::uint32_t rows)
{
    std::vector<std::uint32_t>& row = rows_.back();
    FillFromAbove(row);
    SCellPlace place{std::uint32_t(row.size()), GetRowCount() - 1, 0, std::clamp(rows, 1u, Limits::RowSpan)};
    const std::uint32_t cell = std::uint32_t(places_.size());
    columns = std::clamp(columns, 1u, Limits::ColumnSpan);
    // Paid before anything grows, so that a budget that runs out stops wide spans early.
    budget_.Take(columns);
    if (reaches_.size() < row.size() + columns) reaches_.resize(row.size() + columns);
    // It ends where another cell reaches down.
    for (; place.columns < columns && reaches_[row.size()].rows == 0; ++place.columns) {
        reaches_[row.size()] = {cell, place.rows};
        row.push_back(cell);
    }
    places_.push_back(place);
    // Only the column where a cell begins counts: a lone cell that spans 5 makes a table of one
    // column.
    column_count_ = std::max(column_count_, place.column + 1);
}

void CCellGrid::EndRow()
{
    if (rows_.empty()) return;
    std::vector<std::uint32_t>& row = rows_.back();
    budget_.Take(reaches_.size());
    for (std::size_t column = 0; column < reaches_.size(); ++column) {
        SReach& reach = reaches_[column];
        if (reach.rows == 0) continue;
        // The row ended before a column that is covered from above, so gaps fill the space
        // between.
        if (column >= row.size()) {
            row.resize(column, NoCell);
            row.push_back(reach.cell);
        }
        --reach.rows;
    }
}

void CCellGrid::EndRowGroup()
{
    if (rows_.empty()) return;
    // The last row itself is closed by the next one, or by the end.
    for (SReach& reach : reaches_) reach.rows = std::min(reach.rows, 1u);
}

void CCellGrid::Finish()
{
    EndRow();
    reaches_.clear();
    for (SCellPlace& place : places_) {
        // Can't go below zero, because `AddCell` keeps the count above the first column of each
        // cell.
        place.columns = std::min(place.columns, column_count_ - place.column);
        place.rows = std::min(place.rows, GetRowCount() - place.row);
    }
}

void CCellGrid::Mirror()
{
    for (std::vector<std::uint32_t>& row : rows_) {
        // Rows must be equally long first, or reversing would shift the short ones.
        row.resize(column_count_, NoCell);
        std::ranges::reverse(row);
    }
    // Of 4 columns, a cell over the first 3 moves to column 1.
    for (SCellPlace& place : places_) place.column = column_count_ - place.GetEndColumn();
}

std::uint32_t CCellGrid::GetCell(std::uint32_t column, std::uint32_t row) const
{
    if (row >= rows_.size() || column >= column_count_ || column >= rows_[row].size()) return NoCell;
    return rows_[row][column];
}

} // namespace QV::XHTML
