// What all controls have in common.
#pragma once

#include "graphics/appearance/controls/ControlLook.h"
#include "graphics/appearance/controls/Controls.h"
#include "platform/Kinds.h"

namespace QV::Controls {

/// For an interface on `IControl`. Not shown until somebody says so.
template<class Interface>
class CControlBase : public CRefCounter<Interface> {
public:
    std::uint32_t GetKind() const override { return KindControl; }
    bool IsVisible() const override { return is_visible_; }
    void SetVisible(bool visible) override { is_visible_ = visible; }
    bool KeepsAppearance() const override { return true; }
    bool IsHot() const override { return is_hot_; }
    void SetFocus(bool focused, Viewer::IViewerEvents*) override { has_focus_ = focused; }
    bool HasFocus() const override { return has_focus_; }
    InputResult OnKey(std::uint32_t, std::uint32_t) override { return InputResult::NotHandled; }
    bool HitTest(std::int32_t x, std::int32_t y) const override
    {
        return this->IsVisible() && GetHitRect().ContainsXY(x, y);
    }
    void SetPlacement(const qv_matrix& matrix, const qv_rect& view, const ControlLook& look) override
    {
        matrix_ = matrix;
        view_ = view;
        look_ = look;
        OnPlacementChanged();
    }
    void Commit(bool) override {}
    void Reload() override {}

protected:
    /// To be laid out.
    virtual void OnPlacementChanged() {}
    /// In the view.
    virtual qv_rect GetHitRect() const { return {}; }

    /// From the page to the view.
    const qv_matrix& GetMatrix() const { return matrix_; }
    const qv_rect& GetViewRect() const { return view_; }
    const ControlLook& GetLook() const { return look_; }
    /// Pixels for each that a control has at 96 dots per inch.
    double GetScale() const { return look_.resolution / 96.0; }

    bool is_visible_ = false;
    /// The pointer is over it.
    bool is_hot_ = false;
    bool has_focus_ = false;

private:
    qv_matrix matrix_;
    qv_rect view_;
    ControlLook look_;
};

} // namespace QV::Controls
