#include "graphics/PageRenderer.h"

#include "base/Numbers.h"
#include "graphics/PixelSnapping.h"
#include "pdf/content/ContentCache.h"
#include "pdf/content/ContentResources.h"
#include "pdf/content/ImageRaster.h"
#include "pdf/content/TextOptions.h"
#include "pdf/core/AnnotationTypes.h"
#include "pdf/core/ValueConversions.h"
#include "platform/Log.h"
#include "platform/Region.h"

namespace QV::Graphics {

using namespace PDF;
using PDF::Content::ColorState;
using PDF::Content::PathRule;

CPageRenderer::CPageRenderer(Drawing::Target& target, IDOMService& service, const qv_matrix& matrix,
                             const GraphicsState& initial, const PDFRenderOptions& options)
    : target_(target),
      service_(service),
      options_(options),
      matrix_(matrix),
      pattern_bases_{matrix},
      walker_(*this, service, initial)
{}

CPageRenderer::~CPageRenderer()
{
    // A rendering that was given up leaves the target as it was.
    PopAllClips();
    EndGroup();
}

void CPageRenderer::StartPage(IPageEx& page, std::uint32_t annotation_mask)
{
    walker_.Begin(page.GetContentStream(), page.GetResourceDictionary(), &page.GetDictionary());
    page_box_ = page.GetBoxRect();
    page_rotation_ = page.GetRotate();
    IArray* annotations = annotation_mask ? page.GetDictionary().GetArray("Annots") : nullptr;
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
        IDictionary* annotation = annotations->GetDictionary(index);
        if (!annotation) continue;
        // One of a kind that nobody knows still has an appearance to show.
        const std::uint32_t type = GetAnnotTypeBit(*annotation);
        if (!type || type & annotation_mask) annotations_.push_back(annotation);
    }
    // Fields lie on top, so that they can be filled in.
    std::stable_partition(annotations_.begin(), annotations_.end(), [](IDictionary* annotation) {
        return GetAnnotTypeBit(*annotation) != AnnotationType::Widget;
    });
    if (options_.Has(PDFRenderFlag::SkipFillsBehindText | PDFRenderFlag::OutlineSkippedFills)) FindTextBoxes(page);
    if (CContentResources(page.GetDictionary()).UsesBlending() || AnnotationsNeedGroup()) BeginGroup();
}

void CPageRenderer::BeginGroup()
{
    target_.PushLayer(nullptr, 1);
    has_group_ = true;
}

void CPageRenderer::EndGroup()
{
    if (std::exchange(has_group_, false)) target_.PopLayer();
}

/// A box for each piece of a line.
void CPageRenderer::FindTextBoxes(IPageEx& page)
{
    constexpr double gap = 0.8;
    const ISmartPtr<CTextRegion> text = page.GetTextRegion(PDF::Content::TextOption::VisibleOnly);
    CRegion region(text->GetQuads(0, text->GetLength()));
    region.Merge(gap);
    const qv_matrix to_target = page.GetDisplayMatrix(1, 0, 0, 0, 72).GetInverse() * matrix_;
    for (qv_quad quad : region.GetQuads()) text_boxes_.push_back(quad.Transform(to_target).GetBounds());
}

bool CPageRenderer::LiesBehindText(const Drawing::Geometry& geometry) const
{
    qv_quad quad(geometry.GetBounds(), true);
    quad.Transform(GetMatrix());
    return std::any_of(text_boxes_.begin(), text_boxes_.end(),
                       [&](const qv_rect& box) { return QuadIntersectsRect(quad, box); });
}

bool CPageRenderer::SnapsToPixels() const
{
    return !options_.Has(PDFRenderFlag::NoSnapping) && target_.GetTransform().IsRightAngleRotation();
}

void CPageRenderer::StartContent(IStreamObject& content, IDictionary* resources)
{
    walker_.Begin(PDF::Content::GetSharedContent(content, resources), resources, &content);
}

void CPageRenderer::StartForm(IStreamObject& form)
{
    walker_.BeginForm(form);
}

bool CPageRenderer::RenderNextBlock(std::uint32_t operators)
{
    while (!walker_.Run(operators))
        if (!BeginNextAnnotation()) {
            PopAllClips();
            EndGroup();
            return false;
        }
    return true;
}

// State

void CPageRenderer::SaveState()
{
    clips_.push_back(0);
}

void CPageRenderer::RestoreState()
{
    for (; clips_.back(); --clips_.back()) target_.PopClip();
    clips_.pop_back();
}

void CPageRenderer::PopAllClips()
{
    for (std::uint32_t& count : clips_)
        for (; count; --count) target_.PopClip();
}

// Paths

void CPageRenderer::MoveTo(double x, double y)
{
    path_.MoveTo(x, y);
}
void CPageRenderer::LineTo(double x, double y)
{
    path_.LineTo(x, y);
}
void CPageRenderer::CurveTo(double x1, double y1, double x2, double y2, double x3, double y3)
{
    path_.CubicTo(x1, y1, x2, y2, x3, y3);
}
void CPageRenderer::ClosePath()
{
    path_.Close();
}

static Drawing::FillRule ToFillRule(PathRule rule)
{
    return rule == PathRule::EvenOdd ? Drawing::FillRule::EvenOdd : Drawing::FillRule::NonZero;
}

void CPageRenderer::PaintPath(const PDF::Content::PathPaint& paint)
{
    const Drawing::GeometryPtr path = std::exchange(path_, {}).Finish();
    target_.SetTransform(GetMatrix());
    if (IsVisible() && !IsBlendedAway()) {
        const bool skips_fill = paint.fill && options_.Has(PDFRenderFlag::SkipFillsBehindText) && LiesBehindText(*path);
        if (paint.fill && !skips_fill) FillShape(*path->WithRule(ToFillRule(*paint.fill)));
        if (paint.stroke || (skips_fill && options_.Has(PDFRenderFlag::OutlineSkippedFills)))
            StrokeShape(*path, !paint.stroke);
    }
    if (!paint.clip) return;
    target_.SetTransform(GetMatrix());
    PushClip(*path->WithRule(ToFillRule(*paint.clip)));
}

/// Rectangles along the axes clip at whole pixels.
void CPageRenderer::PushClip(const Drawing::Geometry& geometry)
{
    qv_rect rect;
    if (SnapsToPixels() && geometry.IsRectangle({}, rect))
        target_.PushClip(*Drawing::Geometry::CreateRectangle(SnapRect(target_.GetDeviceMatrix(), rect)));
    else
        target_.PushClip(geometry);
    ++clips_.back();
}

CPageRenderer::CObjectLayer::CObjectLayer(CPageRenderer& renderer, const qv_rect& bounds) : target_(renderer.target_)
{
    target_.GetState().blend = Drawing::BlendMode(renderer.GetState().blend_mode);
    const Drawing::BrushPtr mask = renderer.GetState().soft_mask ? renderer.GetSoftMask() : nullptr;
    if (!mask) return;
    const qv_matrix transform = target_.GetTransform();
    qv_rect mapped = bounds;
    mapped.Transform(transform);
    mapped.InflateXY(1, 1);
    // The mask's brush counts in the target's units.
    target_.SetTransform({});
    target_.PushLayer(&mapped, 1, mask);
    target_.SetTransform(transform);
    has_layer_ = true;
}

CPageRenderer::CObjectLayer::~CObjectLayer()
{
    if (has_layer_) target_.PopLayer();
    target_.GetState().blend = Drawing::BlendMode::Normal;
}

void CPageRenderer::FillShape(const Drawing::Geometry& geometry)
{
    const Drawing::BrushPtr brush = MakePaintBrush(GetState().fill_color, GetState().fill_alpha);
    if (!brush) return;
    qv_rect bounds = geometry.GetBounds();
    const CObjectLayer layer(*this, bounds);
    if (SnapsToPixels() && geometry.IsRectangle({}, bounds)) {
        target_.FillGeometry(*Drawing::Geometry::CreateRectangle(SnapRect(target_.GetDeviceMatrix(), bounds)), *brush);
        return;
    }
    target_.FillGeometry(geometry, *brush);
    // What has no area would vanish; as everywhere it shows as a hairline.
    if (bounds.width == 0 || bounds.height == 0) {
        const double scale = GetMatrix().GetMaxScale();
        if (scale > 0) target_.DrawGeometry(geometry, *brush, 1 / scale);
    }
}

/// In user units.
static double GetVisibleWidth(const PDF::Content::StrokeState& stroke, double scale, bool adjust)
{
    constexpr double hairline = 0.01;
    const double pixels = stroke.width < hairline ? 1 : stroke.width * scale;
    if (adjust) return std::max(std::floor(pixels + 0.5), 1.0) / scale;
    return std::max(pixels, 0.5) / scale;
}

/// Those of a fraction of a pixel look like a line, and a page can hold millions of them.
template<class Dashes>
static bool CanSeeDashes(const Dashes& dashes, double scale)
{
    double length = 0;
    for (const float dash : dashes) {
        if (!(dash >= 0)) return false;
        length += dash;
    }
    return length * scale >= 0.25;
}

/// Frames and straight rules lie on whole pixels.
static Drawing::GeometryPtr SnapStroke(const Drawing::Geometry& geometry, const qv_matrix& device, double pixels)
{
    if (!device.IsRightAngleRotation()) return nullptr;
    qv_rect rect;
    if (geometry.IsRectangle({}, rect)) {
        const qv_point first = SnapPoint(device, {rect.x, rect.y}, pixels);
        const qv_point last = SnapPoint(device, {rect.GetMaxX(), rect.GetMaxY()}, pixels);
        return Drawing::Geometry::CreateRectangle({first.x, first.y, last.x - first.x, last.y - first.y});
    }
    const bool is_line = geometry.GetPath().verbs.size() == 2 && geometry.GetPath().points.size() == 2;
    const qv_rect bounds = geometry.GetBounds();
    if (!is_line || (bounds.width != 0 && bounds.height != 0)) return nullptr;
    const qv_point corner = SnapPoint(device, {bounds.x, bounds.y}, pixels);
    return geometry.Transformed(bounds.width == 0 ? qv_matrix::Translation(corner.x - bounds.x, 0)
                                                  : qv_matrix::Translation(0, corner.y - bounds.y));
}

void CPageRenderer::StrokeShape(const Drawing::Geometry& geometry, bool in_fill_color)
{
    const GraphicsState& state = GetState();
    const Drawing::BrushPtr brush = in_fill_color ? MakePaintBrush(state.fill_color, state.fill_alpha)
                                                  : MakePaintBrush(state.stroke_color, state.stroke_alpha);
    const double scale = target_.GetDeviceMatrix().GetMaxScale();
    if (!brush || !(scale > 0)) return;
    static constexpr Drawing::Cap caps[] = {Drawing::Cap::Flat, Drawing::Cap::Round, Drawing::Cap::Square};
    static constexpr Drawing::Join joins[] = {Drawing::Join::Miter, Drawing::Join::Round, Drawing::Join::Bevel};
    Drawing::StrokeStyle style;
    style.start_cap = style.end_cap = style.dash_cap = caps[state.stroke.cap];
    style.join = joins[state.stroke.join];
    style.miter_limit = state.stroke.miter_limit;
    const double width = GetVisibleWidth(state.stroke, scale, state.adjusts_strokes);
    if (state.stroke.dashes && CanSeeDashes(*state.stroke.dashes, scale)) {
        for (const float dash : *state.stroke.dashes) style.dashes.push_back(dash / width);
        style.dash_offset = state.stroke.phase / width;
    }
    qv_rect bounds = geometry.GetBounds();
    bounds.InflateXY(width * std::max(style.miter_limit, 1.5), width * std::max(style.miter_limit, 1.5));
    const CObjectLayer layer(*this, bounds);
    const Drawing::GeometryPtr snapped =
        SnapsToPixels() ? SnapStroke(geometry, target_.GetDeviceMatrix(), width * scale) : nullptr;
    target_.DrawGeometry(snapped ? *snapped : geometry, *brush, width, style);
}

// Text

void CPageRenderer::BeginText()
{
    text_clip_ = {};
    has_text_clip_ = false;
}

void CPageRenderer::ShowGlyph(const PDF::Content::ShownGlyph& glyph)
{
    const PDF::Content::TextState& text = GetState().text;
    // Type 3 glyphs draw themselves.
    if (text.mode == 3 || glyph.font.GetFontType() == FontType::Type3) return;
    const GlyphOutline outline = outlines_.Get(glyph.font, glyph.code, glyph.width);
    if (!outline.geometry) {
        result_code_ |= RenderFailure::Text;
        return;
    }
    qv_matrix matrix = glyph.matrix;
    // A substitute that is upright where the font leans is slanted.
    if (!glyph.font.IsEmbedded() && glyph.font.GetStyle() & FontStyle::Italic)
        matrix = qv_matrix(1, 0, FontStyle::Slant, 1, 0, 0) * matrix;
    if (text.IsClip()) {
        has_text_clip_ = true;
        text_clip_.Append(*outline.geometry, matrix * GetState().matrix);
    }
    if (outline.geometry->IsEmpty() || IsBlendedAway()) return;
    target_.SetTransform(GetMatrix());
    if (text.IsFilled() && options_.Has(PDFRenderFlag::OutlineText)) {
        const Drawing::BrushPtr brush = Drawing::Brush::CreateSolid(options_.outline_color);
        target_.FillGlyph(outline.id, *outline.geometry, matrix, *brush);
    } else if (text.IsFilled()) {
        const ColorState& color = GetState().fill_color;
        const bool is_simple = !color.pattern && GetState().blend_mode == -1 && !GetState().soft_mask;
        if (is_simple) {
            if (target_.KeepsText()) {
                std::u16string said;
                glyph.font.GetEncoding().GetUnicode(glyph.code, said, true);
                target_.NameGlyph(outline.id, said);
            }
            if (const Drawing::BrushPtr brush = MakePaintBrush(color, GetState().fill_alpha))
                target_.FillGlyph(outline.id, *outline.geometry, matrix, *brush);
        } else {
            FillShape(*outline.geometry->Transformed(matrix));
        }
    }
    if (text.IsStroked()) StrokeShape(*outline.geometry->Transformed(matrix));
}

void CPageRenderer::EndText()
{
    if (!has_text_clip_) return;
    has_text_clip_ = false;
    target_.SetTransform(matrix_);
    target_.PushClip(*std::exchange(text_clip_, {}).Finish());
    ++clips_.back();
}

// Pictures

void CPageRenderer::DrawInlineImage(const PDF::Content::Operator_BI& op, IDictionary* resources)
{
    DrawImage(*GetImageObject(op, service_, resources));
}

/// The unit square that a picture fills; along the axes it is widened to whole pixels, so that strips of one picture
/// meet.
static Drawing::GeometryPtr MakeImageSquare(const qv_matrix& device, bool snaps, qv_matrix& picture)
{
    const qv_rect unit(0, 0, 1, 1);
    picture = {};
    if (!snaps) return Drawing::Geometry::CreateRectangle(unit);
    const qv_rect whole = SnapRect(device, unit);
    picture = qv_matrix::Scaling(whole.width, whole.height) * qv_matrix::Translation(whole.x, whole.y);
    return Drawing::Geometry::CreateRectangle(whole);
}

static Drawing::BrushPtr MakeImageBrush(const ISmartPtr<Drawing::Bitmap>& bitmap, const qv_matrix& picture,
                                        double width, double height)
{
    const Drawing::PixelSize size = bitmap->GetSize();
    // Enlarged pixels stay sharp when they are large enough to be seen.
    const bool is_enlarged = width >= 4 * size.width && height >= 4 * size.height;
    const Drawing::BrushPtr brush =
        Drawing::Brush::CreateBitmap(bitmap, Drawing::Extend::Clamp, Drawing::Extend::Clamp,
                                     is_enlarged ? Drawing::Sampling::Nearest : Drawing::Sampling::Linear);
    brush->SetTransform(qv_matrix(1.0 / size.width, 0, 0, -1.0 / size.height, 0, 1) * picture);
    return brush;
}

void CPageRenderer::DrawImage(IStreamObject& image)
{
    if (!IsVisible() || IsBlendedAway() || !service_.IsLayerVisible(image.GetDictionary("OC"))) return;
    target_.SetTransform(GetMatrix());
    const qv_matrix device = target_.GetDeviceMatrix();
    if (!device.IsInvertible()) return;
    const qv_point size = device.GetScaleFactors();
    ImageRaster raster;
    try {
        raster = DecodeImage(image, service_, size.x, size.y);
    } catch (const CException& error) {
        if (error.GetCode() == Error::OutOfMemory) throw;
        Log::WriteLine(1, "PDFRender image draw fail");
        result_code_ |= RenderFailure::Image;
        return;
    }
    qv_matrix picture;
    const Drawing::GeometryPtr square = MakeImageSquare(device, SnapsToPixels(), picture);
    const Drawing::BrushPtr mask = raster.mask ? MakeImageBrush(raster.mask, picture, size.x, size.y) : nullptr;
    if (!raster.colors) return DrawStencil(*square, *mask);
    const Drawing::BrushPtr colors = MakeImageBrush(raster.colors, picture, size.x, size.y);
    colors->SetOpacity(GetState().fill_alpha);
    PaintImage(*square, *colors, mask.Get());
}

void CPageRenderer::PaintImage(const Drawing::Geometry& square, const Drawing::Brush& colors,
                               const Drawing::Brush* alpha)
{
    const CObjectLayer layer(*this, square.GetBounds());
    target_.FillGeometry(square, colors, alpha);
}

void CPageRenderer::DrawStencil(const Drawing::Geometry& square, const Drawing::Brush& stencil)
{
    if (const Drawing::BrushPtr brush = MakePaintBrush(GetState().fill_color, GetState().fill_alpha))
        PaintImage(square, *brush, &stencil);
}

// Forms

/// Blending inside an isolated group sees only the group.
static bool IsIsolatedGroup(IDictionary* group)
{
    const IBoolean* isolated = group ? group->GetBoolean("I") : nullptr;
    return isolated && isolated->GetValue();
}

bool CPageRenderer::BeginForm(IStreamObject& form)
{
    if (!IsVisible() || !service_.IsLayerVisible(form.GetDictionary("OC"))) return false;
    target_.SetTransform(GetMatrix());
    IArray* box = form.GetArray("BBox");
    const qv_rect bounds = ArrayToRect(box);
    IDictionary* group = form.GetDictionary("Group");
    GraphicsState& state = walker_.GetState();
    const bool is_plain = state.fill_alpha == 1 && state.blend_mode == -1 && !state.soft_mask;
    const bool needs_layer =
        group && (!is_plain || (IsIsolatedGroup(group) && CContentResources(form).UsesBlending()));
    if (needs_layer) {
        const Drawing::BrushPtr mask = state.soft_mask ? GetSoftMask() : nullptr;
        target_.GetState().blend = Drawing::BlendMode(state.blend_mode);
        qv_rect mapped = bounds;
        mapped.Transform(GetMatrix());
        target_.SetTransform({});
        target_.PushLayer(box ? &mapped : nullptr, state.fill_alpha, mask);
        target_.SetTransform(GetMatrix());
        // What the group as a whole gets, its parts don't get again.
        state.fill_alpha = state.stroke_alpha = 1;
        state.blend_mode = -1;
        state.soft_mask = nullptr;
    }
    form_layers_.push_back(needs_layer);
    pattern_bases_.push_back(GetMatrix());
    // Inside the layer, so that it ends before it.
    clips_.push_back(0);
    if (box) {
        // Frames are often drawn right on the edge.
        qv_rect visible = bounds;
        const double slack = 1.5 * target_.GetDeviceMatrix().GetInverse().GetMaxScale();
        visible.InflateXY(slack, slack);
        PushClip(*Drawing::Geometry::CreateRectangle(visible));
    }
    return true;
}

void CPageRenderer::EndForm(IStreamObject&)
{
    RestoreState();
    pattern_bases_.pop_back();
    if (form_layers_.back()) {
        target_.PopLayer();
        target_.GetState().blend = Drawing::BlendMode::Normal;
    }
    form_layers_.pop_back();
}

void CPageRenderer::BeginMarkedContent(std::string_view tag, IDictionary* properties)
{
    const bool hides = tag == "OC" && properties && !service_.IsLayerVisible(properties);
    marked_content_.push_back(hides);
    hidden_depth_ += hides;
}

void CPageRenderer::EndMarkedContent()
{
    if (marked_content_.empty()) return;
    hidden_depth_ -= marked_content_.back();
    marked_content_.pop_back();
}

} // namespace QV::Graphics
