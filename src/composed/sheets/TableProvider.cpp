/*
 * Puts several pages on a sheet, in a grid of equal cells that are filled in a chosen order.
 * SetGrid fixes the number of cells, which lie row by row in cells_ whatever the filling order,
 * and clears what was set for them, so cells are set up after it. MakeSheets takes the chosen
 * pages and the enabled places from GetPlaces and deals the one out to the other, with a new sheet
 * whenever the places are used up.
 */
#include "composed/sheets/TableProvider.h"

#include "composed/sheets/Fitting.h"

namespace QV::Layout {

void CTableProvider::SetSheet(const qv_size& size, const SMargins& margins, double horizontal_gap, double vertical_gap)
{
    CheckSheet(size, margins);
    size_ = size;
    margins_ = margins;
    horizontal_gap_ = horizontal_gap;
    vertical_gap_ = vertical_gap;
}

void CTableProvider::SetGrid(std::uint32_t columns, std::uint32_t rows, FillOrder order)
{
    constexpr std::uint32_t most = 100;
    if (columns < 1 || columns > most || rows < 1 || rows > most) ThrowError(Error::InvalidParam);
    columns_ = columns;
    rows_ = rows;
    order_ = order;
    cells_.assign(std::size_t(columns) * rows, {});
}

CTableProvider::Cell& CTableProvider::GetCell(std::uint32_t column, std::uint32_t row)
{
    if (column >= columns_ || row >= rows_) ThrowError(Error::OutOfRange);
    // With three columns, column 2 of row 1 is cell 5. The reference is good until SetGrid fills
    // the list anew.
    return cells_[std::size_t(row) * columns_ + column];
}

void CTableProvider::VisitSettings(CSettings& settings)
{
    CSelectingProvider::VisitSettings(settings);
    settings.VisitSheet(u"SheetSize", size_, margins_);
    settings.Visit(u"HorzMargin", horizontal_gap_);
    settings.Visit(u"VertMargin", vertical_gap_);
    settings.Visit(u"Rows", rows_);
    settings.Visit(u"Columns", columns_);
    settings.Visit(u"Collate", order_);
    if (settings.IsLoading()) {
        CheckSheet(size_, margins_);
        // Must come before the cells are visited: it checks the numbers just read and makes the
        // cells, whose count the file has to match and into which the children are read.
        SetGrid(columns_, rows_, order_);
    }
    settings.VisitChildren(u"Cell", cells_.size(), [&](CSettings& child, std::size_t index) {
        Cell& cell = cells_[index];
        child.Visit(u"Enabled", cell.is_enabled);
        child.Visit(u"Fit", cell.fit.mode);
        child.Visit(u"HorzAlign", cell.fit.horizontal);
        child.Visit(u"VertAlign", cell.fit.vertical);
        child.Visit(u"DecoBack", cell.back);
        child.Visit(u"DecoOver", cell.over);
    });
}

std::vector<CTableProvider::Place> CTableProvider::GetPlaces() const
{
    // Only the gaps between cells count. A width of 600 with margins of 20, gaps of 10 and three
    // columns leaves 540, so cells are 180 wide and start at 20, 210 and 400.
    const double room_x = size_.width - margins_.left - margins_.right - (columns_ - 1) * horizontal_gap_;
    const double room_y = size_.height - margins_.top - margins_.bottom - (rows_ - 1) * vertical_gap_;
    const double width = std::max(1.0, room_x / columns_), height = std::max(1.0, room_y / rows_);
    const bool is_known = order_ >= FillOrder::Rows && order_ <= FillOrder::ColumnsFromBottomRight;
    const FillOrder order = is_known ? order_ : FillOrder::Rows;
    const bool by_columns = order >= FillOrder::Columns;
    // Both halves of the orders go through the same corners.
    const std::uint32_t corner = (std::uint32_t(order) - 1) % 4;
    const bool from_right = corner & 1, from_bottom = corner & 2;
    std::vector<Place> places;
    for (std::uint32_t position = 0; position < cells_.size(); ++position) {
        // The length of one run before the next begins. In three columns and two rows, position 4
        // is column 1 of row 1 by rows, but column 2 of row 0 by columns.
        const std::uint32_t line = by_columns ? rows_ : columns_;
        std::uint32_t column = by_columns ? position / line : position % line;
        std::uint32_t row = by_columns ? position % line : position / line;
        if (from_right) column = columns_ - 1 - column;
        if (from_bottom) row = rows_ - 1 - row;
        const Cell& cell = cells_[std::size_t(row) * columns_ + column];
        const qv_rect rect(column * (width + horizontal_gap_) + margins_.left,
                           row * (height + vertical_gap_) + margins_.top, width, height);
        // Disabled cells get no place, so the page goes to the next enabled one. Places point into
        // cells_ and mustn't outlive a change of the grid.
        if (cell.is_enabled) places.push_back({&cell, rect});
    }
    return places;
}

Sheets CTableProvider::MakeSheets(const CSourcePages& source)
{
    const std::vector<std::uint32_t> pages = SelectPages(source);
    const std::vector<Place> places = GetPlaces();
    // With all cells disabled there is nothing to fill, and the divisions below would be by zero.
    if (places.empty()) return {};
    CheckSheetCount(std::ceil(double(pages.size()) / double(places.size())), source.GetCount());
    Sheets sheets;
    for (std::size_t position = 0; position < pages.size(); ++position) {
        // Ten pages on four places start sheets at positions 0, 4 and 8. Places left over on the
        // last sheet stay empty, without their cells' decorations too.
        if (position % places.size() == 0) sheets.push_back(MakeSheet(size_));
        const auto& [cell, rect] = places[position % places.size()];
        const qv_matrix matrix = FitPage(source.GetSize(pages[position]), rect.GetSize(), cell->fit);
        const auto place = PlacePage(*sheets.back(), pages[position], source.GetScale(), matrix, rect);
        place->SetDecoBack(cell->back);
        place->SetDecoOver(cell->over);
    }
    return sheets;
}

} // namespace QV::Layout
