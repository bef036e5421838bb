/*
 * Edits the text of a box in place by passing input to a text editor that shares the box's
 * formatted text. Each placement computes the view rectangles of the text, the border and the box,
 * and mouse input is tested against them. A press on the text starts a drag that belongs to the
 * editor until the release; elsewhere the box merely takes the mouse.
 */
#include "viewer/tools/controls/RichTextBoxControl.h"

namespace QV::Controls {

namespace Pointer = Viewer::Pointer;

CRichTextBoxControl::CRichTextBoxControl(const ISmartPtr<XHTML::ITextBox>& box, const ISmartPtr<IRefObject>& page)
    : box_(box),
      page_(page),
      editor_({.has_styled_lines = true}, page.Get())
{
    editor_.SetControl(*this);
    const ISmartPtr<XHTML::IRichTextEx> text = box_->GetRichText();
    editor_.SetText(text->GetText(), CTextEditor::CaretStart::End);
    // Plain text and model must start out equal, since the editor applies each edit to both at the
    // same positions.
    editor_.SetModel(text);
}

void CRichTextBoxControl::SetFocus(bool focused, Viewer::IViewerEvents* events)
{
    has_focus_ = focused;
    editor_.SetFocus(focused, events);
}

double CRichTextBoxControl::GetBorder() const
{
    return box_->GetBorderColor().GetKind() == ColorKind::None ? 0 : box_->GetBorderWidth();
}

void CRichTextBoxControl::OnPlacementChanged()
{
    const double border = GetBorder();
    const XHTML::SBoxMargins& margins = box_->GetMargins();
    qv_rect middle = rect_, text = rect_;
    // With a border of 2 the middle rectangle lies 1 inside the box, and the text starts 2 inside
    // plus the margins.
    middle.Deflate(border / 2, border / 2);
    text.Deflate(border, border);
    text.InflateByMargins(-margins.left, -margins.top, -margins.right, -margins.bottom);
    // Wide margins in a small box would otherwise give a negative size.
    text.width = std::max(text.width, 0.0);
    text.height = std::max(text.height, 0.0);
    parts_ = {text, middle, rect_};
    for (qv_rect& part : parts_) part.Transform(GetMatrix());

    TextRules rules = editor_.GetRules();
    rules.vertical_place = box_->GetVerticalAlign();
    editor_.SetRules(rules);
    // The editor lays the text out within the first part, which is then replaced by the place the
    // text really takes.
    parts_[std::size_t(RichTextBoxPart::Text)] =
        editor_.Layout({parts_.front(), 0, GetMatrix().GetMaxScale(), HasFocus(), {}, GetLook()});
}

InputResult CRichTextBoxControl::OnKey(std::uint32_t key, std::uint32_t flags)
{
    return HasFocus() ? editor_.OnKey(key, flags) : InputResult::NotHandled;
}

InputResult CRichTextBoxControl::OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags)
{
    const bool is_inside = GetPartRect(RichTextBoxPart::Box).ContainsXY(x, y);
    const bool is_on_text = GetPartRect(RichTextBoxPart::Text).ContainsXY(x, y);
    InputResult result = InputResult::NotHandled;
    switch (Pointer::GetKind(flags)) {
    case Pointer::LeftPress:
        is_pressed_ = is_inside;
        // The flag changes only for a press on the text, and a second press during a drag doesn't
        // reach the editor.
        if (!is_on_text || std::exchange(is_dragging_, true)) break;
        result = editor_.OnMouse(x, y, flags);
        break;
    case Pointer::LeftRelease:
        is_pressed_ = false;
        // Goes to the editor even outside the box, so that a drag ends wherever the button is
        // released.
        if (std::exchange(is_dragging_, false)) result = editor_.OnMouse(x, y, flags);
        break;
    case Pointer::LeftDoubleClick:
        if (is_on_text) result = editor_.OnMouse(x, y, flags);
        break;
    case Pointer::Move:
        if (is_dragging_) return editor_.OnMouse(x, y, flags);
        if (std::exchange(is_hot_, is_inside) != is_inside) return InputResult::Changed;
        return is_pressed_ ? InputResult::Handled : InputResult::NotHandled;
    default: break;
    }
    // Inside the box, input that the editor leaves alone still counts as handled.
    return result == InputResult::NotHandled && is_inside ? InputResult::Handled : result;
}

} // namespace QV::Controls
