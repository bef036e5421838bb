// A mark of what is to be erased. Under the pointer it shows what will stand there.
#pragma once

#include "pdf/annots/texts/TextAnnots.h"
#include "viewer/tools/controls/ControlBase.h"

namespace QV::Controls {

/// Takes no clicks: the annotation below does.
class CRedactionControl final : public CControlBase<IControlRedact> {
public:
    explicit CRedactionControl(const ISmartPtr<PDF::IRedact>& mark) : mark_(mark) {}

    ControlKind GetControlKind() const override { return ControlKind::Redaction; }
    ISmartPtr<IRefObject> GetSource() const override { return mark_; }
    bool KeepsAppearance() const override { return false; }
    bool HitTest(std::int32_t, std::int32_t) const override { return false; }
    void SetFocus(bool, Viewer::IViewerEvents*) override {}
    InputResult OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags) override;
    InputResult OnKey(std::uint32_t, std::uint32_t) override { return InputResult::Handled; }
    qv_rect GetWidgetRect() const override { return mark_->GetRect().value_or(qv_rect()); }
    ISmartPtr<PDF::IXOFormEx> GetAppearance() const override;

private:
    bool IsOnMark(const qv_point& point) const;

    const ISmartPtr<PDF::IRedact> mark_;
};

} // namespace QV::Controls
