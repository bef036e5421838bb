// Push buttons, check boxes and radio buttons.
#pragma once

#include "viewer/tools/controls/WidgetControl.h"

namespace QV::Controls {

class CButtonField final : public CWidgetControl<IControlWidget> {
public:
    explicit CButtonField(const ISmartPtr<PDF::IWidget>& widget);

    ControlKind GetControlKind() const override { return ControlKind::Button; }
    /// One that looks otherwise under the pointer, or pressed, draws itself.
    bool KeepsAppearance() const override;
    void SetFocus(bool focused, Viewer::IViewerEvents* events) override;
    InputResult OnMouse(std::int32_t x, std::int32_t y, std::uint32_t flags) override;
    InputResult OnKey(std::uint32_t key, std::uint32_t flags) override;
    ISmartPtr<PDF::IXOFormEx> GetAppearance() const override;

private:
    /// False when the field can't be changed.
    bool Click();

    const ISmartPtr<PDF::IFieldButton> field_;
    bool is_pressed_ = false;
};

} // namespace QV::Controls
