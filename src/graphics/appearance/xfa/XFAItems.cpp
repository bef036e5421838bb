#include "graphics/appearance/xfa/XFAItems.h"

#include "base/Numbers.h"
#include "base/Unicode.h"
#include "graphics/appearance/controls/ControlPainter.h"
#include "graphics/appearance/xfa/XFAText.h"
#include "graphics/pages/ContentPainter.h"
#include "platform/App.h"

namespace QV::Graphics {

using namespace XFA;

// Values.

void CXFAItems::DrawText(std::u16string_view text, const qv_rect& rect, const Font& font, const Para& para, bool wraps)
{
    if (!DrawFormText(context_.GetTarget(), text, rect, font, para, wraps)) result_code_ |= RenderFailure::Text;
}

static qv_point GetPictureScale(const IBitmapDataEx& picture, const qv_rect& rect, ImageAspect aspect)
{
    const double width = rect.width / picture.GetWidth(), height = rect.height / picture.GetHeight();
    const double points = picture.GetResolution() > 0 ? 72 / picture.GetResolution() : 1;
    switch (aspect) {
    case ImageAspect::None: return {width, height};
    case ImageAspect::Fit: return {std::min(width, height), std::min(width, height)};
    case ImageAspect::Actual: return {points, points};
    case ImageAspect::Width: return {width, width};
    case ImageAspect::Height: return {height, height};
    }
    return {1, 1};
}

void CXFAItems::DrawPicture(IBitmapDataEx& picture, const qv_rect& rect, ImageAspect aspect)
{
    const qv_point scale = GetPictureScale(picture, rect, aspect);
    context_.DrawImage(picture, {scale.x, 0, 0, scale.y, rect.x, rect.y}, nullptr, 1);
}

void CXFAItems::DrawValue(const Value& value, const qv_rect& rect, const Font& font, const Para& para)
{
    if (const auto* text = std::get_if<std::u16string>(&value)) return DrawText(*text, rect, font, para);
    if (const auto* line = std::get_if<LineValue>(&value)) return shapes_.DrawLine(*line);
    if (const auto* shape = std::get_if<RectangleValue>(&value)) return shapes_.DrawRectangle(*shape, rect);
    if (const auto* arc = std::get_if<ArcValue>(&value)) return shapes_.DrawArc(*arc, rect);
    if (const auto* picture = std::get_if<ImageValue>(&value); picture && picture->image)
        DrawPicture(*picture->image, rect, picture->aspect);
}

// Captions.

static qv_size MeasureCaption(const Caption& caption, const qv_rect& rect, const Font& font)
{
    const auto* text = std::get_if<std::u16string>(&caption.value);
    if (!text) return {};
    const Margins& margins = caption.margins;
    const auto get_free = [](double length, double before, double after) {
        return length > before + after ? length - before - after : std::max(length - before, 0.0);
    };
    const qv_size free(get_free(rect.width, margins.left, margins.right),
                       get_free(rect.height, margins.top, margins.bottom));
    TextDrawStyle style{.font_size = font.size, .family = font.family};
    if (free.width == 0) style.flags |= TextFlag::NoWrapping;
    if (font.is_italic) style.flags |= TextFlag::Italic;
    if (font.weight >= 700) style.flags |= TextFlag::Bold;
    qv_rect measured;
    CApp::Instance().CreateTextMeasurer()->Measure(*text, free, style, measured);
    return {measured.width, std::max(measured.height - measured.y, font.size)};
}

/// At its side of the field, or all of that for one among the text.
static qv_rect PlaceCaption(const Caption& caption, const qv_rect& rect, const Font& font)
{
    if (caption.placement == Placement::Inline) return rect;
    const bool is_beside = caption.placement == Placement::Left || caption.placement == Placement::Right;
    qv_rect place = rect;
    if (caption.reserve != 0) {
        (is_beside ? place.width : place.height) = caption.reserve;
    } else {
        const Margins& margins = caption.margins;
        const qv_size text = MeasureCaption(caption, rect, font);
        place.width = text.width + margins.left + margins.right;
        place.height = text.height + margins.top + margins.bottom;
        if (is_beside)
            place.height = std::max(place.height, rect.height);
        else
            place.width = std::max(place.width, rect.width);
    }
    if (caption.placement == Placement::Right) place.x = rect.GetMaxX() - place.width;
    if (caption.placement == Placement::Bottom) place.y = rect.GetMaxY() - place.height;
    return place;
}

/// What is left for the widget.
static qv_rect CutCaption(const qv_rect& rect, const qv_rect& caption, Placement placement)
{
    switch (placement) {
    case Placement::Left: return Margins{.left = caption.width}.Cut(rect);
    case Placement::Right: return Margins{.right = caption.width}.Cut(rect);
    case Placement::Top: return Margins{.top = caption.height}.Cut(rect);
    case Placement::Bottom: return Margins{.bottom = caption.height}.Cut(rect);
    case Placement::Inline: break;
    }
    return rect;
}

void CXFAItems::DrawCaption(const Caption& caption, const qv_rect& rect, const Font& font)
{
    DrawValue(caption.value, caption.margins.Cut(rect), caption.font.value_or(font), caption.para);
}

// Nodes.

namespace {

/// A node may be turned in its parent's space.
class NodeGuard {
public:
    NodeGuard(Drawing::Target& target, const IDrawNode& node) : state_(target)
    {
        target.SetTransform(node.GetTransform() * target.GetTransform());
    }

private:
    Drawing::StateGuard state_;
};

} // namespace

void CXFAItems::DrawDraw(const IDrawNode& node, const qv_rect& rect)
{
    const NodeGuard turn(context_.GetTarget(), node);
    shapes_.DrawBorder(node.GetBorder(), rect);
    const qv_rect content = node.GetMargins().Cut(rect);
    const Font font = node.GetFont();
    if (const std::optional<Caption> caption = node.GetCaption()) DrawCaption(*caption, content, font);
    DrawValue(node.GetValue(), content, font, node.GetPara());
}

void CXFAItems::DrawField(const IFieldNode& field, const qv_rect& rect)
{
    const NodeGuard turn(context_.GetTarget(), field);
    shapes_.DrawBorder(field.GetBorder(), rect);
    const Drawing::ClipGuard clip(context_.GetTarget(), *Drawing::Geometry::CreateRectangle(rect));
    const qv_rect content = field.GetMargins().Cut(rect);
    const std::optional<Widget> widget = field.GetWidget();
    const std::optional<Caption> caption = field.GetCaption();
    const Font font = field.GetFont();
    const bool is_button = widget && widget->kind == WidgetKind::Button;
    qv_rect widget_rect = content, caption_rect = content;
    if (caption && caption->presence != Presence::Hidden && !is_button) {
        caption_rect = PlaceCaption(*caption, content, caption->font.value_or(font));
        widget_rect = CutCaption(content, caption_rect, caption->placement);
    }
    if (widget && !widget_rect.IsEmpty()) DrawWidget(field, *widget, widget->margins.Cut(widget_rect));
    // Buttons have it on top of them.
    if (caption && caption->presence == Presence::Visible) DrawCaption(*caption, caption_rect, font);
}

// Widgets.

void CXFAItems::DrawWidget(const IFieldNode& field, const Widget& widget, const qv_rect& rect)
{
    if (widget.kind == WidgetKind::CheckButton) return DrawCheckButton(field, widget, rect);
    shapes_.DrawBorder(widget.border, rect);
    switch (widget.kind) {
    case WidgetKind::Button:
    case WidgetKind::CheckButton: return;
    case WidgetKind::ChoiceList:
        if (const IChoices* choices = field.GetChoices())
            choices->IsDropDown() ? DrawDropDown(field, *choices, rect) : DrawList(field, *choices, rect);
        return;
    case WidgetKind::ImageEdit: return DrawImageEdit(field, rect);
    case WidgetKind::Text:
    case WidgetKind::Password: return DrawTextEdit(field, widget, rect);
    }
}

void CXFAItems::DrawMark(const Widget& widget, const qv_rect& box)
{
    constexpr char32_t circle = 0x25CF, square = 0x25A0, diamond = 0x25C6;
    const qv_point center = box.GetCenter();
    qv_rect inner = box;
    inner.Deflate(box.width / 4, box.height / 4);
    const double radius = inner.width / 2;
    const ShapeStyle black{.color = Black};
    if (widget.mark == circle || (widget.mark == 0 && widget.is_round))
        return context_.DrawEllipse(center, {radius, radius}, black);
    if (widget.mark == 0) {
        context_.DrawLine({inner.x, inner.GetMaxY()}, {inner.GetMaxX(), inner.y}, black);
        return context_.DrawLine({inner.GetMaxX(), inner.GetMaxY()}, inner.GetOrigin(), black);
    }
    if (widget.mark == square) return context_.DrawRectangle(inner, black, false);
    if (widget.mark == diamond) {
        const Drawing::StateGuard state(context_.GetTarget());
        qv_matrix turn;
        turn.RotateAt(center, 45, true);
        context_.GetTarget().SetTransform(turn * context_.GetTarget().GetTransform());
        return context_.DrawRectangle(inner, black, false);
    }
    std::u16string text;
    AppendCodePoint(text, widget.mark);
    context_.DrawText({.font_size = 0.7 * box.width,
                       .flags = TextFlag::Bold | TextFlag::NoWrapping,
                       .family = u"Arial",
                       .horizontal_placement = 1,
                       .vertical_placement = 5},
                      box, text, Black);
}

void CXFAItems::DrawCheckButton(const IFieldNode& field, const Widget& widget, const qv_rect& rect)
{
    const double side = std::min({rect.width, rect.height, widget.size});
    const qv_rect box(rect.x, rect.GetCenter().y - side / 2, side, side);
    if (widget.is_round)
        shapes_.DrawArc({.edge = widget.border ? widget.border->edges[0] : std::nullopt}, box);
    else
        shapes_.DrawBorder(widget.border, box);
    if (field.IsOn()) DrawMark(widget, box);
}

void CXFAItems::DrawList(const IFieldNode& field, const IChoices& choices, const qv_rect& rect)
{
    const Font font = field.GetFont();
    Para para = field.GetPara();
    para.vertical_alignment = Text::VerticalAlignment::Top;
    const double height = std::max(font.size, 1.0);
    const std::uint32_t shown =
        std::min(choices.GetItemCount(), ClampTo<std::uint32_t>(std::ceil(rect.height / height)));
    const ShapeStyle selected{.color = CColorValue::FromBytes(ColorKind::RGB8, {153, 191, 191})};
    for (std::uint32_t index = 0; index < shown; ++index) {
        if (!choices.IsSelected(index)) continue;
        qv_rect line = Margins{.top = index * height}.Cut(rect);
        line.height = std::min(line.height, height);
        context_.DrawRectangle(line, selected, false);
        if (!choices.IsMultiSelect()) break;
    }
    // Letters reach below their line, onto the next one.
    for (std::uint32_t index = 0; index < shown; ++index)
        DrawText(choices.GetItem(index), Margins{.top = index * height}.Cut(rect), font, para, false);
}

void CXFAItems::DrawDropDown(const IFieldNode& field, const IChoices& choices, const qv_rect& rect)
{
    constexpr double button_width = 10;
    std::optional<std::u16string> text = choices.GetEntry();
    if (const auto selected = choices.GetSelectedIndex(); !text && selected && *selected < choices.GetItemCount())
        text = choices.GetItem(*selected);
    const qv_rect text_rect = Margins{.right = button_width}.Cut(rect);
    if (text) DrawText(*text, text_rect, field.GetFont(), field.GetPara(), false);

    const qv_rect button(rect.GetMaxX() - button_width, rect.y, button_width, rect.height);
    context_.DrawRectangle(button, {.color = CColorValue::FromBytes(ColorKind::RGB8, {192, 192, 192})}, false);
    qv_rect arrow = button;
    arrow.Deflate(button.width / 4, button.height / 3);
    const qv_point corners[] = {arrow.GetOrigin(), {arrow.GetMaxX(), arrow.y}, {arrow.GetCenter().x, arrow.GetMaxY()}};
    context_.DrawPolyline(corners, {}, true, {.color = Black});
}

void CXFAItems::DrawImageEdit(const IFieldNode& field, const qv_rect& rect)
{
    const Value value = field.GetValue();
    const auto* shown = std::get_if<ImageValue>(&value);
    if (const ISmartPtr<IBitmapDataEx> picture = field.GetImage())
        DrawPicture(*picture, rect, shown ? shown->aspect : ImageAspect::Fit);
}

static std::u16string HidePassword(std::u16string_view password)
{
    std::u16string shown;
    for (std::size_t index = 0; index < password.size(); shown += u'\u2022') NextCodePoint(password, index);
    return shown;
}

void CXFAItems::DrawTextEdit(const IFieldNode& field, const Widget& widget, const qv_rect& rect)
{
    std::optional<std::u16string> text = field.GetFormattedText();
    if (!text) {
        const Value value = field.GetValue();
        if (const auto* plain = std::get_if<std::u16string>(&value)) text = *plain;
    }
    if (!text) return;
    if (widget.kind == WidgetKind::Password) text = HidePassword(*text);
    DrawText(*text, rect, field.GetFont(), field.GetPara(), widget.is_multiline);
}

} // namespace QV::Graphics
