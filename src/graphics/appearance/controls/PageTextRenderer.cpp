// Text of a page while it is edited in its place.
#include "content/objects/RichText.h"
#include "graphics/appearance/controls/ControlRenderer.h"
#include "graphics/appearance/objects/ObjectRenderer.h"
#include "graphics/pages/PDFRendering.h"
#include "platform/graphics/GeometryFunctions.h"

namespace QV::Graphics {

using namespace Controls;

namespace {

/// Between the text and its frame, in pixels.
constexpr double FrameGap = 3;

/// Answers the corner where the handle goes.
qv_point DrawFrame(IDrawingContextEx& context, const IControlRCText& control, qv_rect text, const qv_matrix& matrix)
{
    ShapeStyle line = control.GetFrameLine();
    line.strokes = true;
    if (matrix.IsRightAngleRotation()) {
        text.Transform(matrix);
        text.InflateXY(FrameGap, FrameGap);
        context.DrawRectangle(text, control.GetFrameFill(), true);
        context.DrawRectangle(text, line, true);
        return text.GetOrigin();
    }
    const double gap = FrameGap / matrix.GetMaxScale();
    text.InflateXY(gap, gap);
    const qv_point corners[] = {text.GetBottomRight(), text.GetOrigin(), text.GetTopLeft(), text.GetTopRight()};
    context.DrawPolyline(corners, matrix, true, control.GetFrameFill());
    context.DrawPolyline(corners, matrix, true, line);
    return text.GetTopLeft().Transformed(matrix);
}

void DrawLetters(IDrawingContextEx& context, Content::CRichText& text, const qv_matrix& matrix, std::uint32_t flags)
{
    const qv_matrix own = text.GetOwnMatrix();
    if (!own.IsInvertible()) return;
    const Drawing::TargetPtr target = CreateRenderTarget(context);
    CObjectRenderer renderer(*target, ISmartPtr<Content::CRichContent>(&text.GetRootContent()),
                             own.GetInverse() * matrix * context.GetTarget().GetTransform(),
                             MakePDFRenderOptions(context, flags));
    renderer.StartText(text);
    renderer.RenderNextBlock();
}

} // namespace

void DrawPageText(const CControlPainter& painter, IControlRCText& control)
{
    IDrawingContextEx& context = painter.GetContext();
    auto* text = dynamic_cast<Content::CRichText*>(control.GetRichObject().GetObject());
    // Undoing may have taken it away.
    if (!text) return;
    const Viewer::IRichTextEditor& editor = control.GetTextEditor();
    qv_matrix matrix = control.GetDeviceMatrix();
    if (!matrix.IsInvertible()) return;
    const bool is_active = editor.GetOwnerFlag();
    if (is_active) matrix *= qv_matrix::Translation(control.GetMoveOffset().x, control.GetMoveOffset().y);

    const qv_point corner = DrawFrame(context, control, text->GetLayoutBounds(), matrix);
    ITextLayout* layout = control.GetTextLayout();
    const RegionPtr selected =
        layout ? layout->GetRangeRegion(editor.GetSelectionStart(), editor.GetSelectionEnd()) : nullptr;
    if (selected)
        context.DrawRegion(*selected, matrix, IDrawingContextEx::RegionMode::Fill, 0,
                           {.color = painter.GetLook().accent_color, .opacity = 0.5});
    DrawLetters(context, *text, matrix, painter.GetLook().flags);
    if (is_active) control.DrawMoveHandle(context, corner, GetMatrixRotationAngle(matrix));
}

} // namespace QV::Graphics
