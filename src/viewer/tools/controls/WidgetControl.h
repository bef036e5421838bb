// Controls of form fields: each stands over one widget.
#pragma once

#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/text/Font.h"
#include "pdf/forms/Fields.h"
#include "viewer/tools/controls/ControlBase.h"
#include "viewer/tools/controls/TextTurn.h"

namespace QV::Controls {

/// How a widget wants its text and its box, read once.
class CWidgetDesign {
public:
    explicit CWidgetDesign(const ISmartPtr<PDF::IWidget>& widget);

    const ISmartPtr<PDF::IWidget>& GetWidget() const { return widget_; }
    /// On screen, with its layer switched on.
    bool IsViewable() const;
    /// On the page; some keep their size and stay upright in every view.
    qv_rect GetRect(const qv_matrix& view, std::uint32_t resolution) const;
    /// Counter-clockwise on the page.
    std::int32_t GetRotation() const { return rotation_; }

    SFontChoice face;
    /// See `PDF::SDefaultFont`; null for one that the form doesn't list.
    ISmartPtr<PDF::IFontEx> font;
    /// In points; 0 for one that fits the box.
    double font_size = 0;
    /// As shares of the size.
    Text::LineSpacing line;
    TextAlignment alignment = TextAlignment::Left;
    double border_width = 0;
    /// With the shade of a border that looks raised.
    double inner_border_width = 0;
    bool has_background = false;
    CColorValue background{ColorKind::RGB, {1, 1, 1}};
    /// Never that of the background.
    CColorValue text_color{ColorKind::RGB, {0, 0, 0}};

private:
    void ReadFont();

    ISmartPtr<PDF::IWidget> widget_;
    std::int32_t rotation_ = 0;
};

/// Stores how all places of a field look with its new value.
void RebuildWidgets(PDF::IFormField& field);

/// For an interface on `IControlWidget`.
template<class Interface>
class CWidgetControl : public CControlBase<Interface> {
public:
    explicit CWidgetControl(const ISmartPtr<PDF::IWidget>& widget) : design_(widget) {}

    ISmartPtr<IRefObject> GetSource() const override { return design_.GetWidget(); }
    bool IsVisible() const override { return design_.IsViewable(); }
    ISmartPtr<PDF::IXOFormEx> GetAppearance() const override { return nullptr; }
    qv_rect GetWidgetRect() const override { return design_.GetRect(this->GetMatrix(), this->GetLook().resolution); }
    const qv_matrix& GetWidgetMatrix() const override { return turn_; }
    bool GetBackgroundColor(CColorValue& color) const override
    {
        color = design_.background;
        return design_.has_background;
    }
    const CColorValue& GetTextColor() const override { return design_.text_color; }

protected:
    void OnPlacementChanged() override
    {
        const qv_matrix& view = this->GetMatrix();
        zoom_ = std::hypot(view.c, view.d);
        qv_rect box = GetWidgetRect();
        box.Transform(view);
        turn_ = GetTextTurn(view, box, design_.GetRotation());
    }
    /// Whole pixels.
    qv_rect GetHitRect() const override
    {
        qv_rect box = GetWidgetRect();
        box.Transform(this->GetMatrix());
        for (double* number : {&box.x, &box.y, &box.width, &box.height}) *number = std::trunc(*number + 0.5);
        return box;
    }
    /// The widget without its border, or with it, before `GetWidgetMatrix` turns it.
    qv_rect GetUprightBox(double border) const
    {
        qv_rect box = GetWidgetRect();
        box.Deflate(border, border);
        box.Transform(this->GetMatrix());
        box.Transform(turn_.GetInverse());
        return box;
    }
    /// Pixels for each unit of the page.
    double GetZoom() const { return zoom_; }

    const CWidgetDesign design_;
    qv_matrix turn_;

private:
    double zoom_ = 1;
};

} // namespace QV::Controls
