// Drawings by hand that become forms.
#include "pdf/content/xoforms/FormDrawing.h"
#include "pdf/core/DocProps.h"
#include "platform/App.h"
#include "platform/graphics/Ink.h"

namespace QV::PDF {

static void DrawInkStrokes(Graphics::IInkImageEx& ink, double scale, Content::CPDFGraphics& graphics)
{
    for (std::uint32_t index = 0; index < ink.GetStrokeCount(); ++index) {
        const ISmartPtr<Graphics::IInkLineSegmentEx> stroke = ink.GetStroke(index);
        if (stroke->GetCount() < 2) continue;
        const qv_matrix matrix = stroke->GetTransform() * qv_matrix::Scaling(scale, scale);
        std::vector<qv_point> points;
        for (std::uint32_t point = 0; point < stroke->GetCount(); ++point)
            points.push_back(stroke->GetPoint(point).Transformed(matrix));
        const CColorValue color = stroke->GetColor().ToRGBA();
        graphics.SetLineWidth(float(stroke->GetWidth() * scale));
        graphics.SetOpacity(-1, color.GetFloats()[3]);
        graphics.SetColor(color.ToRGB(), true);
        graphics.SetLineCap(1);
        graphics.SetLineJoin(1);
        graphics.MoveTo(points[0]);
        graphics.LineTo(std::span(points).subspan(1));
        graphics.EndPath(Graphics::PathEnd::Stroke);
    }
}

ISmartPtr<IXOForm> CDocProps::CreateFormFromInk(const ISmartPtr<Graphics::IInkImageEx>& ink)
{
    if (!ink) ThrowError(Error::InvalidParam);
    qv_rect bounds;
    if (!ink->GetBounds(bounds)) {
        if (ink->GetStrokeCount()) ink->UpdateBounds();
        if (!ink->GetBounds(bounds)) ThrowError(Error::InvalidFormat);
    }
    const double scale = 72.0 / std::max(ink->GetUnitsPerInch(), 1u);
    const qv_rect box(bounds.x * scale, bounds.y * scale, bounds.width * scale, bounds.height * scale);
    CFormDrawing drawing(GetService(), box);
    DrawInkStrokes(*ink, scale, *drawing);
    ISmartPtr<IXOFormEx> form = drawing.Finish();
    // Ink counts from the top.
    form->SetMatrix({1, 0, 0, -1, 0, 2 * box.y + box.height});
    return form;
}

ISmartPtr<IXOForm> CDocProps::ImportInk(const StreamPtr& source)
{
    if (!source) ThrowError(Error::InvalidParam);
    return CreateFormFromInk(CApp::Instance().GetFactory().CreateInkImage(source));
}

} // namespace QV::PDF
