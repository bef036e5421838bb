// Free text and text boxes while they are edited.
#include "graphics/appearance/controls/ControlRenderer.h"

namespace QV::Graphics {

using namespace Controls;

void DrawFreeText(const CControlPainter& painter, IControlFreeText& control, bool is_edited)
{
    Drawing::Target& target = painter.GetContext().GetTarget();
    const CColorValue border = painter.ChooseTextColor(control.GetBorderColor());
    // While it is edited only the text is drawn here, with its editor; fill and border belong to
    // the other case.
    if (is_edited) {
        const qv_matrix& turn = control.GetTextMatrix();
        const Drawing::StateGuard state(target);
        target.SetTransform(turn * target.GetTransform());
        qv_rect area = control.GetPartRect(FreeTextPart::Text);
        // The target is already turned, so the rectangle is turned back first. If the matrix moves
        // by 10 to the right, a left edge at 50 becomes 40 here and is drawn at 50 again.
        area.Transform(turn.GetInverse());
        painter.DrawTextLayout(area, control.GetTextLayout(), border, &control.GetTextEditor());
        return;
    }
    const qv_rect frame = control.GetPartRect(FreeTextPart::Frame);
    // The fill goes first, or it would cover the inner part of the border.
    painter.GetContext().DrawRectangle(frame, {.color = painter.ChooseBackground(control.GetFillColor())}, false);
    painter.GetContext().DrawRectangle(frame, {.color = border, .strokes = true, .width = control.GetBorderWidth()},
                                       false);
}

static void DrawBorder(IDrawingContextEx& context, const qv_rect& rect, std::uint32_t sides, const ShapeStyle& style)
{
    using namespace XHTML::BoxSide;
    // One closed rectangle joins its corners, which four separate lines would not do.
    if ((sides & All) == All) return context.DrawRectangle(rect, style, false);
    // The names are turned over: the corner at the origin is the upper one here, and what the
    // rectangle calls its top is the lower edge.
    const qv_point left_top = rect.GetOrigin(), left_bottom = rect.GetTopLeft();
    const qv_point right_top = rect.GetBottomRight(), right_bottom = rect.GetTopRight();
    if (sides & Left) context.DrawLine(left_top, left_bottom, style);
    if (sides & Bottom) context.DrawLine(left_bottom, right_bottom, style);
    if (sides & Right) context.DrawLine(right_top, right_bottom, style);
    if (sides & Top) context.DrawLine(left_top, right_top, style);
}

void DrawRichTextBox(const CControlPainter& painter, IControlRichTextBox& control)
{
    XHTML::ITextBox& box = control.GetTextBox();
    IDrawingContextEx& context = painter.GetContext();
    const CColorValue background = painter.ChooseBackground(box.GetFillColor());
    // A background that is fully transparent is left out altogether.
    if (const double alpha = GetAlpha(background); alpha > 0)
        context.DrawRectangle(control.GetPartRect(RichTextBoxPart::Box), {.color = background, .opacity = alpha},
                              false);
    painter.DrawTextLayout(control.GetPartRect(RichTextBoxPart::Text), control.GetTextLayout(),
                           painter.ChooseTextColor(box.GetRichText()->GetEndStyle()->GetColor()),
                           &control.GetTextEditor());

    constexpr double thinnest_border = 0.01;
    const double width = control.GetBorderWidth();
    // All three must hold: a colour that isn't fully transparent, a width above 0.01 and a style
    // other than None. A width of exactly 0.01 draws nothing.
    const bool has_border =
        GetAlpha(box.GetBorderColor()) > 0 && width > thinnest_border && box.GetBorderStyle() != XHTML::BoxBorder::None;
    if (!has_border) return;
    // Comes after the text, so the border lies on top where they touch.
    DrawBorder(context, control.GetPartRect(RichTextBoxPart::Border), box.GetBorderSides(),
               {.color = box.GetBorderColor(),
                .opacity = GetAlpha(box.GetBorderColor()),
                .strokes = true,
                .width = width,
                .dash = DashCode(std::int32_t(box.GetBorderStyle()))});
}

} // namespace QV::Graphics
