/*
 * Keeps the state of a scroll bar, draws it and turns pointer input into scroll requests. Press
 * finds the part under the pointer; arrows and track act at once and repeat by timer, while the
 * thumb waits for Move. Requests go to the owner and leave `position_` alone: the thumb moves when
 * SetRange brings the new position. Changes set `is_changed_`, and Draw paints only when it is
 * set.
 */
#include "viewer/window/ScrollBar.h"

#include "base/Numbers.h"

namespace QV::Viewer {

namespace {

constexpr std::uint32_t FirstRepeat = 400;
constexpr std::uint32_t NextRepeats = 50;

constexpr Drawing::Pixel TrackColor = 0xFFF0F0F0;
constexpr Drawing::Pixel ThumbColor = 0xFFC1C1C1;
constexpr Drawing::Pixel PressedColor = 0xFF787878;
constexpr Drawing::Pixel ArrowColor = 0xFF606060;
constexpr Drawing::Pixel DisabledColor = 0xFFC8C8C8;

// Cut to the picture, so places partly or wholly outside it are allowed. The larger of both sides
// keeps the range valid when nothing is left.
void Fill(Drawing::Bitmap& picture, const Drawing::PixelRect& place, Drawing::Pixel color)
{
    const Drawing::PixelSize size = picture.GetSize();
    const Drawing::PixelRect inside = place.Intersected({0, 0, size.width, size.height});
    for (std::int32_t y = inside.top; y < inside.bottom; ++y)
        std::fill(picture.GetPixels(y) + inside.left, picture.GetPixels(y) + std::max(inside.left, inside.right),
                  color);
}

} // namespace

void CScrollBar::SetPlace(const Drawing::PixelRect& place)
{
    if (place == place_) return;
    place_ = place;
    is_changed_ = true;
    // A bar that disappears while pressed must not go on repeating.
    if (!IsShown()) Release();
}

void CScrollBar::SetRange(std::int32_t size, std::int32_t page, std::int32_t position)
{
    if (size == size_ && page == page_ && position == position_) return;
    size_ = size;
    page_ = page;
    position_ = position;
    is_changed_ = true;
    if (IsShown()) owner_.OnScrollBarChanged();
}

bool CScrollBar::Contains(std::int32_t x, std::int32_t y) const
{
    return x >= place_.left && x < place_.right && y >= place_.top && y < place_.bottom;
}

// The thumb is as long as the page's share of the track, but at least as long as the bar is thick.
// With arrows of 17, a track of 200, a page of 250 of 1000 and a largest position of 750, it is 50
// long; at position 375 it starts at 17 + 75 = 92.
CScrollBar::Thumb CScrollBar::GetThumb() const
{
    const std::int32_t arrow = GetArrowLength(), track = GetLength() - 2 * arrow;
    const std::int32_t largest = GetLargestPosition(), shortest = GetThickness();
    if (largest == 0 || track < shortest) return {arrow, 0};
    const std::int32_t length = std::max(ClampTo<std::int32_t>(double(track) * page_ / size_), shortest);
    const double share = std::clamp(double(position_) / largest, 0.0, 1.0);
    return {arrow + ClampTo<std::int32_t>((track - length) * share + 0.5), length};
}

CScrollBar::Part CScrollBar::FindPart(std::int32_t along) const
{
    if (GetLargestPosition() == 0) return Part::None;
    if (along < GetArrowLength()) return Part::ArrowBack;
    if (along >= GetLength() - GetArrowLength()) return Part::ArrowForward;
    const Thumb thumb = GetThumb();
    if (along < thumb.start) return Part::TrackBack;
    return along < thumb.start + thumb.length ? Part::Thumb : Part::TrackForward;
}

void CScrollBar::Press(std::int32_t x, std::int32_t y)
{
    pointer_ = GetAlong(x, y);
    pressed_ = FindPart(pointer_);
    is_changed_ = true;
    owner_.OnScrollBarChanged();
    if (pressed_ == Part::None) return;
    if (pressed_ == Part::Thumb) {
        // Where in the thumb it was taken, so that it doesn't jump to the pointer on the first
        // Move.
        grip_ = pointer_ - GetThumb().start;
        return;
    }
    is_repeating_ = false;
    // Set before Act, since the owner may hide the bar in answer and Release then has to find the
    // timer.
    timer_ = OS::CreateTimer(this, FirstRepeat);
    Act();
}

void CScrollBar::Act()
{
    switch (pressed_) {
    case Part::ArrowBack: return owner_.OnScroll(is_vertical_, ScrollCode::LineBack, 0);
    case Part::ArrowForward: return owner_.OnScroll(is_vertical_, ScrollCode::LineForward, 0);
    case Part::TrackBack: return owner_.OnScroll(is_vertical_, ScrollCode::PageBack, 0);
    case Part::TrackForward: return owner_.OnScroll(is_vertical_, ScrollCode::PageForward, 0);
    default: return;
    }
}

void CScrollBar::OnTimer()
{
    // The first tick swaps the long wait for the short one.
    if (!std::exchange(is_repeating_, true)) timer_ = OS::CreateTimer(this, NextRepeats);
    // Pages stop where the thumb has come to the pointer.
    if (FindPart(pointer_) == pressed_) Act();
}

void CScrollBar::Move(std::int32_t x, std::int32_t y)
{
    pointer_ = GetAlong(x, y);
    if (pressed_ != Part::Thumb) return;
    const std::int32_t way = GetLength() - 2 * GetArrowLength() - GetThumb().length;
    if (way <= 0) return;
    // The reverse of GetThumb: in its example, a thumb taken 10 from its start with the pointer at
    // 102 gives (102 - 10 - 17) / 150 = 0.5, and so position 375.
    const double share = std::clamp(double(pointer_ - grip_ - GetArrowLength()) / way, 0.0, 1.0);
    owner_.OnScroll(is_vertical_, ScrollCode::Track, ClampTo<std::int32_t>(share * GetLargestPosition() + 0.5));
}

void CScrollBar::Release()
{
    // Dropped even if nothing is pressed; the owner hears only of a real release.
    timer_ = nullptr;
    if (std::exchange(pressed_, Part::None) == Part::None) return;
    is_changed_ = true;
    owner_.OnScrollBarChanged();
}

// Drawing

Drawing::PixelRect CScrollBar::GetPiece(std::int32_t start, std::int32_t length, std::int32_t inset) const
{
    // Turns a stretch along the bar into a place in the picture; `inset` is taken from both long
    // sides.
    if (is_vertical_)
        return {place_.left + inset, place_.top + start, place_.right - inset, place_.top + start + length};
    return {place_.left + start, place_.top + inset, place_.left + start + length, place_.bottom - inset};
}

// Built from rows one pixel thick that widen away from the tip. For a thickness and an arrow
// length of 17 there are 4 rows, starting at 6, with widths of 3, 5, 7 and 9.
void CScrollBar::DrawArrow(Drawing::Bitmap& picture, bool forward) const
{
    const std::int32_t height = GetThickness() / 4;
    const std::int32_t arrow = GetArrowLength();
    if (arrow < 2 * height) return;
    const std::int32_t tip = forward ? GetLength() - arrow / 2 + height / 2 : arrow / 2 - height / 2;
    const Drawing::Pixel color = GetLargestPosition() > 0 ? ArrowColor : DisabledColor;
    for (std::int32_t row = 0; row < height; ++row) {
        const std::int32_t start = forward ? tip - 1 - row : tip + row;
        Fill(picture, GetPiece(start, 1, GetThickness() / 2 - 1 - row), color);
    }
}

Drawing::PixelRect CScrollBar::Draw(Drawing::Bitmap& picture)
{
    // A hidden bar keeps its mark, so it is painted once it is shown.
    if (!IsShown() || !std::exchange(is_changed_, false)) return {};
    Fill(picture, place_, TrackColor);
    const Thumb thumb = GetThumb();
    const bool is_dragged = pressed_ == Part::Thumb;
    Fill(picture, GetPiece(thumb.start, thumb.length, 2), is_dragged ? PressedColor : ThumbColor);
    DrawArrow(picture, false);
    DrawArrow(picture, true);
    return place_;
}

} // namespace QV::Viewer
