/*
 * Draws paths, runs of glyphs and canvases on a target while the walker leads from element to
 * element. Each drawn element sets the target's transform, pushes its clip and opacity mask,
 * paints, and pops both again; canvases keep theirs pushed until they end. Opacity isn't a layer:
 * it is multiplied down the stack of canvases and goes into the brushes. Pictures and visuals take
 * a path of their own through the tile painter, while other brushes are made here. The page's
 * shared state counts open masks and limits the steps of nested visuals.
 */
#include "xps/pages/ContentRenderer.h"

#include "platform/graphics/Region.h"
#include "platform/text/Ligatures.h"
#include "system/drawing/Shapes.h"
#include "xps/Values.h"
#include "xps/pages/GradientBrushes.h"
#include "xps/pages/TilePainter.h"

namespace QV::XPS {

using Drawing::Geometry;
namespace PDFRenderFlag = Graphics::PDFRenderFlag;

/// Pictures and drawings.
static bool IsTile(const SBrush& brush)
{
    return brush.kind == BrushKind::Image || brush.kind == BrushKind::Visual;
}

// Text

std::optional<CRunReader::SPlacedRun> CRunReader::Read(SMarkup element)
{
    // `GetFontKey` answers with this folder, so it must be set before the element is read.
    folder_ = element.folder;
    Graphics::ElementInfo info;
    std::u16string text;
    if (!ReadElement(*element.node, text, info)) return std::nullopt;
    BuildGlyphRun(text);
    // The run is moved out, so `run_` holds nothing to rely on until the next element is read.
    return run_.glyphs.empty() ? std::nullopt : std::optional(SPlacedRun{std::move(run_), info.origin});
}

void CRunReader::NameGlyphs(SMarkup element, Drawing::Target& target)
{
    folder_ = element.folder;
    Graphics::ElementInfo info;
    std::vector<Graphics::GlyphItem> items;
    // Written as a negation so that a size that is not a number is refused too; the size is a
    // divisor below.
    if (!PrepareElement(*element.node, items, info) || !(run_.em_size > 0)) return;
    // Advances are told in ems: 6 units at a size of 12 give 0.5. Sideways text tells 0.
    for (const Graphics::GlyphItem& item : items)
        target.NameGlyph(run_.face->GetGlyphId(item.glyph), SplitLigatures(item.text),
                         info.is_sideways ? 0 : item.advance / run_.em_size);
}

// Canvases

class CContentRenderer::CElementGuard {
public:
    CElementGuard(CContentRenderer& renderer, SMarkup element, const qv_rect* bounds)
        : renderer_(renderer),
          pushed_(renderer.Push(element, bounds))
    {}
    // Runs on every way out, also when painting throws. The walker may log the error and go on,
    // and the next element must not find this clip or mask still in force.
    ~CElementGuard() { renderer_.Pop(pushed_); }
    CElementGuard(const CElementGuard&) = delete;
    CElementGuard& operator=(const CElementGuard&) = delete;

private:
    CContentRenderer& renderer_;
    SPushed pushed_;
};

CContentRenderer::CContentRenderer(SPageDrawing& page, Drawing::Target& target, const CResourceStack& scope,
                                   SMarkup content, bool is_element, const qv_matrix& transform)
    : CContentWalker(scope, content, is_element),
      page_(page),
      target_(target)
{
    SetTransform(transform);
    // The bottom entry belongs to no canvas. It gives elements outside of canvases full opacity,
    // and `OnCanvasEnd` the aliasing to go back to.
    canvases_.push_back({1, target.GetState().is_aliased});
}

double CContentRenderer::ReadOpacity(SMarkup element) const
{
    // An element of 0.5 in a canvas of 0.5 gives 0.25. Values outside of 0 to 1 are clamped before
    // they are multiplied.
    return canvases_.back().opacity * std::clamp(ParseNumberText(element.Get(u"Opacity"), 1), 0.0, 1.0);
}

void CContentRenderer::OnCanvas(SMarkup canvas)
{
    // Read before the push, while the last entry is still the canvas around this one.
    SCanvas inner{ReadOpacity(canvas), canvases_.back().is_aliased};
    if (canvas.Has(u"RenderOptions.EdgeMode")) inner.is_aliased = canvas.Get(u"RenderOptions.EdgeMode") == u"Aliased";
    // The entry must be there before `Push`. If that throws, the walker still calls `OnCanvasEnd`
    // for this canvas, which then pops this entry and finds no clip or mask noted in it.
    canvases_.push_back(inner);
    UseTransform();
    canvases_.back().pushed = Push(canvas, nullptr);
    target_.GetState().is_aliased = inner.is_aliased;
}

void CContentRenderer::OnCanvasEnd()
{
    Pop(canvases_.back().pushed);
    canvases_.pop_back();
    target_.GetState().is_aliased = canvases_.back().is_aliased;
}

CContentRenderer::SPushed CContentRenderer::Push(SMarkup element, const qv_rect* bounds)
{
    SPushed pushed;
    if (const SGeometry clip = ReadClip(GetScope(), element)) {
        qv_rect box;
        if (clip.area->IsRectangle({}, box))
            target_.PushClipBox(GetClipBox(target_, box));
        else
            target_.PushClip(*clip.area);
        pushed.has_clip = true;
    }
    const auto mask = ReadBrush(GetScope(), element, u"OpacityMask");
    // At the limit the mask is left out and the content is drawn without it, though still clipped.
    // The count is the page's, so masks around a visual count for those within it.
    if (!mask || page_.open_masks == Limits::NestedMasks) return pushed;
    // A solid mask is the same everywhere, so the layer's opacity is enough: 0.5 with an alpha of
    // 0.5 gives 0.25.
    if (mask->kind == BrushKind::Solid) {
        target_.PushLayer(bounds, float(mask->opacity * mask->color.alpha));
    } else {
        const Drawing::BrushPtr brush = MakeBrush(*mask, bounds);
        // No brush means that the mask shows nothing, so the layer gets opacity 0 and hides its
        // content.
        target_.PushLayer(bounds, brush ? 1 : 0, brush);
    }
    pushed.has_layer = true;
    ++page_.open_masks;
    return pushed;
}

void CContentRenderer::Pop(const SPushed& pushed)
{
    // The layer was pushed after the clip, so it must go first.
    if (pushed.has_layer) {
        target_.PopLayer();
        --page_.open_masks;
    }
    if (pushed.has_clip) target_.PopClip();
}

// Elements

bool CContentRenderer::IsVisible(qv_rect bounds) const
{
    // Thin lines cover a pixel.
    constexpr double frame = 2;
    bounds.Transform(GetTransform() * target_.GetScale());
    bounds.InflateXY(frame, frame);
    const Drawing::PixelRect open = target_.GetClipBox();
    return bounds.Intersects(qv_rect(open.left, open.top, open.GetWidth(), open.GetHeight()));
}

bool CContentRenderer::LiesBehindText(const Geometry& area) const
{
    // The boxes are in units of the page's target. Within a visual the transform leads elsewhere,
    // so nothing is compared there.
    if (page_.text_boxes.empty() || !page_.visuals.empty()) return false;
    // Only the bounds are tested, as a quad that turns with the shape. A shape may count although
    // just a corner of its bounds meets text.
    const qv_quad quad = qv_quad(area.GetBounds(), true).Transform(GetTransform());
    return std::any_of(page_.text_boxes.begin(), page_.text_boxes.end(),
                       [&](const qv_rect& box) { return Graphics::QuadIntersectsRect(quad, box); });
}

bool CContentRenderer::OnPath(SMarkup element)
{
    if (!TakeStep()) return false;
    const SGeometry shape = ReadGeometry(GetScope(), element);
    if (!shape) return true;
    const SPen pen = ReadPen(*element.node);
    qv_rect bounds = shape.area->GetBounds();
    // How far a stroke can reach past its line: width 4 with a miter limit of 10 gives 20 on each
    // side. At least 1.5 half widths leave room for the corners of square caps, at about 1.42.
    const double reach = pen.width / 2 * std::max(pen.style.GetMiterLimit(), 1.5);
    // A child may hold the stroke in place of the attribute, so any child widens the bounds.
    if (element.Has(u"Stroke") || element.node->GetFirstChild()) bounds.InflateXY(reach, reach);
    if (!IsVisible(bounds)) return true;

    auto fill = ReadBrush(GetScope(), element, u"Fill");
    auto stroke = ReadBrush(GetScope(), element, u"Stroke");
    if (fill && !IsTile(*fill) && LiesBehindText(*shape.area)) {
        // The outline must take over the fill before the next line drops it; with both options the
        // shape is drawn as an outline alone.
        if (!stroke && page_.options.Has(PDFRenderFlag::OutlineSkippedFills)) stroke = fill;
        if (page_.options.Has(PDFRenderFlag::SkipFillsBehindText)) fill = std::nullopt;
    }
    if (!fill && !stroke) return true;
    const double opacity = ReadOpacity(element);
    // Must come before the guard, as mask brushes are made with the target's transform.
    UseTransform();
    const CElementGuard guard(*this, element, &bounds);
    if (fill) Fill(*fill, *shape.area, opacity);
    if (stroke && pen.width > 0) Stroke(*stroke, *shape.line, pen, opacity);
    return true;
}

bool CContentRenderer::OnGlyphs(SMarkup element)
{
    if (!TakeStep()) return false;
    const bool is_outlined = page_.options.Has(PDFRenderFlag::OutlineText);
    const auto fill = is_outlined ? std::nullopt : ReadBrush(GetScope(), element, u"Fill");
    if (!fill && !is_outlined) return true;
    UseTransform();
    if (target_.KeepsText()) page_.runs.NameGlyphs(element, target_);
    const auto placed = page_.runs.Read(element);
    if (!placed) return true;
    const bool is_tile = fill && IsTile(*fill);
    Drawing::GeometryPtr outline;
    // Outlines are built just where they are needed: tiles fill them, and masks want their bounds.
    // A child may be such a mask.
    if (is_tile || element.Has(u"OpacityMask") || element.node->GetFirstChild())
        outline = Text::GetRunOutline(placed->run, placed->origin);
    const qv_rect bounds = outline ? outline->GetBounds() : qv_rect();
    const CElementGuard guard(*this, element, outline ? &bounds : nullptr);
    const double opacity = ReadOpacity(element);
    if (is_tile) return Fill(*fill, *outline, opacity), true;
    const Drawing::BrushPtr brush =
        is_outlined ? Drawing::Brush::CreateSolid(page_.options.outline_color) : MakeBrush(*fill, nullptr);
    // Outlined text keeps the full strength of the colour from the options, whatever its opacity.
    if (!is_outlined) brush->SetOpacity(float(brush->GetOpacity() * opacity));
    Text::DrawGlyphRun(target_, placed->origin, placed->run, *brush);
    return true;
}

// Paints

Drawing::BrushPtr CContentRenderer::MakeBrush(const SBrush& brush, const qv_rect* bounds)
{
    switch (brush.kind) {
    case BrushKind::Solid: {
        const Drawing::BrushPtr made = Drawing::Brush::CreateSolid(ToDrawingColor(brush.color));
        made->SetOpacity(float(brush.opacity));
        return made;
    }
    case BrushKind::Linear:
    case BrushKind::Radial: return MakeGradientBrush(brush);
    case BrushKind::Image:
    case BrushKind::Visual: break;
    }
    const qv_matrix to_element = target_.GetTransform().GetInverse();
    qv_rect visible;
    if (!bounds) {
        const Drawing::PixelRect open = target_.GetClipBox();
        visible = {double(open.left), double(open.top), double(open.GetWidth()), double(open.GetHeight())};
        // Without bounds the open clip stands in, led from pixels to the element's units: at a
        // scale of 2, pixel 200 is first 100 in the target's units, then goes through the inverse
        // transform.
        visible.Transform(target_.GetScale().GetInverse() * to_element);
    }
    const Drawing::BrushPtr made =
        CTilePainter(page_, GetScope(), brush, target_.GetTransform()).MakeBrush(target_, bounds ? *bounds : visible);
    if (!made) return nullptr;
    // The painter already worked with the target's transform. The inverse takes it out again, as
    // the target applies it when it draws.
    made->SetTransform(made->GetTransform() * to_element);
    made->SetOpacity(float(brush.opacity));
    return made;
}

void CContentRenderer::Fill(const SBrush& brush, const Geometry& area, double opacity)
{
    if (IsTile(brush))
        return CTilePainter(page_, GetScope(), brush, target_.GetTransform()).Fill(target_, area, opacity);
    const Drawing::BrushPtr made = MakeBrush(brush, nullptr);
    made->SetOpacity(float(made->GetOpacity() * opacity));
    target_.FillGeometry(area, *made);
}

void CContentRenderer::Stroke(const SBrush& brush, const Geometry& line, const SPen& pen, double opacity)
{
    if (IsTile(brush)) {
        // The tolerance is meant for the screen, so it is divided by the scale: at 4, curves are
        // widened four times as finely. The lower bound keeps a scale of 0 from dividing.
        const double tolerance = Drawing::ScreenTolerance / std::max(target_.GetDeviceMatrix().GetMaxScale(), 1e-6);
        return Fill(brush, *Drawing::Widen(line, pen.width, pen.style, tolerance), opacity);
    }
    const Drawing::BrushPtr made = MakeBrush(brush, nullptr);
    made->SetOpacity(float(made->GetOpacity() * opacity));
    target_.DrawGeometry(line, *made, pen.width, pen.style);
}

} // namespace QV::XPS
