#include "pdf/annots/building/Clouds.h"

#include "base/Arcs.h"
#include "pdf/annots/Limits.h"
#include "platform/graphics/GeometryFunctions.h"

namespace QV::PDF {

namespace {

/// From one bump to the next, in radii: they overlap a little.
constexpr double Pitch = 1.67;

double GetAngle(const qv_point& vector)
{
    return std::atan2(vector.y, vector.x);
}

/// Between -π and π.
double Normalize(double angle)
{
    return std::remainder(angle, 2 * std::numbers::pi);
}

/// Without the way back to the start, without corners that follow themselves, and clockwise.
std::vector<qv_point> CleanCorners(std::span<const qv_point> corners)
{
    std::vector<qv_point> clean;
    for (const qv_point& corner : corners)
        if (clean.empty() || (corner - clean.back()).GetLength() > GeometryTolerance) clean.push_back(corner);
    while (clean.size() > 1 && (clean.back() - clean.front()).GetLength() <= GeometryTolerance) clean.pop_back();
    double area = 0;
    for (std::size_t index = 0; index < clean.size(); ++index) {
        const qv_point &a = clean[index], &b = clean[(index + 1) % clean.size()];
        area += a.x * b.y - b.x * a.y;
    }
    if (area > 0) std::reverse(clean.begin(), clean.end());
    return clean;
}

/// The middle of each bump, evenly along each edge; nothing when there are too many.
std::vector<qv_point> PlaceBumps(const std::vector<qv_point>& corners, double radius)
{
    std::vector<qv_point> centers;
    for (std::size_t index = 0; index < corners.size(); ++index) {
        const qv_point& from = corners[index];
        const qv_point edge = corners[(index + 1) % corners.size()] - from;
        // A little more than one pitch is still one bump.
        const double count = std::max(std::ceil(edge.GetLength() / (Pitch * radius) - 0.1), 1.0);
        if (!(centers.size() + count <= Limits::CloudCircles)) return {};
        for (double bump = 0; bump < count; ++bump)
            centers.emplace_back(from.x + edge.x * bump / count, from.y + edge.y * bump / count);
    }
    return centers;
}

void AddPolygon(Graphics::IPathSaver& path, std::span<const qv_point> corners)
{
    if (corners.empty()) return;
    path.MoveTo(corners[0]);
    path.LineTo(corners.subspan(1));
    path.ClosePath();
}

} // namespace

void AddCloudOutline(Graphics::IPathSaver& path, std::span<const qv_point> corners, double radius)
{
    const std::vector<qv_point> clean = CleanCorners(corners);
    std::vector<qv_point> centers;
    if (radius > 0 && clean.size() > 1) centers = PlaceBumps(clean, radius);
    if (centers.empty()) return AddPolygon(path, corners);

    std::vector<qv_point> curves;
    const std::size_t count = centers.size();
    for (std::size_t index = 0; index < count; ++index) {
        const qv_point& center = centers[index];
        const qv_point before = center - centers[(index + count - 1) % count];
        const qv_point after = centers[(index + 1) % count] - center;
        // Both neighbours are met outside, which is on the left: this far from the direction to them.
        const double reach_before = std::acos(std::min(before.GetLength() / 2 / radius, 1.0));
        const double reach_after = std::acos(std::min(after.GetLength() / 2 / radius, 1.0));
        const double start = GetAngle(before) + std::numbers::pi - reach_before;
        // Clockwise, and in a dent the short way back.
        const double turn = Normalize(GetAngle(before) - GetAngle(after));
        const double sweep = -(std::numbers::pi - reach_before - reach_after + turn);
        if (index == 0) path.MoveTo({center.x + radius * std::cos(start), center.y + radius * std::sin(start)});
        Graphics::CenterArcToBeziers(center, {radius, radius}, start, sweep, curves);
    }
    path.CurveTo(curves);
    path.ClosePath();
}

std::vector<qv_point> GetCloudCorners(const qv_rect& ellipse, double radius)
{
    const double rx = ellipse.width / 2, ry = ellipse.height / 2;
    const double length = std::numbers::pi * (3 * (rx + ry) - std::sqrt((3 * rx + ry) * (rx + 3 * ry)));
    const double count = std::max(std::ceil(length / (Pitch * radius)), 3.0);
    if (!(radius > 0) || !(count <= Limits::CloudCircles)) return {};
    // Evenly along the line, not by angle: so the bumps of a flat ellipse are equally far apart as well.
    const auto get_point = [&](double angle) {
        return qv_point(ellipse.GetCenter().x + rx * std::cos(angle), ellipse.GetCenter().y - ry * std::sin(angle));
    };
    constexpr int fine_steps = 16;
    const int steps = int(count) * fine_steps;
    std::vector<double> reached{0};
    for (int step = 1; step <= steps; ++step) {
        const double angle = 2 * std::numbers::pi / steps;
        reached.push_back(reached.back() + (get_point(step * angle) - get_point((step - 1) * angle)).GetLength());
    }
    std::vector<qv_point> corners;
    for (int step = 0; step < steps; ++step)
        if (reached[step] >= reached.back() * double(corners.size()) / count)
            corners.push_back(get_point(2 * std::numbers::pi * step / steps));
    return corners;
}

} // namespace QV::PDF
