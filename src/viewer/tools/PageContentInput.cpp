// Pointer and keys over the objects of a page.
#include "platform/graphics/GeometryFunctions.h"
#include "viewer/tools/ToolPageContent.h"

namespace QV::Viewer {

using namespace Content;

namespace {

constexpr std::uint32_t MoveCursor = 11;

} // namespace

// Editors

bool CToolPageContent::OnKey(std::uint32_t key, std::uint32_t flags)
{
    // Handling a key may lead to the tool being released or its editor replaced. The two local
    // references keep both alive until the call is over.
    const ToolPtr hold(this);
    const TextControlPtr control = text_control_;
    return control && !is_suspended_ && Take(control->OnKey(key, flags));
}

void CToolPageContent::SetFocused(bool focused)
{
    const ToolPtr hold(this);
    const TextControlPtr control = text_control_;
    // Nothing is redrawn when the focus is already as asked.
    if (!control || control->HasFocus() == focused) return;
    control->SetFocus(focused, &canvas_.GetEventSink());
    RedrawOverlay();
}

bool CToolPageContent::OnMouse(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    const ToolPtr hold(this);
    const bool is_press = Pointer::GetKind(message) == Pointer::LeftPress;
    // In this mode the first press chooses the page. It has to come before `IsEditing` is asked,
    // so that the same press can already go to the editors.
    if (mode_ == ContentMode::DrawShape && is_press && !content_ && !is_suspended_ && IsReady()) {
        SetPageIndex(canvas_.GetPageAtViewPoint(x, y));
        EnterMode();
    }
    if (!IsEditing()) return CFrameToolState::OnMouse(x, y, message);
    return !is_suspended_ && SendToEditors(x, y, message);
}

bool CToolPageContent::SendToEditors(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    const std::uint32_t kind = Pointer::GetKind(message);
    if (const TextControlPtr control = text_control_) {
        // An open text goes first, and while there is one the shape tool gets nothing.
        if (Take(control->OnMouse(x, y, message))) return true;
        // Only a release beside the text is announced, and only if the control is still the one
        // that got the event: handling it may have closed or replaced the text.
        if (kind != Pointer::LeftRelease || text_control_ != control || control->HitTest(x, y)) return false;
        Announce(BesideText);
        return true;
    }
    const bool is_on_page = canvas_.GetPageAtViewPoint(x, y) == page_;
    const bool wants_shape = kind == Pointer::LeftPress && mode_ == ContentMode::DrawShape && selection_.empty();
    // The host may make the shape in answer to this, so `shape_tool_` is read afterwards.
    if (wants_shape && is_on_page && Announce(ShapeWanted) == ToolAnswer::Gone) return true;
    const std::shared_ptr<CRichShapeTool> tool = shape_tool_;
    // Without a shape tool the event counts as used.
    if (!tool || tool->OnMouse(x, y, message)) return true;
    if (kind != Pointer::LeftRelease || selection_.size() != 1 || !tool->IsOutside(qv_point(x, y))) return false;
    Announce(BesideShape);
    return true;
}

std::uint32_t CToolPageContent::GetCursor(std::int32_t x, std::int32_t y)
{
    const qv_point point(x, y);
    // The parts of a line go before the tracker's frame, as they do for a drag. While editing they
    // don't count.
    if (!IsEditing() && FindLinePart(point) != LinePart::None) return MoveCursor;
    // 0 means that the shape tool has no cursor for this point, and the tracker decides.
    const std::uint32_t cursor = shape_tool_ ? shape_tool_->GetCursorAt(point) : 0;
    return cursor ? cursor : tracker_.GetCursor(point);
}

// Lines

std::optional<LineEnds> CToolPageContent::GetSelectedLine() const
{
    // Needs exactly one object that is still valid; several lines at once can't be dragged by
    // their ends.
    if (selection_.size() != 1 || !selection_.front()->IsValid()) return std::nullopt;
    std::optional<LineEnds> ends = GetLineEnds(*selection_.front()->GetObject());
    if (!ends) return ends;
    // The object keeps its ends in its own space; its matrix brings them into that of the content.
    const qv_matrix matrix = selection_.front()->GetMatrix();
    return LineEnds{ends->start.Transformed(matrix), ends->end.Transformed(matrix)};
}

CToolPageContent::LinePart CToolPageContent::FindLinePart(const qv_point& point) const
{
    if (start_handle_.IsEmpty() || !GetSelectedLine()) return LinePart::None;
    // The end is asked before the start, so it wins where the handles of a short line overlap.
    // Both go before the body, which reaches from one handle's center to the other's.
    if (end_handle_.ContainsPoint(point)) return LinePart::End;
    if (start_handle_.ContainsPoint(point)) return LinePart::Start;
    const bool is_on_line = Graphics::IsPointNearSegment(start_handle_.GetCenter(), end_handle_.GetCenter(), point,
                                                         tracker_.GetHitMargin());
    return is_on_line ? LinePart::Body : LinePart::None;
}

/// In the space of the content.
LineEnds CToolPageContent::GetDraggedLine(LineEnds ends) const
{
    // An end goes to where the pointer is, whatever the distance to the press. The body goes by
    // the way between them: from (10, 10) to (15, 30) in the content, both ends move by (5, 20).
    const qv_matrix to_content = GetContentMatrix().GetInverse();
    const qv_point to = current_.Transformed(to_content), way = to - press_.Transformed(to_content);
    switch (line_part_) {
    case LinePart::Start: ends.start = to; break;
    case LinePart::End: ends.end = to; break;
    case LinePart::Body:
        ends.start += way;
        ends.end += way;
        break;
    case LinePart::None: break;
    }
    return ends;
}

// Press

bool CToolPageContent::IsInserting() const
{
    // Relies on the order of `ContentMode`: what stands between these two counts as inserting.
    return mode_ >= ContentMode::InsertPoint && mode_ <= ContentMode::InsertEllipse;
}

bool CToolPageContent::DriveTracker(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    // Control adds to the selection, and doesn't make squares of its frame.
    if (tracker_.IsCreating() && mode_ != ContentMode::InsertRectangle) message &= ~Pointer::Control;
    return Take(tracker_.OnMouseEvent(x, y, message));
}

bool CToolPageContent::OnPress(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    tracker_.SetHitMargin(GetHandleMargin(message));
    const qv_point point(x, y);
    // Sets `press_` on the page below the pointer, which needn't be the tool's page.
    const std::int32_t page = GetPageAt(x, y, press_);
    was_moved_ = is_busy_ = false;
    // Objects removed since the last event have to go before the hit test, which depends on
    // whether anything is selected.
    DropRemoved(selection_);
    hit_ = content_ && !selection_.empty() ? tracker_.HitTest(point) : TrackerHit::None;
    line_part_ = mode_ == ContentMode::Select ? FindLinePart(point) : LinePart::None;
    // These may reach over another page.
    const bool is_hit = hit_ != TrackerHit::None || line_part_ != LinePart::None;
    // Handles may be grabbed beyond the page's edge, so the point is taken again, this time on the
    // tool's own page.
    if (is_hit) press_ = ToPage(page_, x, y);
    current_ = press_;
    const bool moves = hit_ != TrackerHit::None && hit_ != TrackerHit::Rotation && mode_ != ContentMode::EditComposite;
    // Limits just moving and resizing; turning, and work inside a composite, go without.
    room_ = moves ? std::optional(GetRoom(selection_, GetContentArea())) : std::nullopt;
    if (is_hit) {
        is_busy_ = true;
        tracker_.SetCreating(false);
        tracker_.EnableModifiers(true);
        // Parts of a line are dragged without the tracker, even if its frame was hit as well.
        return line_part_ != LinePart::None || DriveTracker(x, y, message);
    }
    if (page < 0) return false;
    return IsInserting() ? PressToInsert(x, y, message, page) : PressToSelect(x, y, message, page);
}

bool CToolPageContent::PressToInsert(std::int32_t x, std::int32_t y, std::uint32_t message, std::int32_t page)
{
    if (options_ & SelectOption::FollowsPress) SetPageIndex(page);
    // `is_busy_` is still false here, so a refusal by the host leaves no drag behind.
    if (page != page_ || Announce(Begun) != ToolAnswer::GoOn) return false;
    is_busy_ = true;
    // Just rectangles need the tracker; the other kinds get along with `press_` and `current_`.
    if (mode_ != ContentMode::InsertRectangle) return true;
    PlaceTracker();
    tracker_.SetCreating(true);
    tracker_.EnableModifiers(true);
    return DriveTracker(x, y, message);
}

bool CToolPageContent::PressToSelect(std::int32_t x, std::int32_t y, std::uint32_t message, std::int32_t page)
{
    if (options_ == 0) return true;
    if (options_ & SelectOption::FollowsPress && page != page_) {
        // A press on another page only goes there. Selecting on it takes the next press.
        SetPageIndex(page);
        return true;
    }
    // On the tool's page the press still counts as used, though nothing is selected.
    if (!(options_ & SelectOption::Selects) || page != page_) return page == page_;
    is_busy_ = true;
    // Without frames a click can still select: `EndDrag` does that on release.
    if (!(options_ & SelectOption::Frames)) return true;
    PlaceTracker();
    tracker_.SetCreating(true);
    tracker_.EnableModifiers(false);
    return DriveTracker(x, y, message);
}

// Drag

bool CToolPageContent::OnMove(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    if (!is_busy_) return false;
    if (IsOutOfReach(x, y, message)) return true;
    current_ = ToPage(page_, x, y);
    // What is dragged or inserted can't leave the page, however far the pointer goes.
    GetPageArea().ClampPoint(current_);
    const bool is_end = line_part_ == LinePart::Start || line_part_ == LinePart::End;
    // Control holds an end to steps of the angle around the other end, which stays where it is.
    const std::optional<LineEnds> line = is_end && message & Pointer::Control ? GetSelectedLine() : std::nullopt;
    if (line) {
        const qv_point fixed = line_part_ == LinePart::Start ? line->end : line->start;
        // The line is in the space of the content, `current_` on the shown page, so the fixed end
        // is brought over before the two are compared.
        current_ = Graphics::SnapLineToAngleStep(fixed.Transformed(GetContentMatrix()), current_, LineAngleStep);
    }
    const qv_point way = (current_ - press_).Abs();
    // Once beyond the threshold it stays a drag, even if the pointer comes back to where it began.
    // Below it, the release counts as a click.
    was_moved_ |= way.x > DragThresholdOnPage || way.y > DragThresholdOnPage;
    PlaceTracker();
    if (tracker_.IsTracking()) return DriveTracker(x, y, message);
    RedrawOverlay();
    return true;
}

bool CToolPageContent::OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    // Comes first: if a dragged object has been removed, this clears `is_busy_`, and the next line
    // ends the release without an edit.
    if (DropRemovedAndTheirDrag()) RedrawOverlay();
    // Cleared before the host is told anything, so that it finds the tool at rest.
    if (!std::exchange(is_busy_, false)) return false;
    if (IsInserting() && hit_ == TrackerHit::None) {
        if (tracker_.IsTracking()) {
            // The tracker needs the last position before its rectangle is read.
            DriveTracker(x, y, message);
            KeepMarkedRect();
        }
        Announce(Completed);
    } else {
        EndDrag(x, y, message);
    }
    tracker_.SetCreating(false);
    line_part_ = LinePart::None;
    was_moved_ = false;
    RedrawOverlay();
    return false;
}

// True only if a drag has been broken off. Objects removed while nothing is dragged just leave the
// selection.
bool CToolPageContent::DropRemovedAndTheirDrag()
{
    const std::size_t count = selection_.size();
    DropRemoved(selection_);
    if (selection_.size() == count || !std::exchange(is_busy_, false)) return false;
    EndAutoScroll();
    tracker_.EndTracking();
    tracker_.SetCreating(false);
    line_part_ = LinePart::None;
    return true;
}

/// With Control or Shift it isn't the one between press and release.
void CToolPageContent::KeepMarkedRect()
{
    qv_rect marked = tracker_.GetTrackedRect(false);
    marked.Transform(GetContentMatrix());
    const qv_point low = marked.GetOrigin(), high = marked.GetTopRight();
    const bool goes_left = current_.x < press_.x, goes_up = current_.y < press_.y;
    // Keeps the direction of the drag. Pressed at (50, 50) and released at (10, 20), with a marked
    // square from (10, 10) to (50, 50), `press_` stays (50, 50) and `current_` becomes (10, 10).
    press_ = {goes_left ? high.x : low.x, goes_up ? high.y : low.y};
    current_ = {goes_left ? low.x : high.x, goes_up ? low.y : high.y};
}

// Frames an edit: the host is asked, the edit runs as one undo step, then the host hears of it.
// `Edited` follows even if the selection has become empty and `edit` wasn't called.
template<class Edit>
void CToolPageContent::Change(Edit&& edit)
{
    if (Announce(AboutToEdit) == ToolAnswer::Gone) return;
    // The host may have removed objects while it was asked; edits rely on the selection being
    // valid and not empty.
    DropRemoved(selection_);
    {
        // In a block of its own, so that the transaction is let go before `Edited` is announced.
        const ISmartPtr<IUndoTransaction> step = canvas_.GetUndoStack().BeginTransaction();
        if (!selection_.empty()) edit();
    }
    Invalidate(true);
    Announce(Edited);
}

void CToolPageContent::EndDrag(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    const bool toggles = message & Pointer::Control;
    if (line_part_ != LinePart::None) {
        const std::optional<LineEnds> line = GetSelectedLine();
        // A click on a line changes nothing and leaves no undo step.
        if (!line || !was_moved_) return;
        const LineEnds dragged = GetDraggedLine(*line);
        return Change([&] {
            // `SetLineEnds` works in the object's own space, the dragged ends are in that of the
            // content.
            const qv_matrix to_object = selection_.front()->GetMatrix().GetInverse();
            SetLineEnds(*selection_.front()->GetObject(),
                        {dragged.start.Transformed(to_object), dragged.end.Transformed(to_object)});
        });
    }
    if (!tracker_.IsTracking()) return SelectAt(toggles, true);
    // Both are read while the tracker still has the drag, before it gets the release.
    const bool creates = tracker_.IsCreating();
    const qv_rect frame = tracker_.GetRect();
    DriveTracker(x, y, message);
    if (was_moved_ && creates) return SelectIn(frame, toggles);
    if (was_moved_) return Change([&] { TransformSelection(); });
    // A click inside the frame selects what lies there; one on a handle does nothing.
    if (creates || hit_ == TrackerHit::Inside) SelectAt(toggles, creates);
}

void CToolPageContent::TransformSelection()
{
    const qv_matrix drag = tracker_.GetMatrix();
    // Several objects share one frame, so the tracker's matrix fits them as it is. A single one
    // may stand in a turned frame and is handled by the part that was hit.
    if (selection_.size() > 1) {
        for (const TrunkPtr& object : selection_) static_cast<CRichTrunk&>(*object).TransformWithPaint(drag);
        return;
    }
    auto& object = static_cast<CRichTrunk&>(*selection_.front());
    const CRichShapeTool::Frame frame = GetFrame();
    auto* composite = dynamic_cast<IRichComposite*>(object.GetObject());
    if (mode_ == ContentMode::EditComposite && composite) {
        // The content of a composite can be moved and resized but not turned, so a turn is
        // dropped.
        if (hit_ != TrackerHit::Rotation) ResizeComposite(*composite, frame);
        return;
    }
    const qv_point center = frame.rect.GetCenter();
    if (hit_ == TrackerHit::Inside) {
        object.TransformWithPaint(drag);
    } else if (hit_ == TrackerHit::Rotation) {
        // The tracker gives the whole angle: a frame that stood at 30 and now shows 75 turns the
        // object by 45.
        object.TransformWithPaint(qv_matrix().RotateAt(center, tracker_.GetTotalAngle() - frame.angle, true));
    } else {
        // Along its own sides, and it stays turned as it is.
        object.TransformWithPaint(qv_matrix().RotateAt(center, -frame.angle, true) * drag *
                                  qv_matrix().RotateAt(center, frame.angle, true));
    }
}

void CToolPageContent::ResizeComposite(IRichComposite& composite, const CRichShapeTool::Frame& frame)
{
    const ISmartPtr<IRichContent> content = composite.GetRichContent();
    if (!content) return;
    const qv_rect box = content->GetBox();
    qv_rect changed = box;
    if (hit_ == TrackerHit::Inside) {
        // Only the shift of the matrix counts for a move. It is converted as a vector, so the
        // position of the content doesn't enter into it.
        qv_point way(tracker_.GetMatrix().e, tracker_.GetMatrix().f);
        (content->GetViewMatrix() * composite.GetContentWorldMatrix()).GetInverse().TransformVector(way);
        changed.x += way.x;
        changed.y += way.y;
    } else {
        changed = frame.rect;
        changed.Transform(tracker_.GetMatrix() * frame.matrix.GetInverse());
    }
    const bool is_y_up = content->GetViewMatrix().d < 0;
    // Counted from the upper edge, negative for upwards, whichever way y goes. With y up, a top
    // that goes from 200 to 230 gives 200 - 230 = -30; with y down, one that goes from 0 to -30
    // gives -30 as well.
    const double top = is_y_up ? box.GetMaxY() - changed.GetMaxY() : changed.y - box.y;
    content->Resize(changed.width, changed.height, changed.x - box.x, top);
}

bool CToolPageContent::OnDoubleClick(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    qv_point point;
    if (mode_ != ContentMode::Select || GetPageAt(x, y, point) < 0) return false;
    // Set before the announcement, so that the host's answer to it works with the place of this
    // click.
    pointer_ = {x, y};
    press_ = current_ = point;
    const ToolAnswer answer = Announce(DoubleClicked);
    // Who opens a text this way goes on where the click was.
    if (const TextControlPtr control = text_control_)
        Take(control->OnMouse(x, y, Pointer::WithKind(message, Pointer::LeftPress)));
    // Used if the host has done something with it: the tool is gone or its mode is another one.
    return answer == ToolAnswer::Gone || mode_ != ContentMode::Select;
}

} // namespace QV::Viewer
