/*
 * Settles the shared borders of a table in two stages. The constructor goes over the table, its
 * row groups, rows and cells once and keeps the greatest width met on each line of the grid.
 * `GetSegments` later decides which border shows on each piece of a line: `GetRowPiece` and
 * `GetColumnPiece` let the candidates compete through `CBorderSide::Resolve`, and `CLineCollector`
 * joins neighbouring pieces that look alike. The result is sorted so that stronger segments come
 * later and cover weaker ones where they cross.
 */
#include "html/tables/CollapseGrid.h"

#include <algorithm>

namespace QV::XHTML {

CCollapseGrid::CCollapseGrid(const CCellGrid& grid, const IStyle& table, const std::vector<const IStyle*>& groups,
                             const std::vector<const IStyle*>& rows, const std::vector<const IStyle*>& cells)
    : grid_(grid),
      table_(table),
      groups_(groups),
      rows_(rows),
      cells_(cells),
      column_lines_(grid.GetColumnCount() + 1),
      row_lines_(grid.GetRowCount() + 1)
{
    // The order of these calls doesn't matter, since `Widen` only ever raises a width. Rows may
    // lack a style, but each cell is dereferenced without a check, and cell n takes place n of the
    // grid.
    Widen(table, {0, 0, grid.GetColumnCount(), grid.GetRowCount()});
    WidenGroups();
    for (std::uint32_t row = 0; row < grid.GetRowCount(); ++row)
        if (rows_[row]) Widen(*rows_[row], {0, row, grid.GetColumnCount(), 1});
    for (std::size_t cell = 0; cell < cells_.size(); ++cell) Widen(*cells_[cell], grid.GetPlaces()[cell]);
}

void CCollapseGrid::WidenGroups()
{
    // Neighbouring rows with the same style pointer count as one group. With {A, A, null, B}, A
    // covers rows 0 and 1, row 2 is skipped and B covers row 3.
    for (std::uint32_t row = 0, end; row < groups_.size(); row = end) {
        for (end = row + 1; end < groups_.size() && groups_[end] == groups_[row];) ++end;
        if (groups_[row]) Widen(*groups_[row], {0, row, grid_.GetColumnCount(), end - row});
    }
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
    // A cell that spans both rows has no line inside it, so the borders of rows and groups don't
    // show there either.
    if (above == below && above != CCellGrid::NoCell) return {};
    CBorderSide side;
    // Among equals with the same source the first one stays, so the upper cell wins over the lower
    // one. Between different sources the order of calls doesn't settle ties, as `Resolve` compares
    // the source itself.
    if (above != CCellGrid::NoCell) side.Resolve({*cells_[above], Edge::Bottom, Source::Cell});
    if (below != CCellGrid::NoCell) side.Resolve({*cells_[below], Edge::Top, Source::Cell});
    if (line > 0 && rows_[line - 1]) side.Resolve({*rows_[line - 1], Edge::Bottom, Source::Row});
    if (line < last && rows_[line]) side.Resolve({*rows_[line], Edge::Top, Source::Row});
    const IStyle* group_above = line > 0 ? groups_[line - 1] : nullptr;
    const IStyle* group_below = line < last ? groups_[line] : nullptr;
    // Two rows of the same group, or two without any, have no group border between them.
    if (group_above != group_below) {
        if (group_above) side.Resolve({*group_above, Edge::Bottom, Source::RowGroup});
        if (group_below) side.Resolve({*group_below, Edge::Top, Source::RowGroup});
    }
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
    // Rows and groups reach across the whole grid, so their left and right borders compete only on
    // the outermost lines. `row` must be a real row, as it isn't checked.
    if (line == 0 && rows_[row]) side.Resolve({*rows_[row], Edge::Left, Source::Row});
    if (line == last && rows_[row]) side.Resolve({*rows_[row], Edge::Right, Source::Row});
    if (line == 0 && groups_[row]) side.Resolve({*groups_[row], Edge::Left, Source::RowGroup});
    if (line == last && groups_[row]) side.Resolve({*groups_[row], Edge::Right, Source::RowGroup});
    if (line == 0) side.Resolve({table_, Edge::Left, Source::Table});
    if (line == last) side.Resolve({table_, Edge::Right, Source::Table});
    return side;
}

namespace {

/// Pieces of one line, joined where they look alike.
class CLineCollector {
public:
    CLineCollector(bool is_vertical, double position) : is_vertical_(is_vertical), position_(position) {}

    /// From `start` to `end`, where lines across it are so wide.
    void Add(const CBorderSide& side, double start, double end, double width_at_start, double width_at_end)
    {
        // `is_open_` is tested first because `segments_` may still be empty. It also keeps equal
        // pieces on both sides of a gap apart.
        const bool goes_on = is_open_ && segments_.back().side.IsSame(side);
        is_open_ = side.IsVisible();
        if (!is_open_) return;
        // Corners belong to both lines that meet there, so that there is no gap.
        if (!goes_on) segments_.push_back({side, is_vertical_, start - width_at_start / 2, 0, position_});
        segments_.back().end = end + width_at_end / 2;
    }
    void MoveTo(std::vector<CBorderSegment>& target) const
    {
        target.insert(target.end(), segments_.begin(), segments_.end());
    }

private:
    std::vector<CBorderSegment> segments_;
    bool is_vertical_;
    double position_;
    bool is_open_ = false;
};

/// Of the pieces on both sides of each point of a line, the wider one.
std::vector<double> GetWidthsAtPoints(const std::vector<CBorderSide>& pieces)
{
    // There is one point more than there are pieces. Pieces 1, 3 and 2 wide give 1, 3, 3 and 2.
    std::vector<double> widths(pieces.size() + 1);
    for (std::size_t piece = 0; piece < pieces.size(); ++piece) {
        widths[piece] = std::max(widths[piece], pieces[piece].width);
        widths[piece + 1] = pieces[piece].width;
    }
    return widths;
}

} // namespace

std::vector<CBorderSegment> CCollapseGrid::GetSegments(std::uint32_t first, std::uint32_t end,
                                                       const SPlaces& places) const
{
    // `places.rows` needs one entry more than there are rows asked for, and `places.columns` one
    // more than there are columns. The outer lines are still settled against the rows just outside
    // the range.
    const std::uint32_t columns = grid_.GetColumnCount();
    std::vector<CLineCollector> verticals;
    for (std::uint32_t line = 0; line <= columns; ++line) verticals.emplace_back(true, places.columns[line]);
    std::vector<CBorderSegment> segments;
    // A table may have millions of places, so no more than the row above is kept: the lines between columns there, and
    // how wide the line above them is.
    std::vector<CBorderSide> above(columns + 1), below(columns + 1), pieces(columns);
    std::vector<double> widths_above;
    for (std::uint32_t line = first; line <= end; ++line) {
        for (std::uint32_t column = 0; column < columns; ++column) pieces[column] = GetRowPiece(line, column);
        // Row `line` lies below this line. Behind the last row asked for there is none, so empty
        // sides stand in and add no width to the corners.
        for (std::uint32_t column = 0; column <= columns; ++column)
            below[column] = line < end ? GetColumnPiece(column, line) : CBorderSide();
        const double place = places.rows[line - first];
        CLineCollector horizontal(false, place);
        const auto get_width = [&](std::uint32_t column) { return std::max(above[column].width, below[column].width); };
        for (std::uint32_t column = 0; column < columns; ++column)
            horizontal.Add(pieces[column], places.columns[column], places.columns[column + 1], get_width(column),
                           get_width(column + 1));
        horizontal.MoveTo(segments);

        std::vector<double> widths = GetWidthsAtPoints(pieces);
        // The row above can be added only now, because its vertical pieces need the width of the
        // horizontal line at their lower end, too. On the first line there is no such row, and
        // `widths_above` is still empty.
        for (std::uint32_t column = 0; line > first && column <= columns; ++column)
            verticals[column].Add(above[column], places.rows[line - first - 1], place, widths_above[column],
                                  widths[column]);
        widths_above = std::move(widths);
        above.swap(below);
    }
    for (const CLineCollector& vertical : verticals) vertical.MoveTo(segments);
    // Being stable, the sort keeps equally strong segments in the order they were collected:
    // horizontal ones from top to bottom, then vertical ones.
    std::ranges::stable_sort(segments,
                             [](const CBorderSegment& a, const CBorderSegment& b) { return a.side.IsWeaker(b.side); });
    return segments;
}

} // namespace QV::XHTML
