// Keys, pointer and focus of a text that is edited in place; where its caret shows, and how it scrolls.
#include "viewer/tools/controls/TextEditor.h"

namespace QV::Controls {

using Viewer::TextRange;
namespace Key = Viewer::Key;
namespace KeyFlag = Viewer::KeyFlag;
namespace Pointer = Viewer::Pointer;
namespace TextOperation = Viewer::TextOperation;

// Keys

InputResult CTextEditor::OnKey(std::uint32_t key, std::uint32_t flags)
{
    if (!layout_) return InputResult::NotHandled;
    if (!(flags & KeyFlag::Pressed)) return InputResult::Handled;
    ReadObject();
    const auto answer = [](bool changed) { return changed ? InputResult::Changed : InputResult::Handled; };
    switch (key & 0xFF) {
    case Key::Backspace: return answer(DeleteCharacter(true));
    case Key::Delete: return answer(DeleteCharacter(false));
    case Key::Enter: return answer(rules_.is_multiline && TypeText(u"\r", true));
    case Key::Left: return MoveCaret(CaretMove::Left, flags);
    case Key::Right: return MoveCaret(CaretMove::Right, flags);
    case Key::Up: return MoveCaret(CaretMove::Up, flags);
    case Key::Down: return MoveCaret(CaretMove::Down, flags);
    case Key::Home: return MoveCaret(CaretMove::LineStart, flags);
    case Key::End: return MoveCaret(CaretMove::LineEnd, flags);
    case 'A': return flags & KeyFlag::Control ? SelectAll() : InputResult::NotHandled;
    default: return InputResult::NotHandled;
    }
}

InputResult CTextEditor::SelectAll()
{
    const std::uint32_t length = GetTextLength();
    if (anchor_ == 0 && end_ == length) return UpdateCaret(true, true) ? InputResult::Changed : InputResult::Handled;
    MoveTo(length, 0, length);
    return InputResult::Changed;
}

CaretPosition CTextEditor::GetMovedCaret(CaretMove move, bool by_word) const
{
    if (by_word && move == CaretMove::LineStart) return 0;
    if (by_word && move == CaretMove::LineEnd) return GetTextLength();
    if (!is_direct_ && move == CaretMove::Left) return caret_ == 0 ? 0 : FindCharacter(caret_ - 1).start;
    if (!is_direct_ && move == CaretMove::Right) return caret_ == GetTextLength() ? caret_ : FindCharacter(caret_).end;
    const CaretPosition shown = layout_->MoveCaret(GetShownCaret(), move);
    return {FromShown(shown.index), shown.follows};
}

InputResult CTextEditor::MoveCaret(CaretMove move, std::uint32_t flags)
{
    const bool extends = flags & KeyFlag::Shift, by_word = flags & KeyFlag::Control;
    const bool is_forward = move == CaretMove::Right || move == CaretMove::Down || move == CaretMove::LineEnd;
    const CaretPosition moved = extends || anchor_ == end_ ? GetMovedCaret(move, by_word)
                                : is_forward               ? GetSelectionEnd()
                                                           : GetSelectionStart();
    std::uint32_t position = std::min(moved.index, GetTextLength());
    if (const auto word = by_word ? FindWord(position) : std::nullopt) position = is_forward ? word->end : word->start;
    const bool changes_selection = extends ? end_ != position : anchor_ != end_;
    MoveTo(position, extends ? Keep : position, position);
    follows_letter_ = moved.follows;
    return UpdateCaret(true, true) || changes_selection ? InputResult::Changed : InputResult::Handled;
}

// Pointer

std::optional<CaretPosition> CTextEditor::FindPosition(const qv_point& point, bool for_caret) const
{
    if (!layout_) return {};
    const qv_point place = is_direct_ ? point : point + scroll_ - text_rect_.GetOrigin();
    const std::optional<CaretPosition> shown = layout_->HitTest(place, for_caret);
    if (!shown) return {};
    return CaretPosition(std::min(FromShown(shown->index), GetTextLength()), shown->follows);
}

bool CTextEditor::IsPointInText(const qv_point& point) const
{
    const qv_point place = point.Transformed(matrix_.GetInverse());
    return layout_ && layout_->IsInside(is_direct_ ? place : place + scroll_ - text_rect_.GetOrigin());
}

InputResult CTextEditor::OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags)
{
    const qv_point point = qv_point(x, y).Transformed(matrix_.GetInverse());
    switch (Pointer::GetKind(flags)) {
    case Pointer::LeftPress: ReadObject(); return OnPress(point);
    case Pointer::Move: return is_selecting_ ? OnDrag(point) : InputResult::NotHandled;
    case Pointer::LeftRelease: is_selecting_ = false; return InputResult::NotHandled;
    case Pointer::LeftDoubleClick: {
        ReadObject();
        const std::optional<CaretPosition> position = FindPosition(point, false);
        const std::optional<TextRange> word = position ? FindWord(position->index) : std::nullopt;
        if (!word) return InputResult::NotHandled;
        MoveTo(word->end, word->start, word->end);
        return InputResult::Changed;
    }
    default: return InputResult::NotHandled;
    }
}

InputResult CTextEditor::OnPress(const qv_point& point)
{
    if (!text_rect_.ContainsPoint(point)) return InputResult::NotHandled;
    const bool had_selection = anchor_ != end_;
    if (const std::optional<CaretPosition> position = FindPosition(point, true)) {
        is_selecting_ = true;
        MoveTo(position->index);
        follows_letter_ = position->follows;
    }
    return UpdateCaret(true, true) || had_selection ? InputResult::Changed : InputResult::Handled;
}

InputResult CTextEditor::OnDrag(const qv_point& point)
{
    const CaretPosition position = FindPosition(point, true).value_or(CaretPosition(caret_, follows_letter_));
    const bool changes = position.index != end_;
    MoveTo(position.index, Keep, position.index);
    follows_letter_ = position.follows;
    return UpdateCaret(true, true) || changes ? InputResult::Changed : InputResult::Handled;
}

// Focus

void CTextEditor::SetFocus(bool focused, Viewer::IViewerEvents* events)
{
    if (focused) {
        is_selecting_ = false;
        scroll_ = {};
        MoveTo(end_, Keep, Keep);
    }
    UpdateCaret(focused, false);
    // Who gave the focus hears that it has gone.
    if (events) events_ = events;
    if (events_) {
        if (text_rect_.IsEmpty() && focused)
            is_activation_pending_ = true;
        else
            Activate(focused);
        if (std::exchange(is_focused_, focused) != focused) {
            Announce(focused ? TextOperation::FocusGained : TextOperation::FocusLost);
            if (focused) Announce(TextOperation::Move);
        }
    }
    if (!focused) is_activation_pending_ = false;
    if (!events) events_ = nullptr;
}

void CTextEditor::Activate(bool active)
{
    Viewer::TextEditorEvent event(active ? this : nullptr);
    events_->OnEvent(event);
    LimitPositions();
}

// Layout

bool CTextEditor::RefreshLayout()
{
    if (!layout_) return false;
    if (is_direct_) return layout_->Refresh();
    if (!model_) return layout_->LayoutPlainText(GetShownText(), 1);
    text_ = model_->GetText();
    LimitPositions();
    return layout_->LayoutRichText(*model_, false);
}

/// Styles have their own sizes.
void CTextEditor::FormatText(double size)
{
    layout_->SetTextFormat(text_rect_, model_ ? zoom_ : size, rules_.font, rules_.spacing);
    layout_->SetFaces(faces_, rules_.face);
    layout_->SetOverhang(rules_.overhang * zoom_);
    if (rules_.comb_cells) {
        const double gap = rules_.comb_gap * zoom_, pitch = (text_rect_.width + gap) / rules_.comb_cells;
        layout_->SetComb(Text::Comb{pitch - gap, pitch});
    }
    RefreshLayout();
}

void CTextEditor::PlaceText(const TextPlacement& placement)
{
    text_rect_ = placement.box;
    // The cells of a comb reach from side to side.
    text_rect_.Deflate(rules_.comb_cells ? 0 : placement.border * zoom_, placement.border * zoom_);
    text_rect_.width = std::max(text_rect_.width, 0.0);
    text_rect_.height = std::max(text_rect_.height, 0.0);
    const bool fits_itself = rules_.font_size < 1;
    constexpr double usual_size = 12, line_height = 1.35;
    const double size = !fits_itself          ? rules_.font_size * zoom_
                        : rules_.is_multiline ? usual_size * zoom_
                                              : text_rect_.height / line_height;
    FormatText(size);
    qv_size text = layout_->GetSize();
    const bool is_too_large = text.width > text_rect_.width || text.height > text_rect_.height;
    if (fits_itself && !rules_.is_multiline && !rules_.comb_cells && !model_ && is_too_large && text.width > 0) {
        FormatText(size * std::min(text_rect_.width / text.width, text_rect_.height / text.height));
        text = layout_->GetSize();
    }

    const double height = rules_.is_multiline ? text.height : layout_->GetScaledValue();
    const double room = text_rect_.height - height;
    if (rules_.is_multiline && room <= 0) return;
    const XHTML::VerticalPlace place = rules_.is_multiline ? rules_.vertical_place : XHTML::VerticalPlace::Middle;
    if (place == XHTML::VerticalPlace::Top) return;
    text_rect_.y += place == XHTML::VerticalPlace::Middle ? room / 2 : room;
    text_rect_.height = height;
    layout_->SetRect(text_rect_);
}

qv_rect CTextEditor::Layout(const TextPlacement& placement)
{
    ReadObject();
    matrix_ = placement.matrix;
    zoom_ = placement.zoom;
    if (!layout_) layout_ = CreateTextLayout(rules_.wraps, rules_.alignment);
    layout_->SetLook(placement.look);
    layout_->SetStyledLines(rules_.has_styled_lines);
    if (is_direct_)
        text_rect_ = placement.box;
    else
        PlaceText(placement);
    UpdateCaret(placement.has_focus, false);
    if (std::exchange(is_activation_pending_, false) && events_) {
        Activate(true);
        UpdateCaret(placement.has_focus, false);
    }
    return text_rect_;
}

// The caret

/// `caret` is where it would be in a text that isn't scrolled.
qv_point CTextEditor::GetNeededScroll(const qv_rect& caret, double line_top) const
{
    qv_point scroll = scroll_;
    if (holds_scroll_ || text_rect_.IsEmpty()) return scroll;
    if (!rules_.is_multiline) {
        if (layout_->GetSize().width <= text_rect_.width + GeometryTolerance) return {};
        scroll.x = std::max(scroll.x, caret.GetMaxX() - text_rect_.GetMaxX());
        if (caret.x - scroll.x >= text_rect_.x) return scroll;
        // Some more comes into view, so that not every step scrolls.
        constexpr double ahead = 100;
        const double needed = caret.x - text_rect_.x;
        scroll.x = rules_.alignment == TextAlignment::Left ? std::max(needed - ahead, 0.0) : needed;
        return scroll;
    }
    // Where lines have gone, or the box has grown, no room stays empty below the text.
    scroll.y = std::min(scroll.y, std::max(layout_->GetSize().height - text_rect_.height, 0.0));
    scroll.y = std::max(scroll.y, caret.GetMaxY() - text_rect_.GetMaxY());
    const bool is_in_first_line = line_top < caret.height;
    if (is_in_first_line) return {scroll.x, 0};
    scroll.y = std::max(std::min(scroll.y, caret.y - text_rect_.y), 0.0);
    return scroll;
}

void CTextEditor::PlaceCaretRect(qv_rect caret, double width)
{
    const bool is_placed = layout_->IsRichContentLayout();
    if (!is_placed && (!caret.Intersects(text_rect_) || caret.Intersect(text_rect_).height <= 0)) return;
    const qv_matrix matrix = is_placed ? layout_->GetMatrix() * matrix_ : matrix_;
    const qv_point top = caret.GetOrigin().Transformed(matrix), bottom = caret.GetTopLeft().Transformed(matrix);
    caret_angle_ = GetLineDirection(top, bottom) - 90;
    caret_rect_ = {top.x, top.y, matrix.TransformLength(width), (bottom - top).GetLength()};
}

bool CTextEditor::UpdateCaret(bool shows, bool by_input)
{
    if (!rules_.has_caret || !host_) return false;
    caret_rect_ = {};
    qv_point scroll = scroll_;
    const std::optional<CaretPlace> place = shows && layout_ ? layout_->GetCaretRect(GetShownCaret()) : std::nullopt;
    if (place) {
        const double width = std::max(1.0, zoom_);
        const double x = place->is_at_right ? place->box.GetMaxX() : place->box.x;
        qv_rect caret(x - width / 2, place->box.y, width, std::max(place->box.height, 1.0));
        if (!layout_->IsRichContentLayout()) {
            scroll = GetNeededScroll(caret, place->line_top);
            caret.x -= scroll.x;
            caret.y -= scroll.y;
            // Behind the last cell of a comb there is no room.
            if (rules_.comb_cells) caret.x = std::min(caret.x, text_rect_.GetMaxX() - width);
        }
        PlaceCaretRect(caret, width);
    }
    const bool has_scrolled = scroll != std::exchange(scroll_, scroll);
    host_->OnCaretChanged(by_input);
    return has_scrolled;
}

} // namespace QV::Controls
