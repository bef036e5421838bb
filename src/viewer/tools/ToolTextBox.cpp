/*
 * Places a frame on a page and runs a text editor inside it. A press beside the frame completes
 * the present text and starts a new frame, a press on the text goes to the editor, and one
 * elsewhere on the frame moves or resizes it. After the release the host is told, and for a new
 * frame it is the host that supplies the text box, from which the control is built. Since focus
 * and key events can lead back into the tool, calls to the control go through a counted local
 * pointer.
 */
#include "viewer/tools/ToolTextBox.h"

#include "pdf/content/PagesEx.h"
#include "pdf/core/DocumentEx.h"

namespace QV::Viewer {

void CToolTextBox::Reset()
{
    CloseEditor();
    is_in_text_ = false;
    CFrameToolState::Reset();
}

void CToolTextBox::Commit()
{
    const ToolPtr hold(this);
    if (control_ && telling_ == 0) Announce(Completed);
}

void CToolTextBox::SetPageIndex(std::int32_t page)
{
    // An open control gets its place on the new page with the next Refresh.
    CheckPage(page);
    page_ = page;
}

// The text

void CToolTextBox::SetTextBox(XHTML::ITextBox* box)
{
    const ToolPtr hold(this);
    // Holds the new box before CloseEditor lets go of the old one, as both may be the same object.
    const ISmartPtr<XHTML::ITextBox> next(box);
    // Checked before anything is closed, so that a refused call leaves the present text as it was.
    if (next && page_ < 0) ThrowError(Error::InvalidUse);
    CloseEditor();
    if (next) {
        box_ = next;
        PDF::IDocumentEx* document = GetPDFDocument();
        // For documents other than PDF there is no such page, and the control gets null.
        const auto page = document ? document->GetPages()->GetPage(std::uint32_t(page_)) : nullptr;
        control_ = MakeRef<Controls::CRichTextBoxControl>(next, page);
        control_->SetVisible(true);
        ApplyRules();
        Refresh();
        // Focus events may make the host replace control_ while the call still runs; the copy
        // keeps this control alive until it returns.
        const ControlPtr control = control_;
        control->SetFocus(true, &canvas_.GetEventSink());
    }
    RedrawOverlay();
}

/// Hosts may answer the events of this with another box, so that the tool lets go of the old one first.
void CToolTextBox::CloseEditor()
{
    box_ = nullptr;
    if (const ControlPtr control = std::exchange(control_, nullptr)) control->SetFocus(false, &canvas_.GetEventSink());
}

void CToolTextBox::ApplyRules()
{
    if (!control_) return;
    // Starts from the editor's own rules, so that those other than the two set here are kept.
    Controls::TextRules rules = control_->GetTextEditor().GetRules();
    rules.is_read_only = !is_editable_;
    rules.wraps = wraps_;
    control_->GetTextEditor().SetRules(rules);
    Refresh();
}

void CToolTextBox::SetEditable(bool on)
{
    if (std::exchange(is_editable_, on) != on) ApplyRules();
}

void CToolTextBox::SetWordWrap(bool on)
{
    if (std::exchange(wraps_, on) != on) ApplyRules();
}

void CToolTextBox::SetRect(const qv_rect& rect)
{
    rect_ = rect;
    Refresh();
}

/// Letters may be typed before anything is drawn.
void CToolTextBox::Refresh()
{
    // Without a page there is no view matrix to place the control with, but the overlay is still
    // redrawn.
    if (control_ && page_ >= 0) {
        control_->SetBoxRect(rect_);
        control_->SetPlacement(GetViewMatrix(page_), {{0, 0}, canvas_.GetViewSize()}, config_.GetLook());
    }
    RedrawOverlay();
}

void CToolTextBox::SetFocused(bool focused)
{
    const ControlPtr control = control_;
    // Nothing is sent when the focus is already as asked, so repeated calls cause no further
    // events.
    if (!control || control->HasFocus() == focused) return;
    const ToolPtr hold(this);
    control->SetFocus(focused, &canvas_.GetEventSink());
    RedrawOverlay();
}

bool CToolTextBox::SendToControl(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    const ControlPtr control = control_;
    return control && Take(control->OnMouse(x, y, message));
}

bool CToolTextBox::OnKey(std::uint32_t key, std::uint32_t flags)
{
    const ToolPtr hold(this);
    const ControlPtr control = control_;
    return control && !is_suspended_ && Take(control->OnKey(key, flags));
}

// The pointer

bool CToolTextBox::OnPress(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    tracker_.SetHitMargin(GetHandleMargin(message));
    const std::int32_t page = canvas_.GetPageAtViewPoint(x, y);
    if (page < 0) return false;
    // The frame belongs to page_, so a press on another page counts as beside it, even where the
    // frame's coordinates would match.
    const std::uint32_t hit = page == page_ ? tracker_.HitTest(qv_point(x, y)) : TrackerHit::None;
    // Inside the frame but off the text, the press is not the editor's and moves the box instead.
    is_in_text_ = hit == TrackerHit::Inside && control_ && control_->HitTest(x, y);
    if (is_in_text_) return SendToControl(x, y, message);
    if (hit == TrackerHit::None) {
        // The press that ends one text begins the next, unless the host keeps the box.
        if (control_ && (Announce(Completed) != ToolAnswer::GoOn || control_)) return true;
        // Reached only without an open text, either because there was none or because the host
        // took it away when it heard of Completed.
        if (Announce(Begun) != ToolAnswer::GoOn) return true;
    }
    if (page != page_) SetPageIndex(page);
    // Handles and the inside of the frame change the present box; only a press beside it may
    // create one, and only if that is switched on.
    BeginDrag(x, y, message, creates_boxes_ && hit == TrackerHit::None);
    return true;
}

bool CToolTextBox::OnMove(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    if (tracker_.IsTracking()) return CFrameToolState::OnMove(x, y, message);
    return is_in_text_ && SendToControl(x, y, message);
}

bool CToolTextBox::OnRelease(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    is_busy_ = false;
    // A release goes to the text only if its press did, and the mark is cleared before the control
    // can call back.
    const bool was_in_text = std::exchange(is_in_text_, false);
    if (!tracker_.IsTracking()) return was_in_text && SendToControl(x, y, message);
    tracker_.OnMouseEvent(x, y, message);
    // Must be read before SetCreating(false), as both the rectangle and the event for the host
    // depend on it.
    const bool creates = tracker_.IsCreating();
    qv_rect rect = creates ? tracker_.GetTrackedRect(false) : tracker_.GetRect();
    tracker_.SetCreating(false);
    const qv_size least = tracker_.GetLook().minimum_size;
    // One short side is enough: with a least size of 10 by 10, a new frame of 200 by 10 gives way
    // to the usual box, and so does a plain click. A box that was only resized keeps its size.
    if (creates && (rect.width <= least.width || rect.height <= least.height))
        rect = GetUsualTextBox(GetViewMatrix(page_), GetPageArea());
    SetRect(rect);
    // The rectangle is stored by now, so the host can read it with GetRect. After Wanted it is
    // expected to call SetTextBox, since the tool makes no text of its own.
    Announce(creates ? Wanted : Edited);
    RedrawOverlay();
    return true;
}

bool CToolTextBox::OnDoubleClick(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    return SendToControl(x, y, message);
}

void CToolTextBox::DrawTool(Graphics::IDrawingContextEx& context)
{
    if (!canvas_.IsVisible(page_)) return;
    const ControlPtr control = control_;
    // During a drag rect_ keeps its old value until the release. While a new frame is drawn, the
    // text is left out.
    if (control && !tracker_.IsCreating()) {
        // The text follows the drag.
        control->SetBoxRect(tracker_.IsTracking() ? tracker_.GetRect() : rect_);
        context.DrawControl(*control, GetViewMatrix(page_), {config_.GetLook(), true});
    }
    if (control || tracker_.IsTracking())
        DrawFrame(context, rect_);
    else
        tracker_.Reset();
}

} // namespace QV::Viewer
