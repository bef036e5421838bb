/*
 * Flattens a line into points with their distance from the start, so that a place on it and its
 * direction can be found by distance alone. The constructor fills points_ through the sink
 * methods; Find then searches them.
 */
#include "import/vector/svg/LineWalk.h"

namespace QV::SVG {

CLineWalk::CLineWalk(const Drawing::Geometry& line)
{
    const qv_rect box = line.GetBounds();
    // Finer than letters can show.
    Drawing::Flatten(line, {}, std::max(box.width, box.height) / 10'000, *this);
}

void CLineWalk::BeginFigure(const qv_point& start, bool)
{
    start_ = start;
    points_.push_back({start, GetLength()});
}

void CLineWalk::AddLine(const qv_point& end)
{
    if (const double length = (end - points_.back().point).GetLength(); length > 0)
        points_.push_back({end, GetLength() + length});
}

void CLineWalk::EndFigure(bool closed)
{
    if (closed) AddLine(start_);
}

std::optional<CLineWalk::SPlace> CLineWalk::Find(double distance) const
{
    if (!(distance >= 0 && distance <= GetLength()) || points_.size() < 2) return {};
    // With points at 0, 10, 10 and 25, distance 15 ends at 25 and starts from the second 10, a
    // third of the way. Skipping equal distances keeps the divisor above zero.
    auto end = std::ranges::lower_bound(points_, distance, {}, &SPoint::distance);
    while (end != points_.end() && (end == points_.begin() || end->distance == (end - 1)->distance)) ++end;
    if (end == points_.end()) return {};
    const SPoint& from = *(end - 1);
    const qv_point line = end->point - from.point;
    return SPlace{from.point + line * ((distance - from.distance) / (end->distance - from.distance)),
                  std::atan2(line.y, line.x) * 180 / std::numbers::pi};
}

} // namespace QV::SVG
