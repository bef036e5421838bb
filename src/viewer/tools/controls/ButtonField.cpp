/*
 * Lets the mouse and the space bar press a button widget, and chooses the appearance that fits its
 * state. Mouse and keyboard share two flags, is_pressed_ and is_hot_: a press sets both, and the
 * release calls Click if the press still holds. Click changes check boxes and radio buttons
 * through the field, while a push button has no state to change. GetAppearance reads the same
 * flags to choose between the normal, rollover and down looks.
 */
#include "viewer/tools/controls/ButtonField.h"

#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/objects/DocObject.h"
#include "viewer/ViewerInput.h"

namespace QV::Controls {

using PDF::ButtonType;
namespace Key = Viewer::Key;
namespace KeyFlag = Viewer::KeyFlag;
namespace Pointer = Viewer::Pointer;

/// Nothing when the field doesn't list its widget.
static std::optional<std::uint32_t> FindItem(PDF::IFieldButton& field, const PDF::IWidget* widget)
{
    // The item is the widget's place in the field's own order, so the third widget gives 2.
    std::uint32_t item = 0;
    for (ISmartPtr<PDF::IWidget> next = field.GetFirstWidget(); next; next = field.GetNextWidget(next.Get()), ++item)
        if (next.Get() == widget) return item;
    return {};
}

CButtonField::CButtonField(const ISmartPtr<PDF::IWidget>& widget)
    : CWidgetControl(widget),
      field_(QueryInterface<PDF::IFieldButton>(widget->GetField()))
{}

bool CButtonField::KeepsAppearance() const
{
    const auto* object = QueryInterface<PDF::IDocObject>(design_.GetWidget().Get());
    const PDF::IDictionary* looks = object ? object->GetObject().GetDictionary("AP") : nullptr;
    // D and R are the down and rollover looks of a PDF appearance dictionary. Without the
    // dictionary the answer is false, too.
    return looks && !looks->Get("D") && !looks->Get("R");
}

void CButtonField::SetFocus(bool focused, Viewer::IViewerEvents*)
{
    has_focus_ = focused;
    // A release that comes after the focus is lost must not click.
    if (!focused) is_pressed_ = false;
}

bool CButtonField::Click()
{
    if (!field_ || field_->IsReadOnly()) return false;
    const ButtonType type = field_->GetButtonType();
    if (type == ButtonType::Push) return true;
    // Looked up here alone: a page may have thousands of them.
    const std::optional<std::uint32_t> item = FindItem(*field_, design_.GetWidget().Get());
    if (!item) return false;
    const bool is_on = field_->IsChecked(*item);
    // A check box flips, but a radio button that is on stays on; another one has to be chosen to
    // turn it off.
    if (type == ButtonType::CheckBox || !is_on) field_->SetChecked(*item, !is_on);
    return true;
}

InputResult CButtonField::OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags)
{
    // Once pressed, the button claims the messages it has no other answer for, even when the
    // pointer is outside.
    const InputResult result = is_pressed_ ? InputResult::Handled : InputResult::NotHandled;
    switch (Pointer::GetKind(flags)) {
    case Pointer::LeftPress:
        if (is_pressed_ || !HitTest(x, y)) return result;
        is_pressed_ = is_hot_ = true;
        return InputResult::PassOn;
    case Pointer::LeftRelease:
        // The press ends here in any case. It clicks only if the pointer was over the button at
        // the last move and still is.
        if (!std::exchange(is_pressed_, false) || !is_hot_) return result;
        return HitTest(x, y) && Click() ? InputResult::PassOn : result;
    case Pointer::Move: {
        const bool is_hit = HitTest(x, y);
        // Changed is reported just when the pointer crosses the edge, not for each move.
        return std::exchange(is_hot_, is_hit) != is_hit ? InputResult::Changed : result;
    }
    default: return result;
    }
}

InputResult CButtonField::OnKey(std::uint32_t key, std::uint32_t flags)
{
    if (key != Key::Space) return InputResult::Handled;
    const bool is_down = flags & KeyFlag::Pressed;
    const bool can_press = !(design_.GetWidget()->GetFlags() & std::uint32_t(PDF::AnnotFlag::ReadOnly));
    // Repeated key-down messages keep the press without clicking. The release clicks if the
    // key-down before it was accepted, which a read-only widget prevents.
    const bool was_pressed = std::exchange(is_pressed_, is_down && can_press);
    // Makes GetAppearance show the down look while the key is held, wherever the pointer is.
    is_hot_ = is_down;
    if (!is_down && was_pressed) Click();
    return InputResult::Changed;
}

ISmartPtr<PDF::IXOFormEx> CButtonField::GetAppearance() const
{
    const auto* object = QueryInterface<PDF::IDocObject>(design_.GetWidget().Get());
    if (!object) return nullptr;
    // The down look needs both flags, so a pressed button looks normal once the pointer is dragged
    // off it.
    const PDF::AppearanceKind kind = !is_hot_      ? PDF::AppearanceKind::Normal
                                     : is_pressed_ ? PDF::AppearanceKind::Down
                                                   : PDF::AppearanceKind::Rollover;
    const qv_rect place = design_.GetWidget()->GetRect().value_or(qv_rect());
    return PDF::CXOForm::FromObject(PDF::CAnnotInfo(object->GetObject()).GetAppearance(place, kind).form);
}

} // namespace QV::Controls
