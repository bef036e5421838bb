// The calendar from which dates are picked.
#include "graphics/appearance/controls/ControlRenderer.h"
#include "system/Locale.h"

namespace QV::Graphics {

using namespace Controls;

constexpr FixedColor LightGrey{ColorKind::RGB, {0.9f, 0.9f, 0.9f}};

static void DrawArrow(const CControlPainter& painter, const qv_rect& zone, bool points_right)
{
    const qv_point center = zone.GetCenter();
    const double size = 5 * painter.GetScale(), back = points_right ? -size / 2 : size / 2;
    painter.FillTriangle({center.x + back, center.y - size}, {center.x - back, center.y},
                         {center.x + back, center.y + size}, Black);
}

static qv_rect GetCellRect(const CalendarGrid& grid, std::uint32_t row, std::uint32_t column)
{
    return {grid.rect.x + column * grid.cell_size.width, grid.rect.y + row * grid.cell_size.height, grid.cell_size};
}

/// Below the texts.
static void DrawMarks(const CControlPainter& painter, const CalendarGrid& grid)
{
    const CColorValue accent = painter.GetLook().accent_color.ToRGB();
    const auto mark = [&](const CalendarGrid::Cell& cell, bool fills, const CColorValue& frame) {
        if (cell.row < 0 || cell.column < 0) return;
        qv_rect rect = GetCellRect(grid, std::uint32_t(cell.row), std::uint32_t(cell.column));
        rect.Deflate(1, 1);
        if (fills) painter.Fill(rect, accent.ScaleRGB(0.8f, 1));
        painter.Frame(rect, frame);
    };
    mark(grid.selected, true, accent.ScaleRGB(0.6f, 1));
    mark(grid.today, true, accent);
    mark(grid.hovered, false, CColorValue(ColorKind::RGB, {0, 0, 0.7f}));
}

namespace {

struct Range {
    std::uint32_t first, end;
};

} // namespace

/// The cells that belong to the month or the decade; others are grey.
static Range FindOwnCells(const IControlCalendar& calendar, const CalendarGrid& grid)
{
    const std::uint32_t count = std::uint32_t(grid.texts.size());
    switch (calendar.GetView()) {
    case CalendarView::Days: {
        const OS::ILocale& locale = calendar.GetLocale();
        const qv_datetime date = calendar.GetDate();
        const std::int32_t offset = (locale.GetFirstWeekdayOfMonth(date) + 7 - locale.GetFirstDayOfWeek()) % 7;
        const std::uint32_t first = grid.columns + std::uint32_t(std::max(offset, 0));
        return {first, first + std::uint32_t(locale.GetDaysInMonth(date))};
    }
    case CalendarView::Years: return {1, count ? count - 1 : 0};
    default: return {0, count};
    }
}

static void DrawCells(const CControlPainter& painter, const IControlCalendar& calendar, const TextDrawStyle& style)
{
    const CalendarGrid& grid = calendar.GetGrid();
    if (grid.columns == 0) return;
    const bool has_heading = calendar.GetView() == CalendarView::Days;
    const Range own = FindOwnCells(calendar, grid);
    for (std::uint32_t index = 0; index < grid.texts.size(); ++index) {
        const std::uint32_t row = index / grid.columns;
        const bool is_own = (has_heading && row == 0) || (index >= own.first && index < own.end);
        painter.DrawText(GetCellRect(grid, row, index % grid.columns), grid.texts[index], style,
                         is_own ? Black : LightGrey);
    }
    const double line = grid.rect.y + grid.cell_size.height;
    if (has_heading) painter.DrawLine({grid.rect.x, line}, {grid.rect.GetMaxX(), line}, LightGrey);
}

void DrawCalendar(const CControlPainter& painter, IControlCalendar& calendar)
{
    if (!calendar.IsOpen()) return;
    const qv_rect window = calendar.GetPartRect(CalendarPart::Window);
    painter.Fill(window, White);
    painter.Frame(window, LightGrey, 2);

    constexpr std::uint32_t center = 1, right = 3, middle = 5;
    TextDrawStyle style{.font_size = 12 * painter.GetScale(),
                        .family = u"Arial",
                        .horizontal_placement = center,
                        .vertical_placement = middle};
    painter.DrawText(calendar.GetPartRect(CalendarPart::Title), calendar.GetTitleText(), style, Black);
    DrawArrow(painter, calendar.GetPartRect(CalendarPart::Previous), false);
    DrawArrow(painter, calendar.GetPartRect(CalendarPart::Next), true);
    DrawMarks(painter, calendar.GetGrid());
    DrawCells(painter, calendar, style);
    style.horizontal_placement = right;
    painter.DrawText(calendar.GetPartRect(CalendarPart::Today), calendar.GetTodayText(), style, Black);
}

} // namespace QV::Graphics
