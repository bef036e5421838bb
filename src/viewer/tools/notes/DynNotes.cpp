#include "viewer/tools/notes/DynNotes.h"

#include <unordered_set>

namespace QV::Viewer {

using Controls::CPopupControl;
using Controls::InputResult;

namespace {

/// The window of a note that may go before it.
class CNotePopup final : public Controls::IPopupNote {
public:
    explicit CNotePopup(const ISmartPtr<IDynPopup>& popup) : popup_(popup) {}

    ISmartPtr<IRefObject> GetNote() const override { return popup_->GetNote(); }
    ISmartPtr<IRefObject> GetPopup() const override { return popup_; }
    IRefObject* GetEdited() const override { return popup_->GetNote().Get(); }
    Labels GetLabels() const override { return {popup_->GetColor(), popup_->GetTitle(), {}}; }
    std::u16string GetText() const override { return popup_->GetText(); }
    void Write(std::u16string_view text, XHTML::IRichTextEx*) override { popup_->SetText(text); }
    qv_rect GetRect() const override { return popup_->GetRect(); }
    void SetRect(const qv_rect& rect) override { popup_->SetRect(rect); }
    bool IsOpen() const override { return popup_->IsOpen(); }
    void SetOpen(bool open) override { popup_->SetOpen(open); }
    qv_rect GetAnchorRect(const qv_matrix& view, std::uint32_t) const override
    {
        qv_rect anchor = dynamic_cast<IDynNoteEx&>(*popup_->GetNote()).GetBounds();
        anchor.Transform(view);
        return anchor;
    }

private:
    const ISmartPtr<IDynPopup> popup_;
};

} // namespace

CDynNotes::~CDynNotes()
{
    for (const Entry& entry : entries_)
        if (entry.control) entry.control->GetTextEditor()->Disconnect();
    for (const DynNotePtr& note : notes_) dynamic_cast<INoteLink&>(*note).ForgetOwner();
}

// The notes

DynNotePtr CDynNotes::GetNote(std::uint32_t index) const
{
    if (index >= notes_.size()) ThrowError(Error::OutOfRange);
    return notes_[index];
}

void CDynNotes::SetShownKinds(std::uint32_t kinds)
{
    shown_kinds_ = kinds | editable_kinds_;
    Redraw();
}

void CDynNotes::SetEditableKinds(std::uint32_t kinds)
{
    editable_kinds_ = kinds;
    shown_kinds_ |= kinds;
    Redraw();
}

void CDynNotes::SetPopupMode(NotePopupMode mode)
{
    if (mode == popup_mode_) return;
    Drop([](const Entry&) { return true; });
    popup_mode_ = mode;
    Redraw();
}

DynNotePtr CDynNotes::FindNextNote(std::uint32_t page, const IDynNote* after) const
{
    bool is_behind = !after;
    for (const DynNotePtr& note : notes_) {
        if (Get(note).GetPage() != page) continue;
        if (is_behind) return note;
        is_behind = note == after;
    }
    return nullptr;
}

DynNotePtr CDynNotes::CreateNote(std::uint32_t page, DynNoteKind kind)
{
    const DynNotePtr note = CreateDynNote(*this, page, kind);
    if (!note) ThrowError(Error::InvalidUse);
    notes_.push_back(note);
    pages_.clear();
    Redraw();
    return note;
}

void CDynNotes::RemoveNote(IDynNote& note)
{
    const DynNotePtr removed(&note);
    if (std::erase(notes_, removed) == 0) return;
    dynamic_cast<INoteLink&>(note).ForgetOwner();
    Drop([&](const Entry& entry) { return entry.note == removed; });
    Redraw();
}

void CDynNotes::RemovePageNotes(std::uint32_t page)
{
    for (const DynNotePtr& note : std::vector<DynNotePtr>(notes_))
        if (Get(note).GetPage() == page) RemoveNote(*note);
}

void CDynNotes::Clear()
{
    for (const DynNotePtr& note : std::exchange(notes_, {})) dynamic_cast<INoteLink&>(*note).ForgetOwner();
    Drop([](const Entry&) { return true; });
    pressed_ = nullptr;
}

bool CDynNotes::IsShown(const IDynNote& note) const
{
    return note.IsVisible() && shown_kinds_ & std::uint32_t(note.GetNoteKind());
}

void CDynNotes::OnNoteChanged(IDynNote& note)
{
    const DynNotePtr hold(&note);
    const auto entry =
        std::find_if(entries_.begin(), entries_.end(), [&](const Entry& candidate) { return candidate.note == hold; });
    if (entry == entries_.end()) return Redraw();
    const ISmartPtr<IDynPopup> popup = Get(hold).GetPopup();
    // A new window gets a new control.
    const ISmartPtr<IRefObject> shown = entry->control ? entry->control->GetSource() : nullptr;
    if (!popup || !shown) {
        const ControlPtr old = std::exchange(entry->control, popup ? CreateControl(hold) : nullptr);
        if (old) old->SetFocus(false, &canvas_.GetEventSink());
        return Redraw();
    }
    const ControlPtr control = entry->control;
    control->Reload();
    if (CanWrite() && control->IsVisible() != popup->IsOpen()) control->SetVisible(popup->IsOpen());
    Redraw();
}

// Entries

const CDynNotes::Entry* CDynNotes::FindEntry(const IRefObject* note) const
{
    const auto found = std::find_if(entries_.begin(), entries_.end(), [&](const Entry& entry) {
        return note && static_cast<const IRefObject*>(entry.note.Get()) == note;
    });
    return found == entries_.end() ? nullptr : &*found;
}

CDynNotes::ControlPtr CDynNotes::CreateControl(const DynNotePtr& note)
{
    const ISmartPtr<IDynPopup> popup = Get(note).GetPopup();
    if (!popup) return nullptr;
    const auto control = MakeRef<CPopupControl>(std::make_unique<CNotePopup>(popup));
    control->Attach(config_.GetLook(), CanWrite());
    if (CanWrite() && popup->IsOpen()) control->SetVisible(true);
    return control;
}

void CDynNotes::PlaceControl(const Entry& entry) const
{
    if (!entry.control || !canvas_.HasPage(entry.page)) return;
    entry.control->SetPlacement(canvas_.GetPageViewMatrix(entry.page), {{0, 0}, canvas_.GetViewSize()},
                                config_.GetLook());
}

void CDynNotes::Drop(const std::function<bool(const Entry&)>& is_dropped)
{
    std::vector<Entry> dropped, kept;
    for (Entry& entry : entries_) (is_dropped(entry) ? dropped : kept).push_back(std::move(entry));
    entries_ = std::move(kept);
    if (!dropped.empty()) pages_.clear();
    const DynNotePtr active = GetActiveNote();
    for (const Entry& entry : dropped) {
        if (entry.control) {
            if (entry.control->HasFocus()) entry.control->SetFocus(false, &canvas_.GetEventSink());
            if (CanWrite()) entry.control->Commit(false);
            entry.control->GetTextEditor()->Disconnect();
        }
        if (active && entry.note == active) canvas_.SetHighlight(nullptr, -1);
    }
}

void CDynNotes::UpdateEntries()
{
    const std::vector<std::int32_t> pages = canvas_.GetVisiblePages();
    if (pages == pages_) return;
    Drop([&](const Entry& entry) { return std::find(pages.begin(), pages.end(), entry.page) == pages.end(); });
    pages_ = pages;
    std::unordered_set<const IDynNote*> known;
    for (const Entry& entry : entries_) known.insert(entry.note.Get());
    for (const DynNotePtr& note : std::vector<DynNotePtr>(notes_)) {
        const auto page = std::int32_t(Get(note).GetPage());
        if (std::find(pages.begin(), pages.end(), page) == pages.end() || known.contains(note.Get())) continue;
        entries_.push_back({note, page, CreateControl(note)});
        PlaceControl(entries_.back());
    }
}

// Drawing

void CDynNotes::DrawPage(Graphics::IDrawingContextEx& context, std::int32_t page, const qv_matrix& matrix)
{
    for (const DynNotePtr& note : std::vector<DynNotePtr>(notes_)) {
        if (std::int32_t(Get(note).GetPage()) == page && IsShown(*note))
            context.DrawDynamicNote(*note, matrix, {config_.GetLook()});
    }
}

void CDynNotes::Draw(Graphics::IDrawingContextEx& context, NoteLayer layer)
{
    if (layer == NoteLayer::All) {
        for (const NoteLayer part : {NoteLayer::BelowControls, NoteLayer::Popups, NoteLayer::Edited})
            Draw(context, part);
        return;
    }
    UpdateEntries();
    const DynNotePtr active = is_locked_ ? nullptr : GetActiveNote();
    for (const Entry& entry : std::vector<Entry>(entries_)) {
        if (!IsShown(*entry.note) || !canvas_.HasPage(entry.page)) continue;
        const bool is_active = active && entry.note == active;
        const qv_matrix matrix = canvas_.GetPageViewMatrix(entry.page);
        if (layer == NoteLayer::BelowControls) {
            context.DrawDynamicNote(*entry.note, matrix, {config_.GetLook(), is_active});
            if (!is_active) continue;
            qv_rect frame = Get(entry.note).GetBounds();
            frame.Transform(matrix);
            frame.InflateXY(1, 1);
            context.DrawRectangle(
                frame, {.color = config_.GetPageBorderColor(), .strokes = true, .dash = Graphics::DashCode::Dot}, true);
        } else if (layer == (is_active ? NoteLayer::Edited : NoteLayer::Popups) && !is_locked_ && entry.control) {
            context.DrawControl(*entry.control, matrix, {config_.GetLook(), is_active});
        }
    }
}

Graphics::RegionPtr CDynNotes::GetNoteRegion(IDynNote& note, std::int32_t)
{
    auto* known = QueryInterface<IDynNoteEx>(&note);
    return known ? MakeRef<Graphics::CRegion>(qv_quad_list{qv_quad(known->GetBounds(), true)}) : nullptr;
}

// Focus

DynNotePtr CDynNotes::GetActiveNote() const
{
    return DynNotePtr(QueryInterface<IDynNote>(canvas_.GetHighlight()));
}

CDynNotes::ControlPtr CDynNotes::GetActiveControl() const
{
    const Entry* entry = FindEntry(GetActiveNote().Get());
    return entry ? entry->control : nullptr;
}

void CDynNotes::SetFocus(CPopupControl& control, bool focused)
{
    const ControlPtr hold(&control);
    if (control.HasFocus() == focused) return;
    control.SetFocus(focused, &canvas_.GetEventSink());
    if (!focused && CanWrite()) control.Commit(false);
}

void CDynNotes::Leave(CPopupControl& control)
{
    const ControlPtr hold(&control);
    SetFocus(control, false);
    if (popup_mode_ == NotePopupMode::One) control.SetVisible(false);
}

void CDynNotes::Close(CPopupControl& control)
{
    const ControlPtr hold(&control);
    control.SetClosed();
    SetFocus(control, false);
    control.SetVisible(false);
}

void CDynNotes::Activate(const DynNotePtr& note)
{
    const DynNotePtr previous = GetActiveNote();
    if (previous && previous != note) {
        if (const ControlPtr control = GetActiveControl()) Leave(*control);
        canvas_.SetHighlight(nullptr, -1);
    }
    const Entry* found = FindEntry(note.Get());
    const bool is_editable = note && editable_kinds_ & std::uint32_t(note->GetNoteKind());
    if (!found || !found->control || !is_editable) return;
    const Entry entry = *found;
    if (previous != note) canvas_.SetHighlight(note.Get(), entry.page);
    if (!entry.control->IsVisible() || entry.control->HasFocus()) return;
    has_given_focus_ = true;
    SetFocus(*entry.control, true);
}

void CDynNotes::SetFocused(bool focused)
{
    const ControlPtr control = is_locked_ ? nullptr : GetActiveControl();
    if (!control || (focused && !control->IsVisible())) return;
    SetFocus(*control, focused);
    Redraw();
}

void CDynNotes::OnHighlight(IRefObject*, std::int32_t, bool about_to_change)
{
    const ControlPtr control = about_to_change ? GetActiveControl() : nullptr;
    if (control) SetFocus(*control, false);
}

void CDynNotes::SetTool(bool tool_mode, ITool*)
{
    Drop([](const Entry&) { return true; });
    is_locked_ = tool_mode;
}

// Input

bool CDynNotes::OnKey(std::uint32_t key, std::uint32_t flags)
{
    const ControlPtr control = is_locked_ ? nullptr : GetActiveControl();
    if (!control || !control->HasFocus()) return false;
    const InputResult result = control->OnKey(key, flags);
    if (result == InputResult::Changed) Redraw();
    return result == InputResult::Changed || result == InputResult::Handled;
}

bool CDynNotes::OnMouse(std::int32_t x, std::int32_t y, std::uint32_t message, NoteInput input)
{
    if (is_locked_) return false;
    UpdateEntries();
    if (input != NoteInput::Icons && SendToControls(x, y, message)) return true;
    if (input == NoteInput::Popups) return false;
    const std::uint32_t kind = Pointer::GetKind(message);
    if (kind == Pointer::LeftRelease) return Release(FindNote(x, y));
    if (kind != Pointer::LeftPress) return false;
    has_given_focus_ = false;
    pressed_ = FindNote(x, y);
    const bool is_hit = pressed_ != nullptr;
    if (is_hit || GetActiveNote()) Activate(pressed_);
    return is_hit;
}

/// A click opens the window of a note, and the next one closes it.
bool CDynNotes::Release(const DynNotePtr& found)
{
    const DynNotePtr pressed = std::exchange(pressed_, nullptr);
    const bool has_given_focus = std::exchange(has_given_focus_, false);
    if (!pressed) return false;
    if (pressed != found) return true;
    const ControlPtr control = GetActiveNote() == pressed ? GetActiveControl() : nullptr;
    if (!control) return true;
    if (!control->IsVisible()) {
        control->SetVisible(true);
        SetFocus(*control, true);
    } else if (!has_given_focus) {
        Close(*control);
    }
    Redraw();
    return true;
}

bool CDynNotes::SendToControls(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    for (const Entry& entry : entries_) PlaceControl(entry);
    const std::uint32_t kind = Pointer::GetKind(message);
    const ControlPtr active = GetActiveControl();
    if (active && active->IsVisible()) {
        const InputResult result = active->OnMouse(x, y, message);
        if (result == InputResult::Finished) Close(*active);
        if (result == InputResult::Finished || result == InputResult::Changed) Redraw();
        if (result != InputResult::NotHandled) return true;
        if (kind == Pointer::LeftPress && active->HitTest(x, y)) return true;
    }
    const std::vector<Entry> entries = entries_;
    for (auto entry = entries.rbegin(); entry != entries.rend(); ++entry) {
        const ControlPtr control = entry->control;
        if (!control || control == active || !control->IsVisible()) continue;
        if (kind == Pointer::LeftPress && control->HitTest(x, y)) {
            Activate(entry->note);
            control->OnMouse(x, y, message);
            Redraw();
            return true;
        }
        if (kind == Pointer::Move && control->OnMouse(x, y, message) == InputResult::Changed) Redraw();
    }
    return false;
}

/// The uppermost one that people see and may edit.
DynNotePtr CDynNotes::FindNote(std::int32_t x, std::int32_t y) const
{
    const std::int32_t page = canvas_.GetPageAtViewPoint(x, y);
    if (page < 0 || !editable_kinds_) return nullptr;
    const qv_point point = qv_point(x, y).Transformed(canvas_.GetPageViewMatrix(page).GetInverse());
    const auto found = std::find_if(notes_.rbegin(), notes_.rend(), [&](const DynNotePtr& note) {
        const bool is_editable = editable_kinds_ & std::uint32_t(note->GetNoteKind());
        return is_editable && IsShown(*note) && std::int32_t(Get(note).GetPage()) == page && Get(note).HitTest(point);
    });
    return found == notes_.rend() ? nullptr : *found;
}

std::unique_ptr<IDynNotesController> CreateDynNotes(CCanvas& canvas, CViewerConfig& config)
{
    return std::make_unique<CDynNotes>(canvas, config);
}

} // namespace QV::Viewer
