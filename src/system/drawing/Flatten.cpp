#include "system/drawing/Flatten.h"

namespace QV::Drawing {

static bool IsFinite(const qv_point& point)
{
    return std::isfinite(point.x) && std::isfinite(point.y);
}

/// Even steps: their number follows from how far the curve bends.
static void FlattenCubic(const qv_point& p0, const qv_point& p1, const qv_point& p2, const qv_point& p3,
                         double tolerance, LineSink& sink)
{
    const qv_point d1 = p0 - p1 - p1 + p2, d2 = p1 - p2 - p2 + p3;
    const double bend = std::max(d1.x * d1.x + d1.y * d1.y, d2.x * d2.x + d2.y * d2.y);
    const int steps = int(std::clamp(std::ceil(std::sqrt(std::sqrt(bend) * 0.75 / tolerance)), 1.0, 500.0));
    for (int step = 1; step < steps; ++step) {
        const double t = double(step) / steps, u = 1 - t;
        const double a = u * u * u, b = 3 * u * u * t, c = 3 * u * t * t, d = t * t * t;
        sink.AddLine({a * p0.x + b * p1.x + c * p2.x + d * p3.x, a * p0.y + b * p1.y + c * p2.y + d * p3.y});
    }
    sink.AddLine(p3);
}

static bool TurnsMore(const qv_point& from, const qv_point& to, double cosine)
{
    return from.x * to.x + from.y * to.y < cosine * from.GetLength() * to.GetLength();
}

/// Halves the curve until no piece turns by more than the angle of that cosine. Cusps turn however short they are.
static void FlattenTurning(const qv_point (&curve)[4], double tolerance, double cosine, int depth, LineSink& sink)
{
    const qv_point start = curve[1] - curve[0], middle = curve[2] - curve[1], end = curve[3] - curve[2];
    if (depth == 0 || (!TurnsMore(start, middle, cosine) && !TurnsMore(middle, end, cosine)))
        return FlattenCubic(curve[0], curve[1], curve[2], curve[3], tolerance, sink);
    qv_point first[4], second[4];
    SplitCubicBezier(curve, 0.5, first, second);
    FlattenTurning(first, tolerance, cosine, depth - 1, sink);
    FlattenTurning(second, tolerance, cosine, depth - 1, sink);
}

/// Programs write straight lines as curves whose control points lie on the ends, but for rounding. What direction that
/// leaves means nothing, though a wide pen would turn its ends by it.
static qv_point PutOnEnd(const qv_point& control, const qv_point& end, const qv_point& other_end)
{
    return (control - end).GetLength() < 0.001 * (other_end - end).GetLength() ? end : control;
}

void Flatten(const Geometry& geometry, const qv_matrix& matrix, double tolerance, LineSink& sink, double largest_turn)
{
    const bool watches_turns = largest_turn < std::numbers::pi;
    // Both bends of a piece count.
    const double cosine = std::cos(largest_turn / 2);
    const qv_matrix full = geometry.GetMatrix() * matrix;
    const PathData& path = geometry.GetPath();
    const auto map = [&](const qv_pointf& point) {
        return qv_point(full.a * point.x + full.c * point.y + full.e, full.b * point.x + full.d * point.y + full.f);
    };
    const qv_pointf* next = path.points.data();
    qv_point current;
    bool is_open = false;
    const auto end = [&](bool closed) {
        if (is_open) sink.EndFigure(closed);
        is_open = false;
    };
    for (const Verb verb : path.verbs) {
        switch (verb) {
        case Verb::MoveTo:
        case Verb::MoveToHollow:
            end(false);
            current = map(*next++);
            is_open = IsFinite(current);
            if (is_open) sink.BeginFigure(current, verb == Verb::MoveTo);
            break;
        case Verb::LineTo:
            current = map(*next++);
            if (!IsFinite(current)) end(false);
            if (is_open) sink.AddLine(current);
            break;
        case Verb::CubicTo: {
            const qv_point p1 = map(next[0]), p2 = map(next[1]), p3 = map(next[2]);
            next += 3;
            if (!IsFinite(p1) || !IsFinite(p2) || !IsFinite(p3)) end(false);
            if (is_open && watches_turns)
                FlattenTurning({current, PutOnEnd(p1, current, p3), PutOnEnd(p2, p3, current), p3}, tolerance, cosine,
                               16, sink);
            else if (is_open)
                FlattenCubic(current, p1, p2, p3, tolerance, sink);
            current = p3;
            break;
        }
        case Verb::Close: end(true); break;
        }
    }
    end(false);
}

} // namespace QV::Drawing
