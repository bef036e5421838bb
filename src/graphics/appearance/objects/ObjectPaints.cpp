/*
 * Turns the pens and brushes of content objects into the stroke and colours of a graphics state.
 * Solid brushes are written straight into the colour, while gradients, patterns and images become
 * a CObjectPaint that takes the place of the colour space. Such a paint carries a matrix and,
 * depending on the brush, a shading, a drawing brush or a grid of cells with a function that draws
 * one. Pens and brushes are recognised by their address, so one that is altered after its first
 * use may go on with what was made of it before.
 */
#include "graphics/appearance/objects/ObjectPaints.h"

#include "content/paint/ImageTiles.h"
#include "graphics/appearance/objects/ObjectPictures.h"
#include "pdf/core/DOMService.h"

namespace QV::Graphics {

using namespace Content;
using PDF::ColorSpaceFamily;
using PDF::ColorSpacePtr;
using PDF::Content::ColorState;

void CObjectPaints::SetPen(GraphicsState& state, const CRichPen& pen)
{
    // Only the last pen is remembered, which spares the work for a run of objects that share it.
    if (&pen != last_pen_) {
        last_pen_ = &pen;
        last_stroke_ = MakeStrokeState(pen);
    }
    state.stroke = last_stroke_;
}

void CObjectPaints::SetBrush(GraphicsState& state, CBaseBrush& brush, bool stroking, const GraphicsState& around)
{
    // MakeTiling sets this lock for the cell of a pattern that takes its colour from outside;
    // brushes within the cell must not replace that colour.
    if (state.are_colors_locked) return;
    ColorState& color = stroking ? state.stroke_color : state.fill_color;
    // Solid colours aren't kept in paints_, because they can depend on the surrounding colour and
    // on the device spaces of the state, which differ from one use to the next.
    if (brush.GetInterface().GetKind() == BrushKind::Solid)
        return SetSolid(state, static_cast<const CSolidBrush&>(brush), color,
                        stroking ? around.stroke_color : around.fill_color);
    const auto [known, is_new] = paints_.try_emplace(&brush);
    if (is_new) known->second = MakePaint(state, brush, around);
    color = known->second;
}

/// Null for a number of components that no device has.
static ColorSpacePtr FindDeviceSpace(const PDF::Content::GraphicsState& state, std::size_t components)
{
    const ColorSpaceFamily family = components == 1   ? ColorSpaceFamily::DeviceGray
                                    : components == 3 ? ColorSpaceFamily::DeviceRGB
                                    : components == 4 ? ColorSpaceFamily::DeviceCMYK
                                                      : ColorSpaceFamily::Unknown;
    if (family == ColorSpaceFamily::Unknown) return nullptr;
    // Device spaces that the state brings along go before the general ones.
    return state.device_spaces ? state.device_spaces->Get(family) : PDF::GetDeviceColorSpace(family);
}

void CObjectPaints::SetSolid(GraphicsState& state, const CSolidBrush& brush, ColorState& color,
                             const ColorState& inherited) const
{
    const SOriginalColor* original = brush.GetOriginalColor();
    const CColorValue value = original ? original->components.Get() : brush.GetColor().ToComponents();
    const std::span<const float> components = value.GetFloats();
    // An original colour with neither components nor a pattern says nothing of its own, so the
    // surrounding colour holds.
    if (original && !original->pattern && components.empty()) {
        color = inherited;
        return;
    }
    PDF::IObject* source = original ? original->space : nullptr;
    // Without a space of its own the number of components decides: three values are taken as
    // DeviceRGB, four as DeviceCMYK.
    const ColorSpacePtr space = source ? painter_.GetService().GetColorSpace(ColorSpaceFamily::Unknown, source)
                                       : FindDeviceSpace(state, components.size());
    // Nothing has been written yet, so the colour stays as it was when no space is found.
    if (!space) return;
    state.intent = brush.GetRenderingIntent();
    color.space = space;
    color.source = source;
    color.pattern = nullptr;
    // The cap also bounds the copy below, however many components the brush has.
    color.count = std::uint32_t(std::min(components.size(), PDF::MostComponents));
    std::copy_n(components.begin(), color.count, color.components);
}

/// What stands in the place of a colour space.
static ColorState MakeColor(const ISmartPtr<CObjectPaint>& paint)
{
    ColorState color;
    color.space = paint;
    color.count = 0;
    return color;
}

ColorState CObjectPaints::PlacePattern(ColorState color, PDF::IDictionary& pattern, const qv_matrix& matrix)
{
    // Brushes that differ in their opacity alone share what is made of a pattern.
    ISmartPtr<CObjectPaint>& paint = placed_patterns_[&pattern];
    // Has to be read before the paint takes the place of the space further down. The components in
    // the colour stay, for patterns that are painted with them.
    const ColorSpacePtr alternate(color.space->GetAlternate());
    // There is one paint for each pattern dictionary. With another matrix or alternate space a new
    // one is made instead of changing the old, which colours handed out earlier may still hold.
    if (!paint || paint->matrix != matrix || paint->alternate != alternate) {
        paint = MakeRef<CObjectPaint>();
        paint->matrix = matrix;
        paint->alternate = alternate;
    }
    color.space = paint;
    color.pattern = &pattern;
    return color;
}

/// `make` gets the colours of a gradient that no file has.
template<class Brush, class MakeBrush>
ColorState CObjectPaints::MakeGradient(const Brush& brush, MakeBrush make)
{
    // What the file has goes first: a whole pattern, then a shading. Only without both are the
    // colour stops turned into a brush.
    if (PDF::IDictionary* pattern = PDF::AsDictionary(brush.GetSource().pattern))
        return PlacePattern({}, *pattern, brush.GetMatrix());
    const auto paint = MakeRef<CObjectPaint>();
    paint->matrix = brush.GetMatrix();
    paint->shading = PDF::AsDictionary(brush.GetSource().shading);
    const IColorStops* colors = brush.GetColorStops();
    // With fewer than two stops, and no shading, the paint is left with its matrix alone.
    if (!paint->shading && colors && colors->GetCount() >= 2) {
        std::vector<Drawing::GradientStop> stops;
        for (std::uint32_t index = 0; index < colors->GetCount(); ++index) {
            const CColorValue value = colors->GetColor(index).ToRGB();
            const std::span<const float> rgb = value.GetFloats();
            stops.push_back(
                {float(colors->GetOffset(index)), {rgb[0], rgb[1], rgb[2], float(colors->GetOpacity(index))}});
        }
        paint->brush = make(std::move(stops));
        paint->brush->SetExtends(brush.GetExtend(), brush.GetExtend());
    }
    return MakeColor(paint);
}

ColorState CObjectPaints::MakePaint(GraphicsState& state, CBaseBrush& brush, const GraphicsState& around)
{
    using Stops = std::vector<Drawing::GradientStop>;
    switch (brush.GetInterface().GetKind()) {
    case BrushKind::Solid: break;
    case BrushKind::LinearGradient: {
        const auto& linear = static_cast<const CLinearGradientBrush&>(brush);
        // The function runs before MakeGradient returns, if at all, so it can refer to the brush
        // and needn't copy it.
        return MakeGradient(linear, [&](Stops stops) {
            return Drawing::Brush::CreateLinear(linear.GetStartPoint(), linear.GetEndPoint(), std::move(stops),
                                                Drawing::Extend::Clamp);
        });
    }
    case BrushKind::RadialGradient: {
        const auto& radial = static_cast<const CRadialGradientBrush&>(brush);
        return MakeGradient(radial, [&](Stops stops) {
            const SCircle first = radial.GetFirstCircle(), second = radial.GetSecondCircle();
            return Drawing::Brush::CreateRadial(first.center, first.radius, second.center, second.radius,
                                                std::move(stops), Drawing::Extend::Clamp);
        });
    }
    case BrushKind::Image: return MakeTiling(static_cast<CImageBrush&>(brush));
    case BrushKind::Pattern: return MakeTiling(state, static_cast<CPatternBrush&>(brush), around);
    }
    // Solid brushes end here with an empty colour, but SetBrush deals with them before it asks for
    // a paint.
    return {};
}

ColorState CObjectPaints::MakeTiling(GraphicsState& state, CPatternBrush& brush, const GraphicsState& around)
{
    // The colour of a pattern that has none itself.
    ColorState color;
    const CSolidBrush* nested = brush.GetNestedBrush();
    if (nested) SetSolid(state, *nested, color, around.fill_color);
    // A copy may have lost the colour space that the pattern needs.
    if (nested && !nested->GetOriginalColor()) return color;
    const CRichContent* loaded = brush.GetState().content.Get();
    PDF::IDictionary* pattern = PDF::AsDictionary(brush.GetSource());
    // The dictionary stands for the pattern as long as its loaded content is unmodified. After a
    // change the cell has to be drawn from the content instead, as below.
    if (pattern && !(loaded && loaded->IsModified())) return PlacePattern(color, *pattern, brush.GetMatrix());

    const auto cell = QueryInterface<CRichContent>(brush.GetContent());
    const auto paint = MakeRef<CObjectPaint>();
    paint->matrix = brush.GetMatrix();
    if (!cell) return MakeColor(paint);
    GraphicsState initial;
    if (nested) {
        initial.fill_color = color;
        // The components belong to the space beneath that of the pattern, so the cell gets this
        // one where it exists.
        if (PDF::ICSTransformer* alternate = color.space->GetAlternate())
            initial.fill_color.space = ColorSpacePtr(alternate);
        // Fill and stroke start with the same colour, and the lock keeps SetBrush from changing
        // either inside the cell.
        initial.stroke_color = initial.fill_color;
        initial.are_colors_locked = true;
    }
    const bool repeats = brush.GetTileMode() != TileMode::None;
    const qv_size step = brush.GetTileSize();
    // Steps may be negative, and the grid gets their size alone: -20 becomes 20. Never stands in
    // both directions for a pattern that doesn't repeat.
    paint->cells = {{cell->GetBox(),
                     repeats ? std::fabs(step.width) : CellGrid::Never,
                     repeats ? std::fabs(step.height) : CellGrid::Never,
                     {}},
                    make_cell_(cell, initial)};
    return MakeColor(paint);
}

ColorState CObjectPaints::MakeTiling(CImageBrush& brush)
{
    const auto paint = MakeRef<CObjectPaint>();
    paint->matrix = brush.GetMatrix();
    const ObjectPicture picture{brush.GetSource(), brush.GetSharedBitmap()};
    const std::optional<SImageTiles> tiles = PlaceImageTiles(brush);
    if (!tiles) return MakeColor(paint);
    // The paint keeps this function beyond the call, so picture and tiles are copied into it. It
    // holds this object by pointer, which therefore has to live as long as the paint is drawn
    // with.
    const auto draw = [this, picture, tiles = *tiles](Drawing::Target& target, const qv_matrix& matrix) {
        painter_.DrawInside(target, [&] {
            // In the small picture of a cell whole pixels would be far too much.
            const std::uint32_t flags = &target == &painter_.GetTarget() ? 0 : PDFRenderFlag::NoSnapping;
            CContentPainter painter(target, painter_.GetService(), matrix, painter_.GetInnerOptions(flags));
            for (const qv_matrix& copy : tiles.copies) {
                GraphicsState state;
                state.matrix = copy;
                // Each copy has its own clip. Without saving and restoring, the clips would add
                // up, and copies that lie side by side would cut each other away.
                painter.SaveState();
                painter.Clip(state, *Drawing::Geometry::CreateRectangle(tiles.shown));
                PaintObjectPicture(painter, state, picture);
                painter.RestoreState();
            }
            painter_.TakeResult(painter);
        });
    };
    // The step is the size of the box itself, so repeated cells adjoin without a gap.
    const double step_x = tiles->repeats ? tiles->box.width : CellGrid::Never;
    const double step_y = tiles->repeats ? tiles->box.height : CellGrid::Never;
    paint->cells = {{tiles->box, step_x, step_y, {}}, draw};
    return MakeColor(paint);
}

} // namespace QV::Graphics
