#include "graphics/appearance/controls/ControlRenderer.h"

#include "graphics/appearance/AnnotRenderer.h"
#include "pdf/content/xoforms/XOForm.h"

namespace QV::Graphics {

using namespace Controls;

namespace {

class CControlRenderer final : public IItemRenderer {
public:
    CControlRenderer(IDrawingContextEx& context, IControl& control, const ControlDrawing& drawing)
        : context_(context),
          control_(&control),
          drawing_(drawing)
    {}

    void Draw(const qv_matrix& matrix) override
    {
        if (!control_->IsVisible()) return;
        Drawing::Target& target = context_.GetTarget();
        const Drawing::StateGuard state(target);
        target.GetState().is_text_aliased = context_.GetOptions().text_antialias_mode == 0;
        control_->SetPlacement(matrix, {0, 0, context_.GetViewSize()}, drawing_.look);
        DrawControl();
    }

private:
    template<class Control>
    Control& Get() const
    {
        return static_cast<Control&>(*control_);
    }

    void DrawControl()
    {
        const CControlPainter painter(context_, drawing_.look);
        const bool is_edited = drawing_.is_edited;
        switch (control_->GetControlKind()) {
        case ControlKind::Popup: return DrawPopup(context_, drawing_.look, Get<IControlPopup>(), is_edited);
        case ControlKind::TextBox: return is_edited ? DrawTextBox(painter, Get<IControlTextBox>()) : void();
        case ControlKind::Combo: return DrawCombo(painter, Get<IControlCombo>());
        case ControlKind::List: return is_edited ? DrawList(painter, Get<IControlList>()) : void();
        case ControlKind::FreeText: return DrawFreeText(painter, Get<IControlFreeText>(), is_edited);
        case ControlKind::Calendar: return DrawCalendar(painter, Get<IControlCalendar>());
        case ControlKind::RichTextBox: return DrawRichTextBox(painter, Get<IControlRichTextBox>());
        case ControlKind::PageText: return DrawPageText(painter, Get<IControlRCText>());
        case ControlKind::Button: return DrawAppearance(Get<IControlWidget>());
        case ControlKind::Redaction: return DrawAppearance(Get<IControlRedact>());
        }
        ThrowError(Error::NotImplemented);
    }

    template<class Control>
    void DrawAppearance(const Control& control)
    {
        const ISmartPtr<PDF::IXOFormEx> form = drawing_.annotations ? control.GetAppearance() : nullptr;
        if (form) drawing_.annotations->DrawForm(*form, control.GetWidgetRect(), drawing_.is_colored, 0);
    }

    IDrawingContextEx& context_;
    const ControlPtr control_;
    const ControlDrawing drawing_;
};

} // namespace

ItemRendererPtr CreateControlRenderer(IDrawingContextEx& context, IControl& control, const ControlDrawing& drawing)
{
    return std::make_unique<CControlRenderer>(context, control, drawing);
}

} // namespace QV::Graphics
