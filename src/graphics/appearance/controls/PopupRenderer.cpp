// The window of a note.
#include "graphics/appearance/controls/ControlRenderer.h"

namespace QV::Graphics {

using namespace Controls;

/// A wedge from the annotation to the window that belongs to it.
static void DrawConnector(const CControlPainter& painter, const IControlPopup& popup)
{
    const std::optional<qv_rect> anchor = popup.GetAnchorRect();
    if (!anchor) return;
    const qv_rect window = popup.GetPartRect(PopupPart::Window);
    const qv_point center = window.GetCenter(), way = center - anchor->GetCenter();
    // Where the way to the middle of the window leaves the annotation.
    const double share_x = way.x != 0 ? anchor->width / 2 / std::fabs(way.x) : INFINITY;
    const double share_y = way.y != 0 ? anchor->height / 2 / std::fabs(way.y) : INFINITY;
    const double share = std::min(share_x, share_y);
    if (share >= 1) return;
    const qv_point start = anchor->GetCenter() + way * share;

    Drawing::GeometryBuilder outside;
    qv_rect both = *anchor;
    both.UnionInPlace(window);
    outside.AddRectangle(both);
    outside.AddRectangle(window);
    const Drawing::ClipGuard clip(painter.GetContext().GetTarget(), *outside.Finish(Drawing::FillRule::EvenOdd));

    const double radius = std::min(window.width, window.height) / 6 / way.GetLength();
    const qv_point aside(-way.y * radius, way.x * radius);
    const CColorValue color = popup.GetTitleColor().ScaleRGB(0, 0.9f);
    constexpr double width = 3;
    painter.DrawLine(start, center + aside, color, width);
    painter.DrawLine(start, center - aside, color, width);
}

/// Edges that look pressed in.
static void DrawSeparators(const CControlPainter& painter, const qv_rect& frame, const qv_rect& text)
{
    const double left = frame.x + 4, right = frame.GetMaxX() - 4;
    const auto draw = [&](double y, const CColorValue& color) { painter.DrawLine({left, y}, {right, y}, color); };
    draw(text.y - 4, FrameGrey);
    draw(text.y - 3, White);
    draw(text.GetMaxY() + 3, FrameGrey);
    draw(text.GetMaxY() + 4, White);
}

static void DrawWindow(const CControlPainter& painter, const IControlPopup& popup, const CColorValue& text_color)
{
    const qv_rect window = popup.GetPartRect(PopupPart::Window), frame = popup.GetPartRect(PopupPart::Frame);
    const qv_rect button = popup.GetPartRect(PopupPart::CloseButton);
    Drawing::Target& target = painter.GetContext().GetTarget();
    const Drawing::StateGuard state(target);
    target.GetState().is_aliased = true;
    painter.Fill(window, painter.ChooseBackground(popup.GetTitleColor()));
    painter.Frame(window, FrameGrey);
    painter.Frame(frame, FrameGrey);
    painter.Frame(button, text_color);
    const double bar = button.GetMaxY() - 3;
    painter.DrawLine({button.x + 2, bar}, {button.GetMaxX() - 3, bar}, text_color, 2);
    DrawSeparators(painter, frame, popup.GetPartRect(PopupPart::Text));
}

void DrawPopup(IDrawingContextEx& context, const ControlLook& look, IControlPopup& popup, bool is_edited)
{
    const CControlPainter painter(context, look, is_edited ? 1 : look.note_opacity);
    const CColorValue text_color = painter.ChooseTextColor(look.note_text_color);
    DrawWindow(painter, popup, text_color);
    painter.DrawTextLayout(popup.GetPartRect(PopupPart::Text), popup.GetTextLayout(), text_color,
                           is_edited ? popup.GetTextEditor() : nullptr, {0, popup.GetScrollOffset()});

    TextDrawStyle style;
    style.family = look.note_font;
    style.font_size = look.note_font_size * painter.GetScale();
    style.flags = TextFlag::NoWrapping;
    painter.DrawText(popup.GetPartRect(PopupPart::Title), popup.GetTitle(), style, text_color);
    style.flags |= TextFlag::Bold;
    painter.DrawText(popup.GetPartRect(PopupPart::Subject), popup.GetSubject(), style, text_color);

    painter.DrawScrollBar(popup.GetPartRect(PopupPart::ScrollTrack), popup.GetPartRect(PopupPart::ScrollThumb));
    const qv_rect left = popup.GetPartRect(PopupPart::LeftGrip), right = popup.GetPartRect(PopupPart::RightGrip);
    painter.FillTriangle({left.x, left.GetMaxY()}, left.GetOrigin(), {left.GetMaxX(), left.GetMaxY()}, FrameGrey);
    painter.FillTriangle({right.GetMaxX(), right.GetMaxY()}, {right.GetMaxX(), right.y}, {right.x, right.GetMaxY()},
                         FrameGrey);
    if (is_edited || popup.IsHot()) DrawConnector(painter, popup);
}

} // namespace QV::Graphics
