// Drawings that content shows again and again: cells of patterns, letters that are drawings, forms. Each stands in the
// package once.
#include "base/Unicode.h"
#include "pdf/content/interpreter/ContentBounds.h"
#include "pdf/content/interpreter/TextCodes.h"
#include "pdf/content/xoforms/ContentCache.h"
#include "pdf/content/xoforms/FormPatterns.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/objects/ValueConversions.h"
#include "xps/convert/ContentToMarkup.h"

namespace QV::XPS {

using namespace PDF;

namespace {

/// All that a look depends on, as bytes.
class CVisualKey {
public:
    explicit CVisualKey(const IDictionary& content) { Add(&content); }

    template<class T>
    CVisualKey& Add(const T& value)
    {
        static_assert(std::is_trivially_copyable_v<T>);
        key_.append(reinterpret_cast<const char*>(&value), sizeof value);
        return *this;
    }
    CVisualKey& AddColor(const PDF::Content::ColorState& color, RenderingIntent intent)
    {
        float rgb[3] = {};
        color.Convert(rgb, intent);
        return Add(rgb[0]).Add(rgb[1]).Add(rgb[2]);
    }
    CVisualKey& AddPen(const PDF::Content::StrokeState& pen)
    {
        Add(pen.width).Add(pen.cap).Add(pen.join).Add(pen.miter_limit).Add(pen.phase);
        if (pen.dashes)
            for (const float dash : *pen.dashes) Add(dash);
        return *this;
    }
    const std::string& Get() const { return key_; }

private:
    std::string key_;
};

/// Numbers in markup have a fixed precision, so that drawings are written about as large as they show. Powers of two
/// let uses in similar sizes share one.
double ChooseScale(const qv_matrix& matrix)
{
    const double scale = matrix.GetMaxScale();
    return scale > 0 && std::isfinite(scale) ? std::exp2(std::clamp(std::ceil(std::log2(scale)), -60.0, 60.0)) : 1;
}

} // namespace

const SMarkupVisual* CContentToMarkup::WriteVisual(const std::string& key, const SDrawing& drawing, SMarkupPaint& paint)
{
    const double scale = ChooseScale(drawing.matrix);
    CPartsFromPDF::SVisual& visual = parts_.GetVisual(key + std::to_string(std::ilogb(scale)));
    if (visual.key.empty()) FillVisual(visual, drawing, scale);
    if (!visual.is_usable) return nullptr;
    paint.visual = &visual;
    paint.visual_place = qv_matrix::Scaling(1 / scale, 1 / scale) * drawing.matrix;
    return &visual;
}

void CContentToMarkup::FillVisual(CPartsFromPDF::SVisual& visual, const SDrawing& drawing, double scale)
{
    CResources& resources = parts_.GetResources();
    visual.key = resources.MakeUniqueKey(u"qv");
    if (parts_.visual_depth >= Limits::NestedVisuals || PDF::Content::CContentWalker::IsEntered(drawing.content))
        return;
    const CDepthGuard guard(parts_.visual_depth, std::uint32_t(Limits::NestedVisuals));
    GraphicsState initial = drawing.initial;
    initial.matrix = qv_matrix::Scaling(scale, scale);
    initial.soft_mask = nullptr;
    initial.blend_mode = -1;
    qv_rect tile = drawing.box;
    if (drawing.step) tile.width = drawing.step->width, tile.height = drawing.step->height;
    tile.Transform(initial.matrix);
    visual.box = drawing.box;
    visual.box.Transform(initial.matrix);

    XML::Node& brush = resources.SetSharedResource(visual.key, SharedResource::Visual);
    XML::Node& dictionary = *brush.GetParent();
    try {
        for (const std::u16string_view box : {u"Viewbox", u"Viewport"}) {
            brush.SetAttribute(box, FormatRect(tile));
            brush.SetAttribute(std::u16string(box) + u"Units", u"Absolute");
        }
        brush.SetAttribute(u"TileMode", drawing.step ? u"Tile" : u"None");
        XML::Node& canvas = *brush.AddChild(u"VisualBrush.Visual")->AddChild(u"Canvas");
        const std::string folder(GetFolder(ToUtf8(resources.GetSharedDictionaryName())));
        CMarkupWriter markup({canvas, folder, tile, resources});
        // The brush cuts where it repeats.
        markup.Clip(Drawing::Geometry::CreateRectangle(visual.box));
        CContentToMarkup content(parts_, markup, initial);
        content.Run(PDF::Content::GetSharedContent(drawing.content, drawing.resources), drawing.resources,
                    &drawing.content);
        markup.Finish();
        visual.parts = markup.GetParts();
        visual.is_usable =
            content.GetMissedAreas().empty() && canvas.GetFirstChild() && (drawing.may_have_text || !markup.HasText());
    } catch (...) {
        resources.RemoveSharedResource(visual.key);
        throw;
    }
    if (!visual.is_usable) return resources.RemoveSharedResource(visual.key);
    // Entries refer to earlier ones alone.
    if (dictionary.GetLastChild() != &brush) dictionary.MoveAfter(dictionary.GetLastChild(), brush);
    visual.key = resources.MergeSharedResource(visual.key);
}

// Patterns

CContentToMarkup::PaintKind CContentToMarkup::MakeTiles(IStreamObject& pattern, const ColorState& color,
                                                        SMarkupPaint& paint)
{
    const qv_rect box = ArrayToRect(pattern.GetArray("BBox"));
    const qv_size step(std::fabs(pattern.GetNumber("XStep", 0)), std::fabs(pattern.GetNumber("YStep", 0)));
    const qv_matrix matrix = ArrayToMatrix(pattern.GetArray("Matrix")) * pattern_bases_.back();
    if (const auto shading = FindClearShading(pattern))
        if (const PaintKind kind = MakeGradient(*shading->colors, matrix, false, paint, shading->opacity);
            kind == PaintKind::Markup)
            return kind;
    if (box.IsEmpty() || !(step.width > 0 && step.height > 0) || !matrix.IsInvertible()) return PaintKind::Nothing;
    // Cells that reach into each other.
    constexpr double overlap = 0.98;
    if (step.width < box.width * overlap || step.height < box.height * overlap) return PaintKind::Picture;
    // The next cell lies nowhere that anybody could look at, and readers would make room for all up to there.
    constexpr double far = 1e7;
    const bool repeats = std::max(step.width, step.height) <= far;
    SDrawing drawing{
        pattern, pattern.GetDictionary("Resources"), {}, box, repeats ? std::optional(step) : std::nullopt};
    drawing.matrix = matrix;
    drawing.initial.device_spaces = walker_.GetState().device_spaces;
    CVisualKey key(pattern);
    if (pattern.GetNumber("PaintType", 1) == 2 && color.space && color.space->GetAlternate()) {
        drawing.initial.fill_color = color;
        drawing.initial.fill_color.space = ColorSpacePtr(color.space->GetAlternate());
        drawing.initial.fill_color.pattern = nullptr;
        drawing.initial.stroke_color = drawing.initial.fill_color;
        drawing.initial.are_colors_locked = true;
        key.AddColor(drawing.initial.fill_color, walker_.GetState().intent);
    }
    return WriteVisual(key.Get(), drawing, paint) ? PaintKind::Markup : PaintKind::Picture;
}

// Letters

void CContentToMarkup::DrawGlyph(const PDF::Content::ShownGlyph& glyph)
{
    IStreamObject* procedure = PDF::Content::GetGlyphProcedure(glyph.font, glyph.code);
    IDocObject* wrapper = QueryInterface<IDocObject>(&glyph.font);
    if (!procedure || !wrapper) return;
    IDictionary& font = wrapper->GetObject();
    IDictionary* resources = font.GetDictionary("Resources");
    if (!resources) resources = walker_.GetResources();
    const GraphicsState& state = walker_.GetState();
    SDrawing drawing{*procedure, resources, state, {}};
    drawing.matrix = PDF::Content::GetGlyphUnits(font) * glyph.matrix * GetMatrix();
    drawing.initial.text = {};
    drawing.initial.is_in_glyph = true;
    drawing.initial.fill_alpha = drawing.initial.stroke_alpha = 1;
    if (!drawing.matrix.IsInvertible()) return;
    const std::string key =
        CVisualKey(*procedure).Add(&font).AddColor(state.fill_color, state.intent).AddPen(state.stroke).Get();
    const auto [box, is_new] = glyph_boxes_.try_emplace(procedure);
    if (is_new) {
        // The box that the glyph states is often wrong.
        constexpr double far = 1e6;
        const auto found = PDF::Content::FindContentBounds(PDF::Content::GetSharedContent(*procedure, resources),
                                                           *procedure, resources, {-far, -far, 2 * far, 2 * far});
        box->second = found.value_or(qv_rect());
        box->second.InflateXY(box->second.width * 0.02, box->second.height * 0.02);
    }
    drawing.box = box->second;
    if (drawing.box.IsEmpty()) return;
    qv_rect bounds = drawing.box;
    bounds.Transform(drawing.matrix * GetMatrix().GetInverse());
    if (IsBlended()) return Miss(bounds);
    SetMask(bounds);
    SMarkupPaint paint;
    paint.color.alpha = state.fill_alpha;
    if (WriteVisual(key, drawing, paint))
        markup_.AddVisual(paint);
    else
        Miss(bounds);
}

// Forms

bool CContentToMarkup::ShowKnownForm(IStreamObject& form, bool is_group)
{
    const GraphicsState& state = walker_.GetState();
    if (IsBlended() || state.fill_color.pattern || state.stroke_color.pattern || !GetMatrix().IsInvertible())
        return false;
    CVisualKey key(form);
    key.AddColor(state.fill_color, state.intent).AddColor(state.stroke_color, state.intent).AddPen(state.stroke);
    if (!is_group) key.Add(state.fill_alpha).Add(state.stroke_alpha);
    // Most forms show once.
    if (parts_.GetVisual(key.Get()).uses++ == 0) return false;
    IDictionary* resources = form.GetDictionary("Resources");
    if (!resources) resources = walker_.GetResources();
    SDrawing drawing{form, resources, state, ArrayToRect(form.GetArray("BBox"))};
    drawing.matrix = GetMatrix();
    // It could not be found in a brush.
    drawing.may_have_text = false;
    if (is_group) drawing.initial.fill_alpha = drawing.initial.stroke_alpha = 1;
    if (drawing.box.IsEmpty()) return false;
    SMarkupPaint paint;
    paint.color.alpha = is_group ? state.fill_alpha : 1;
    if (!WriteVisual(key.Get(), drawing, paint)) return false;
    SetMask(drawing.box);
    markup_.AddVisual(paint);
    return true;
}

} // namespace QV::XPS
