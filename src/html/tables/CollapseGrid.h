// The lines of a table whose cells share their borders.
#pragma once

#include "html/style/Style.h"
#include "html/tables/CellGrid.h"
#include "html/tables/CollapsedBorder.h"

#include <vector>

namespace QV::XHTML {

/// Knows how wide each line of the grid is, and which border is to be seen on each piece of it. Line 0 lies before the
/// first column or row; each line is as wide as the widest border that touches it.
class CCollapseGrid {
public:
    /// All of these must outlive it. `groups` has that of each row, and `cells` are in the order of the grid; rows may
    /// have no style, and no group.
    CCollapseGrid(const CCellGrid& grid, const IStyle& table, const std::vector<const IStyle*>& groups,
                  const std::vector<const IStyle*>& rows, const std::vector<const IStyle*>& cells);

    double GetColumnLine(std::uint32_t line) const { return column_lines_[line]; }
    double GetRowLine(std::uint32_t line) const { return row_lines_[line]; }

    /// Where the middles of the lines lie.
    struct SPlaces {
        std::vector<double> columns;
        /// From the first row asked for on.
        std::vector<double> rows;
    };
    /// All that is to be seen around the rows from `first` up to `end`, the weakest first.
    std::vector<CBorderSegment> GetSegments(std::uint32_t first, std::uint32_t end, const SPlaces& places) const;

private:
    using Source = CBorderSide::Source;

    void WidenGroups();
    void Widen(const IStyle& style, const SCellPlace& place);
    CBorderSide GetRowPiece(std::uint32_t line, std::uint32_t column) const;
    CBorderSide GetColumnPiece(std::uint32_t line, std::uint32_t row) const;

    const CCellGrid& grid_;
    const IStyle& table_;
    std::vector<const IStyle*> groups_;
    std::vector<const IStyle*> rows_;
    std::vector<const IStyle*> cells_;
    std::vector<double> column_lines_;
    std::vector<double> row_lines_;
};

} // namespace QV::XHTML
