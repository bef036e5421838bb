#include "ooxml/sheets/SheetPainter.h"

#include "content/objects/RichVector.h"
#include "content/text/LineBuilder.h"

#include <algorithm>

namespace QV::OOXML::Excel {

using namespace Content;

static constexpr double FrameWidth = 0.5, GridWidth = 0.25;

std::u16string GetColumnName(std::uint32_t column)
{
    std::u16string name;
    for (++column; column; column = (column - 1) / 26) name.insert(0, 1, char16_t(u'A' + (column - 1) % 26));
    return name;
}

const TextFontPtr& SWorkbook::GetFont(const SFontChoice& face)
{
    TextFontPtr& font = fonts[face];
    if (!font) font = CTextFont::FromFace(face);
    return font;
}

qv_point SSheetView::GetStart() const
{
    return {sheet.GetColumns().GetStart(range.first_column), sheet.GetRowHeights().GetStart(range.first_row)};
}

qv_size SSheetView::GetSize() const
{
    const qv_point start = GetStart();
    return {sheet.GetColumns().GetStart(range.last_column + 1) - start.x,
            sheet.GetRowHeights().GetStart(range.last_row + 1) - start.y};
}

static CRichCollection& AddGroup(CRichContent& page, const qv_point& place)
{
    auto& group = page.GetCollection().Append<CRichGroup>();
    group.InitMatrix(qv_matrix::Translation(place.x, place.y));
    return group.GetChildList();
}

CSheetPainter::CSheetPainter(SWorkbook& workbook, const SSheetView& view, CRichContent& page, const qv_point& place)
    : workbook_(workbook),
      view_(view),
      page_(page),
      target_(AddGroup(page, place)),
      start_(view.GetStart())
{
    start_.x -= view.headings.width;
    start_.y -= view.headings.height;
}

void CSheetPainter::Paint()
{
    PaintGrid();
    PaintFills();
    PaintTexts();
    PaintBorders();
    PaintDrawings();
}

// Shapes

static std::uint32_t GetKey(const SHexColor& color)
{
    return std::uint32_t(color.red << 16 | color.green << 8 | color.blue);
}

static CSolidBrush& MakeBrush(CRichContent& page, std::uint32_t key)
{
    const SHexColor color{std::uint8_t(key >> 16), std::uint8_t(key >> 8), std::uint8_t(key)};
    return CSolidBrush::Create(page, color.ToColorValue());
}

CPath& CSheetPainter::GetFill(const SHexColor& color)
{
    CPath*& path = fills_[GetKey(color)];
    if (!path) path = &CPath::Create(page_), path->SetNonZero(true);
    return *path;
}

CPath& CSheetPainter::GetLine(const SHexColor& color, double width)
{
    CPath*& path = lines_[{GetKey(color), width}];
    if (!path) path = &CPath::Create(page_);
    return *path;
}

void CSheetPainter::FlushFills()
{
    for (const auto& [color, path] : fills_)
        target_.Append<CRichVector>().SetPaint({.path = path, .fill = &MakeBrush(page_, color)});
    fills_.clear();
}

void CSheetPainter::FlushLines()
{
    for (const auto& [look, path] : lines_)
        target_.Append<CRichVector>().SetPaint(
            {.path = path, .stroke = &MakeBrush(page_, look.first), .pen = &CRichPen::Create(page_, look.second)});
    lines_.clear();
}

// What is around the cells

void CSheetPainter::PaintGrid()
{
    const qv_size headings = view_.headings, cells = view_.GetSize();
    const qv_size size{cells.width + headings.width, cells.height + headings.height};
    const bool has_headings = headings.width > 0;
    CPath& frame = GetLine({}, FrameWidth);
    frame.AddRectangle({0, 0, size}, true, false);
    if (has_headings) {
        frame.AddLine({0, headings.height}, {size.width, headings.height});
        frame.AddLine({headings.width, 0}, {headings.width, size.height});
    }
    for (std::uint32_t column = view_.range.first_column; column <= view_.range.last_column; ++column) {
        const double left = GetX(column), right = GetX(column + 1);
        if (right - left < 0.001) continue;
        if (view_.shows_gridlines) GetLine({}, GridWidth).AddLine({right, 0}, {right, size.height});
        if (!has_headings) continue;
        PaintHeading(GetColumnName(column), {left, 0, right - left, headings.height});
        frame.AddLine({right, 0}, {right, headings.height});
    }
    for (std::uint32_t row = view_.range.first_row; row <= view_.range.last_row; ++row) {
        const double top = GetY(row), bottom = GetY(row + 1);
        if (bottom - top < 0.001) continue;
        if (view_.shows_gridlines) GetLine({}, GridWidth).AddLine({0, bottom}, {size.width, bottom});
        if (!has_headings) continue;
        const std::string number = std::to_string(row + 1);
        PaintHeading(std::u16string(number.begin(), number.end()), {0, top, headings.width, bottom - top});
        frame.AddLine({0, bottom}, {headings.width, bottom});
    }
    FlushLines();
}

void CSheetPainter::PaintHeading(std::u16string_view text, const qv_rect& rect)
{
    const CFontDescription& font = workbook_.styles.GetDefaultFont();
    CTextRuns runs;
    for (TextRunPtr& run : MakeRuns(GetTextStyle(font), text)) runs.Append(std::move(run));
    const CRichText::Body body{runs, nullptr, {}};
    RCLineBuilder builder(page_, body);
    builder.Layout(true);
    const double x = rect.x + (rect.width - builder.GetBounds().width) / 2;
    PaintLine(std::move(runs), {x, rect.GetMaxY() - (rect.height - font.size) / 2}, &rect, {});
}

// Cells

template<class Use>
void CSheetPainter::ForEachCell(Use use)
{
    const SCellRange& range = view_.range;
    const std::vector<SRow>& rows = view_.sheet.GetRows();
    for (auto row = std::ranges::lower_bound(rows, range.first_row, {}, &SRow::index);
         row != rows.end() && row->index <= range.last_row; ++row)
        for (auto cell = std::ranges::lower_bound(row->cells, range.first_column, {}, &SCell::column);
             cell != row->cells.end() && cell->column <= range.last_column; ++cell)
            use(*row, *cell);
}

qv_rect CSheetPainter::GetRect(const SCellRange& range) const
{
    const double x = GetX(range.first_column), y = GetY(range.first_row);
    return {x, y, GetX(range.last_column + 1) - x, GetY(range.last_row + 1) - y};
}

qv_rect CSheetPainter::GetCellRect(const SRow& row, const SCell& cell) const
{
    return GetRect({cell.column, row.index, cell.column, row.index});
}

void CSheetPainter::PaintFills()
{
    const qv_size size = view_.GetSize();
    const qv_rect area{view_.headings.width, view_.headings.height, size.width, size.height};
    ForEachCell([&](const SRow& row, const SCell& cell) {
        const CStyle& style = workbook_.styles.GetStyle(cell.style);
        if (!style.fill) return;
        qv_rect rect = GetCellRect(row, cell);
        if (cell.merged != SCell::NotMerged && !cell.is_covered)
            rect = GetRect(view_.sheet.GetMergedRanges()[cell.merged]);
        rect.Intersect(area);
        if (!rect.IsEmpty()) GetFill(*style.fill).AddRectangle(rect, false, true);
    });
    FlushFills();
}

static double GetLineWidth(LineStyle style)
{
    return style == LineStyle::Thick ? 2 : (style == LineStyle::Thin ? 0.5 : 1);
}

void CSheetPainter::PaintBorders()
{
    ForEachCell([&](const SRow& row, const SCell& cell) {
        const CStyle& style = workbook_.styles.GetStyle(cell.style);
        if (!style.border) return;
        qv_rect rect = GetCellRect(row, cell);
        SCellRange whole{cell.column, row.index, cell.column, row.index};
        if (cell.merged != SCell::NotMerged) whole = view_.sheet.GetMergedRanges()[cell.merged];
        if (!cell.is_covered) rect = GetRect(whole);
        if (rect.IsEmpty()) return;
        // No line runs through a merged range.
        const bool is_outer[] = {cell.column == whole.first_column, row.index == whole.first_row,
                                 !cell.is_covered || cell.column == whole.last_column,
                                 !cell.is_covered || row.index == whole.last_row};
        for (const CBorder::Side side : {CBorder::Left, CBorder::Top, CBorder::Right, CBorder::Bottom}) {
            const CBorder::SLine& line = style.border->sides[side];
            if (line.style == LineStyle::None || !is_outer[side]) continue;
            const double width = GetLineWidth(line.style), inset = width / 2;
            const double left = rect.x, top = rect.y, right = rect.GetMaxX(), bottom = rect.GetMaxY();
            CPath& path = GetLine(line.color, width);
            switch (side) {
            case CBorder::Left: path.AddLine({left + inset, bottom}, {left + inset, top}); break;
            case CBorder::Top: path.AddLine({right, top + inset}, {left, top + inset}); break;
            case CBorder::Right: path.AddLine({right - inset, top}, {right - inset, bottom}); break;
            case CBorder::Bottom: path.AddLine({right, bottom - inset}, {left, bottom - inset}); break;
            }
        }
    });
    FlushLines();
}

/// Pictures and charts are grey boxes.
void CSheetPainter::PaintDrawings()
{
    constexpr SHexColor gray{211, 211, 211};
    const qv_size size = view_.GetSize();
    const qv_rect area{view_.headings.width, view_.headings.height, size.width, size.height};
    for (const SAnchor& anchor : view_.sheet.GetDrawings()) {
        const double x = GetX(anchor.range.first_column) + anchor.first_offset.x;
        const double y = GetY(anchor.range.first_row) + anchor.first_offset.y;
        qv_rect rect{x, y, GetX(anchor.range.last_column) + anchor.last_offset.x - x,
                     GetY(anchor.range.last_row) + anchor.last_offset.y - y};
        rect.Intersect(area);
        if (!rect.IsEmpty()) GetFill(gray).AddRectangle(rect, false, true);
    }
    FlushFills();
}

} // namespace QV::OOXML::Excel
