#include "graphics/appearance/controls/ControlPainter.h"

#include "graphics/PDFRenderOptions.h"
#include "pdf/annots/building/BoxText.h"

namespace QV::Graphics {

namespace {

class CTextPainter final : public Text::LayoutSink {
public:
    CTextPainter(Drawing::Target& target, const CColorValue& color, double opacity)
        : target_(target),
          opacity_(opacity),
          brush_(MakeBrush(color))
    {}

    void DrawRun(const qv_point& origin, const Text::GlyphRun& run, IRefObject* effect) override
    {
        DrawGlyphRun(target_, origin, run, *GetBrush(effect));
    }
    void DrawLine(const qv_rect& line, IRefObject* effect) override
    {
        const Drawing::BrushPtr brush = GetBrush(effect);
        target_.FillGeometry(*Drawing::Geometry::CreateRectangle(line), *brush);
    }

private:
    Drawing::BrushPtr MakeBrush(const CColorValue& color) const
    {
        return Drawing::Brush::CreateSolid(ToDrawingColor(color, opacity_));
    }
    Drawing::BrushPtr GetBrush(const IRefObject* look) const
    {
        return look ? MakeBrush(static_cast<const PDF::CLetterLook*>(look)->letters.color) : brush_;
    }

    Drawing::Target& target_;
    const double opacity_;
    const Drawing::BrushPtr brush_;
};

} // namespace

CColorValue CControlPainter::ChooseBackground(const CColorValue& own) const
{
    return look_.flags & PDFRenderFlag::SkipFillsBehindText ? look_.page_color : own;
}

CColorValue CControlPainter::ChooseTextColor(const CColorValue& own) const
{
    return look_.flags & PDFRenderFlag::OutlineText ? look_.text_color : own;
}

void CControlPainter::Fill(const qv_rect& rect, const CColorValue& color) const
{
    if (rect.IsEmpty()) return;
    // Pixels that belong to what stands around it for the larger part stay as they are.
    const Drawing::StateGuard state(context_.GetTarget());
    context_.GetTarget().GetState().is_aliased = true;
    context_.GetTarget().FillGeometry(*Drawing::Geometry::CreateRectangle(rect),
                                      *Drawing::Brush::CreateSolid(ToDrawingColor(color, opacity_)));
}

void CControlPainter::Frame(const qv_rect& rect, const CColorValue& color, double width) const
{
    ShapeStyle style = MakeStyle(color);
    style.strokes = true;
    style.width = width;
    if (!rect.IsEmpty()) context_.DrawRectangle(rect, style, true);
}

void CControlPainter::DrawScrollBar(const qv_rect& track, const qv_rect& thumb) const
{
    if (thumb.IsEmpty()) return;
    Frame(track, FrameGrey);
    Fill(thumb, FrameGrey);
}

void CControlPainter::DrawLine(const qv_point& from, const qv_point& to, const CColorValue& color, double width) const
{
    ShapeStyle style = MakeStyle(color);
    style.width = width;
    context_.DrawLine(from, to, style);
}

void CControlPainter::FillTriangle(const qv_point& a, const qv_point& b, const qv_point& c,
                                   const CColorValue& color) const
{
    const qv_point corners[] = {a, b, c};
    context_.DrawPolyline(corners, {}, true, MakeStyle(color));
}

void CControlPainter::DrawText(const qv_rect& rect, std::u16string_view text, const TextDrawStyle& style,
                               const CColorValue& color) const
{
    if (text.empty() || rect.IsEmpty()) return;
    Drawing::Target& target = context_.GetTarget();
    const Drawing::ClipGuard clip(target, *Drawing::Geometry::CreateRectangle(rect));
    std::optional<Drawing::LayerGuard> layer;
    if (opacity_ < 1) layer.emplace(target, &rect, float(opacity_));
    TextDrawStyle uncut = style;
    uncut.flags |= TextFlag::NoClipping;
    context_.DrawText(uncut, rect, text, color);
}

void CControlPainter::DrawSelection(Text::Layout& layout, const qv_point& origin, const Text::Stretch& stretch,
                                    const Viewer::TextRange& range) const
{
    Drawing::GeometryBuilder selection;
    const auto add = [&](const qv_rect& box) {
        selection.AddRectangle({box.x + origin.x, box.y + origin.y, box.width, box.height});
    };
    for (const qv_rect& box : layout.GetRangeRectangles(range.start, range.end, stretch)) add(box);
    // Line breaks have no width, but they can be selected, too.
    const std::vector<Text::Layout::Line>& lines = layout.GetLines();
    for (std::uint32_t number = layout.FindLineAt(stretch.top);
         number < lines.size() && lines[number].top <= stretch.bottom; ++number) {
        const std::uint32_t end = lines[number].first + lines[number].length;
        const bool is_selected = lines[number].break_length && end > range.start && end <= range.end;
        if (!is_selected) continue;
        constexpr double width = 4;
        const qv_rect box = layout.HitTestPosition(end - lines[number].break_length).box;
        add({box.x, box.y, width, box.height});
    }
    const auto brush = Drawing::Brush::CreateSolid(ToDrawingColor(look_.accent_color, 0.5));
    if (!selection.IsEmpty()) context_.GetTarget().FillGeometry(*selection.Finish(), *brush);
}

void CControlPainter::DrawTextLayout(const qv_rect& rect, Controls::ITextLayout* layout, const CColorValue& color,
                                     const Viewer::IRichTextEditor* editor, const qv_point& scroll) const
{
    Text::Layout* text = layout ? layout->GetTextLayout() : nullptr;
    if (!text || rect.IsEmpty()) return;
    Drawing::Target& target = context_.GetTarget();
    const Drawing::StateGuard state(target);
    target.GetState().is_aliased = true;
    const Drawing::ClipGuard clip(target, *Drawing::Geometry::CreateRectangle(rect));

    const qv_point origin = layout->GetRect().GetOrigin() - (editor ? editor->GetScrollOffset() : scroll);
    // Letters may reach beyond their line.
    const double seam = layout->GetScaledValue();
    const Text::Stretch stretch{rect.y - origin.y - seam, rect.GetMaxY() - origin.y + seam};
    if (const auto range = editor ? editor->GetSelection(true) : std::nullopt)
        DrawSelection(*text, origin, stretch, *range);
    target.GetState().is_aliased = false;
    CTextPainter painter(target, color, opacity_);
    text->Draw(painter, origin, stretch);
}

} // namespace QV::Graphics
