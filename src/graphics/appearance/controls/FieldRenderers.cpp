// Text boxes, lists and combos: fields of forms while they are filled in.
#include "graphics/PDFRenderOptions.h"
#include "graphics/appearance/controls/ControlRenderer.h"

namespace QV::Graphics {

using namespace Controls;

namespace {

/// The parts of a field are turned with its widget.
class WidgetGuard {
public:
    WidgetGuard(IDrawingContextEx& context, const IControlWidget& control) : state_(context.GetTarget())
    {
        Drawing::Target& target = context.GetTarget();
        target.SetTransform(control.GetWidgetMatrix() * target.GetTransform());
    }

private:
    Drawing::StateGuard state_;
};

TextDrawStyle MakeItemStyle(const CControlPainter& painter, const IControlList& list)
{
    const SFontChoice font = list.GetItemFont();
    TextDrawStyle style;
    style.font_size = list.GetScaledFontSize();
    style.family = font.family.empty() ? painter.GetLook().note_font : font.family;
    style.flags = TextFlag::NoWrapping;
    if (GetWeight(font.style) >= 600) style.flags |= TextFlag::Bold;
    if (GetSlant(font.style)) style.flags |= TextFlag::Italic;
    const TextAlignment alignment = list.GetAlignment();
    style.horizontal_placement = alignment == TextAlignment::Center ? 1 : alignment == TextAlignment::Right ? 3 : 0;
    return style;
}

void DrawItem(const CControlPainter& painter, const IControlList& list, const ListItem& item, bool has_focus,
              const TextDrawStyle& style)
{
    static const CColorValue selected(ColorKind::RGB, {0.6f, 0.75f, 0.85f});
    if (item.is_selected) painter.Fill(item.rect, selected);
    if (has_focus) {
        qv_rect frame = item.rect;
        frame.Deflate(1, 0);
        painter.Frame(frame, FrameGrey);
    }
    qv_rect text = item.rect;
    text.x += list.GetScaledBorderWidth();
    if (list.GetAlignment() == TextAlignment::Right) text.width -= 2;
    painter.DrawText(text, item.text, style, Black);
}

} // namespace

void DrawTextBox(const CControlPainter& painter, IControlTextBox& box)
{
    const WidgetGuard widget(painter.GetContext(), box);
    CColorValue background = White;
    box.GetBackgroundColor(background);
    const CColorValue text_color = painter.ChooseTextColor(box.GetTextColor());
    const qv_rect frame = box.GetPartRect(TextBoxPart::Inside);
    painter.Fill(frame, painter.ChooseBackground(background));
    if (painter.GetLook().flags & PDFRenderFlag::OutlineSkippedFills) painter.Frame(frame, text_color);
    painter.DrawTextLayout(box.GetPartRect(TextBoxPart::Text), box.GetEditorLayout(), text_color, &box.GetTextEditor());
    painter.DrawScrollBar(box.GetPartRect(TextBoxPart::ScrollTrack), box.GetPartRect(TextBoxPart::ScrollThumb));
}

void DrawList(const CControlPainter& painter, IControlList& list)
{
    const WidgetGuard widget(painter.GetContext(), list);
    const qv_rect frame = list.GetPartRect(ListPart::Inside), area = list.GetPartRect(ListPart::Items);
    painter.Fill(frame, White);
    painter.Frame(frame, Black);
    {
        const Drawing::ClipGuard clip(painter.GetContext().GetTarget(), *Drawing::Geometry::CreateRectangle(frame));
        const TextDrawStyle style = MakeItemStyle(painter, list);
        const std::uint32_t count = list.GetItemCount();
        for (std::uint32_t index = list.GetTopIndex(); index < count; ++index) {
            const std::optional<ListItem> item = list.GetItem(index);
            if (!item || item->rect.y >= area.GetMaxY()) break;
            DrawItem(painter, list, *item, std::int32_t(index) == list.GetFocusIndex(), style);
        }
    }
    painter.DrawScrollBar(list.GetPartRect(ListPart::ScrollTrack), list.GetPartRect(ListPart::ScrollThumb));
}

static void DrawDropButton(const CControlPainter& painter, const qv_rect& button, bool is_open)
{
    if (button.IsEmpty()) return;
    painter.Fill(button, is_open ? CColorValue(FrameGrey).ScaleRGB(0, 0.8f) : FrameGrey);
    const qv_point center = button.GetCenter();
    const double half_width = button.width / 4, half_height = button.width / 6;
    painter.FillTriangle({center.x - half_width, center.y - half_height},
                         {center.x + half_width, center.y - half_height}, {center.x, center.y + half_height}, Black);
}

void DrawCombo(const CControlPainter& painter, IControlCombo& combo)
{
    IControlList* list = combo.GetDropList();
    {
        const WidgetGuard widget(painter.GetContext(), combo);
        DrawDropButton(painter, combo.GetPartRect(ComboPart::Button), list != nullptr);
    }
    if (list) DrawList(painter, *list);
    if (IControlTextBox* box = combo.GetEditBox()) DrawTextBox(painter, *box);
}

} // namespace QV::Graphics
