// The shapes of the drawing context.
#include "graphics/contexts/DrawingContext.h"
#include "graphics/shapes/PathHelper.h"
#include "graphics/shapes/ShapePens.h"
#include "platform/graphics/GeometryFunctions.h"

namespace QV::Graphics {

using Drawing::Geometry;
using Drawing::GeometryBuilder;
using Drawing::GeometryPtr;

// The dash lists alternate between dash and gap. A dash of length 0 consists of its caps alone, so
// the dots show through `dash_cap`, and a flat one would leave nothing of them.
Drawing::StrokeStyle MakePen(DashCode dash, Drawing::Cap cap, Drawing::Cap dash_cap, Drawing::Join join)
{
    Drawing::StrokeStyle style;
    style.start_cap = style.end_cap = cap;
    style.dash_cap = dash_cap;
    style.join = join;
    switch (dash) {
    case DashCode::Dash: style.dashes = {2, 2}; break;
    case DashCode::Dot: style.dashes = {0, 2}; break;
    case DashCode::DashDot: style.dashes = {2, 2, 0, 2}; break;
    case DashCode::DashDotDot: style.dashes = {2, 2, 0, 2, 0, 2}; break;
    // Other codes leave the list empty, which gives an unbroken line.
    default: break;
    }
    return style;
}

// Angles are in degrees and run counterclockwise on a y axis that points down, hence the minus
// sign. In a rectangle of 100 by 50 at the origin, 0 is the point (100, 25) and 90 is (50, 0).
GeometryPtr MakeArc(const qv_rect& rect, double start, double sweep)
{
    const qv_point center = rect.GetCenter(), radii(rect.width / 2, rect.height / 2);
    const auto at = [&](double degrees) {
        const double angle = -degrees * std::numbers::pi / 180;
        return qv_point(center.x + radii.x * std::cos(angle), center.y + radii.y * std::sin(angle));
    };
    const qv_point from = at(start), to = at(start + sweep);
    GeometryBuilder builder;
    builder.MoveTo(from.x, from.y);
    // Two ends and two radii fit several arcs, so the flags choose one: the long way round for a
    // sweep such as 270, and clockwise for a negative sweep.
    builder.ArcTo(to, radii, 0, std::fabs(sweep) > 180, sweep < 0);
    return builder.Finish();
}

namespace {

/// Shapes decide themselves how smooth they are.
class EdgeGuard : private Drawing::StateGuard {
public:
    // The base is constructed first, so it meets the state as it was before the smoothing is
    // changed.
    EdgeGuard(Drawing::Target& target, bool aliased) : StateGuard(target) { target.GetState().is_aliased = aliased; }
};

/// Solid lines end flat, all others square.
Drawing::StrokeStyle MakeSquarePen(DashCode dash, Drawing::Join join = Drawing::Join::Miter)
{
    // Solid lines get the default style, so `join` counts for dashed ones alone.
    if (dash == DashCode::Solid) return {};
    return MakePen(dash, Drawing::Cap::Square, Drawing::Cap::Square, join);
}

Drawing::StrokeStyle MakeRoundPen(DashCode dash)
{
    return MakePen(dash, Drawing::Cap::Round, Drawing::Cap::Round, Drawing::Join::Round);
}

double GetPixelWidth(const Drawing::Target& target)
{
    // The width that covers one device pixel: 0.5 at a scale of 2. A matrix that flattens
    // everything gives 0 instead of a division by zero.
    const double scale = target.GetDeviceMatrix().GetMaxScale();
    return scale > 0 ? 1 / scale : 0;
}

void Paint(Drawing::Target& target, const Geometry& shape, const ShapeStyle& style, double width,
           const Drawing::StrokeStyle& pen)
{
    // `width` and `pen` are ignored for fills, so callers may pass them without asking which kind
    // of shape it is.
    const Drawing::BrushPtr brush = Drawing::Brush::CreateSolid(ToDrawingColor(style.color, style.opacity));
    if (style.strokes)
        target.DrawGeometry(shape, *brush, width, pen);
    else
        target.FillGeometry(shape, *brush);
}

/// Moves the edges to the middle of pixels, where lines of a pixel cover exactly one.
qv_rect SnapToPixels(const Drawing::Target& target, qv_rect rect)
{
    const qv_matrix device = target.GetDeviceMatrix();
    // Edges must stay parallel to the pixel rows for this to make sense, and the way back needs an
    // inverse. Otherwise the rectangle is returned unchanged.
    if (!device.IsInvertible() || !device.IsRightAngleRotation()) return rect;
    rect.Transform(device);
    const auto snap = [](double value) { return std::floor(value) + 0.5; };
    // Each corner is snapped by itself, not the origin and the size, so that opposite edges both
    // hit the middle of a pixel. Edges at 10.2 and 30.7 come to 10.5 and 30.5, and the width
    // changes from 20.5 to 20.
    const qv_point corner(snap(rect.x), snap(rect.y)), opposite(snap(rect.GetMaxX()), snap(rect.GetMaxY()));
    rect = qv_rect(corner, opposite);
    rect.Transform(device.GetInverse());
    return rect;
}

} // namespace

void IDrawingContextEx::DrawLine(const qv_point& from, const qv_point& to, const ShapeStyle& style)
{
    GeometryBuilder builder;
    builder.MoveTo(from.x, from.y, false);
    builder.LineTo(to.x, to.y);
    // A line has no area to fill, so a copy of the style is made to stroke whatever the caller
    // asked for.
    ShapeStyle line = style;
    line.strokes = true;
    Paint(GetTarget(), *builder.Finish(), line, style.width, MakeSquarePen(style.dash));
}

void IDrawingContextEx::DrawRectangle(const qv_rect& rect, const ShapeStyle& style, bool snap)
{
    // An outline of width 0 is left out, while -1 further down asks for one device pixel.
    // DrawRoundedRectangle treats 0 differently.
    if (style.strokes && style.width == 0) return;
    Drawing::Target& target = GetTarget();
    const bool is_upright = target.GetDeviceMatrix().IsRightAngleRotation();
    // Hard edges suit lines that lie on whole pixels. Under a slanted matrix SnapToPixels does
    // nothing, so the edges stay smooth.
    const EdgeGuard guard(target, snap && is_upright);
    const qv_rect shown = snap ? SnapToPixels(target, rect) : rect;
    Paint(target, *Geometry::CreateRectangle(shown), style, style.width == -1 ? GetPixelWidth(target) : style.width,
          MakeSquarePen(style.dash));
}

void IDrawingContextEx::DrawFrame(const qv_rect& outer, const qv_rect& inner, const ShapeStyle& style)
{
    // Under the even-odd rule a point inside both rectangles is crossed twice and counts as
    // outside, whichever way they run. That leaves the band between them. Of the style, just
    // colour and opacity are used.
    GeometryBuilder builder;
    builder.AddRectangle(outer);
    builder.AddRectangle(inner);
    GetTarget().FillGeometry(*builder.Finish(Drawing::FillRule::EvenOdd),
                             *Drawing::Brush::CreateSolid(ToDrawingColor(style.color, style.opacity)));
}

void IDrawingContextEx::DrawRoundedRectangle(const qv_rect& rect, const qv_point& radii, const ShapeStyle& style)
{
    // Each radius is limited to half the side, so that neighbouring corners meet but don't
    // overlap: 20 becomes 15 when the width is 30. The sign of a radius doesn't matter.
    const double rx = std::min(std::fabs(radii.x), rect.width / 2), ry = std::min(std::fabs(radii.y), rect.height / 2);
    const double left = rect.x, top = rect.y, right = rect.GetMaxX(), bottom = rect.GetMaxY();
    GeometryBuilder builder;
    const auto corner = [&](double x, double y) { builder.ArcTo({x, y}, {rx, ry}, 0, false, true); };
    // The outline runs clockwise from the end of the top left corner. Each arc starts where the
    // line before it stopped, so these steps can't be reordered.
    builder.MoveTo(left + rx, top);
    builder.LineTo(right - rx, top);
    corner(right, top + ry);
    builder.LineTo(right, bottom - ry);
    corner(right - rx, bottom);
    builder.LineTo(left + rx, bottom);
    corner(left, bottom - ry);
    builder.LineTo(left, top + ry);
    corner(left + rx, top);
    builder.Close();
    const EdgeGuard guard(GetTarget(), false);
    // Here a width of 0 means one device pixel, not a missing outline.
    Paint(GetTarget(), *builder.Finish(), style, style.width == 0 ? GetPixelWidth(GetTarget()) : style.width,
          MakeSquarePen(style.dash));
}

void IDrawingContextEx::DrawEllipse(const qv_point& center, const qv_point& radii, const ShapeStyle& style)
{
    // A vertical radius of 0 means a circle: radii of (10, 0) give a shape of 20 by 20.
    const double height = radii.y == 0 ? radii.x : radii.y;
    const EdgeGuard guard(GetTarget(), false);
    Paint(GetTarget(), *Geometry::CreateEllipse({center.x - radii.x, center.y - height, 2 * radii.x, 2 * height}),
          style, style.width, MakeSquarePen(style.dash));
}

void IDrawingContextEx::DrawArc(const qv_point& from, const qv_point& to, bool clockwise, const ShapeStyle& style)
{
    GeometryBuilder builder;
    builder.MoveTo(from.x, from.y, false);
    // The distances between the ends along both axes serve as radii, which makes a quarter of an
    // ellipse. From (0, 0) to (30, 20) they are 30 and 20.
    builder.ArcTo(to, (from - to).Abs(), 0, false, clockwise);
    const EdgeGuard guard(GetTarget(), false);
    ShapeStyle line = style;
    line.strokes = true;
    Paint(GetTarget(), *builder.Finish(), line, style.width, MakeSquarePen(style.dash, Drawing::Join::Round));
}

void IDrawingContextEx::DrawPie(const qv_rect& rect, double start, double sweep, const CColorValue* fill,
                                const ShapeStyle& stroke)
{
    // The shape is the arc alone, without sides to the centre, so the fill covers what lies
    // between the arc and its chord.
    const GeometryPtr arc = MakeArc(rect, start, sweep);
    const EdgeGuard guard(GetTarget(), false);
    // Filled first so that the stroke lies on top. A null `fill` leaves the inside empty, and a
    // stroke width of 0 leaves out the line.
    if (fill) GetTarget().FillGeometry(*arc, *Drawing::Brush::CreateSolid(ToDrawingColor(*fill)));
    if (stroke.width == 0) return;
    ShapeStyle line = stroke;
    line.strokes = true;
    Paint(GetTarget(), *arc, line, stroke.width, MakeRoundPen(DashCode::Solid));
}

void IDrawingContextEx::DrawPolyline(std::span<const qv_point> points, const qv_matrix& matrix, bool closed,
                                     const ShapeStyle& style)
{
    if (points.empty()) return;
    GeometryBuilder builder;
    for (const qv_point& point : points) {
        // The points are mapped here instead of changing the target's matrix, so `matrix` moves
        // and scales the outline but not the width of the line.
        const qv_point mapped = point.Transformed(matrix);
        if (builder.IsEmpty())
            builder.MoveTo(mapped.x, mapped.y, !style.strokes);
        else
            builder.LineTo(mapped.x, mapped.y);
    }
    if (closed) builder.Close();
    // Lines are drawn smooth. Fills keep the setting that the target already has.
    const EdgeGuard guard(GetTarget(), !style.strokes && GetTarget().GetState().is_aliased);
    Paint(GetTarget(), *builder.Finish(Drawing::FillRule::EvenOdd), style, style.width, MakeRoundPen(style.dash));
}

void IDrawingContextEx::DrawRegion(const IRegion& region, const qv_matrix& matrix, RegionMode mode, double growth,
                                   const ShapeStyle& style)
{
    if (region.GetCount() == 0) return;
    // The quads form one shape, so a see-through colour isn't laid on twice where they overlap.
    const PathHelperPtr path = CreatePathHelper();
    for (qv_quad quad : region.GetQuads()) path->AddQuad(quad.Transform(matrix));
    path->EndPath(true);
    GeometryPtr shape = path->GetGeometry();
    // The widened outline is a band along the edge. Joined with the area, it pushes the border
    // outwards without leaving a gap inside.
    if (growth > 0) shape = Drawing::Combine(*shape, *Drawing::Widen(*shape, growth), Drawing::CombineMode::Union);
    ShapeStyle area = style;
    area.strokes = mode == RegionMode::Outline;
    // Lets the content underneath show through: an opacity of 0.5 becomes 0.2.
    if (mode == RegionMode::Highlight) area.opacity *= 0.4;
    const EdgeGuard guard(GetTarget(), area.strokes || GetTarget().GetState().is_aliased);
    // The outline has a fixed width of 1; `style.width` isn't used for regions.
    Paint(GetTarget(), *shape, area, 1,
          MakePen(DashCode::Dash, Drawing::Cap::Flat, Drawing::Cap::Round, Drawing::Join::Miter));
}

static void PaintHelper(Drawing::Target& target, IPathHelper& helper, const IDrawingContextEx::PathSource& path,
                        const qv_matrix& matrix, const ShapeStyle& style)
{
    if (!path) ThrowError(Error::InvalidParam);
    path(helper);
    // A source may end the path itself and so choose the fill rule. If it didn't, the path is
    // ended here with the non-zero rule.
    if (!helper.GetGeometry()) helper.EndPath(true);
    // The finished shape is transformed, not the target, so the line width isn't scaled by
    // `matrix`.
    Paint(target, *helper.GetGeometry()->Transformed(matrix), style, style.width,
          MakePen(style.dash, Drawing::Cap::Flat, Drawing::Cap::Round, Drawing::Join::Miter));
}

void IDrawingContextEx::PaintPath(const PathSource& path, const qv_matrix& matrix, const ShapeStyle& style)
{
    PaintHelper(GetTarget(), *CreatePathHelper(), path, matrix, style);
}

void IDrawingContextEx::StrokePath(const PathSource& path, const qv_matrix& matrix, const ShapeStyle& style)
{
    ShapeStyle line = style;
    line.strokes = true;
    // The helper snaps points before PaintHelper applies `matrix`, so it needs the whole way to
    // the pixels: first `matrix`, then the target's own.
    const qv_matrix device = matrix * GetTarget().GetDeviceMatrix();
    PaintHelper(GetTarget(), *CreatePathHelper(&device), path, matrix, line);
}

} // namespace QV::Graphics
