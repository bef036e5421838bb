#include "viewer/tools/controls/PopupControl.h"

#include "pdf/annots/AnnotPlacement.h"
#include "pdf/annots/building/RichValue.h"
#include "pdf/core/AnnotationTypes.h"
#include "platform/text/TextHelpers.h"
#include "system/Locale.h"

namespace QV::Controls {

using Viewer::PopupActivity;
namespace Pointer = Viewer::Pointer;

static qv_rect Round(qv_rect rect)
{
    for (double* number : {&rect.x, &rect.y, &rect.width, &rect.height}) *number = std::trunc(*number + 0.5);
    return rect;
}

namespace {

/// A note of the document. Many programs write notes without a window, and show one all the same: then its place is
/// not kept.
class CAnnotPopup final : public IPopupNote {
public:
    explicit CAnnotPopup(const ISmartPtr<PDF::IPopup>& popup)
        : popup_(popup),
          parent_(QueryInterface<PDF::IMarkupAnnot>(popup->GetParent()))
    {}
    explicit CAnnotPopup(const ISmartPtr<PDF::IMarkupAnnot>& note) : parent_(note) {}

    ISmartPtr<IRefObject> GetNote() const override { return parent_; }
    ISmartPtr<IRefObject> GetPopup() const override { return popup_; }
    IRefObject* GetEdited() const override { return popup_ ? static_cast<IRefObject*>(popup_.Get()) : parent_.Get(); }
    bool KeepsAppearance() const override { return parent_ && parent_->GetType() != PDF::AnnotationType::Redact; }
    Labels GetLabels() const override
    {
        std::u16string title = parent_->GetAuthor().value_or(std::u16string());
        if (const std::optional<qv_datetime> date = parent_->GetModDate())
            title += u" [" + OS::FormatUserDateTime(*date) + u"]";
        return {parent_->GetColor(), parent_->GetSubject().value_or(std::u16string()), title};
    }
    std::u16string GetText() const override { return parent_->GetContents().value_or(std::u16string()); }
    ISmartPtr<XHTML::IRichTextEx> CreateModel() const override
    {
        const ISmartPtr<PDF::IRichValue> value = parent_->GetRichText();
        return value->GetRichValue() ? value->CreateRichText() : nullptr;
    }
    void Write(std::u16string_view text, XHTML::IRichTextEx* model) override
    {
        if (model)
            parent_->GetRichText()->SaveRichText(model);
        else
            parent_->SetContents(text);
    }
    void OnCommitted() override
    {
        if (parent_->GetType() == PDF::AnnotationType::FreeText) parent_->UpdateAppearance();
    }
    qv_rect GetRect() const override
    {
        if (popup_) return popup_->GetRect().value_or(qv_rect());
        constexpr double width = 200, height = 120;
        const qv_rect note = parent_->GetRect().value_or(qv_rect());
        return {note.GetMaxX(), note.GetMaxY() - height, width, height};
    }
    void SetRect(const qv_rect& rect) override
    {
        if (popup_) popup_->SetRect(rect);
    }
    bool IsOpen() const override { return popup_ && popup_->IsOpen(); }
    void SetOpen(bool open) override
    {
        if (popup_) popup_->SetOpen(open);
    }
    qv_rect GetAnchorRect(const qv_matrix& view, std::uint32_t resolution) const override
    {
        qv_rect anchor;
        PDF::AdjustAnnotMatrix(*parent_, view, anchor, resolution);
        anchor.Transform(view);
        return anchor;
    }

private:
    const ISmartPtr<PDF::IPopup> popup_;
    const ISmartPtr<PDF::IMarkupAnnot> parent_;
};

} // namespace

CPopupControl::CPopupControl(const ISmartPtr<PDF::IPopup>& popup) : CPopupControl(std::make_unique<CAnnotPopup>(popup))
{}

CPopupControl::CPopupControl(const ISmartPtr<PDF::IMarkupAnnot>& note)
    : CPopupControl(std::make_unique<CAnnotPopup>(note))
{}

CPopupControl::CPopupControl(std::unique_ptr<IPopupNote> note)
    : note_(std::move(note)),
      editor_({.is_read_only = true, .has_caret = false}, note_->GetEdited())
{
    editor_.SetControl(*this);
    Reload();
}

void CPopupControl::Reload()
{
    if (!note_->GetNote()) return;
    IPopupNote::Labels labels = note_->GetLabels();
    if (labels.color.GetKind() != ColorKind::None) color_ = labels.color.ToRGB().ScaleRGB(0.894f, 1);
    subject_ = std::move(labels.subject);
    title_ = std::move(labels.title);
    if (!editor_.IsModified()) LoadText();
}

void CPopupControl::LoadText()
{
    const std::u16string text = ReplaceLineEnds(note_->GetText(), u"\r");
    model_ = note_->CreateModel();
    if (model_ && !EqualsIgnoringNbsp(model_->GetText(), text)) ReplaceText(*model_, text);
    const bool is_first = editor_.GetTextLength() == 0;
    editor_.SetText(text, is_first ? CTextEditor::CaretStart::Begin : CTextEditor::CaretStart::Same);
    editor_.SetModel(model_);
    // The next click may come before it is drawn.
    if (is_placed_) PlaceParts(GetPartRect(PopupPart::Window));
}

void CPopupControl::Attach(const ControlLook& look, bool editable)
{
    is_editable_ = editable;
    TextRules rules;
    rules.is_read_only = !editable;
    rules.has_caret = editable;
    rules.font = look.note_font;
    rules.font_size = look.note_font_size;
    editor_.SetRules(rules);
}

void CPopupControl::Announce(PopupActivity activity)
{
    if (!events_) return;
    const ISmartPtr<IRefObject> popup = note_->GetPopup();
    Viewer::PopupEvent event(activity, GetPartRect(PopupPart::Window), popup.Get());
    event.has_focus = has_focus_;
    event.is_visible = is_visible_;
    event.editor = &editor_;
    events_->OnEvent(event);
}

void CPopupControl::SetVisible(bool visible)
{
    if (std::exchange(is_visible_, visible) == visible) return;
    // Undo and hosts change notes that nobody sees.
    if (visible) Reload();
    if (is_placed_) Announce(PopupActivity::Shown);
}

void CPopupControl::SetFocus(bool focused, Viewer::IViewerEvents* events)
{
    if (events) events_ = events;
    if (focused) {
        pressed_.reset();
        is_open_ = true;
    }
    const bool changes = std::exchange(has_focus_, focused) != focused;
    // What is typed now must not bring back what was undone.
    if (changes && focused) Reload();
    editor_.SetFocus(focused, events);
    if (changes) Announce(PopupActivity::Focus);
}

// Layout

/// Windows keep their size at every zoom.
qv_rect CPopupControl::GetWindowRect() const
{
    constexpr double pixels_a_point = 4.0 / 3;
    const qv_point center = rect_.GetCenter().Transformed(GetMatrix());
    const double width = rect_.width * pixels_a_point * GetScale(), height = rect_.height * pixels_a_point * GetScale();
    return KeepInView({center.x - width / 2, center.y - height / 2, width, height});
}

qv_rect CPopupControl::KeepInView(qv_rect window) const
{
    const qv_rect& view = GetViewRect();
    // Below the two lines of the title stands at least one of the text.
    const double letters = GetLook().note_font_size / 12;
    const double least_width = 180 * GetScale(), least_height = std::max(100.0, 40 + 48 * letters) * GetScale();
    window.width = std::max(std::min(window.width, view.width), least_width);
    window.height = std::max(std::min(window.height, view.height), least_height);
    window.x = std::min(std::max(window.x, view.x), std::max(view.GetMaxX() - window.width, view.x));
    window.y = std::min(std::max(window.y, view.y), std::max(view.GetMaxY() - window.height, view.y));
    return Round(window);
}

void CPopupControl::OnPlacementChanged()
{
    // Undo and hosts change notes that are open.
    if (note_->GetNote())
        if (const qv_rect rect = note_->GetRect(); rect != stored_rect_) rect_ = stored_rect_ = rect;
    const bool is_untouched = !editor_.IsModified() && note_->GetNote();
    if (is_untouched && !EqualsIgnoringNbsp(editor_.GetText(), ReplaceLineEnds(note_->GetText(), u"\r"))) Reload();
    PlaceParts(pressed_ ? GetPartRect(PopupPart::Window) : GetWindowRect());
    if (!std::exchange(is_placed_, true)) Announce(PopupActivity::Shown);
}

void CPopupControl::PlaceParts(const qv_rect& window)
{
    const double s = GetScale(), letters = GetLook().note_font_size / 12 * s;
    qv_rect frame = window, inside = window;
    frame.Deflate(4 * s, 4 * s);
    inside.Deflate(8 * s, 8 * s);
    const double title_end = inside.y + 30 * letters, bottom = window.GetMaxY() - 20 * s;
    Part(PopupPart::Window) = window;
    Part(PopupPart::Frame) = frame;
    Part(PopupPart::Subject) = {inside.x, inside.y, inside.width - 22 * s, 16 * letters};
    Part(PopupPart::Title) = {inside.x, inside.y + 16 * letters, inside.width - 22 * s, 14 * letters};
    Part(PopupPart::CloseButton) = Round({inside.GetMaxX() - 16 * s, inside.y, 16 * s, 16 * s});
    Part(PopupPart::LeftGrip) = Round({window.x + 4 * s, bottom, 16 * s, 16 * s});
    Part(PopupPart::RightGrip) = Round({window.GetMaxX() - 20 * s, bottom, 16 * s, 16 * s});
    const double text_top = title_end + 8 * s;
    Part(PopupPart::Text) =
        Round({inside.x, text_top, inside.width, std::max(inside.GetMaxY() - text_top - 16 * s, 0.0)});
    PlaceZones(window, title_end);
    PlaceText();
}

void CPopupControl::PlaceZones(const qv_rect& window, double title_end)
{
    const double s = GetScale(), side = 28 * s, right = window.GetMaxX() - side;
    const double text_top = title_end + 4 * s, text_height = Part(PopupPart::Text).height + 4 * s;
    const double bottom = text_top + text_height, rest = window.GetMaxY() - bottom;
    Part(PopupPart::CloseZone) = {right, window.y, side, text_top - window.y};
    Part(PopupPart::TitleZone) = {window.x, window.y, window.width - side, text_top - window.y};
    Part(PopupPart::TextZone) = {window.x, text_top, window.width - side, text_height};
    Part(PopupPart::ScrollZone) = {right, text_top, side, text_height};
    Part(PopupPart::LeftGripZone) = {window.x, bottom, side, rest};
    Part(PopupPart::RightGripZone) = {right, bottom, side, rest};
    Part(PopupPart::BottomZone) = {window.x + side, bottom, window.width - 2 * side, rest};
}

void CPopupControl::PlaceText()
{
    qv_rect& area = Part(PopupPart::Text);
    const auto place = [&] { editor_.Layout({area, 0, GetScale(), has_focus_, {}, GetLook()}); };
    const auto get_height = [&] { return editor_.GetLayout()->GetSize().height; };
    place();
    Part(PopupPart::ScrollTrack) = {};
    if (get_height() > area.height && area.height > 0) {
        const double bar = 10 * GetScale(), gap = 4 * GetScale();
        area.width = std::max(area.width - bar - gap, 0.0);
        Part(PopupPart::ScrollTrack) = {area.GetMaxX() + gap, area.y, bar, area.height};
        place();
    }
    largest_scroll_ = area.height > 0 ? std::max(get_height() - area.height, 0.0) : 0;
    editor_.SetScrollY(std::clamp(GetScrollOffset(), 0.0, largest_scroll_));
    PlaceThumb();
}

void CPopupControl::PlaceThumb()
{
    const qv_rect& track = Part(PopupPart::ScrollTrack);
    qv_rect& thumb = Part(PopupPart::ScrollThumb);
    thumb = track;
    if (track.IsEmpty()) return;
    const double share = track.height / (track.height + largest_scroll_);
    thumb.y += GetScrollOffset() * share;
    thumb.height *= share;
}

std::optional<qv_rect> CPopupControl::GetAnchorRect() const
{
    if (!note_->GetNote()) return {};
    qv_rect anchor = note_->GetAnchorRect(GetMatrix(), GetLook().resolution);
    anchor.Deflate(4, 4);
    return anchor;
}

// Input

InputResult CPopupControl::OnKey(std::uint32_t key, std::uint32_t flags)
{
    editor_.HoldScroll(false);
    return editor_.OnKey(key, flags);
}

std::optional<PopupPart> CPopupControl::FindZone(const qv_point& point) const
{
    for (const PopupPart zone :
         {PopupPart::LeftGripZone, PopupPart::RightGripZone, PopupPart::BottomZone, PopupPart::CloseZone,
          PopupPart::TitleZone, PopupPart::TextZone, PopupPart::ScrollZone})
        if (GetPartRect(zone).ContainsPoint(point)) return zone;
    return {};
}

InputResult CPopupControl::OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags)
{
    const qv_point point(x, y);
    const std::optional<PopupPart> zone = FindZone(point);
    InputResult result = InputResult::NotHandled;
    switch (Pointer::GetKind(flags)) {
    case Pointer::LeftPress:
        pressed_ = zone;
        press_ = point;
        window_at_press_ = GetPartRect(PopupPart::Window);
        scroll_at_press_ = GetScrollOffset();
        editor_has_pointer_ = zone == PopupPart::TextZone && is_editable_;
        if (editor_has_pointer_) result = editor_.OnMouse(x, y, flags);
        break;
    case Pointer::LeftRelease:
        result = std::exchange(editor_has_pointer_, false) ? editor_.OnMouse(x, y, flags) : OnRelease(zone);
        pressed_.reset();
        break;
    case Pointer::LeftDoubleClick:
        if (zone == PopupPart::TextZone) result = editor_.OnMouse(x, y, flags);
        break;
    case Pointer::Wheel: {
        if (!zone) return InputResult::NotHandled;
        constexpr double notch = 15;
        return ScrollTo(GetScrollOffset() - std::int16_t(flags & 0xFFFF) * notch);
    }
    case Pointer::Move:
        if (editor_has_pointer_) return editor_.OnMouse(x, y, flags);
        if (pressed_) return OnDrag(point);
        return std::exchange(is_hot_, zone.has_value()) != zone.has_value() ? InputResult::Changed
                                                                            : InputResult::NotHandled;
    default: break;
    }
    return result == InputResult::NotHandled && zone ? InputResult::Handled : result;
}

InputResult CPopupControl::OnRelease(std::optional<PopupPart> zone)
{
    if (pressed_ == PopupPart::CloseZone) {
        if (zone != pressed_) return InputResult::NotHandled;
        is_open_ = false;
        return InputResult::Finished;
    }
    if (pressed_ && GetPartRect(PopupPart::Window) != window_at_press_) StoreRect();
    return InputResult::NotHandled;
}

void CPopupControl::StoreRect()
{
    const qv_rect window = GetPartRect(PopupPart::Window);
    constexpr double points_a_pixel = 0.75;
    const qv_point center = window.GetCenter().Transformed(GetMatrix().GetInverse());
    const double width = window.width * points_a_pixel / GetScale(),
                 height = window.height * points_a_pixel / GetScale();
    rect_ = {center.x - width / 2, center.y - height / 2, width, height};
    if (is_editable_) note_->SetRect(rect_);
    stored_rect_ = note_->GetRect();
    Announce(PopupActivity::Moved);
}

InputResult CPopupControl::ScrollTo(double offset)
{
    offset = std::clamp(offset, 0.0, largest_scroll_);
    if (offset == GetScrollOffset()) return InputResult::Handled;
    editor_.HoldScroll(true);
    editor_.SetScrollY(offset);
    PlaceThumb();
    return InputResult::Changed;
}

InputResult CPopupControl::OnDrag(const qv_point& point)
{
    const double way = point.y - press_.y;
    if (pressed_ == PopupPart::TextZone && largest_scroll_ > 0) return ScrollTo(scroll_at_press_ - way);
    if (pressed_ == PopupPart::ScrollZone && largest_scroll_ > 0) {
        const double visible = GetPartRect(PopupPart::Text).height;
        return ScrollTo(scroll_at_press_ + way * (visible + largest_scroll_) / visible);
    }
    const qv_rect window = GetDraggedWindow(point);
    if (window == GetPartRect(PopupPart::Window)) return InputResult::Handled;
    PlaceParts(window);
    return InputResult::Changed;
}

qv_rect CPopupControl::GetDraggedWindow(const qv_point& point) const
{
    const qv_rect& view = GetViewRect();
    qv_rect window = window_at_press_;
    const double dx = point.x - press_.x, dy = point.y - press_.y;
    const double lower = std::min(dy, std::max(view.GetMaxY() - window.GetMaxY(), 0.0));
    switch (*pressed_) {
    case PopupPart::TitleZone:
        window.x += dx;
        window.y += dy;
        break;
    case PopupPart::LeftGripZone: {
        const double narrowest = 180 * GetScale();
        const double left = std::clamp(dx, std::min(view.x - window.x, 0.0), std::max(window.width - narrowest, 0.0));
        window.x += left;
        window.width -= left;
        window.height += lower;
        break;
    }
    case PopupPart::RightGripZone:
        window.width += std::min(dx, std::max(view.GetMaxX() - window.GetMaxX(), 0.0));
        window.height += lower;
        break;
    case PopupPart::BottomZone: window.height += lower; break;
    default: return window;
    }
    return KeepInView(window);
}

void CPopupControl::Commit(bool)
{
    const ISmartPtr<IRefObject> note = note_->GetNote();
    const auto hold = ControlPtr(this);
    // What is written tells the note, which has the window load it again.
    const bool is_modified = note && editor_.IsModified();
    if (is_modified) editor_.PadEmptyLines();
    const std::u16string text = editor_.GetText();
    // Windows that the viewer has hidden are as open as before.
    if (const auto open = std::exchange(is_open_, std::nullopt); open && *open != note_->IsOpen())
        note_->SetOpen(*open);
    if (!is_modified) return;
    note_->Write(text, model_.Get());
    editor_.ClearModified();
    Announce(PopupActivity::Committed);
    note_->OnCommitted();
}

} // namespace QV::Controls
