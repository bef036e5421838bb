#include "ooxml/layout/TableBuilder.h"

#include "ooxml/Limits.h"
#include "ooxml/layout/BodyFlow.h"
#include "ooxml/layout/LayoutCost.h"
#include "ooxml/layout/RenderTable.h"

#include <algorithm>
#include <numeric>

namespace QV::OOXML {

/// Columns that say no width share what the others leave.
static std::vector<double> MakeEdges(const std::vector<double>& grid, double width)
{
    double known = 0;
    std::size_t unknown = 0;
    for (const double column : grid) {
        known += column;
        unknown += column <= 0;
    }
    const double share = unknown ? std::max(width - known, 0.0) / double(unknown) : 0;
    std::vector<double> edges{0};
    for (const double column : grid) edges.push_back(edges.back() + (column > 0 ? column : share));
    return edges;
}

/// 0 when nothing is said. Percents are those of `whole`.
static double GetPoints(const std::optional<Word::CTableWidth>& width, double whole)
{
    if (!width) return 0;
    double points = 0;
    if (width->type == Word::WidthType::Dxa) points = width->value / 20;
    if (width->type == Word::WidthType::Pct) points = width->value / (width->has_sign ? 100 : 5000) * whole;
    return std::clamp(points, 0.0, Limits::PageSide);
}

/// As wide as the cells say that fill one column alone; 0 where none does.
static std::vector<double> GetCellWidths(const Word::CTable& table, double width)
{
    std::vector<double> columns(table.grid.size());
    for (const Word::CRow& row : table.rows) {
        std::size_t column = row.GetGridBefore();
        for (const Word::CCell& cell : row.cells) {
            if (cell.properties && cell.GetSpan() == 1)
                columns[column] = std::max(columns[column], GetPoints(cell.properties->width, width));
            column += cell.GetSpan();
        }
    }
    return columns;
}

/// Some programs write any small numbers into the grid, and leave the true widths to the table and its cells. `width`:
/// of the room for the table.
static std::vector<double> FindEdges(const Word::CTable& table, const Word::CTableProperties& properties, double width)
{
    // Columns like these hold no letter between their margins.
    constexpr double least = 10;
    const auto sum = [](const std::vector<double>& columns) {
        return std::accumulate(columns.begin(), columns.end(), 0.0);
    };
    const double said = GetPoints(properties.width, width);
    const bool is_stand_in = sum(table.grid) > 0 && std::ranges::max(table.grid) < least;
    if (!is_stand_in && sum(table.grid) >= said * 0.75) return MakeEdges(table.grid, width);

    std::vector<double> columns = GetCellWidths(table, said > 0 ? said : width);
    const double unknown = double(std::ranges::count(columns, 0.0));
    const double whole = said > 0 ? said : unknown ? width : sum(columns);
    // Where some cells leave no room for the others, all columns share it as the grid has them.
    if (unknown && sum(columns) + unknown * least > whole) columns = table.grid;
    std::vector<double> edges = MakeEdges(columns, whole);
    const double share = edges.back() > 0 ? whole / edges.back() : 1;
    for (double& edge : edges) edge *= share;
    return edges;
}

/// Up to the last cell that isn't empty.
static std::size_t CountShownColumns(const Word::CTable& table)
{
    const auto is_shown = [](const Word::CEntity& entity) {
        return entity.table || std::ranges::any_of(entity.paragraph->content, [](const Word::CInline& item) {
                   return !std::holds_alternative<Word::CBookmarkStart>(item.content);
               });
    };
    std::size_t shown = 0;
    for (const Word::CRow& row : table.rows) {
        std::size_t column = row.GetGridBefore();
        for (const Word::CCell& cell : row.cells) {
            column += cell.GetSpan();
            if (std::ranges::any_of(cell.content, is_shown)) shown = std::max(shown, column);
        }
    }
    return shown;
}

static CTableFrame MakeFrame(const Word::CTable& table, double width, double room, const SLayoutContext& context)
{
    CTableFrame frame{context.resolver.ResolveTableProperties(table.properties), {}};
    frame.edges = FindEdges(table, frame.properties, width);
    const bool is_mirrored = frame.properties.right_to_left.value_or(false);
    double indent = frame.properties.indentation.value_or(0);
    const double shown =
        is_mirrored ? frame.GetWidth() : frame.edges[std::min(CountShownColumns(table), frame.edges.size() - 1)];
    if (shown + indent > width + room && shown > 0) {
        // First it moves to the left, then it becomes narrower.
        indent = std::min(indent, std::max(width - shown, width / 2));
        frame.properties.indentation = indent;
        const double share = std::min(std::max(width - std::max(indent, 0.0), 1.0) / shown, 1.0);
        for (double& edge : frame.edges) edge *= share;
    }
    // What is said of the left side holds for the right one there.
    if (is_mirrored) frame.properties.indentation = width - frame.GetWidth() - indent;
    return frame;
}

CTableBuilder::CTableBuilder(std::shared_ptr<const Word::CTable> table, double width, double room,
                             SLayoutContext& context)
    : table_(std::move(table)),
      frame_(std::make_shared<const CTableFrame>(MakeFrame(*table_, width, room, context))),
      context_(context)
{
    const std::vector<Word::CRow>& rows = table_->rows;
    const auto ends_heads = [&](const Word::CRow& row) {
        return !context_.resolver.ResolveRowProperties(row.properties.get(), frame_->properties).header.value_or(false);
    };
    head_count_ = std::size_t(std::ranges::find_if(rows, ends_heads) - rows.begin());
}

double CTableBuilder::GetTableWidth() const
{
    return frame_->GetWidth();
}

double CTableBuilder::GetIndent() const
{
    return frame_->properties.indentation.value_or(0);
}

static Word::SEdges GetCellMargins(const Word::CTableCellProperties& cell, const Word::CTableProperties& table)
{
    const auto choose = [](const std::optional<double>& own, double usual) {
        return std::max(0.0, own.value_or(usual));
    };
    // Those of tables of which nobody says any: letters shouldn't touch the lines.
    constexpr double beside = 5.75;
    return {choose(cell.left_margin, table.left_margin.value_or(beside)),
            choose(cell.top_margin, table.top_margin.value_or(0)),
            choose(cell.right_margin, table.right_margin.value_or(beside)),
            choose(cell.bottom_margin, table.bottom_margin.value_or(0))};
}

static CColumnContent LayoutCell(const std::vector<Word::CEntity>& entities, double width, SLayoutContext& context)
{
    CBodyFlow flow(context);
    flow.BeginCell(std::max(width, 1.0));
    for (const Word::CEntity& entity : entities) flow.PlacePastBreaks(entity);
    CColumnContent content = flow.TakeContent();
    // A picture at the bottom of the cell's page would be out of sight: that page has none.
    for (CColumnContent::SDrawing& item : content.drawings)
        if (item.place.y > Limits::PageSide)
            item.place.y = std::max(0.0, content.GetBottom() - item.drawing->extent.height);
    return content;
}

RowPtr CTableBuilder::BuildRow(std::size_t index)
{
    const Word::CRow& row = table_->rows[index];
    const Word::CTableProperties& table = frame_->properties;
    const auto properties = context_.resolver.ResolveRowProperties(row.properties.get(), table);
    auto built = std::make_shared<CRenderTableRow>();
    built->least_height = properties.height.value_or(0);
    const auto columns = std::uint32_t(frame_->edges.size() - 1);
    std::uint32_t column = row.GetGridBefore();
    for (const Word::CCell& cell : row.cells) {
        if (column >= columns) break;
        CRenderTableCell made;
        made.properties = context_.resolver.ResolveCellProperties(cell.properties.get(), table);
        made.column = column;
        made.span = std::clamp(cell.GetSpan(), 1u, columns - column);
        made.margins = GetCellMargins(made.properties, table);
        const double width = frame_->GetSpanWidth(column, made.span);
        if (made.margins.left + made.margins.right > width - 1) made.margins.left = made.margins.right = 0;
        const auto outer_fill = context_.fill;
        if (const auto fill = GetCellFill(made.properties, table)) context_.fill = fill;
        made.content = LayoutCell(cell.content, width - made.margins.left - made.margins.right, context_);
        context_.fill = outer_fill;
        const auto& own = made.properties.top_border;
        const auto& rule = own ? own : index == 0 ? table.top_border : table.inside_horizontal_border;
        if (rule) built->top_rule = std::max(built->top_rule, CBorder(*rule).width);
        column += made.span;
        built->cells.push_back(std::move(made));
    }
    if (index > 0)
        for (const Word::CCell& above : table_->rows[index - 1].cells)
            if (above.properties && above.properties->bottom_border)
                built->top_rule = std::max(built->top_rule, CBorder(*above.properties->bottom_border).width);
    built->Measure();
    if (index < head_count_) heads_.push_back(built);
    return built;
}

std::shared_ptr<const STableHeads> CTableBuilder::GetHeads() const
{
    if (next_ < head_count_ || heads_.empty()) return nullptr;
    std::uint64_t cost = 0;
    for (std::size_t row = 0; row < head_count_; ++row) cost += GetLayoutCost(table_->rows[row]);
    return std::make_shared<const STableHeads>(STableHeads{{frame_, heads_}, cost});
}

RenderObjectPtr CTableBuilder::LayoutRows(double height, double column_height, bool force)
{
    constexpr double tolerance = 0.01;
    std::vector<RowPtr> rows;
    while (!IsComplete()) {
        if (!row_) row_ = BuildRow(next_);
        if (rows.empty()) row_ = PutFirst(std::move(row_), frame_->properties);
        const double needed = row_->GetHeight();
        if (needed > height) {
            const bool has_to = force && rows.empty();
            if (!has_to && needed <= column_height) break;
            auto [upper, lower] = SplitRow(*row_, height, has_to);
            if (!has_to && (!upper || upper->GetHeight() > height + tolerance)) break;
            rows.push_back(std::move(upper));
            row_ = std::move(lower);
            if (!row_) ++next_;
            break;
        }
        height -= needed;
        rows.push_back(std::move(row_));
        row_ = nullptr;
        ++next_;
    }
    return rows.empty() ? nullptr : std::make_shared<CRenderTable>(frame_, std::move(rows));
}

} // namespace QV::OOXML
