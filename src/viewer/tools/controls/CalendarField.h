// A field for a date, which is picked from a calendar.
#pragma once

#include "system/Locale.h"
#include "viewer/tools/controls/WidgetControl.h"

namespace QV::Controls {

/// While it is closed, the field shows below it as ever. A picked day is stored at once.
class CCalendarField final : public CControlBase<IControlCalendar> {
public:
    explicit CCalendarField(const ISmartPtr<PDF::IWidget>& widget);

    ControlKind GetControlKind() const override { return ControlKind::Calendar; }
    ISmartPtr<IRefObject> GetSource() const override { return design_.GetWidget(); }
    bool IsVisible() const override { return design_.IsViewable(); }
    /// Losing the focus closes it.
    void SetFocus(bool focused, Viewer::IViewerEvents* events) override;
    InputResult OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags) override;

    bool IsOpen() const override { return is_open_; }
    qv_rect GetPartRect(CalendarPart part) const override { return parts_[std::size_t(part)]; }
    const std::u16string& GetTitleText() const override { return title_; }
    const std::u16string& GetTodayText() const override { return today_text_; }
    const CalendarGrid& GetGrid() const override { return grid_; }
    CalendarView GetView() const override { return view_; }
    qv_datetime GetDate() const override { return date_; }
    const OS::ILocale& GetLocale() const override { return *locale_; }

private:
    using Cell = CalendarGrid::Cell;

    void OnPlacementChanged() override;
    qv_rect GetHitRect() const override;

    void Open();
    /// After each change of view or date.
    void Build(CalendarView view);
    void BuildDays();
    void BuildMonths();
    void BuildYears();
    /// Nothing for blank cells and for the names of the days.
    std::optional<Cell> FindCell(const qv_point& point) const;

    InputResult Press(const qv_point& point);
    InputResult Step(std::int32_t direction);
    InputResult Pick(const Cell& cell);
    /// The day is cut to the length of the month. False beyond the years that can be reached.
    bool GoToMonth(std::int32_t year, std::int32_t month);
    void Store();

    const CWidgetDesign design_;
    const ISmartPtr<PDF::IFieldText> field_;
    const ISmartPtr<OS::ILocale> locale_;
    bool is_open_ = false;
    /// The click that opens the calendar may end over a day.
    bool is_grid_pressed_ = false;
    CalendarView view_ = CalendarView::Days;
    qv_datetime today_;
    qv_datetime date_;
    std::u16string title_;
    std::u16string today_text_;
    CalendarGrid grid_;
    std::array<qv_rect, 6> parts_{};
};

} // namespace QV::Controls
