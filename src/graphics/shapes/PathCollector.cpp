/*
 * Collects path pieces into a geometry builder and maps each point by the transformation in force
 * when it arrives. The current point, the figure's start and the last control point are kept
 * unmapped, because smooth curves and arcs are worked out from them and then go through CurveTo or
 * LineTo, which do the mapping. Finish hands out the shape with the latest fill rule.
 */
#include "graphics/shapes/PathCollector.h"

#include "base/Arcs.h"

namespace QV::Graphics {

Drawing::GeometryPtr CPathCollector::Finish()
{
    last_control_.reset();
    // The builder is swapped for a new one. The matrix, the rule and the current point stay as
    // they are.
    return std::exchange(builder_, {}).Finish(rule_);
}

void CPathCollector::BeginPath(bool even_odd)
{
    rule_ = even_odd ? Drawing::FillRule::EvenOdd : Drawing::FillRule::NonZero;
}

void CPathCollector::MoveTo(const qv_point& point)
{
    const qv_point mapped = point.Transformed(matrix_);
    builder_.MoveTo(mapped.x, mapped.y);
    start_ = current_ = point;
    last_control_.reset();
}

void CPathCollector::ClosePath()
{
    builder_.Close();
    // Pieces that follow without a move go on from the start of the closed figure.
    current_ = start_;
    last_control_.reset();
}

void CPathCollector::LineTo(std::span<const qv_point> points)
{
    for (const qv_point& point : points) {
        const qv_point mapped = point.Transformed(matrix_);
        builder_.LineTo(mapped.x, mapped.y);
        current_ = point;
    }
    last_control_.reset();
}

void CPathCollector::CurveTo(std::span<const qv_point> points)
{
    for (; points.size() >= 3; points = points.subspan(3)) {
        const qv_point first = points[0].Transformed(matrix_), second = points[1].Transformed(matrix_),
                       end = points[2].Transformed(matrix_);
        builder_.CubicTo(first.x, first.y, second.x, second.y, end.x, end.y);
        last_control_ = points[1];
        current_ = points[2];
    }
}

void CPathCollector::QuadTo(std::span<const qv_point> points)
{
    for (; points.size() >= 2; points = points.subspan(2)) {
        const qv_point control = points[0].Transformed(matrix_), end = points[1].Transformed(matrix_);
        builder_.QuadraticTo(control.x, control.y, end.x, end.y);
        current_ = points[1];
    }
    last_control_.reset();
}

void CPathCollector::SmoothCurveTo(std::span<const qv_point> points)
{
    for (; points.size() >= 2; points = points.subspan(2)) {
        // Mirrors the last control point at the current point, so the curves join without a kink:
        // (8, 3) at (10, 0) gives (12, -3).
        const qv_point control = last_control_ ? current_ + current_ - *last_control_ : current_;
        const qv_point curve[] = {control, points[0], points[1]};
        CurveTo(curve);
    }
}

void CPathCollector::ArcTo(const qv_point& radii, double rotation, const qv_point& end, bool is_large, bool is_positive)
{
    std::vector<qv_point> curves;
    EllipticalArcToBeziers({current_, end, radii, rotation, is_large, is_positive}, curves);
    // A single point is an arc that came back as a straight line; curves take three points each.
    if (curves.size() == 1)
        LineTo(curves);
    else
        CurveTo(curves);
    // CurveTo has set it, but a smooth curve after an arc must not mirror the arc's control point.
    last_control_.reset();
}

} // namespace QV::Graphics
