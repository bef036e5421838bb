/*
 * Joins a drop-down list and, for editable fields, a line of text into one control. Keys and mouse
 * messages go to the open list first, and what it leaves goes on to the line while the control has
 * the focus. Load copies the field's text into the line and marks it as unmodified, and Commit
 * writes it back only if the user has changed it. The list and the line have no place of their
 * own: PlaceChildren derives theirs from the combo's parts, and has to run when the focus or the
 * list's visibility changes.
 */
#include "viewer/tools/controls/ComboField.h"

namespace QV::Controls {

namespace Key = Viewer::Key;
namespace KeyFlag = Viewer::KeyFlag;
namespace Pointer = Viewer::Pointer;
using CaretStart = CTextEditor::CaretStart;

CComboField::CComboField(const ISmartPtr<PDF::IWidget>& widget)
    : CWidgetControl(widget),
      field_(QueryInterface<PDF::IFieldChoice>(widget->GetField()))
{
    CListField::Pick pick;
    // Without an editable field there is no line, and the list gets an empty callback.
    if (field_ && field_->IsEditable()) {
        line_ = MakeRef<CTextField>(widget, CTextField::Role::ComboLine);
        pick = [this](const std::u16string& text) {
            line_->GetTextEditor().ReplaceAll(text);
            return has_focus_;
        };
    }
    list_ = MakeRef<CListField>(widget, std::move(pick));
    Load();
}

std::u16string CComboField::GetStoredText() const
{
    return field_->GetSelectedText(false).value_or(std::u16string());
}

void CComboField::Load()
{
    if (!line_) return;
    line_->GetTextEditor().SetText(GetStoredText(), CaretStart::SelectAll);
    // Must follow SetText, so that a loaded text doesn't count as typed and Commit leaves the
    // field alone.
    line_->GetTextEditor().ClearModified();
}

void CComboField::SetFocus(bool focused, Viewer::IViewerEvents* events)
{
    // Worked out before has_focus_ is overwritten. Being given the focus again must not reload the
    // line and lose what was typed.
    const bool gains = focused && !has_focus_;
    has_focus_ = focused;
    if (!focused) list_->SetVisible(false);
    if (gains) {
        Load();
        PlaceChildren();
    }
    if (line_) line_->SetFocus(focused, events);
}

// Layout

void CComboField::OnPlacementChanged()
{
    CWidgetControl::OnPlacementChanged();
    constexpr double button = 17, widest_button = 100, zone = 28;
    // These boxes are upright, before the field's turn is applied, so pointer positions have to be
    // turned back before they are compared with them.
    const qv_rect box = GetUprightBox(0), inside = GetUprightBox(design_.inner_border_width);
    // The button grows with the zoom, but stops at 100 and at the width of the field: a zoom of 8
    // would give 136 and is cut to 100.
    const double button_width = std::min({inside.width, button * GetZoom(), widest_button});
    // The zone that reacts to a press is at least as wide as the button drawn.
    const double zone_width = std::max(zone * GetScale(), button_width);
    Part(ComboPart::Box) = box;
    Part(ComboPart::Inside) = inside;
    Part(ComboPart::Button) = {inside.GetMaxX() - button_width, inside.y, button_width, inside.height};
    Part(ComboPart::DropZone) = {box.GetMaxX() - zone_width, box.y, zone_width, box.height};
    Part(ComboPart::Text) = {box.x, box.y, std::max(box.width - zone * GetZoom(), 0.0), box.height};
    // Undo and scripts change fields that are open.
    const CTextEditor* editor = line_ ? &line_->GetTextEditor() : nullptr;
    // Reloads only an unmodified line, since a typed text would be lost otherwise.
    if (editor && !editor->IsModified() && editor->GetText() != GetStoredText()) Load();
    PlaceChildren();
}

void CComboField::PlaceChildren()
{
    const qv_rect inside = Part(ComboPart::Inside);
    // A hidden list isn't placed, so it has to be made visible before this runs.
    if (GetDropList()) list_->PlaceBeside(inside, GetMatrix(), GetViewRect(), GetLook());
    if (!line_) return;
    qv_rect text = inside;
    text.width -= Part(ComboPart::Button).width;
    text.Deflate(design_.border_width * GetZoom(), design_.border_width * GetZoom());
    // Uses the upright area together with the turn. The last argument is true only while the combo
    // has the focus and its list is closed.
    line_->SetEditArea(text, turn_, GetZoom(), GetLook(), has_focus_ && !GetDropList());
}

bool CComboField::HitTest(std::int32_t x, std::int32_t y) const
{
    // The open list lies beside the box, so its area has to be tested separately.
    if (GetDropList() && list_->HitTest(x, y)) return true;
    return GetPartRect(ComboPart::Box).ContainsPoint(qv_point(x, y).Transformed(turn_.GetInverse()));
}

// Input

InputResult CComboField::ToggleList()
{
    // The order counts: PlaceChildren passes over a hidden list, and the chosen item is focused
    // once the list has its place.
    list_->SetVisible(!list_->IsVisible());
    PlaceChildren();
    if (GetDropList()) list_->FocusChosenItem();
    return InputResult::Changed;
}

std::optional<InputResult> CComboField::TakeAnswer(InputResult answer)
{
    // Empty tells the caller to go on with the message itself.
    if (answer == InputResult::NotHandled) return {};
    if (answer != InputResult::Finished) return answer;
    // Finished closes the list before its choice is committed, and reaches the caller as Changed.
    list_->SetVisible(false);
    list_->Commit(false);
    return InputResult::Changed;
}

InputResult CComboField::OnKey(std::uint32_t key, std::uint32_t flags)
{
    if (GetDropList()) {
        // Keys the list doesn't handle fall through to the line, so typing goes on while the list
        // is open.
        if (const auto answer = TakeAnswer(list_->OnKey(key, flags))) return *answer;
    } else if (key == Key::Down && flags & KeyFlag::Pressed) {
        return ToggleList();
    }
    return GetEditBox() ? GetEditBox()->OnKey(key, flags) : InputResult::Handled;
}

InputResult CComboField::OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags)
{
    const qv_point point = qv_point(x, y).Transformed(turn_.GetInverse());
    const bool is_press = Pointer::GetKind(flags) == Pointer::LeftPress;
    const bool is_on_button = Part(ComboPart::DropZone).ContainsPoint(point);
    // A press on the button bypasses the open list and reaches ToggleList, which closes it. If the
    // list took it first and closed, the same press would open it again.
    if (GetDropList() && !(is_press && is_on_button)) {
        if (const auto answer = TakeAnswer(list_->OnMouse(x, y, flags))) return *answer;
        // The press has closed the list, and mustn't open it again.
        if (!GetDropList() && !line_ && Part(ComboPart::Box).ContainsPoint(point)) return InputResult::Changed;
    }
    // Without a line to place a caret in, a press on the text opens the list as well.
    if (is_press && (is_on_button || (!line_ && Part(ComboPart::Text).ContainsPoint(point)))) return ToggleList();
    const InputResult result = GetEditBox() ? GetEditBox()->OnMouse(x, y, flags) : InputResult::NotHandled;
    const bool is_inside = Part(ComboPart::Box).ContainsPoint(point);
    // A press within the box counts as handled even if the line doesn't want it or isn't there.
    return result == InputResult::NotHandled && is_press && is_inside ? InputResult::Handled : result;
}

/// A text that the list shows stands for its option, any other for itself.
static void StoreText(PDF::IFieldChoice& field, const std::u16string& text)
{
    // The first match wins where several options show the same text.
    for (std::uint32_t index = 0; index < field.GetOptionCount(); ++index)
        if (field.GetOption(index, false) == text) return field.SetSelected(index, true);
    field.SetValue(text);
}

void CComboField::Commit(bool)
{
    // line_ is tested first because it exists only where field_ does, so field_ is never used
    // while null.
    if (!line_ || field_->IsReadOnly() || !line_->GetTextEditor().IsModified()) return;
    const std::u16string typed = line_->GetTextEditor().GetText();
    // A text typed back to what is stored is not written.
    if (typed != GetStoredText()) {
        try {
            StoreText(*field_, typed);
            RebuildWidgets(*field_);
        } catch (const CException&) {
            // The error is in the log. Nobody could leave the field otherwise.
        }
    }
    // What the field has made of it.
    Load();
}

} // namespace QV::Controls
