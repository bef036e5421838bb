/*
 * Draws the borders, lines, rectangles and arcs of a form, fills first and lines over them. A
 * border is cut by its margins and filled, then its lines are shifted to one side of the edge or
 * left centred on it. Edges are drawn as one closed rectangle or as four single lines, and both
 * ways end in the same stroke. Nothing is kept between calls but the context and whether it
 * prints.
 */
#include "graphics/appearance/xfa/XFAShapes.h"

#include "graphics/shapes/ShapePens.h"

namespace QV::Graphics {

using namespace XFA;
using Drawing::Geometry;
using Drawing::GeometryBuilder;

namespace {

using Corners = std::array<qv_point, 4>;

/// Clockwise from the upper left one, so that each edge begins at the corner of its number.
Corners GetCorners(const qv_rect& rect)
{
    return {rect.GetOrigin(), qv_point(rect.GetMaxX(), rect.y), qv_point(rect.GetMaxX(), rect.GetMaxY()),
            qv_point(rect.x, rect.GetMaxY())};
}

/// The rectangle on which the lines are centred.
qv_rect MoveByHand(const Border& border, const qv_rect& rect)
{
    if (border.hand == Hand::Even) return rect;
    // Half a thickness for each side, clockwise from the top. Sides without an edge of their own
    // keep 0.5. With only the first edge given, it counts for all four.
    std::array<double, 4> halves{0.5, 0.5, 0.5, 0.5};
    if (border.edges[1])
        for (std::size_t side = 0; side < halves.size() && border.edges[side]; ++side)
            halves[side] = border.edges[side]->thickness / 2;
    else if (border.edges[0])
        halves.fill(border.edges[0]->thickness / 2);
    // Negative margins push the lines outwards, positive ones pull them in. With a thickness of 2
    // and the right hand, a rectangle of 100 by 50 becomes 98 by 48, so the outer rims of the
    // lines lie on the original one.
    const double sign = border.hand == Hand::Left ? -1 : 1;
    return Margins{sign * halves[3], sign * halves[0], sign * halves[1], sign * halves[2]}.Cut(rect);
}

Drawing::BrushPtr MakeFillBrush(const Fill& fill, const qv_rect& rect)
{
    const qv_point center = rect.GetCenter();
    const auto stops = [&]() -> std::vector<Drawing::GradientStop> {
        return {{0, ToDrawingColor(fill.color)}, {1, ToDrawingColor(fill.end_color)}};
    };
    // The circle reaches the corners: its radius is half the diagonal, 25 for a rectangle of 30 by
    // 40.
    if (fill.kind == FillKind::Radial)
        return Drawing::Brush::CreateRadial(center, 0, center, std::hypot(rect.width, rect.height) / 2, stops(),
                                            Drawing::Extend::Clamp);
    // Every kind but radial and linear is drawn plainly in the first colour.
    if (fill.kind != FillKind::Linear) return Drawing::Brush::CreateSolid(ToDrawingColor(fill.color));
    const bool is_upright = fill.direction == GradientDirection::ToBottom || fill.direction == GradientDirection::ToTop;
    qv_point from = is_upright ? qv_point(center.x, rect.y) : qv_point(rect.x, center.y);
    qv_point to = is_upright ? qv_point(center.x, rect.GetMaxY()) : qv_point(rect.GetMaxX(), center.y);
    // The line was laid to the right or downwards. For the opposite directions its ends change
    // places, not the colours.
    if (fill.direction == GradientDirection::ToLeft || fill.direction == GradientDirection::ToTop) std::swap(from, to);
    return Drawing::Brush::CreateLinear(from, to, stops(), Drawing::Extend::Clamp);
}

} // namespace

void CXFAShapes::Stroke(const Geometry& shape, const std::optional<Edge>& edge) const
{
    const Edge line = edge.value_or(Edge());
    Drawing::StrokeStyle pen = MakePen(line.dash, line.cap, Drawing::Cap::Square, Drawing::Join::Miter);
    pen.end_cap = Drawing::Cap::Flat;
    context_.GetTarget().DrawGeometry(shape, *Drawing::Brush::CreateSolid(ToDrawingColor(line.color)), line.thickness,
                                      pen);
}

void CXFAShapes::DrawLine(const LineValue& line) const
{
    // A missing edge doesn't hide the line, it gives the default one. Only an edge that is there
    // and not visible does.
    if (line.edge && line.edge->presence != Presence::Visible) return;
    GeometryBuilder builder;
    builder.MoveTo(line.from.x, line.from.y, false);
    builder.LineTo(line.to.x, line.to.y);
    Stroke(*builder.Finish(), line.edge);
}

void CXFAShapes::DrawEdges(const Edges& edges, const qv_rect& rect) const
{
    // The second edge decides: with it each side has its own, and the last one runs from the lower
    // left corner back to the first. Without it the first edge serves for a closed rectangle,
    // whose corners are joined.
    if (edges[1]) {
        const Corners corners = GetCorners(rect);
        for (std::size_t side = 0; side < corners.size(); ++side)
            DrawLine({corners[side], corners[(side + 1) % corners.size()], edges[side]});
        return;
    }
    if (!edges[0] || edges[0]->presence == Presence::Visible) Stroke(*Geometry::CreateRectangle(rect), edges[0]);
}

void CXFAShapes::FillRectangle(const Fill& fill, const qv_rect& rect) const
{
    Drawing::Target& target = context_.GetTarget();
    const Drawing::StateGuard state(target);
    // Whole pixels, the nearest ones: a line around it hides where it ends, and neighbours meet.
    target.GetState().is_aliased = target.GetDeviceMatrix().IsRightAngleRotation();
    target.FillGeometry(*Geometry::CreateRectangle(rect), *MakeFillBrush(fill, rect));
}

void CXFAShapes::DrawBorder(const std::optional<Border>& border, const qv_rect& rect) const
{
    if (!border || border->presence != Presence::Visible || (is_printing_ && !border->is_printable)) return;
    const qv_rect inner = border->margins.Cut(rect);
    if (border->fill) FillRectangle(*border->fill, inner);
    // Only the lines move with the hand. The fill ends at the margins.
    DrawEdges(border->edges, MoveByHand(*border, inner));
}

void CXFAShapes::DrawRectangle(const RectangleValue& shape, const qv_rect& rect) const
{
    if (shape.fill) FillRectangle(*shape.fill, rect);
    DrawEdges(shape.edges, rect);
}

void CXFAShapes::DrawArc(const ArcValue& arc, const qv_rect& rect) const
{
    Drawing::GeometryPtr shape;
    // A full turn has no ends, so it becomes an ellipse.
    if (arc.sweep < 360) {
        shape = MakeArc(rect, arc.start, arc.sweep);
    } else {
        qv_rect box = rect;
        const double side = std::min(rect.width, rect.height);
        // Leaves a centred square: 100 by 60 loses 20 on the left and right and nothing above and
        // below.
        if (arc.is_circular) box.Deflate((rect.width - side) / 2, (rect.height - side) / 2);
        shape = Geometry::CreateEllipse(box);
    }
    if (arc.fill) context_.GetTarget().FillGeometry(*shape, *MakeFillBrush(*arc.fill, rect));
    Stroke(*shape, arc.edge);
}

} // namespace QV::Graphics
