// Tables on pages: row by row, and each cell line by line.
#include "content/objects/RichCollection.h"
#include "html/flow/Decoration.h"
#include "html/flow/Layouter.h"
#include "html/tables/Table.h"

#include <algorithm>

namespace QV::XHTML {

// What one call of Place needs for one page. It is made anew each time; what has to last until the
// next page, such as open_cells_, open_boxes_ and next_row_, is kept by the table.
struct CTable::SPageFill {
    Content::CRichCollection& target;
    SPageArea& page;
    /// As it was in front of the table.
    std::optional<double> cut;
    /// Of the table between its margins, below its captions.
    qv_point corner;
    /// Of the grid.
    qv_point origin;
    /// Among the objects of the page: below the content of the cells.
    std::uint32_t index;
    /// The first one that reaches onto this page.
    std::uint32_t first_row = 0;
    /// Their rows begin here.
    std::vector<CellPtr> new_cells{};
    /// Where lines of cells end.
    double lowest = 0;
    /// So much of the padding and the borders below the last content doesn't fit. Boxes get shorter then, or the next
    /// page would begin with empty frames.
    double squeeze = 0;

    /// Of the last row that is here.
    double GetEnd(const CTable& table) const
    {
        return std::min(origin.y + table.rows_[table.next_row_ - 1].GetBottom() - squeeze, page.GetBottom());
    }
};

// Works on one page at a time and goes on with the next until it returns Done; None means that
// nothing is placed yet. Captions come first, then cells left open by earlier pages, then new
// rows. Boxes follow at the end, because it isn't known before where the rows end, and go below
// the content by means of fill.index.
PlaceState CTable::Place(Content::CRichCollection& target, const qv_point& origin, SPageArea& page)
{
    if (is_body_) return PlaceBody(target, origin, page);
    qv_point corner = origin + GetRelativeOffset(*style_, available_) + qv_point(margins_.left, margins_.top);
    // The beginning of a table looks lost at the end of a page.
    constexpr double least_room = 30;
    const bool is_new = GetState() == PlaceState::None;
    // With the page ending at 800, a table of 200 at 780 waits, since 810 is too far down; one of
    // 15 ends at 795 and stays.
    if (is_new && page.MayWait(corner.y) &&
        corner.y + std::min(least_room, GetRect().height) > page.GetEnd() + GeometryTolerance) {
        page.EndAt(corner.y);
        return PlaceState::None;
    }
    if (!PlaceCaptions(target, corner, page)) return GetState();
    corner.y += caption_height_;
    SPageFill fill{.target = target,
                   .page = page,
                   .cut = page.cut,
                   .corner = corner,
                   .origin = corner + qv_point(frame_.left, frame_.top),
                   .index = target.GetCount(),
                   .first_row = next_row_};
    // The gap below the row counts as well, because a shared line may still reach onto the page
    // when the row itself has ended.
    const auto reaches_here = [&](std::uint32_t row) {
        return fill.origin.y + rows_[row].GetBottom() + GetRowGap(row + 1) > page.area.y + GeometryTolerance;
    };
    while (fill.first_row > 0 && reaches_here(fill.first_row - 1)) --fill.first_row;

    // These go before new rows, since where they stop decides where the page ends, and
    // PlaceNextRow compares with that end.
    std::erase_if(open_cells_, [&](SOpenCell& open) { return PlaceCell(open, fill); });
    EndPage(fill);
    while (next_row_ < rows_.size() && PlaceNextRow(fill)) ++next_row_;
    // Without captions the state stays as it was, so a new table can wait as a whole. With
    // captions it becomes Part, because these are already on a page.
    if (next_row_ == 0 && !rows_.empty()) {
        if (caption_count_) SetState(PlaceState::Part);
        return GetState();
    }
    if (!rows_.empty()) {
        // Comes before DrawLines, which needs the squeeze that is found here.
        DrawBoxes(fill);
        if (lines_) DrawLines(fill);
        DropRowsBefore(fill.first_row);
    }
    const bool is_finished = next_row_ == rows_.size() && open_cells_.empty() && open_boxes_.empty();
    if (!is_finished && !page.cut) page.EndAt(page.GetBottom());
    const bool has_boxes = !PlacePositioned(target, fill.origin, page);
    SetState(is_finished && !has_boxes ? PlaceState::Done : PlaceState::Part);
    return GetState();
}

/// False when there is more of them than fits.
bool CTable::PlaceCaptions(Content::CRichCollection& target, qv_point corner, SPageArea& page)
{
    for (std::uint32_t number = 0; number < caption_count_; ++number) {
        CTCell& caption = *cells_[number];
        const SInsets insets = GetCellInsets(caption);
        const double height = caption.GetContext()->GetRect().height + insets.top + insets.bottom;
        // Finished captions aren't placed again but still move the corner down, so that the next
        // one begins below them.
        if (caption.GetState() != PlaceState::Done) {
            double bottom = 0;
            const qv_point content = corner + qv_point(insets.left, insets.top);
            const PlaceState state = caption.GetContext()->PlaceContent(target, content, page, bottom);
            caption.SetState(state);
            if (state != PlaceState::None) SetState(PlaceState::Part);
            if (state != PlaceState::Done) return false;
        }
        corner.y += height;
    }
    return true;
}

/// False when it has to wait for the next page.
bool CTable::PlaceNextRow(SPageFill& fill)
{
    const SRow& row = rows_[next_row_];
    // The page is cut above a shared line, so that the line moves to the next page with its row.
    // Without shared lines it counts as 0.
    const double top = fill.origin.y + row.top, line = lines_ ? GetRowGap(next_row_) : 0;
    if (top >= fill.page.GetEnd() - GeometryTolerance) {
        fill.page.EndAt(top - line);
        return false;
    }
    std::vector<CellPtr> cells;
    std::vector<SOpenCell> unfinished;
    bool has_content = false, has_begun = false;
    const double lowest_before = fill.lowest;
    for (std::size_t number = next_cell_; number < cells_.size(); ++number) {
        const CellPtr& item = cells_[number];
        CTCell& cell = *item;
        // Relies on cells_ being ordered by first rows, and on next_cell_ lying behind the
        // captions, which have no place.
        if (cell.GetPlace()->row != next_row_) break;
        const bool is_empty = !cell.GetContext() || cell.GetContext()->GetRect().height <= 0;
        cells.push_back(item);
        SOpenCell open{item};
        if (!PlaceCell(open, fill)) unfinished.push_back(open);
        has_content |= !is_empty;
        has_begun |= !is_empty && cell.GetState() != PlaceState::None;
    }
    const bool may_wait = fill.page.MayWait(top - line);
    // A row goes to the next page as a whole if none of its content has begun, unless a cell from
    // above reaches into it or the page can't wait. Nothing has to be undone then, as the table's
    // own lists change further down.
    if (has_content && !has_begun && may_wait && lowest_before <= top) {
        fill.page.EndAt(top - line);
        return false;
    }
    next_cell_ += cells.size();
    fill.new_cells.insert(fill.new_cells.end(), cells.begin(), cells.end());
    open_cells_.insert(open_cells_.end(), unfinished.begin(), unfinished.end());
    EndPage(fill);
    return true;
}

/// What is left of a cell begins the next page, and so does everything below.
void CTable::EndPage(SPageFill& fill) const
{
    for (const SOpenCell& open : open_cells_) fill.page.EndAt(std::min(open.end, fill.page.GetBottom()));
}

/// From the corner of the grid.
qv_point CTable::GetContentCorner(const CTCell& cell) const
{
    const SCellPlace& place = *cell.GetPlace();
    const SInsets insets = GetCellInsets(cell);
    const double top = rows_[place.row].top, bottom = rows_[place.GetEndRow() - 1].GetBottom();
    const double room = bottom - top - insets.top - insets.bottom;
    // An offset of 10 under an inset of 5 puts the content 15 below the top of the row. A negative
    // offset counts as 0.
    const double shift = cell.GetStyle()->GetVerticalOffset(room, cell.GetContext()->GetRect().height);
    return GetRelativeOffset(*cell.GetStyle(), grid_width_) +
           qv_point(columns_[place.column].left + insets.left, top + insets.top + std::max(shift, 0.0));
}

/// True when all of its content is on pages.
bool CTable::PlaceCell(SOpenCell& open, SPageFill& fill)
{
    CTCell& cell = *open.cell;
    if (!cell.GetContext()) return true;
    qv_point corner = fill.origin + GetContentCorner(cell);
    // A cell at 700 that stops at 800 keeps 100 in open.next. If the next page begins at 50, the
    // corner goes to -50, so that what lies 100 below it begins at the top of that page.
    if (open.next) corner.y = fill.page.area.y - *open.next;
    // Each cell gets a page of its own with the end from before the table, so that a neighbour
    // that stops early doesn't cut it. Where it stopped goes back through open.end.
    SPageArea page{fill.page.area, fill.page.layouter, fill.cut, fill.page.container, fill.page.positioned};
    if (cell.GetStyle()->GetPosition() != Position::Static) {
        page.container = GetCellBox(cell);
        page.container.x += fill.origin.x;
        page.container.y += fill.origin.y;
    }
    const PlaceState state = cell.GetContext()->PlaceContent(fill.target, corner, page, fill.lowest);
    // Has to happen before the context is closed. None isn't stored, so a cell that has begun
    // doesn't look new again.
    if (state != PlaceState::None) cell.GetContext()->PassPositioned(page.container, page);
    if (state != PlaceState::None) cell.SetState(state);
    if (state == PlaceState::Done) cell.CloseContext();
    open.end = page.GetEnd();
    open.next = open.end - corner.y;
    return state == PlaceState::Done;
}

/// Rows that no page shows any more: pages need the memory. Lines that cells share ask for their styles.
void CTable::DropRowsBefore(std::uint32_t row)
{
    if (lines_) return;
    // Cells become null but keep their numbers, so next_cell_ stays right. The loop stops at the
    // first cell that reaches beyond the dropped rows, and a shorter one behind it waits too. Open
    // boxes have pointers of their own.
    while (first_cell_ < next_cell_ && cells_[first_cell_]->GetPlace()->GetEndRow() <= row)
        cells_[first_cell_++] = nullptr;
}

// Backgrounds and borders

void CTable::DrawBox(const SPageFill& fill, qv_rect box, const StylePtr& style, double end)
{
    if (!HasDecoration(*style, lines_ != nullptr, false)) return;
    const qv_rect& area = fill.page.area;
    const qv_rect shown(area.x, area.y, area.width, end - area.y);
    // Most columns of a very wide table stand beside the page.
    if (!box.Intersects(shown)) return;
    const std::uint32_t edges = ClipBoxToArea(box, shown);
    DrawBoxDecoration(fill.target, {box, style, fill.index, nullptr}, &fill.page.layouter, edges,
                      lines_ ? BorderPlace::None : BorderPlace::BelowContent);
}

/// Inside of its borders, or to the middles of the lines that it shares.
qv_rect CTable::GetCellBox(const CTCell& cell) const
{
    const SCellPlace& place = *cell.GetPlace();
    const double left = columns_[place.column].left, right = columns_[place.GetEndColumn() - 1].GetRight();
    const double top = rows_[place.row].top, bottom = rows_[place.GetEndRow() - 1].GetBottom();
    const IStyle& style = *cell.GetStyle();
    SInsets inner{style.GetBorderLeftWidth(), style.GetBorderTopWidth(), style.GetBorderRightWidth(),
                  style.GetBorderBottomWidth()};
    // The insets are negative here, so the box grows: a cell of 100 between lines of 2 becomes 102
    // wide and meets its neighbours in the middles of the lines.
    if (lines_)
        inner = {-GetColumnGap(place.column) / 2, -GetRowGap(place.row) / 2, -GetColumnGap(place.GetEndColumn()) / 2,
                 -GetRowGap(place.GetEndRow()) / 2};
    return {left + inner.left, top + inner.top, right - left - inner.left - inner.right,
            bottom - top - inner.top - inner.bottom};
}

void CTable::DrawBoxes(SPageFill& fill)
{
    const bool is_last = next_row_ == rows_.size();
    const SRow& last = rows_[next_row_ - 1];
    const double below = GetRowGap(next_row_) + (is_last ? frame_.bottom : 0);
    const double excess = fill.origin.y + last.GetBottom() + below - fill.page.GetBottom();
    // If 6 stand below the content of the last row and 4 below the row, an excess of 7 is squeezed
    // away, while one of 12 stays and the boxes go on to the next page. Open cells rule it out,
    // because their content goes on as well.
    if (open_cells_.empty() && excess > 0 && excess <= last.below + below) fill.squeeze = excess;

    const double end = fill.GetEnd(*this);
    // The list is emptied and filled again with the boxes that go on, so a tall cell gets its box
    // on later pages too.
    std::vector<CellPtr> cells = std::exchange(open_boxes_, {});
    cells.insert(cells.end(), fill.new_cells.begin(), fill.new_cells.end());
    for (const CellPtr& cell : cells) {
        qv_rect box = GetCellBox(*cell);
        const qv_point place = fill.origin + GetRelativeOffset(*cell->GetStyle(), grid_width_);
        box.x += place.x;
        box.y += place.y;
        const std::uint32_t end_row = cell->GetPlace()->GetEndRow();
        if (end_row == next_row_) box.height -= fill.squeeze;
        if (end_row > next_row_ || box.GetMaxY() > fill.page.GetBottom() + GeometryTolerance)
            open_boxes_.push_back(cell);
        DrawBox(fill, box, cell->GetStylePtr(), end_row > next_row_ ? end : fill.page.GetBottom());
    }
    // It lies below those of its cells.
    const double border = lines_ ? GetColumnGap(0) / 2 : style_->GetBorderLeftWidth();
    const double border_top = lines_ ? GetRowGap(0) / 2 : style_->GetBorderTopWidth();
    const double border_right = lines_ ? GetColumnGap(grid_.GetColumnCount()) / 2 : style_->GetBorderRightWidth();
    const double border_bottom = lines_ ? GetRowGap(grid_.GetRowCount()) / 2 : style_->GetBorderBottomWidth();
    const qv_rect box(fill.corner.x + border, fill.corner.y + border_top,
                      frame_.left + grid_width_ + frame_.right - border - border_right,
                      frame_.top + grid_height_ + frame_.bottom - border_top - border_bottom - fill.squeeze);
    // It goes to the same index as the boxes of the cells, but later, so it slips in below them.
    DrawBox(fill, box, style_, is_last ? fill.page.GetBottom() : std::min(end + below, fill.page.GetBottom()));
}

void CTable::DrawLines(const SPageFill& fill)
{
    CCollapseGrid::SPlaces places;
    for (std::uint32_t line = 0; line <= grid_.GetColumnCount(); ++line) {
        // Behind the last column stands grid_width_, which includes the last gap, so half a gap
        // back is the middle of the line, as with the others.
        const double left = line < columns_.size() ? columns_[line].left : grid_width_;
        places.columns.push_back(fill.origin.x + left - GetColumnGap(line) / 2);
    }
    for (std::uint32_t line = fill.first_row; line <= next_row_; ++line) {
        const double top = line < rows_.size() ? rows_[line].top : grid_height_;
        places.rows.push_back(fill.origin.y + top - GetRowGap(line) / 2);
    }
    places.rows.back() -= fill.squeeze;

    const double top = fill.page.area.y, bottom = fill.page.GetBottom();
    for (CBorderSegment& segment : lines_->GetSegments(fill.first_row, next_row_, places)) {
        if (segment.GetRect().x > fill.page.area.GetMaxX()) continue;
        if (segment.is_vertical) {
            segment.start = std::max(segment.start, top);
            segment.end = std::min(segment.end, bottom);
            if (segment.start >= segment.end) continue;
        } else if (segment.position < top || segment.position > bottom) {
            continue;
        }
        segment.Draw(fill.target);
    }
}

// The page itself

PlaceState CTable::PlaceBody(Content::CRichCollection& target, const qv_point& origin, SPageArea& page)
{
    // Taken before any content, so that the background can go below it. Whether the page is new
    // has to be asked before that too.
    const std::uint32_t index = target.GetCount();
    const bool is_new_page = !page.layouter.PageHasContent();
    const qv_point corner(origin.x + margins_.left + frame_.left, origin.y + margins_.top + frame_.top);
    CTCell& cell = *cells_.front();
    double lowest = 0;
    std::vector<SPositioned> met;
    // Boxes that the content meets are collected here. The list ends with this method, so
    // PlaceMetBoxes moves them to met_boxes_ before that.
    page.positioned = &met;
    page.container = qv_rect(corner, qv_size(grid_width_, grid_height_));
    const PlaceState state =
        cell.GetContext() ? cell.GetContext()->PlaceContent(target, corner, page, lowest) : PlaceState::Done;
    if (state == PlaceState::Done) cell.CloseContext();

    // Its background is that of the page.
    if (is_new_page && HasDecoration(*style_, true, false))
        DrawBoxDecoration(target, {page.area, style_, index, nullptr}, &page.layouter, 0, BorderPlace::None);
    const bool has_own_boxes = !PlacePositioned(target, corner, page);
    // PlaceMetBoxes stands first in the condition, or it would be skipped whenever boxes of the
    // table itself are left.
    const bool has_boxes = !PlaceMetBoxes(target, corner, page) || has_own_boxes;
    SetState(state == PlaceState::Done && !has_boxes ? PlaceState::Done : PlaceState::Part);
    return GetState();
}

/// False when some are left for the next page.
bool CTable::PlaceMetBoxes(Content::CRichCollection& target, const qv_point& corner, SPageArea& page)
{
    const qv_rect& area = page.area;
    const auto take = [&] {
        for (SPositioned& met : std::exchange(*page.positioned, {})) {
            // What is partly on the page only leaves it at its end. What stands elsewhere isn't meant to be seen.
            const qv_size size = met.box->GetRect().GetSize();
            qv_point& place = met.place;
            if (place.x < area.GetMaxX() && place.x + size.width > area.x && place.y + size.height > area.y) {
                // On a page from 0 to 500 a box of 100 at 450 moves to 400. One wider than the
                // page begins at its left edge.
                place.x = std::max(std::min(place.x, area.GetMaxX() - size.width), area.x);
                place.y = std::max(place.y, area.y);
            }
            met_boxes_.push_back({met.box, place - corner});
        }
    };
    take();
    std::vector<SPositioned> left;
    // They may have others inside.
    for (std::size_t index = 0; index < met_boxes_.size(); ++index, take()) {
        const SPositioned next = met_boxes_[index];
        if (next.box->Place(target, corner + next.place, page) != PlaceState::Done) left.push_back(next);
    }
    met_boxes_ = std::move(left);
    return met_boxes_.empty();
}

/// False when some are left for the next page.
bool CTable::PlacePositioned(Content::CRichCollection& target, const qv_point& origin, SPageArea& page)
{
    std::erase_if(positioned_, [&](const PlaceContextPtr& box) {
        const IStyle& style = *box->GetStyle();
        const qv_size size = box->GetRect().GetSize();
        const std::optional<double> left = style.GetLeft(grid_width_), right = style.GetRight(grid_width_);
        const std::optional<double> top = style.GetTop(page.area.height), bottom = style.GetBottom(page.area.height);
        // Left wins over right and top over bottom; without either the offset is 0. In a grid of
        // 400 a box of 100 with a right distance of 20 begins at 280. Measured from the bottom, it
        // doesn't go above the grid.
        const qv_point offset(left    ? *left
                              : right ? grid_width_ - size.width - *right
                                      : 0,
                              top      ? *top
                              : bottom ? std::max(grid_height_ - size.height - *bottom, 0.0)
                                       : 0);
        return box->Place(target, origin + offset, page) == PlaceState::Done;
    });
    return positioned_.empty();
}

} // namespace QV::XHTML
