/*
 * Selects a range of letters on one page and keeps the quads that highlight it. A press reads the
 * page's text if needed and fixes the scale; moves then change the range, by the two end points
 * for a mouse or by a handle for a finger, and the release completes it or selects a word. The
 * range of indexes comes first and the quads are rebuilt from it; drawing, handles and hit tests
 * use the quads. The host answers at each stage, and after Gone the tool leaves its state alone.
 */
#include "viewer/tools/ToolTextSelect.h"

#include "platform/Log.h"
#include "platform/text/Ligatures.h"
#include "platform/text/ReadingOrder.h"

namespace QV::Viewer {

using PDF::Content::TextOption::RightToLeft;

namespace {

// In millimetres.
constexpr double HandleRadius = 2.5;
// Twice the drawn radius, so that a finger just beside a handle still takes it.
constexpr double HandleReach = 5;
constexpr double WordReach = 10;

} // namespace

// The text of the page

/// It comes as it stands on the page, so that what lies between two points is one range. Who copies it gets it as it is
/// read.
void CToolTextSelect::ReadText(std::int32_t page)
{
    qv_matrix matrix;
    // The removed flag is used only in GetSelectedText, where it decides whether the copy is put
    // in reading order.
    text_ = controller_->GetTextRegion(page, matrix, text_flags_ & ~RightToLeft);
    selection_.ExtractBounds(text_.Get(), &matrix);
    page_ = page;
    text_change_ = GetDocumentChange();
}

void CToolTextSelect::ReadChangedText()
{
    // A change of the document may move letters, so both the text and the highlight are made
    // again; an unchanged document costs one comparison.
    if (!text_ || page_ < 0 || text_change_ == GetDocumentChange()) return;
    ReadText(page_);
    UpdateRegion();
}

std::u16string CToolTextSelect::GetSelectedText() const
{
    const std::int32_t length = text_ ? std::int32_t(text_->GetLength()) : 0;
    // Kept within the text, which may have become shorter since the selection was made: 5 to 12 in
    // a text of 9 letters gives 5 to 9.
    const std::int32_t start = std::max(selection_.GetStart(), 0), end = std::min(selection_.GetEnd(), length);
    if (selection_.IsEmpty() || start >= end) return {};
    std::u16string text = text_->GetText(std::uint32_t(start), std::uint32_t(end));
    if (!(text_flags_ & RightToLeft)) return text;
    // What belongs to one glyph stands as it is read already.
    std::vector<std::uint32_t> glyphs;
    // Each letter gets the index of its glyph's first letter. If the letters 5 to 7 share one
    // glyph, a range from 4 to 9 gives 4, 5, 5, 5, 8. The test against start keeps back() from an
    // empty list when the selection begins inside a glyph.
    for (std::int32_t index = start; index < end; ++index) {
        const bool goes_on = index > start && selection_.IsFurtherLetter(index);
        glyphs.push_back(goes_on ? glyphs.back() : std::uint32_t(index));
    }
    PutInReadingOrder(text, nullptr, &glyphs);
    // Done last, because splitting changes the number of letters and the glyph list has one entry
    // for each letter before it.
    return SplitLigatures(text);
}

Graphics::RegionPtr CToolTextSelect::GetSelectionRegion() const
{
    // Null, rather than an empty region, when nothing is selected.
    return region_.empty() ? nullptr : Graphics::RegionPtr(MakeRef<Graphics::CRegion>(region_));
}

void CToolTextSelect::UpdateRegion()
{
    Graphics::CRegion region;
    selection_.CopyQuads(region, false);
    // The order of the merged quads matters: GetHandle takes the first for the start of the
    // selection and the last for its end.
    region_ = Graphics::MergeQuads({.flip = true, .gap = 0.5}, region.GetQuads());
    RedrawOverlay();
}

void CToolTextSelect::SetRange(std::int32_t start, std::int32_t end)
{
    selection_.SetRange(start, end);
    UpdateRegion();
}

void CToolTextSelect::SetHighlight(bool on)
{
    // While this is set, Reset returns at once; without it, the canvas would clear the very
    // selection it is told to show. The old value is put back instead of false, so that a nested
    // call does not lift the guard too early.
    const bool was_notifying = std::exchange(is_notifying_, true);
    const bool is_highlight = canvas_.GetHighlight() == static_cast<IRefObject*>(this);
    // Switching off touches the canvas only if the highlight is this tool's, so that another's is
    // left alone.
    if (on || is_highlight) canvas_.SetHighlight(on ? this : nullptr, on ? page_ : -1);
    is_notifying_ = was_notifying;
}

// The pointer

bool CToolTextSelect::OnPress(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    is_touch_ = config_.GetEmulateHover() || message & Pointer::Touch;
    was_dragged_ = false;
    const std::int32_t page = GetPageAt(x, y, begin_);
    Log::WriteLine(4, "Begin select, page=", page, " x=", begin_.x, " y=", begin_.y);
    // A finger on the same page keeps the selection for now, since it may be taking a handle;
    // BeginDrag decides that later. A mouse always starts afresh.
    if (!is_touch_ || page != page_) SetRange(selection_.None, selection_.None);
    press_ = {x, y};
    if (page < 0) {
        page_ = -1;
        is_busy_ = false;
        selection_.Reset();
        text_ = nullptr;
        SetHighlight(false);
        return true;
    }
    if (selection_.IsEmpty()) {
        // The host sees the new page while it is asked. Afterwards the old number is put back, or
        // the comparison below would find no change and the new page's text would not be read.
        const std::int32_t previous = std::exchange(page_, page);
        const ToolAnswer answer = SendActivity(AboutToBegin);
        if (answer == ToolAnswer::Gone) return true;
        page_ = previous;
        if (answer == ToolAnswer::Cancelled) {
            Finish();
            return true;
        }
    }
    if (page != page_ || text_change_ != GetDocumentChange()) ReadText(page);
    // Limits given in millimetres become pixels and are divided by this to reach units of the
    // page. With 96 pixels per inch, zoom 1.5 and 72 units per inch it is 2.
    scale_ = config_.GetResolution() * canvas_.GetZoom() / controller_->GetUnitsPerInch();
    return selects_at_once_ ? PressAtOnce() : BeginDrag();
}

bool CToolTextSelect::PressAtOnce()
{
    end_ = begin_;
    // With 96 pixels per inch, 10 mm are about 37.8 pixels, which is 18.9 units of the page at a
    // scale of 2.
    const std::int32_t found = selection_.FindNearest(begin_, GetLength(WordReach) / scale_);
    // Selects just the one letter found, as a range from found to found + 1; with none in reach
    // the selection becomes empty.
    SetRange(found, found < 0 ? selection_.None : found + 1);
    if (found >= 0) SetHighlight(true);
    SendActivity(found < 0 ? std::uint32_t(ToolActivity::Finished) : std::uint32_t(Completed));
    // A finger that finds no letter leaves the press to others, while a mouse press is always
    // taken.
    return !is_touch_ || found >= 0;
}

bool CToolTextSelect::BeginDrag()
{
    handle_ = is_touch_ ? FindHandle(begin_) : Handle::None;
    const bool has_handle = handle_ != Handle::None;
    // A finger that lands on the selection without reaching a handle leaves it as it is, and the
    // release then does nothing more.
    const bool keeps_selection = is_touch_ && !has_handle && Graphics::CRegion(region_).Contains(begin_.x, begin_.y);
    if (is_touch_ && !has_handle && !keeps_selection) SetRange(selection_.None, selection_.None);
    is_busy_ = true;
    if (SendActivity(has_handle ? HandleTaken : Begun) == ToolAnswer::Gone) return true;
    if (!keeps_selection) SetHighlight(true);
    return !has_handle;
}

bool CToolTextSelect::OnMove(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    if (!is_busy_ || page_ < 0) return false;
    if (IsOutOfReach(x, y, message)) return true;
    // The selection stays on one page, so a pointer over another page or beside them all leaves it
    // as it was.
    if (GetPageAt(x, y, end_) != page_) return true;
    // Taken in 64 bits, since the difference of two 32-bit coordinates may not fit in 32.
    const auto is_far = [](std::int64_t a, std::int64_t b) { return std::abs(a - b) > DragThreshold; };
    // Once passed on either axis, the threshold stays passed, so the selection still follows when
    // the pointer comes back near the press.
    was_dragged_ |= is_far(x, press_.x) || is_far(y, press_.y);
    return was_dragged_ && SelectTo(end_);
}

bool CToolTextSelect::SelectTo(const qv_point& point)
{
    using Ends = Graphics::CSelectionIndexes::Ends;
    qv_point from = begin_, to = point;
    Ends ends = Ends::Both;
    if (is_touch_) {
        // A finger that holds no handle selects nothing by moving, and the move is left to others.
        if (handle_ == Handle::None) return false;
        const HandlePlace start = GetHandle(Handle::Start), end = GetHandle(Handle::End);
        // A handle stands away from its line by its offset, and taking that off leads back to the
        // middle of the line. If the middle is at 700 and the offset is -12, the handle is at 688,
        // and dragging it to 690 aims at 702. The end that is not dragged comes back to its own
        // middle.
        from = (handle_ == Handle::Start ? point : start.point) - start.offset;
        to = (handle_ == Handle::End ? point : end.point) - end.offset;
        ends = handle_ == Handle::Start ? Ends::Start : Ends::End;
    }
    // Without a new range the host hears nothing and the quads are kept.
    if (!selection_.SelectBetweenPoints(from, to, is_touch_, ends)) return true;
    if (Announce(Changed) != ToolAnswer::Gone) UpdateRegion();
    return true;
}

bool CToolTextSelect::OnRelease(std::int32_t, std::int32_t, std::uint32_t)
{
    const bool was_busy = std::exchange(is_busy_, false);
    if (!was_busy || page_ < 0) return false;
    bool is_used = false;
    // For a finger without a handle the release is a tap: on the selection it changes nothing,
    // elsewhere it picks the word there.
    if (is_touch_ && handle_ == Handle::None) {
        if (Graphics::CRegion(region_).Contains(begin_.x, begin_.y)) return true;
        if (!SelectWord()) return true;
        is_used = true;
    }
    Log::WriteLine(4, "Selected from ", selection_.GetStart(), " to ", selection_.GetEnd());
    if (!text_ || selection_.GetEnd() <= selection_.GetStart()) {
        SetHighlight(false);
        SendActivity(ToolActivity::Finished);
        return is_used;
    }
    const ToolAnswer answer = Announce(Completed);
    // The highlight stays only if the host answers GoOn; any other answer but Gone removes it.
    if (answer != ToolAnswer::Gone) SetHighlight(answer == ToolAnswer::GoOn);
    return true;
}

bool CToolTextSelect::OnDoubleClick(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    is_touch_ = ignores_double_click_ || message & Pointer::Touch;
    // GetPageAt also fills begin_, from which SelectWord starts its search.
    if (!is_touch_ && GetPageAt(x, y, begin_) == page_) SelectWord();
    return true;
}

bool CToolTextSelect::SelectWord()
{
    const std::int32_t found = selection_.FindNearest(begin_, GetLength(WordReach) / scale_);
    if (found < 0 || !text_) return true;
    std::uint32_t start = std::uint32_t(found);
    const std::uint32_t end = text_->FindWord(start);
    if (end == CTextRegion::NoWord) return true;
    // Choosing the same word again sends no second Changed, but its highlight is still switched
    // on.
    if (!selection_.HasRange(std::int32_t(start), std::int32_t(end))) {
        SetRange(std::int32_t(start), std::int32_t(end));
        if (Announce(Changed) == ToolAnswer::Gone) return false;
    }
    SetHighlight(true);
    return true;
}

bool CToolTextSelect::OnKey(std::uint32_t key, std::uint32_t flags)
{
    const bool is_control = flags & KeyFlag::Control && !(flags & (KeyFlag::Shift | KeyFlag::Alt));
    // Control must be held alone, and only the press of the key counts, not its release.
    if (key != 'A' || !is_control || !(flags & KeyFlag::Pressed)) return false;
    if (is_suspended_ || is_busy_ || !IsReady()) return false;
    const ToolPtr hold(this);
    if (const std::int32_t page = canvas_.GetCurrentPage(); page >= 0) SelectPage(page);
    return true;
}

void CToolTextSelect::SelectPage(std::int32_t page)
{
    // No handles are drawn for a selection made by key.
    is_touch_ = false;
    ReadText(page);
    const std::u16string text = text_ ? text_->GetText(0, text_->GetLength()) : std::u16string();
    // The last line's end is none of its letters.
    const std::size_t end = text.find_last_not_of(u"\r\n ") + 1;
    // Text of nothing but blanks gives npos, and adding 1 wraps it to 0. "Hello" with a line end
    // after it gives 4 + 1 = 5.
    if (end == 0) return;
    SetRange(0, std::int32_t(end));
    const ToolAnswer answer = Announce(Completed);
    if (answer != ToolAnswer::Gone) SetHighlight(answer == ToolAnswer::GoOn);
}

void CToolTextSelect::Reset()
{
    // True only while SetHighlight talks to the canvas.
    if (is_notifying_) return;
    handle_ = Handle::None;
    selection_.SetRange(selection_.None, selection_.None);
    region_.clear();
    CToolState::Reset();
}

bool CToolTextSelect::IsEndInSecondHalf() const
{
    // Only a single merged quad has two clear halves, so a selection over several quads gives
    // false.
    if (!selects_at_once_ || region_.size() != 1) return false;
    const qv_quad& quad = region_.front();
    const qv_point low = (quad.p2 + quad.p3) * 0.5;
    const qv_point high = (quad.p0 + quad.p1) * 0.5;
    const qv_point line = high - low, offset = end_ - low;
    return line.x * offset.y - line.y * offset.x > 0;
}

// Handles

CToolTextSelect::HandlePlace CToolTextSelect::GetHandle(Handle handle) const
{
    if (region_.empty()) return {};
    const bool is_start = handle == Handle::Start;
    const qv_quad& quad = is_start ? region_.front() : region_.back();
    // The start handle belongs to the edge from p0 to p2 of the first quad, the end handle to the
    // edge from p1 to p3 of the last.
    const qv_point high = is_start ? quad.p0 : quad.p1, low = is_start ? quad.p2 : quad.p3;
    const qv_point middle = (high + low) * 0.5;
    qv_point offset = middle - high;
    const double length = offset.GetLength();
    // Makes the offset longer by the handle's radius, so that the circle touches the low corner
    // instead of covering the letter. With half a line of 6 units and a scale of 2, a radius of
    // 2.5 mm at 96 pixels per inch is 4.72 units; the growth is 1.79 and the offset 10.72 long. A
    // line without height keeps the factor 1, which avoids a division by zero.
    const double growth = length > 0 ? 1 + GetLength(HandleRadius) / scale_ / length : 1;
    offset = offset * growth;
    return {middle + offset, offset};
}

CToolTextSelect::Handle CToolTextSelect::FindHandle(const qv_point& point) const
{
    const double reach = GetLength(HandleReach) / scale_;
    // On a short selection both handles can be in reach, and then the end is the one taken.
    for (const Handle handle : {Handle::End, Handle::Start}) {
        if (!region_.empty() && (GetHandle(handle).point - point).GetLength() <= reach) return handle;
    }
    return Handle::None;
}

void CToolTextSelect::DrawTool(Graphics::IDrawingContextEx& context)
{
    // Left until the drag is over, so that the indexes do not change under the pointer.
    if (!is_busy_) ReadChangedText();
    if (!is_touch_ || page_ < 0 || region_.empty()) return;
    const CColorValue white = CColorValue::FromBytes(ColorKind::RGB8, {255, 255, 255});
    // In pixels and not divided by the scale, because the centres are already transformed to the
    // view; handles keep their size at any zoom.
    const double radius = GetLength(HandleRadius);
    for (const Handle handle : {Handle::Start, Handle::End}) {
        const qv_point center = GetHandle(handle).point.Transformed(GetViewMatrix(page_));
        context.DrawEllipse(center, {radius, radius}, {.color = white});
        context.DrawEllipse(center, {radius, radius}, {.strokes = true, .width = 2.5});
    }
}

} // namespace QV::Viewer
