/*
 * Shows a calendar over a date field and stores the day that is picked. A press on the closed
 * field opens it on the stored date or today, and Build fills the grid for the view of days,
 * months or years. Arrows and title move date_ and the view, and picking a year leads to its
 * months, a month to its days. Only picking a day writes to the field and closes the calendar.
 * After a change of date_ or view_ Build must run, since the title, the texts and the marked cells
 * are derived from them.
 */
#include "viewer/tools/controls/CalendarField.h"

#include "base/Exception.h"
#include "base/Unicode.h"
#include "platform/text/DateText.h"
#include "viewer/ViewerInput.h"

namespace QV::Controls {

namespace Pointer = Viewer::Pointer;

// GoToMonth refuses years outside this range, and BuildYears leaves their cells blank.
constexpr std::int32_t FirstYear = 1900, LastYear = 2099;
constexpr std::int32_t DaysOfWeek = 7, MonthsOfYear = 12, YearsOfDecade = 10;

static std::int32_t GetDecade(const qv_datetime& date)
{
    // 2024 gives 2020, and 2020 gives itself.
    return date.year - date.year % YearsOfDecade;
}

static CalendarGrid::Cell GetCell(std::int32_t index, std::uint32_t columns)
{
    // Counts along the rows: index 9 in 7 columns is row 1, column 2.
    return {index / std::int32_t(columns), index % std::int32_t(columns)};
}

static std::u16string WriteNumber(std::int32_t number)
{
    return FromUtf8(std::to_string(number));
}

CCalendarField::CCalendarField(const ISmartPtr<PDF::IWidget>& widget)
    : design_(widget),
      field_(QueryInterface<PDF::IFieldText>(widget->GetField())),
      locale_(MakeRef<OS::CSysLocale>())
{}

void CCalendarField::SetFocus(bool focused, Viewer::IViewerEvents*)
{
    has_focus_ = focused;
    // The date shown is dropped without being stored.
    if (!focused) is_open_ = false;
}

// Layout

void CCalendarField::OnPlacementChanged()
{
    qv_rect anchor = design_.GetRect(GetMatrix(), GetLook().resolution);
    anchor.Transform(GetMatrix());
    const double scale = GetScale();
    // Offsets and sizes are given for a scale of 1, from the corner of the field. At a scale of 2
    // the window measures 400 by 380.
    const auto place = [&](CalendarPart part, double x, double y, double width, double height) {
        parts_[std::size_t(part)] = {anchor.x + x * scale, anchor.y + y * scale, width * scale, height * scale};
    };
    place(CalendarPart::Window, 0, 0, 200, 190);
    place(CalendarPart::Previous, 6, 6, 15, 20);
    place(CalendarPart::Next, 179, 6, 15, 20);
    place(CalendarPart::Title, 21, 6, 158, 20);
    place(CalendarPart::Today, 6, 164, 188, 20);
    place(CalendarPart::Grid, 6, 31, 188, 130);
    grid_.rect = GetPartRect(CalendarPart::Grid);
    // In the view of days 7 columns share the 188 units, about 26.9 each. Skipped while the grid
    // has no columns to divide by.
    if (grid_.columns) grid_.cell_size = {grid_.rect.width / grid_.columns, grid_.rect.height / grid_.rows};
}

qv_rect CCalendarField::GetHitRect() const
{
    // While open, the calendar's window takes the place of the field, so presses on the window
    // reach the calendar.
    if (is_open_) return GetPartRect(CalendarPart::Window);
    qv_rect anchor = design_.GetRect(GetMatrix(), GetLook().resolution);
    anchor.Transform(GetMatrix());
    return anchor;
}

// What it shows

void CCalendarField::Open()
{
    today_ = GetCurrentLocalTime();
    const qv_datetime stored = field_->GetDateValue().value_or(qv_datetime());
    // A field without a usable date starts at today, with the time of day left out.
    date_ = OS::IsValidSystemTime(stored) ? stored : qv_datetime(today_.year, today_.month, today_.day);
    is_open_ = true;
    is_grid_pressed_ = false;
    Build(CalendarView::Days);
}

void CCalendarField::Build(CalendarView view)
{
    view_ = view;
    today_text_ = locale_->FormatDate(today_, locale_->GetDatePattern(1));
    // The builders append their texts and set today only where it is visible, so leftovers of the
    // last view have to go first.
    grid_ = {};
    switch (view) {
    case CalendarView::Days: BuildDays(); break;
    case CalendarView::Months: BuildMonths(); break;
    case CalendarView::Years: BuildYears(); break;
    }
    // Clearing the grid has also wiped its rectangle and cell size, which depend on the new rows
    // and columns. This must stay after the builders.
    OnPlacementChanged();
}

/// The day in the corner of the grid, which may belong to the month before.
static std::int32_t GetFirstDay(const OS::ILocale& locale, const qv_datetime& date)
{
    // Counts the days shown before the first of the month. If the month begins on weekday 4 and
    // weeks on 1, 4 + 7 - 1 = 10 leaves 3 days. Adding 7 keeps the number from going negative: 1
    // and 2 give 6, not -1.
    const std::int32_t before = locale.GetFirstWeekdayOfMonth(date) + DaysOfWeek - locale.GetFirstDayOfWeek();
    return qv_datetime(date.year, date.month, 1).GetDayNumber() - before % DaysOfWeek;
}

void CCalendarField::BuildDays()
{
    // Six weeks are enough for any month: up to 6 days before it and 31 of its own make 37 of 42
    // cells. Five weeks would hold just 35.
    constexpr std::int32_t weeks = 6;
    title_ = locale_->FormatDate(date_, u"MMMM yyyy");
    grid_.rows = weeks + 1;
    grid_.columns = DaysOfWeek;
    for (std::int32_t day = 0; day < DaysOfWeek; ++day) {
        // Weekdays count from 1 to 7. With weeks that begin on 2, the columns run from 2 to 7 and
        // end with (1 + 6) % 7 + 1 = 1.
        const std::int32_t name = (locale_->GetFirstDayOfWeek() - 1 + day) % DaysOfWeek + 1;
        grid_.texts.push_back(locale_->GetDayName(std::uint32_t(name), true));
    }
    const std::int32_t first = GetFirstDay(*locale_, date_);
    for (std::int32_t day = 0; day < weeks * DaysOfWeek; ++day) {
        qv_datetime date;
        date.FromDayNumber(first + day);
        // The space in front brings days of one digit to two characters.
        grid_.texts.push_back((date.day < 10 ? u" " : u"") + WriteNumber(date.day));
    }
    const std::int32_t today = today_.GetDayNumber() - first;
    // Today may lie outside the weeks shown. The extra 7 steps over the row of names, so the first
    // day lands in row 1.
    if (today >= 0 && today < weeks * DaysOfWeek) grid_.today = GetCell(today + DaysOfWeek, grid_.columns);
    // Needs no range check: the date lies in the month shown, at most 36 days after the first
    // cell.
    grid_.selected = GetCell(date_.GetDayNumber() - first + DaysOfWeek, grid_.columns);
}

void CCalendarField::BuildMonths()
{
    title_ = WriteNumber(date_.year);
    grid_.rows = 3;
    grid_.columns = 4;
    for (std::uint32_t month = 1; month <= MonthsOfYear; ++month)
        grid_.texts.push_back(locale_->GetMonthName(month, true));
    // July has index 6 and lands in row 1, column 2.
    grid_.selected = GetCell(date_.month - 1, grid_.columns);
}

void CCalendarField::BuildYears()
{
    const std::int32_t decade = GetDecade(date_);
    title_ = WriteNumber(decade) + u"-" + WriteNumber(decade + YearsOfDecade - 1);
    grid_.rows = 3;
    grid_.columns = 4;
    // The 12 cells hold the decade and a year on either side, 2019 to 2030 for the 2020s. Years
    // out of range get an empty text, which keeps the others in place and makes FindCell pass over
    // the cell.
    for (std::int32_t year = decade - 1; year <= decade + YearsOfDecade; ++year)
        grid_.texts.push_back(year < FirstYear || year > LastYear ? std::u16string() : WriteNumber(year));
    // The year before the decade takes cell 0, so 2024 is cell 5, in row 1, column 1.
    grid_.selected = GetCell(date_.year - decade + 1, grid_.columns);
}

std::optional<CalendarGrid::Cell> CCalendarField::FindCell(const qv_point& point) const
{
    if (!grid_.rect.ContainsPoint(point)) return {};
    const Cell cell{std::int32_t((point.y - grid_.rect.y) / grid_.cell_size.height),
                    std::int32_t((point.x - grid_.rect.x) / grid_.cell_size.width)};
    // The far edges belong to the grid, too.
    if (cell.row >= std::int32_t(grid_.rows) || cell.column >= std::int32_t(grid_.columns)) return {};
    // The first row holds the names of the days.
    if (view_ == CalendarView::Days && cell.row == 0) return {};
    const bool is_blank = grid_.texts[std::size_t(cell.row) * grid_.columns + std::size_t(cell.column)].empty();
    return is_blank ? std::nullopt : std::optional(cell);
}

// Input

InputResult CCalendarField::OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags)
{
    const qv_point point(x, y);
    const std::uint32_t kind = Pointer::GetKind(flags);
    if (!is_open_) {
        if (kind != Pointer::LeftPress || !HitTest(x, y)) return InputResult::NotHandled;
        Open();
        return InputResult::Changed;
    }
    // What lies below the calendar gets nothing.
    const InputResult unused = HitTest(x, y) ? InputResult::Handled : InputResult::NotHandled;
    switch (kind) {
    case Pointer::LeftPress:
    case Pointer::LeftDoubleClick: return Press(point);
    case Pointer::LeftRelease: {
        // The press must have begun in the grid, but the release alone decides which cell is
        // picked.
        const std::optional<Cell> cell = std::exchange(is_grid_pressed_, false) ? FindCell(point) : std::nullopt;
        return cell ? Pick(*cell) : unused;
    }
    case Pointer::Move: {
        // Places without a cell share the default one, so moving about there reports a change once
        // at most.
        const Cell cell = FindCell(point).value_or(Cell());
        return std::exchange(grid_.hovered, cell) == cell ? unused : InputResult::Changed;
    }
    default: return unused;
    }
}

InputResult CCalendarField::Press(const qv_point& point)
{
    const auto is_in = [&](CalendarPart part) { return GetPartRect(part).ContainsPoint(point); };
    // Noted for the release, which does the picking. Any press elsewhere clears it.
    is_grid_pressed_ = is_in(CalendarPart::Grid);
    if (is_grid_pressed_) return InputResult::Handled;
    if (is_in(CalendarPart::Previous)) return Step(-1);
    if (is_in(CalendarPart::Next)) return Step(1);
    if (is_in(CalendarPart::Title)) {
        // There is no view above the years, so the title does nothing there.
        if (view_ == CalendarView::Years) return InputResult::Handled;
        Build(view_ == CalendarView::Days ? CalendarView::Months : CalendarView::Years);
        return InputResult::Changed;
    }
    if (is_in(CalendarPart::Today)) {
        // Shows today's month but stores nothing; the day still has to be picked.
        date_ = {today_.year, today_.month, today_.day};
        Build(CalendarView::Days);
        return InputResult::Changed;
    }
    // Tested after the parts that lie inside it, so it catches just the gaps between them. A press
    // beyond it closes the calendar without storing.
    if (is_in(CalendarPart::Window)) return InputResult::Handled;
    is_open_ = false;
    return InputResult::Changed;
}

bool CCalendarField::GoToMonth(std::int32_t year, std::int32_t month)
{
    // A refusal leaves date_ untouched, so the callers have nothing to undo.
    if (year < FirstYear || year > LastYear) return false;
    date_.year = std::uint16_t(year);
    date_.month = std::uint16_t(month);
    // Going from January 31 to a February of 28 days gives the 28th.
    date_.day = std::uint16_t(std::min<int>(date_.day, date_.GetMonthLength(month)));
    date_.day_of_week = std::uint16_t(date_.GetDayOfWeek());
    return true;
}

InputResult CCalendarField::Step(std::int32_t direction)
{
    std::int32_t year = date_.year, month = date_.month;
    if (view_ == CalendarView::Days) {
        // Months are counted through, so the year turns by itself. December 2023 plus one is 2023
        // * 12 + 11 + 1 = 24288, which gives 2024 and month 1.
        const std::int32_t months = year * MonthsOfYear + month - 1 + direction;
        year = months / MonthsOfYear;
        month = months % MonthsOfYear + 1;
    } else {
        // A step by decades lands on the first year of the decade: from 2024 forward to 2030, back
        // to 2010.
        year = view_ == CalendarView::Months ? year + direction : GetDecade(date_) + direction * YearsOfDecade;
    }
    if (!GoToMonth(year, month)) return InputResult::Handled;
    Build(view_);
    return InputResult::Changed;
}

InputResult CCalendarField::Pick(const Cell& cell)
{
    const std::int32_t index = cell.row * std::int32_t(grid_.columns) + cell.column;
    switch (view_) {
    case CalendarView::Days:
        // The first day is worked out from the old date before that is overwritten. Taking off 7
        // undoes the row of names, so index 7 is the first day. Days of the neighboring months can
        // be picked, too.
        date_.FromDayNumber(GetFirstDay(*locale_, date_) + index - DaysOfWeek);
        // Closed before storing, so the calendar is gone whether or not the field takes the date.
        is_open_ = false;
        Store();
        break;
    case CalendarView::Months:
        GoToMonth(date_.year, index + 1);
        Build(CalendarView::Days);
        break;
    case CalendarView::Years:
        // Reverses the layout of BuildYears: in the 2020s index 5 is 2020 - 1 + 5 = 2024.
        GoToMonth(GetDecade(date_) - 1 + index, date_.month);
        Build(CalendarView::Months);
        break;
    }
    return InputResult::Changed;
}

void CCalendarField::Store()
{
    try {
        // If this throws, the widgets aren't rebuilt, as their date hasn't changed.
        field_->SetDateValue(date_);
        RebuildWidgets(*field_);
    } catch (const CException&) {
        // The error is in the log, and the field keeps its date.
    }
}

} // namespace QV::Controls
