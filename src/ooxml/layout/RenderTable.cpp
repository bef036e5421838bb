#include "ooxml/layout/RenderTable.h"

#include "ooxml/layout/DrawingContext.h"

#include <algorithm>

namespace QV::OOXML {

std::optional<SHexColor> GetCellFill(const Word::CTableCellProperties& cell, const Word::CTableProperties& table)
{
    const auto fill = cell.shading ? cell.shading->GetColor() : std::nullopt;
    return fill || !table.shading ? fill : table.shading->GetColor();
}

const CRenderTableCell* CRenderTableRow::FindCell(std::uint32_t column) const
{
    const auto covers = [&](const CRenderTableCell& cell) {
        return cell.column <= column && column < cell.column + cell.span;
    };
    const auto found = std::ranges::find_if(cells, covers);
    return found == cells.end() ? nullptr : &*found;
}

void CRenderTableRow::Measure()
{
    content_height = 0;
    for (const CRenderTableCell& cell : cells)
        content_height = std::max(content_height, cell.content.GetLowest() + cell.margins.top + cell.margins.bottom);
}

CRenderTable::CRenderTable(std::shared_ptr<const CTableFrame> frame, std::vector<RowPtr> rows)
    : frame_(std::move(frame)),
      rows_(std::move(rows))
{
    for (const RowPtr& row : rows_) height_ += row->GetHeight();
    for (std::uint32_t column = 0; column + 1 < frame_->edges.size(); ++column)
        if (const BorderPtr border = GetHorizontalBorder(rows_.size(), column))
            bottom_rule_ = std::max(bottom_rule_, border->width);
    height_ += bottom_rule_;
}

CRenderObject::SParts CRenderTable::Split(double height, bool force, bool cuts_rows) const
{
    std::vector<RowPtr> upper;
    auto row = rows_.begin();
    for (; row != rows_.end() && (*row)->GetHeight() <= height; ++row) {
        upper.push_back(*row);
        height -= (*row)->GetHeight();
    }
    std::vector<RowPtr> lower(row, rows_.end());
    const bool has_to = force && upper.empty();
    if ((has_to || cuts_rows) && !lower.empty()) {
        auto [above, below] = SplitRow(*lower.front(), height, has_to);
        if (above) upper.push_back(std::move(above));
        if (below)
            lower.front() = std::move(below);
        else
            lower.erase(lower.begin());
    }
    const auto make = [&](std::vector<RowPtr> part) -> RenderObjectPtr {
        if (part.empty()) return nullptr;
        part.front() = PutFirst(std::move(part.front()), frame_->properties);
        auto table = std::make_shared<CRenderTable>(frame_, std::move(part));
        table->SetPosition(GetPosition());
        return table;
    };
    return {make(std::move(upper)), make(std::move(lower))};
}

RowPtr PutFirst(RowPtr row, const Word::CTableProperties& table)
{
    const double rule = table.top_border ? CBorder(*table.top_border).width : 0;
    const auto has_own = [](const CRenderTableCell& cell) { return cell.properties.top_border.has_value(); };
    if (rule <= row->top_rule || std::ranges::all_of(row->cells, has_own)) return row;
    auto first = std::make_shared<CRenderTableRow>(*row);
    first->top_rule = rule;
    return first;
}

std::pair<RowPtr, RowPtr> SplitRow(const CRenderTableRow& row, double height, bool force)
{
    auto upper = std::make_shared<CRenderTableRow>(row), lower = std::make_shared<CRenderTableRow>(row);
    bool has_some = false, has_more = false, is_torn = false;
    for (std::size_t index = 0; index < row.cells.size(); ++index) {
        const Word::SEdges& margins = row.cells[index].margins;
        CColumnContent& content = upper->cells[index].content;
        CColumnContent& rest = lower->cells[index].content;
        rest = content.SplitOff(height - row.top_rule - margins.top - margins.bottom, force && !has_some);
        has_some |= !content.objects.empty();
        has_more |= !rest.objects.empty();
        is_torn |= content.objects.empty() && !rest.objects.empty();
    }
    // What begins side by side stays so.
    if (!force && (!has_some || is_torn)) return {nullptr, std::make_shared<CRenderTableRow>(row)};
    upper->least_height = has_more ? 0 : row.least_height;
    lower->least_height = 0;
    upper->Measure();
    lower->Measure();
    return {upper, has_more ? lower : nullptr};
}

void CRenderTable::Paint(CDrawingContext& context, const qv_point& origin) const
{
    double y = origin.y;
    for (const RowPtr& row : rows_) {
        PaintCells(context, {origin.x, y}, *row);
        y += row->GetHeight();
    }
    PaintBorders(context, origin);
}

void CRenderTable::PaintCells(CDrawingContext& context, const qv_point& origin, const CRenderTableRow& row) const
{
    for (const CRenderTableCell& cell : row.cells) {
        const double x = std::min(frame_->GetPlace(cell.column), frame_->GetPlace(cell.column + cell.span));
        const qv_rect area{origin.x + x, origin.y, frame_->GetSpanWidth(cell.column, cell.span), row.GetHeight()};
        if (const auto fill = GetCellFill(cell.properties, frame_->properties)) context.FillRect(area, *fill);
        const std::optional<qv_rect> outer = context.SetCell(area);
        cell.content.Paint(context, {area.x + cell.margins.left, area.y + row.top_rule + cell.margins.top});
        context.SetCell(outer);
    }
}

/// Above a row, or below the last one: those of the cells at both sides come before those of the table.
BorderPtr CRenderTable::GetHorizontalBorder(std::size_t edge, std::uint32_t column) const
{
    const CRenderTableCell* below = edge < rows_.size() ? rows_[edge]->FindCell(column) : nullptr;
    const CRenderTableCell* above = edge > 0 ? rows_[edge - 1]->FindCell(column) : nullptr;
    if (!below && !above) return {};
    if (below && below->properties.top_border) return MakeBorder(below->properties.top_border);
    if (above && above->properties.bottom_border) return MakeBorder(above->properties.bottom_border);
    const Word::CTableProperties& table = frame_->properties;
    if (edge == 0) return MakeBorder(table.top_border);
    return MakeBorder(edge == rows_.size() ? table.bottom_border : table.inside_horizontal_border);
}

BorderPtr CRenderTable::GetVerticalBorder(const CRenderTableRow& row, std::uint32_t edge) const
{
    const CRenderTableCell* right = row.FindCell(edge);
    const CRenderTableCell* left = edge > 0 ? row.FindCell(edge - 1) : nullptr;
    if (left == right) return {};
    if (right && right->properties.left_border) return MakeBorder(right->properties.left_border);
    if (left && left->properties.right_border) return MakeBorder(left->properties.right_border);
    const Word::CTableProperties& table = frame_->properties;
    if (edge == 0) return MakeBorder(table.left_border);
    return MakeBorder(edge + 1 == frame_->edges.size() ? table.right_border : table.inside_vertical_border);
}

/// Joins pieces with the same border into one line.
class CBorderLine {
public:
    CBorderLine(CDrawingContext& context, bool is_horizontal) : context_(context), is_horizontal_(is_horizontal) {}
    ~CBorderLine() { Finish(); }

    void Add(const BorderPtr& border, const qv_point& from, const qv_point& to)
    {
        if (border_ && border && border_->IsSame(*border)) {
            to_ = to;
            return;
        }
        Finish();
        border_ = border;
        from_ = from;
        to_ = to;
    }

private:
    void Finish()
    {
        if (!border_ || !border_->IsDrawable()) return;
        const double down = is_horizontal_ ? border_->width / 2 : 0;
        context_.DrawLine({from_.x, from_.y + down}, {to_.x, to_.y + down}, border_->width, border_->color);
    }

    CDrawingContext& context_;
    bool is_horizontal_;
    BorderPtr border_;
    qv_point from_, to_;
};

void CRenderTable::PaintBorders(CDrawingContext& context, const qv_point& origin) const
{
    const std::vector<double>& edges = frame_->edges;
    for (std::uint32_t edge = 0; edge < edges.size(); ++edge) {
        CBorderLine line(context, false);
        double y = origin.y;
        for (const RowPtr& row : rows_) {
            const double next = y + row->GetHeight(), x = origin.x + frame_->GetPlace(edge);
            line.Add(GetVerticalBorder(*row, edge), {x, y}, {x, next});
            y = next;
        }
    }
    double y = origin.y;
    for (std::size_t edge = 0; edge <= rows_.size(); ++edge) {
        CBorderLine line(context, true);
        for (std::uint32_t column = 0; column + 1 < edges.size(); ++column)
            line.Add(GetHorizontalBorder(edge, column), {origin.x + frame_->GetPlace(column), y},
                     {origin.x + frame_->GetPlace(column + 1), y});
        if (edge < rows_.size()) y += rows_[edge]->GetHeight();
    }
}

} // namespace QV::OOXML
