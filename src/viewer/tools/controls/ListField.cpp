#include "viewer/tools/controls/ListField.h"

#include "base/Numbers.h"
#include "pdf/core/objects/DocObject.h"
#include "platform/App.h"
#include "viewer/ViewerInput.h"

namespace QV::Controls {

namespace Key = Viewer::Key;
namespace KeyFlag = Viewer::KeyFlag;
namespace Pointer = Viewer::Pointer;

static ISmartPtr<PDF::IFieldChoice> GetChoiceField(const ISmartPtr<PDF::IWidget>& widget)
{
    return QueryInterface<PDF::IFieldChoice>(widget->GetField());
}

/// Where the finished field has its items, too.
static PDF::SOptionLine MeasureLine(const ISmartPtr<PDF::IWidget>& widget)
{
    const auto* object = QueryInterface<PDF::IDocObject>(widget.Get());
    return object ? PDF::CFieldAppearance(object->GetObject()).MeasureOptions() : PDF::SOptionLine();
}

CListField::CListField(const ISmartPtr<PDF::IWidget>& widget)
    : CWidgetControl(widget),
      field_(GetChoiceField(widget)),
      drops_down_(false),
      line_(MeasureLine(widget)),
      top_(field_ ? field_->GetTopIndex() : 0)
{}

CListField::CListField(const ISmartPtr<PDF::IWidget>& widget, Pick pick)
    : CWidgetControl(widget),
      field_(GetChoiceField(widget)),
      drops_down_(true),
      pick_(std::move(pick)),
      line_(MeasureLine(widget))
{}

void CListField::SetFocus(bool focused, Viewer::IViewerEvents*)
{
    has_focus_ = focused;
    if (!focused) return;
    pressed_ = -1;
    drag_zone_ = Zone::Outside;
}

SFontChoice CListField::GetItemFont() const
{
    return design_.face;
}

// Layout

void CListField::OnPlacementChanged()
{
    CWidgetControl::OnPlacementChanged();
    if (drops_down_) return;
    Part(ListPart::Frame) = GetUprightBox(0);
    Part(ListPart::Inside) = GetUprightBox(design_.inner_border_width);
    PlaceParts();
}

void CListField::PlaceBeside(const qv_rect& box, const qv_matrix& matrix, const qv_rect& view, const ControlLook& look)
{
    SetPlacement(matrix, view, look);
    constexpr double greatest_height = 400;
    const double height = std::min(greatest_height, GetItemCount() * GetItemHeight());
    const qv_rect below(box.x, box.GetMaxY(), box.width, height), above(box.x, box.y - height, box.width, height);
    const auto is_in_view = [&](qv_rect rect) {
        rect.Transform(turn_);
        return view.ContainsRect(rect);
    };
    Part(ListPart::Frame) = Part(ListPart::Inside) = !is_in_view(below) && is_in_view(above) ? above : below;
    PlaceParts();
}

void CListField::PlaceParts()
{
    const qv_rect frame = Part(ListPart::Frame), inside = Part(ListPart::Inside);
    Part(ListPart::ItemsZone) = frame;
    Part(ListPart::Items) = inside;
    Part(ListPart::ScrollZone) = Part(ListPart::ScrollThumb) = Part(ListPart::ScrollTrack) = {};
    const std::uint32_t rows = std::max(ClampTo<std::uint32_t>(inside.height / GetItemHeight() + 1e-6), 1u);
    largest_top_ = GetItemCount() > rows ? GetItemCount() - rows : 0;
    top_ = std::min(top_, largest_top_);
    if (largest_top_ == 0) return;

    constexpr double zone = 28, bar = 10, widest_bar = 100;
    const double zoom = GetZoom(), zone_width = std::min(zone * zoom, frame.width);
    Part(ListPart::ItemsZone).width -= zone_width;
    Part(ListPart::ScrollZone) = {frame.GetMaxX() - zone_width, frame.y, zone_width, frame.height};
    const double width = std::min({inside.width, bar * zoom, widest_bar});
    Part(ListPart::ScrollTrack) = {inside.GetMaxX() - width, inside.y, width, inside.height};
    const double border = drops_down_ ? 0 : design_.inner_border_width;
    Part(ListPart::Items).width = std::max(inside.width - (border + bar) * zoom, 0.0);
    PlaceScrollBar();
}

void CListField::PlaceScrollBar()
{
    const qv_rect& track = Part(ListPart::ScrollTrack);
    const double height = track.height / (largest_top_ + 1);
    Part(ListPart::ScrollThumb) = {track.x, track.y + top_ * height, track.width, largest_top_ ? height : 0};
}

qv_rect CListField::GetHitRect() const
{
    qv_rect frame = Part(ListPart::Frame);
    frame.Transform(turn_);
    return frame;
}

// Items

qv_rect CListField::GetItemRect(std::uint32_t index) const
{
    const qv_rect& items = Part(ListPart::Items);
    const double height = GetItemHeight();
    return {items.x, items.y + (double(index) - top_) * height, items.width, height};
}

std::optional<ListItem> CListField::GetItem(std::uint32_t index) const
{
    if (index < top_ || index >= GetItemCount()) return {};
    // Of a list with one choice only the pressed item looks chosen while the button is held, and in one that drops down
    // the one that would be chosen now.
    const std::int32_t marked = drops_down_ ? focus_ : pressed_;
    const bool counts = field_->IsMultiSelect() || marked < 0;
    return ListItem{GetItemRect(index), field_->GetOption(index, false).value_or(std::u16string()),
                    std::int32_t(index) == marked || (counts && field_->IsSelected(index))};
}

std::int32_t CListField::FindItem(const qv_point& point) const
{
    const qv_rect& items = Part(ListPart::Items);
    if (!items.ContainsPoint(point)) return -1;
    const std::uint32_t index = top_ + ClampTo<std::uint32_t>((point.y - items.y) / GetItemHeight());
    return index < GetItemCount() ? std::int32_t(index) : -1;
}

bool CListField::ScrollTo(double top)
{
    const std::uint32_t wanted = std::min(ClampTo<std::uint32_t>(std::max(top, 0.0)), largest_top_);
    if (std::exchange(top_, wanted) == wanted) return false;
    was_scrolled_ = true;
    PlaceScrollBar();
    return true;
}

void CListField::ShowItem(std::uint32_t index)
{
    // Some of the items before it show as well.
    constexpr double before = 4;
    const double rows = std::floor(Part(ListPart::Items).height / GetItemHeight() + 1e-6);
    if (index < top_)
        ScrollTo(index - before);
    else if (index >= top_ + rows)
        ScrollTo(index - rows + 1);
}

InputResult CListField::ChooseItem(std::int32_t index)
{
    if (index < 0 || std::uint32_t(index) >= GetItemCount()) return InputResult::Handled;
    const std::uint32_t item = std::uint32_t(index);
    ShowItem(item);
    if (pick_) {
        const bool is_taken = pick_(field_->GetOption(item, false).value_or(std::u16string()));
        return is_taken ? InputResult::Finished : InputResult::Handled;
    }
    const bool was_selected = field_->IsSelected(item);
    field_->SetSelected(item, !field_->IsMultiSelect() || !was_selected);
    const bool has_changed = field_->IsSelected(item) != was_selected;
    // Who takes what is chosen already is done with the list, too.
    if (!has_changed && !(drops_down_ && was_selected)) return InputResult::Handled;
    is_modified_ |= has_changed;
    if (drops_down_) return InputResult::Finished;
    // Nobody else knows that this list is still open: undoing and saving take the value and its look together.
    StoreLook();
    return InputResult::Changed;
}

void CListField::StoreLook()
{
    is_modified_ = false;
    if (!drops_down_) field_->SetTopIndex(top_);
    RebuildWidgets(*field_);
}

// Input

void CListField::FocusChosenItem()
{
    focus_ = field_ ? field_->GetSelectedIndex() : -1;
    if (focus_ >= 0) ShowItem(std::uint32_t(focus_));
}

InputResult CListField::MoveFocus(std::int32_t index)
{
    index = std::clamp(index, 0, std::int32_t(GetItemCount()) - 1);
    if (std::exchange(focus_, index) == index) return drops_down_ ? InputResult::NotHandled : InputResult::Handled;
    ShowItem(std::uint32_t(index));
    return InputResult::Changed;
}

InputResult CListField::OnKey(std::uint32_t key, std::uint32_t flags)
{
    const InputResult unused = drops_down_ ? InputResult::NotHandled : InputResult::Handled;
    if (!(flags & KeyFlag::Pressed) || GetItemCount() == 0) return unused;
    if (key == Key::Escape && drops_down_) return InputResult::Finished;
    // The pointer may have left the list.
    if (focus_ < 0 && drops_down_) FocusChosenItem();
    if (focus_ < 0) {
        // Any key does this, Shift alone as well: nobody has scrolled.
        const bool was_scrolled = was_scrolled_;
        const InputResult result = MoveFocus(0);
        was_scrolled_ = was_scrolled;
        return result;
    }
    switch (key) {
    case Key::Enter: return ChooseItem(focus_);
    // Where text is typed, it gets the blank.
    case Key::Space: return pick_ ? unused : ChooseItem(focus_);
    case Key::End: return MoveFocus(std::int32_t(GetItemCount()) - 1);
    case Key::Home: return MoveFocus(0);
    case Key::Up: return MoveFocus(focus_ - 1);
    case Key::Down: return MoveFocus(focus_ + 1);
    default: return unused;
    }
}

CListField::Zone CListField::FindZone(const qv_point& point) const
{
    return Part(ListPart::ScrollZone).ContainsPoint(point) && largest_top_ ? Zone::Scroll
           : Part(ListPart::ItemsZone).ContainsPoint(point)                ? Zone::Items
                                                                           : Zone::Outside;
}

InputResult CListField::OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags)
{
    const qv_point point = qv_point(x, y).Transformed(turn_.GetInverse());
    if (drops_down_ && Pointer::GetKind(flags) == Pointer::LeftPress && FindZone(point) == Zone::Outside) {
        // The press is meant for what lies there.
        SetVisible(false);
        return InputResult::NotHandled;
    }
    const std::int32_t item = FindItem(point);
    const bool has_moved = std::exchange(focus_, item) != item;
    InputResult result = InputResult::NotHandled;
    switch (Pointer::GetKind(flags)) {
    case Pointer::LeftPress: result = OnPress(point); break;
    case Pointer::LeftRelease: result = OnRelease(point); break;
    case Pointer::Move: result = OnDrag(point); break;
    case Pointer::Wheel:
        if (FindZone(point) == Zone::Outside) break;
        result = ScrollTo(double(top_) - std::int16_t(flags & 0xFFFF)) ? InputResult::Changed : InputResult::Handled;
        break;
    default: break;
    }
    const bool is_quiet = result == InputResult::NotHandled || result == InputResult::Handled;
    return is_quiet && has_moved ? InputResult::Changed : result;
}

InputResult CListField::OnPress(const qv_point& point)
{
    drag_zone_ = FindZone(point);
    press_ = point;
    top_at_press_ = top_;
    has_scrolled_ = false;
    pressed_ = FindItem(point);
    return pressed_ >= 0 ? InputResult::Changed : InputResult::NotHandled;
}

InputResult CListField::OnRelease(const qv_point& point)
{
    const Zone zone = std::exchange(drag_zone_, Zone::Outside);
    const bool was_pressed = std::exchange(pressed_, -1) >= 0;
    if (zone == Zone::Outside) return InputResult::NotHandled;
    const bool chooses = zone == Zone::Items && !has_scrolled_ && !field_->IsReadOnly();
    const InputResult result = chooses ? ChooseItem(FindItem(point)) : InputResult::Handled;
    return result == InputResult::Handled && was_pressed ? InputResult::Changed : result;
}

/// The items follow the pointer; the thumb does, too.
InputResult CListField::OnDrag(const qv_point& point)
{
    if (drag_zone_ == Zone::Outside) return drops_down_ ? InputResult::Handled : InputResult::NotHandled;
    const double rows = (point.y - press_.y) / GetItemHeight();
    const bool scrolls = ScrollTo(std::trunc(drag_zone_ == Zone::Items ? top_at_press_ - rows : top_at_press_ + rows));
    has_scrolled_ |= scrolls;
    return scrolls ? InputResult::Changed : InputResult::Handled;
}

void CListField::Commit(bool)
{
    if (!field_) return;
    const bool was_scrolled = std::exchange(was_scrolled_, false) && !drops_down_;
    if (field_->IsReadOnly() || (!is_modified_ && !was_scrolled)) {
        if (!drops_down_) top_ = field_->GetTopIndex();
        return;
    }
    const std::int32_t selected = field_->GetSelectedIndex();
    if (selected >= 0) ShowItem(std::uint32_t(selected));
    if (is_modified_ || top_ != field_->GetTopIndex()) StoreLook();
}

} // namespace QV::Controls
