// Pointer and keys over annotations and fields.
#include "pdf/annots/marks/Marks.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/forms/Forms.h"
#include "pdf/navigation/actions/Actions.h"
#include "platform/Log.h"
#include "viewer/controllers/AnnotInteraction.h"

namespace QV::Viewer {

using namespace PDF;
using Controls::InputResult;

namespace {

class InputDepth {
public:
    explicit InputDepth(int& depth) : depth_(depth) { ++depth_; }
    ~InputDepth() { --depth_; }
    InputDepth(const InputDepth&) = delete;
    InputDepth& operator=(const InputDepth&) = delete;

private:
    int& depth_;
};

} // namespace

bool CAnnotInteraction::IsEditing() const
{
    const ControlPtr control = GetFocusControl();
    return is_tool_mode_ && IsPopup(control) && control->IsVisible();
}

bool CAnnotInteraction::OnMouse(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    bool is_used = false;
    {
        const InputDepth depth(input_depth_);
        const std::uint64_t session = session_;
        PlaceControls();
        if (session == session_) is_used = is_tool_mode_ ? SendMouseToPopup(x, y, message) : SendMouse(x, y, message);
    }
    ApplyNextTool();
    return is_used;
}

/// While there is a tool, only the window that is open takes part.
bool CAnnotInteraction::SendMouseToPopup(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    const ControlPtr popup = GetFocusControl();
    if (!IsPopup(popup) || !popup->IsVisible() || !popup->HasFocus()) return false;
    const InputResult result = popup->OnMouse(x, y, message);
    if (result == InputResult::Finished) HidePopup(*popup);
    if (result == InputResult::Finished || result == InputResult::Changed) Redraw();
    return true;
}

bool CAnnotInteraction::SendMouse(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    const std::uint32_t kind = Pointer::GetKind(message);
    const std::uint64_t session = session_;
    const std::optional<bool> answer = SendMouseToFocus(x, y, message);
    if (session != session_) return true;
    if (answer == true) return true;
    IDynNotesController* notes = canvas_.GetActiveDynNotes();
    if (!answer) {
        if (notes && notes->OnMouse(x, y, message, NoteInput::Popups)) return true;
        if (kind == Pointer::Move) MoveOverControls(x, y, message);
        if (kind == Pointer::LeftPress || kind == Pointer::RightPress) {
            if (PressControl(x, y, message)) return true;
        }
    }
    if (notes && notes->OnMouse(x, y, message, NoteInput::Icons)) return true;
    // Who opens a note by a double click doesn't want to close it with the second one.
    if (kind == Pointer::LeftDoubleClick && IsOnOpenNote(x, y)) return true;
    if (kind == Pointer::Move)
        OnHover(x, y);
    else
        OnButton(x, y, kind);
    return false;
}

bool CAnnotInteraction::IsOnOpenNote(std::int32_t x, std::int32_t y)
{
    const ControlPtr control = GetFocusControl();
    if (!IsPopup(control) || !control->IsVisible()) return false;
    const CAnnotFinder::Found found = finder_.Find(x, y);
    return found.annotation && ToAnnot(*found.annotation) == GetFocusObject();
}

std::optional<bool> CAnnotInteraction::SendMouseToFocus(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    const ControlPtr control = GetFocusControl();
    if (!control || !control->IsVisible() || !control->HasFocus()) return std::nullopt;
    const std::uint64_t session = session_;
    const InputResult result = control->OnMouse(x, y, message);
    if (session != session_) return true;
    switch (result) {
    case InputResult::Handled: return true;
    case InputResult::Finished:
        if (IsPopup(control)) HidePopup(*control);
        Redraw();
        return true;
    case InputResult::Changed: Redraw(); return true;
    case InputResult::PassOn: Redraw(); return false;
    case InputResult::NotHandled: break;
    }
    if (!control->HitTest(x, y)) return std::nullopt;
    const std::uint32_t kind = Pointer::GetKind(message);
    if (kind == Pointer::LeftPress) return true;
    if (kind != Pointer::LeftRelease) return std::nullopt;
    const AnnotPtr pressed = std::exchange(pressed_, nullptr);
    if (pressed && pressed == GetFocusObject()) events_.RaiseAnnotEvent(ActionTrigger::MouseUp, *pressed);
    return true;
}

bool CAnnotInteraction::PressControl(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    const ControlPtr focused = GetFocusControl();
    for (std::size_t index = records_.size(); index-- > 0;) {
        const Record record = records_[index];
        if (!record.control || record.control == focused || !record.control->HitTest(x, y)) continue;
        const CAnnotInfo info(*record.annotation);
        if (!info.IsViewable(true) || !info.IsLayerVisible(OnScreen)) continue;
        const AnnotPtr annotation = ToAnnot(*record.annotation);
        const std::uint64_t session = session_;
        const bool is_left = Pointer::GetKind(message) == Pointer::LeftPress;
        if (is_left && annotation) {
            pressed_ = annotation;
            events_.RaiseAnnotEvent(ActionTrigger::MouseDown, *annotation);
        }
        if (session == session_) SetFocusObject(annotation, record.page);
        if (session == session_) record.control->OnMouse(x, y, message);
        if (session == session_) Redraw();
        return true;
    }
    return false;
}

/// Only the control that the pointer enters, and the one that it leaves, want to know. Windows of notes lie anywhere.
void CAnnotInteraction::MoveOverControls(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    const CAnnotFinder::Found found = finder_.Find(x, y);
    const auto is_found = [&](const Record& record) { return record.annotation.Get() == found.annotation; };
    // A mark for redaction has two: the last one shows what will stand there, the first one is the window of its note.
    const auto record = found.annotation ? std::find_if(records_.rbegin(), records_.rend(), is_found) : records_.rend();
    const ControlPtr entered = record == records_.rend() ? nullptr : record->control;
    const ControlPtr focused = GetFocusControl();
    const ControlPtr left = std::exchange(hot_control_, entered);
    bool has_changed = false;
    const auto tell = [&](const ControlPtr& control) {
        if (control && control != focused) has_changed |= control->OnMouse(x, y, message) == InputResult::Changed;
    };
    tell(entered);
    if (left != entered) tell(left);
    std::vector<ControlPtr> popups;
    for (const Record& record : records_) {
        const bool is_told = record.control == entered || record.control == left;
        if (!is_told && IsPopup(record.control) && record.control->IsVisible()) popups.push_back(record.control);
    }
    for (const ControlPtr& popup : popups) tell(popup);
    if (has_changed) Redraw();
}

void CAnnotInteraction::OnButton(std::int32_t x, std::int32_t y, std::uint32_t kind)
{
    const bool is_wheel = kind == Pointer::Wheel || kind == Pointer::HorizontalWheel;
    if (is_wheel) return;
    const CAnnotFinder::Found found = finder_.Find(x, y);
    const AnnotPtr annotation = found.annotation ? ToAnnot(*found.annotation) : nullptr;
    if (kind == Pointer::LeftRelease) return OnRelease(annotation);
    if (kind != Pointer::LeftPress && kind != Pointer::RightPress) return;
    const std::uint64_t session = session_;
    if (kind == Pointer::LeftPress) {
        pressed_ = annotation;
        if (annotation) events_.RaiseAnnotEvent(ActionTrigger::MouseDown, *annotation);
    }
    if (session == session_) SetFocusObject(annotation, found.page);
}

void CAnnotInteraction::OnRelease(const AnnotPtr& found)
{
    const AnnotPtr pressed = std::exchange(pressed_, nullptr);
    const bool was_opened = std::exchange(was_opened_by_press_, false);
    if (!pressed || pressed != found) return;
    const std::uint64_t session = session_;
    if (events_.RaiseAnnotEvent(ActionTrigger::MouseUp, *pressed) || session != session_) return;

    const ControlPtr control = GetFocusControl();
    if (IsPopup(control)) {
        if (!control->IsVisible()) {
            ShowPopup(control);
        } else if (!was_opened) {
            if (auto* popup = QueryInterface<Controls::IControlPopup>(control.Get())) popup->SetClosed();
            HidePopup(*control);
        }
        return Redraw();
    }
    if (!config_.GetFollowLinks() || !QueryInterface<ILink>(pressed.Get())) return;
    try {
        canvas_.ShowObject(pressed.Get());
    } catch (const CException& error) {
        Log::WriteLine(3, "Link can't be followed. ", error.what());
    }
}

void CAnnotInteraction::OnHover(std::int32_t x, std::int32_t y)
{
    if (pressed_) return;
    const CAnnotFinder::Found found = finder_.Find(x, y);
    const AnnotPtr entered = found.annotation ? ToAnnot(*found.annotation) : nullptr;
    if (entered == hot_) return;
    const std::uint64_t session = session_;
    const AnnotPtr left = std::exchange(hot_, entered);
    if (left) events_.RaiseAnnotEvent(ActionTrigger::MouseExit, *left);
    if (entered && session == session_) events_.RaiseAnnotEvent(ActionTrigger::MouseEnter, *entered);
}

// Keys

bool CAnnotInteraction::OnKey(std::uint32_t key, std::uint32_t flags)
{
    bool is_used = false;
    {
        const InputDepth depth(input_depth_);
        const std::uint64_t session = session_;
        PlaceControls();
        if (session == session_) is_used = SendKey(key, flags);
    }
    ApplyNextTool();
    return is_used;
}

bool CAnnotInteraction::SendKey(std::uint32_t key, std::uint32_t flags)
{
    const AnnotPtr annotation = GetFocusObject();
    const bool is_tab = key == Key::Tab && flags & KeyFlag::Pressed;
    const bool is_in_field = config_.GetConfigPDF().GetWidgetFlag() && QueryInterface<IWidget>(annotation.Get());
    // Behind the last one it leaves the view: lists and buttons would keep it.
    if (!is_tool_mode_ && is_tab && is_in_field) return FocusNextField(annotation.Get(), flags & KeyFlag::Shift);
    const bool enters_form = config_.GetConfigPDF().GetWidgetFlag() && !GetFocusControl();
    if (!is_tool_mode_ && is_tab && enters_form) return FocusNextField(nullptr, flags & KeyFlag::Shift);
    const auto* object = QueryInterface<IDocObject>(annotation.Get());
    // Nobody writes into what can't be seen.
    if (object && !CAnnotInfo(object->GetObject()).IsViewable(true)) return true;
    const ControlPtr control = GetFocusControl();
    if (!control) return false;
    const std::uint64_t session = session_;
    const InputResult result = control->OnKey(key, flags);
    if (session != session_ || result == InputResult::Handled) return true;
    if (result != InputResult::Changed) return false;
    canvas_.RaiseEvent(EventCode::Overlay);
    return true;
}

bool CAnnotInteraction::FocusNextField(const IAnnot* focused, bool backwards)
{
    // Not every document without a form is short.
    if (document_.GetFormFields()->GetFieldCount() == 0) return false;
    std::int32_t page = focused ? canvas_.GetHighlightPage() : backwards ? -1 : canvas_.GetCurrentPage();
    if (!canvas_.HasPage(page)) page = backwards ? std::int32_t(canvas_.GetPageCount()) - 1 : 0;
    AnnotPtr next;
    for (; canvas_.HasPage(page); page += backwards ? -1 : 1) {
        if ((next = FindField(page, focused, backwards))) break;
    }
    if (!next) return false;
    const std::uint64_t session = session_;
    qv_rect rect = next->GetRect().value_or(qv_rect());
    rect.Transform(document_.GetPages()->GetPage(std::uint32_t(page))->GetDisplayMatrix(1, 0, 0, 0, 72));
    canvas_.ShowRect(page, rect, true, false);
    if (session == session_) PrepareRecords(page);
    if (session == session_) SetFocusObject(next, page);
    if (session == session_) Redraw();
    return true;
}

/// The next one that can be filled in, behind `from` if that is on the page.
CAnnotInteraction::AnnotPtr CAnnotInteraction::FindField(std::int32_t page, const IAnnot* from, bool backwards) const
{
    const ISmartPtr<IPageEx> shown = document_.GetPages()->GetPage(std::uint32_t(page));
    const IArray* annotations = shown->GetDictionary().GetArray("Annots");
    const std::int32_t count = annotations ? std::int32_t(annotations->GetCount()) : 0;
    const IDictionary* start = from ? &QueryInterface<const IDocObject>(from)->GetObject() : nullptr;
    const std::int32_t step = backwards ? -1 : 1;
    const std::int32_t first = backwards ? count - 1 : 0;
    std::int32_t index = first;
    while (start && index >= 0 && index < count && annotations->GetDictionary(std::uint32_t(index)) != start)
        index += step;
    index = start && index >= 0 && index < count ? index + step : first;
    for (; index >= 0 && index < count; index += step) {
        IDictionary* annotation = annotations->GetDictionary(std::uint32_t(index));
        if (!annotation) continue;
        const CAnnotInfo info(*annotation);
        if (info.GetType() != AnnotationType::Widget || !info.IsViewable(true) || !info.IsLayerVisible(OnScreen))
            continue;
        const AnnotPtr object = ToAnnot(*annotation);
        auto* widget = QueryInterface<IWidget>(object.Get());
        const ISmartPtr<IFormField> field = widget ? widget->GetField() : nullptr;
        if (field && !field->IsReadOnly()) return object;
    }
    return nullptr;
}

} // namespace QV::Viewer
