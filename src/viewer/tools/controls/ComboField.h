// A choice field of one line, with a list that drops down.
#pragma once

#include "viewer/tools/controls/ListField.h"
#include "viewer/tools/controls/TextField.h"

namespace QV::Controls {

class CComboField final : public CWidgetControl<IControlCombo> {
public:
    explicit CComboField(const ISmartPtr<PDF::IWidget>& widget);

    ControlKind GetControlKind() const override { return ControlKind::Combo; }
    /// The field's text is read again; losing the focus closes the list.
    void SetFocus(bool focused, Viewer::IViewerEvents* events) override;
    InputResult OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags) override;
    InputResult OnKey(std::uint32_t key, std::uint32_t flags) override;
    bool HitTest(std::int32_t x, std::int32_t y) const override;
    /// A typed text that is an option chooses it. Nothing is written unless the user has typed something.
    void Commit(bool force) override;

    qv_rect GetPartRect(ComboPart part) const override { return parts_[std::size_t(part)]; }
    IControlList* GetDropList() const override { return list_->IsVisible() ? list_.Get() : nullptr; }
    IControlTextBox* GetEditBox() const override { return has_focus_ ? line_.Get() : nullptr; }

private:
    void OnPlacementChanged() override;
    qv_rect GetHitRect() const override { return GetPartRect(ComboPart::Box); }
    qv_rect& Part(ComboPart part) { return parts_[std::size_t(part)]; }
    std::u16string GetStoredText() const;
    void Load();
    void PlaceChildren();
    InputResult ToggleList();
    /// What the open list has made of a message; nothing when it is closed, or leaves it to others.
    std::optional<InputResult> TakeAnswer(InputResult answer);

    const ISmartPtr<PDF::IFieldChoice> field_;
    /// Null where only the options can be had.
    ISmartPtr<CTextField> line_;
    ISmartPtr<CListField> list_;
    std::array<qv_rect, 5> parts_{};
};

} // namespace QV::Controls
