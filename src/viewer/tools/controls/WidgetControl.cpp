#include "viewer/tools/controls/WidgetControl.h"

#include "pdf/annots/AnnotPlacement.h"
#include "pdf/annots/Design.h"
#include "pdf/annots/building/BoxText.h"
#include "pdf/annots/building/DefaultAppearance.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/text/Font.h"
#include "pdf/forms/Forms.h"

namespace QV::Controls {

/// Text in the colour of its background would be lost.
static CColorValue MakeReadable(const CColorValue& text, const CColorValue& background)
{
    const std::span<const float> back = background.GetFloats();
    constexpr float nearness = 0.1f;
    for (std::size_t channel = 0; channel < 3; ++channel)
        if (std::fabs(text.GetFloats()[channel] - back[channel]) > nearness) return text;
    const auto contrast = [](float value) { return (1 - value) * 0.8f; };
    return CColorValue(ColorKind::RGB, {contrast(back[0]), contrast(back[1]), contrast(back[2])});
}

CWidgetDesign::CWidgetDesign(const ISmartPtr<PDF::IWidget>& widget) : widget_(widget)
{
    if (!widget_) return;
    const ISmartPtr<PDF::IAnnotDesignEx> design = widget_->CreateDesign();
    border_width = inner_border_width = design->GetBorderWidth();
    const PDF::BorderStyle style = design->GetBorderStyle();
    if (style == PDF::BorderStyle::Beveled || style == PDF::BorderStyle::Inset) inner_border_width *= 2;
    rotation_ = design->GetRotation();
    alignment = PDF::GetAlignment(design->GetQuadding());
    ReadFont();
    const auto [ascent, descent] = PDF::GetExtent(font.Get());
    line = {ascent + descent, ascent};
    const CColorValue fill = design->GetBackgroundColor();
    has_background = fill.GetKind() != ColorKind::None;
    if (has_background) background = fill.ToRGB();
    text_color = MakeReadable(design->GetTextColor().ToRGB(), background);
}

/// As the finished field reads them.
void CWidgetDesign::ReadFont()
{
    auto* object = QueryInterface<PDF::IDocObject>(widget_.Get());
    if (!object) return;
    const PDF::SDefaultAppearance look = PDF::ParseDefaultAppearance(object->GetObject());
    const PDF::SDefaultFont found = PDF::FindDefaultFont(object->GetObject().GetOwner(), look.font);
    font_size = look.size;
    face = found.face;
    font = found.listed;
}

bool CWidgetDesign::IsViewable() const
{
    const auto* object = QueryInterface<PDF::IDocObject>(widget_.Get());
    if (!object) return true;
    const PDF::CAnnotInfo info(object->GetObject());
    return info.IsLayerVisible(PDF::OnScreen) && info.IsViewable(true);
}

qv_rect CWidgetDesign::GetRect(const qv_matrix& view, std::uint32_t resolution) const
{
    qv_rect rect;
    if (widget_) PDF::AdjustAnnotMatrix(*widget_, view, rect, resolution);
    return rect;
}

void RebuildWidgets(PDF::IFormField& field)
{
    for (ISmartPtr<PDF::IWidget> widget = field.GetFirstWidget(); widget; widget = field.GetNextWidget(widget.Get()))
        widget->BuildFieldAppearance(false);
}

} // namespace QV::Controls
