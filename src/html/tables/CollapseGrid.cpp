#include "html/tables/CollapseGrid.h"

#include <algorithm>

namespace QV::XHTML {

CCollapseGrid::CCollapseGrid(const CCellGrid& grid, const IStyle& table, const std::vector<const IStyle*>& rows,
                             const std::vector<const IStyle*>& cells)
    : grid_(grid),
      table_(table),
      rows_(rows),
      cells_(cells),
      column_lines_(grid.GetColumnCount() + 1),
      row_lines_(grid.GetRowCount() + 1)
{
    Widen(table, {0, 0, grid.GetColumnCount(), grid.GetRowCount()});
    for (std::uint32_t row = 0; row < grid.GetRowCount(); ++row)
        if (rows_[row]) Widen(*rows_[row], {0, row, grid.GetColumnCount(), 1});
    for (std::size_t cell = 0; cell < cells_.size(); ++cell) Widen(*cells_[cell], grid.GetPlaces()[cell]);
}

void CCollapseGrid::Widen(const IStyle& style, const SCellPlace& place)
{
    const auto widen = [](double& line, double width) { line = std::max(line, width); };
    widen(column_lines_[place.column], style.GetBorderLeftWidth());
    widen(column_lines_[place.GetEndColumn()], style.GetBorderRightWidth());
    widen(row_lines_[place.row], style.GetBorderTopWidth());
    widen(row_lines_[place.GetEndRow()], style.GetBorderBottomWidth());
}

/// What is to be seen between two cells above each other.
CBorderSide CCollapseGrid::GetRowPiece(std::uint32_t line, std::uint32_t column) const
{
    const std::uint32_t last = grid_.GetRowCount();
    const std::uint32_t above = line > 0 ? grid_.GetCell(column, line - 1) : CCellGrid::NoCell;
    const std::uint32_t below = grid_.GetCell(column, line);
    if (above == below && above != CCellGrid::NoCell) return {};
    CBorderSide side;
    if (above != CCellGrid::NoCell) side.Resolve({*cells_[above], Edge::Bottom, Source::Cell});
    if (below != CCellGrid::NoCell) side.Resolve({*cells_[below], Edge::Top, Source::Cell});
    if (line > 0 && rows_[line - 1]) side.Resolve({*rows_[line - 1], Edge::Bottom, Source::Row});
    if (line < last && rows_[line]) side.Resolve({*rows_[line], Edge::Top, Source::Row});
    if (line == 0) side.Resolve({table_, Edge::Top, Source::Table});
    if (line == last) side.Resolve({table_, Edge::Bottom, Source::Table});
    return side;
}

/// What is to be seen between two cells beside each other.
CBorderSide CCollapseGrid::GetColumnPiece(std::uint32_t line, std::uint32_t row) const
{
    const std::uint32_t last = grid_.GetColumnCount();
    const std::uint32_t left = line > 0 ? grid_.GetCell(line - 1, row) : CCellGrid::NoCell;
    const std::uint32_t right = grid_.GetCell(line, row);
    if (left == right && left != CCellGrid::NoCell) return {};
    CBorderSide side;
    if (left != CCellGrid::NoCell) side.Resolve({*cells_[left], Edge::Right, Source::Cell});
    if (right != CCellGrid::NoCell) side.Resolve({*cells_[right], Edge::Left, Source::Cell});
    if (line == 0 && rows_[row]) side.Resolve({*rows_[row], Edge::Left, Source::Row});
    if (line == last && rows_[row]) side.Resolve({*rows_[row], Edge::Right, Source::Row});
    if (line == 0) side.Resolve({table_, Edge::Left, Source::Table});
    if (line == last) side.Resolve({table_, Edge::Right, Source::Table});
    return side;
}

namespace {

/// Pieces of one line, joined where they look alike.
class CLineCollector {
public:
    CLineCollector(std::vector<CBorderSegment>& segments, bool is_vertical, double position)
        : segments_(segments),
          is_vertical_(is_vertical),
          position_(position)
    {}

    /// From `start` to `end`, where lines across it are so wide.
    void Add(const CBorderSide& side, double start, double end, double width_at_start, double width_at_end)
    {
        const bool goes_on = is_open_ && segments_.back().side.IsSame(side);
        is_open_ = side.IsVisible();
        if (!is_open_) return;
        // Corners belong to both lines that meet there, so that there is no gap.
        if (!goes_on) segments_.push_back({side, is_vertical_, start - width_at_start / 2, 0, position_});
        segments_.back().end = end + width_at_end / 2;
    }

private:
    std::vector<CBorderSegment>& segments_;
    bool is_vertical_;
    double position_;
    bool is_open_ = false;
};

} // namespace

std::vector<CBorderSegment> CCollapseGrid::GetSegments(std::uint32_t first, std::uint32_t end,
                                                       const SPlaces& places) const
{
    const std::uint32_t columns = grid_.GetColumnCount();
    // Each piece once, with those that begin and end around it.
    std::vector<std::vector<CBorderSide>> row_pieces, column_pieces;
    for (std::uint32_t line = first; line <= end; ++line) {
        row_pieces.emplace_back();
        for (std::uint32_t column = 0; column < columns; ++column)
            row_pieces.back().push_back(GetRowPiece(line, column));
    }
    for (std::uint32_t row = first; row < end; ++row) {
        column_pieces.emplace_back();
        for (std::uint32_t line = 0; line <= columns; ++line) column_pieces.back().push_back(GetColumnPiece(line, row));
    }
    const auto get_row_width = [&](std::uint32_t line, std::uint32_t column) {
        double width = 0;
        if (column > 0) width = row_pieces[line - first][column - 1].width;
        if (column < columns) width = std::max(width, row_pieces[line - first][column].width);
        return width;
    };
    const auto get_column_width = [&](std::uint32_t line, std::uint32_t column) {
        double width = 0;
        if (line > first) width = column_pieces[line - first - 1][column].width;
        if (line < end) width = std::max(width, column_pieces[line - first][column].width);
        return width;
    };

    std::vector<CBorderSegment> segments;
    for (std::uint32_t line = first; line <= end; ++line) {
        CLineCollector collector(segments, false, places.rows[line - first]);
        for (std::uint32_t column = 0; column < columns; ++column)
            collector.Add(row_pieces[line - first][column], places.columns[column], places.columns[column + 1],
                          get_column_width(line, column), get_column_width(line, column + 1));
    }
    for (std::uint32_t line = 0; line <= columns; ++line) {
        CLineCollector collector(segments, true, places.columns[line]);
        for (std::uint32_t row = first; row < end; ++row)
            collector.Add(column_pieces[row - first][line], places.rows[row - first], places.rows[row - first + 1],
                          get_row_width(row, line), get_row_width(row + 1, line));
    }
    std::ranges::stable_sort(segments,
                             [](const CBorderSegment& a, const CBorderSegment& b) { return a.side.IsWeaker(b.side); });
    return segments;
}

} // namespace QV::XHTML
