#include "base/Arcs.h"

#include "base/Matrix.h"

namespace QV::Graphics {

void CenterArcToBeziers(const qv_point& center, const qv_point& radii, double start, double sweep,
                        std::vector<qv_point>& curves)
{
    constexpr double negligible = 0.01, quarter = std::numbers::pi / 2, turn = 4 * quarter;
    if (!std::isfinite(sweep)) return;
    // More than once round looks like once round, and ends where the rest does.
    if (std::fabs(sweep) > turn) sweep = std::copysign(turn, sweep) + std::fmod(sweep, turn);
    // On a large circle a small angle is a long way.
    const double angle = std::fabs(sweep);
    if (angle <= negligible && angle * std::max(std::fabs(radii.x), std::fabs(radii.y)) <= negligible) return;
    // Even pieces, so that the last one ends where the arc does.
    const int pieces = std::max(int(std::ceil((angle - negligible) / quarter)), 1);
    const double step = sweep / pieces, handle = 4.0 / 3 * std::tan(step / 4);
    const auto put = [&](double x, double y) { curves.push_back({center.x + radii.x * x, center.y + radii.y * y}); };
    for (int piece = 0; piece < pieces; ++piece) {
        const double from = start + step * piece, to = from + step;
        put(std::cos(from) - handle * std::sin(from), std::sin(from) + handle * std::cos(from));
        put(std::cos(to) + handle * std::sin(to), std::sin(to) - handle * std::cos(to));
        put(std::cos(to), std::sin(to));
    }
}

/// From one direction to another, -π to π.
static double GetSignedVectorAngle(const qv_point& u, const qv_point& v)
{
    return std::atan2(u.x * v.y - u.y * v.x, u.x * v.x + u.y * v.y);
}

void EllipticalArcToBeziers(const EndpointArc& arc, std::vector<qv_point>& curves)
{
    if (arc.from == arc.to) return;
    qv_point radii = arc.radii.Abs();
    if (radii.x == 0 || radii.y == 0) {
        curves.push_back(arc.to);
        return;
    }
    // The ellipse as a unit circle around the middle of the chord, whose half is `half`.
    const qv_matrix turn = qv_matrix::Rotation(arc.rotation);
    const qv_point middle = (arc.from + arc.to) * 0.5;
    qv_point half = (arc.from - middle).Transformed(turn.GetInverse());
    half = {half.x / radii.x, half.y / radii.y};
    double square = GetDotProduct(half, half);
    if (square > 1) {
        const double growth = std::sqrt(square);
        radii = radii * growth;
        half = half * (1 / growth);
        square = 1;
    }
    const double distance = std::sqrt(std::max(1 / square - 1, 0.0)) * (arc.is_large == arc.is_positive ? -1 : 1);
    const qv_point center(distance * half.y, -distance * half.x);
    const qv_point from = half - center, to = qv_point() - half - center;
    double sweep = GetSignedVectorAngle(from, to);
    if (!arc.is_positive && sweep > 0) sweep -= 2 * std::numbers::pi;
    if (arc.is_positive && sweep < 0) sweep += 2 * std::numbers::pi;

    const std::size_t first = curves.size();
    CenterArcToBeziers({center.x * radii.x, center.y * radii.y}, radii, std::atan2(from.y, from.x), sweep, curves);
    const qv_matrix placed = turn * qv_matrix::Translation(middle.x, middle.y);
    placed.TransformPoints(curves.data() + first, curves.size() - first);
    if (curves.size() > first)
        curves.back() = arc.to;
    else
        curves.push_back(arc.to);
}

} // namespace QV::Graphics
