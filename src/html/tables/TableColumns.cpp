// Widths of columns, heights of rows.
#include "html/source/Entity.h"
#include "html/tables/ColumnWidths.h"
#include "html/tables/Table.h"

#include <algorithm>
#include <numeric>

namespace QV::XHTML {

// Line n lies in front of column n, and the one numbered like the column count lies behind the
// last column, so three columns have four gaps.
double CTable::GetColumnGap(std::uint32_t line) const
{
    if (is_body_) return 0;
    return lines_ ? lines_->GetColumnLine(line) : style_->GetHorizontalSpacing();
}

double CTable::GetRowGap(std::uint32_t line) const
{
    if (is_body_) return 0;
    return lines_ ? lines_->GetRowLine(line) : style_->GetVerticalSpacing();
}

// Captions have no place in the grid, so their margins count as well. Cells in the grid get
// padding and borders, but with shared lines just the padding, because the gaps already hold the
// lines. Percentages refer to available_, so LayoutColumns has to set that before it asks for
// insets.
CTable::SInsets CTable::GetCellInsets(const CTCell& cell) const
{
    if (is_body_) return {};
    const IStyle& style = *cell.GetStyle();
    if (!cell.GetPlace())
        return {style.GetLeftInset(available_), style.GetTopInset(available_), style.GetRightInset(available_),
                style.GetBottomInset(available_)};
    SInsets insets{style.GetPaddingLeft(available_), style.GetPaddingTop(available_), style.GetPaddingRight(available_),
                   style.GetPaddingBottom(available_)};
    if (lines_) return insets;
    insets.left += style.GetBorderLeftWidth();
    insets.top += style.GetBorderTopWidth();
    insets.right += style.GetBorderRightWidth();
    insets.bottom += style.GetBorderBottomWidth();
    return insets;
}

// The lists of groups and rows get one entry for each row, while cells leaves out the captions,
// which stand in front in cells_. The pointers are borrowed, so the cells have to live as long as
// lines_.
void CTable::MakeLines()
{
    std::vector<const IStyle*> groups, rows, cells;
    for (const SRow& row : rows_) {
        groups.push_back(row.group.Get());
        rows.push_back(row.style.Get());
    }
    for (std::size_t cell = caption_count_; cell < cells_.size(); ++cell) cells.push_back(cells_[cell]->GetStyle());
    lines_ = std::make_unique<CCollapseGrid>(grid_, *style_, groups, rows, cells);
}

void CTable::LayoutColumns(double width, const PictureMeasure& measure_picture)
{
    // The only column of a page is as wide as that; its pictures can wait.
    if (!is_body_)
        for (const CellPtr& cell : cells_) cell->Measure(measure_picture);
    available_ = width;
    margins_ = {style_->GetMarginLeft(width), style_->GetMarginTop(width), style_->GetMarginRight(width),
                style_->GetMarginBottom(width)};
    // These insets include the margins, so taking those away leaves borders and padding. With
    // shared lines frame_ stays as it is.
    if (!lines_)
        frame_ = {style_->GetLeftInset(width) - margins_.left, style_->GetTopInset(width) - margins_.top,
                  style_->GetRightInset(width) - margins_.right, style_->GetBottomInset(width) - margins_.bottom};
    TakeColumnInsets();

    // Three columns with gaps of 2 and insets of 1 on both sides lose 4 * 2 + 3 * 2 = 14 here,
    // besides the frame.
    double around = frame_.left + frame_.right + GetColumnGap(grid_.GetColumnCount());
    for (std::uint32_t column = 0; column < columns_.size(); ++column)
        around += GetColumnGap(column) + columns_[column].before + columns_[column].behind;
    const std::vector<SColumnWish> wishes = GetWishes();
    double room = width - margins_.left - margins_.right - around;
    const double wanted = is_body_ ? 0 : style_->GetWidth(width);
    if (wanted > 0) {
        // Wider than asked for, if words need it, but never than there is room for.
        double words = 0;
        for (const SColumnWish& wish : wishes) words += wish.needs.word;
        // The width asked for includes frame, gaps and insets, so these come off first. With 300
        // wanted, 20 around and words of 320, the columns share 320 if there is room for 500, but
        // 310 if there is room for just 310.
        room = std::min(std::max(wanted - around, words), room);
    }
    const std::vector<double> widths = ShareWidth(wishes, room, style_->IsTableLayoutAuto(), is_body_ || wanted > 0);

    grid_width_ = 0;
    for (std::uint32_t column = 0; column < columns_.size(); ++column) {
        columns_[column].width = widths[column];
        columns_[column].left = grid_width_ + GetColumnGap(column);
        grid_width_ = columns_[column].GetRight();
    }
    grid_width_ += GetColumnGap(grid_.GetColumnCount());
}

void CTable::TakeColumnInsets()
{
    for (const CellPtr& cell : cells_) {
        if (!cell->GetPlace()) continue;
        const SInsets insets = GetCellInsets(*cell);
        // A cell over several columns gives its left inset to the first and its right one to the
        // last. Each side keeps the largest inset it meets.
        SColumn &first = columns_[cell->GetPlace()->column], &last = columns_[cell->GetPlace()->GetEndColumn() - 1];
        first.before = std::max(first.before, insets.left);
        last.behind = std::max(last.behind, insets.right);
    }
}

// Goes over the cells twice. The first pass takes what cells in a single column need and a share
// of the characters of wider ones. The second raises columns that are too narrow for a word across
// them, so it depends on the results of the first.
std::vector<SColumnWish> CTable::GetWishes() const
{
    std::vector<SColumnWish> wishes(columns_.size());
    for (const CellPtr& cell : cells_) {
        if (!cell->GetPlace()) continue;
        const SCellPlace& place = *cell->GetPlace();
        SCellNeeds needs = cell->GetNeeds();
        // The division drops the remainder but leaves at least one: 10 characters over 4 columns
        // count as 2 in each, 3 characters as 1.
        if (needs.characters > 0) needs.characters = std::max(needs.characters / place.columns, 1u);
        if (place.columns > 1) needs.short_text = needs.word = needs.box = 0;
        for (std::uint32_t column = place.column; column < place.GetEndColumn(); ++column)
            wishes[column].needs.Add(needs);
        if (place.columns > 1 || is_body_) continue;
        SColumnWish& wish = wishes[place.column];
        wish.width = std::max(wish.width, cell->GetStyle()->GetWidth(0));
        wish.fraction = std::max(wish.fraction, cell->GetStyle()->GetWidthFraction());
        // Nobody shall overlook an empty one.
        if (wish.width <= 0) wish.needs.word = std::max(wish.needs.word, LeastColumnWidth);
    }
    // A word that stands above several columns needs them all together.
    for (const CellPtr& cell : cells_) {
        if (!cell->GetPlace() || cell->GetPlace()->columns == 1) continue;
        const SCellPlace& place = *cell->GetPlace();
        double room = 0;
        for (std::uint32_t column = place.column; column < place.GetEndColumn(); ++column)
            room += std::max(wishes[column].needs.word, wishes[column].width);
        if (cell->GetNeeds().word <= room) continue;
        // Columns that need 30 and 40 have 70, so a word of 100 above both adds 15 to each. Gaps
        // and insets between them don't count as room. Later cells see what earlier ones added.
        const double more = (cell->GetNeeds().word - room) / place.columns;
        for (std::uint32_t column = place.column; column < place.GetEndColumn(); ++column)
            wishes[column].needs.word += more;
    }
    return wishes;
}

double CTable::GetContentWidth() const
{
    return grid_width_;
}

double CTable::GetCellContentWidth(const CTCell& cell) const
{
    // Whatever has no room at all still gets its letters, one below the other.
    constexpr double least_width = 1;
    const SInsets insets = GetCellInsets(cell);
    // A caption spans the frame too. A cell in the grid also gets the gaps between its columns,
    // since they lie between the left edge of its first column and the right edge of its last.
    double width = frame_.left + grid_width_ + frame_.right;
    if (const std::optional<SCellPlace>& place = cell.GetPlace())
        width = columns_[place->GetEndColumn() - 1].GetRight() - columns_[place->column].left;
    return std::max(width - insets.left - insets.right, least_width);
}

// Rows

void CTable::LayoutRows(double height)
{
    caption_height_ = 0;
    for (const CellPtr& cell : cells_) {
        if (cell->GetContext()) cell->GetContext()->Finish();
        if (cell->GetPlace()) continue;
        const SInsets insets = GetCellInsets(*cell);
        caption_height_ += cell->GetContext()->GetRect().height + insets.top + insets.bottom;
    }
    TakeRowHeights();
    PlaceRows();
    const double frame_width = margins_.left + frame_.left + frame_.right + margins_.right;
    const double frame_height = margins_.top + frame_.top + frame_.bottom + margins_.bottom;
    SetRect({0, 0, grid_width_ + frame_width, caption_height_ + grid_height_ + frame_height});
    SizePositioned(height);
}

/// What styles say, and what stands around the content.
void CTable::TakeRowHeights()
{
    for (SRow& row : rows_)
        if (row.style) row.height = row.style->GetHeight(0);
    for (const CellPtr& cell : cells_) {
        if (!cell->GetPlace() || is_body_) continue;
        const SCellPlace& place = *cell->GetPlace();
        const SInsets insets = GetCellInsets(*cell);
        SRow &first = rows_[place.row], &last = rows_[place.GetEndRow() - 1];
        first.above = std::max(first.above, insets.top);
        last.below = std::max(last.below, insets.bottom);
        if (place.rows == 1) first.height = std::max(first.height, cell->GetStyle()->GetHeight(0));
    }
}

void CTable::PlaceRows()
{
    std::vector<const CTCell*> cells;
    for (const CellPtr& cell : cells_)
        if (cell->GetPlace() && cell->GetContext()) cells.push_back(cell.Get());
    // In the order of their last rows a single walk is enough: when a row is reached, the rows
    // above have their final places, so a cell that began there can be measured.
    std::ranges::stable_sort(cells, {}, [](const CTCell* cell) { return cell->GetPlace()->GetEndRow(); });
    auto next = cells.begin();
    double top = 0;
    for (std::uint32_t index = 0; index < rows_.size(); ++index) {
        SRow& row = rows_[index];
        row.top = top + GetRowGap(index);
        // What needs more than its rows have makes the last one higher.
        for (; next != cells.end() && (*next)->GetPlace()->GetEndRow() == index + 1; ++next) {
            const SInsets insets = GetCellInsets(**next);
            const double needed = (*next)->GetContext()->GetRect().height + insets.top + insets.bottom;
            // A cell that begins at 0 and needs 40, with its last row ending at 32, makes that row
            // 8 higher. Cells that fit change nothing.
            const double there = row.GetBottom() - rows_[(*next)->GetPlace()->row].top;
            row.height += std::max(needed - there, 0.0);
        }
        top = row.GetBottom();
    }
    grid_height_ = top + GetRowGap(grid_.GetRowCount());
}

void CTable::SizePositioned(double height)
{
    for (const PlaceContextPtr& box : positioned_) {
        qv_rect rect({0, 0}, box->Finish());
        const IStyle& style = *box->GetStyle();
        const double insets = style.GetTopInset(grid_width_) + style.GetBottomInset(grid_width_);
        const double wanted = style.GetHeight(height);
        // The height of the style is for the content, so the insets are added: 100 wanted with
        // insets of 10 gives 110, unless the box is higher already.
        if (wanted > 0) rect.height = std::max(rect.height, wanted + insets);
        box->SetRect(rect);
    }
}

} // namespace QV::XHTML
