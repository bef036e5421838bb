#include "graphics/appearance/controls/CaretLine.h"

namespace QV::Controls {

using Text::Layout;

/// Places are worked out anew in other units, and must be found again.
constexpr double Tolerance = 1e-6;

const Layout::Cell* CaretLine::FindCellAt(std::uint32_t position) const
{
    const auto next = std::ranges::upper_bound(cells, position, {}, &Layout::Cell::first);
    if (next == cells.begin()) return nullptr;
    const Layout::Cell& cell = next[-1];
    return position < cell.first + cell.length ? &cell : nullptr;
}

const Layout::Cell* CaretLine::FindCellBefore(std::uint32_t position) const
{
    const auto next = std::ranges::lower_bound(cells, position, {}, &Layout::Cell::first);
    return next == cells.begin() ? nullptr : &next[-1];
}

std::pair<double, double> CaretLine::GetExtent() const
{
    double left = INFINITY, right = -INFINITY;
    for (const Layout::Cell& cell : cells) {
        left = std::min(left, cell.box.x);
        right = std::max(right, cell.box.GetMaxX());
    }
    return {left, right};
}

CaretPlace CaretLine::PlaceCaret(std::uint32_t position) const
{
    if (cells.empty()) return {start, false, start.y};
    const Layout::Cell* next = FindCellAt(position);
    const Layout::Cell* previous = FindCellBefore(next ? next->first : position);
    const bool follows = GetLevel(previous) < GetLevel(next);
    const Layout::Cell* beside = follows ? previous : next;
    const double top = cells.front().box.y;
    if (beside) return {beside->box, follows != bool(beside->bidi_level & 1), top};
    const auto [left, right] = GetExtent();
    const double x = follows != is_right_to_left ? left : right;
    return {{x, top, 0, cells.front().box.height}, false, top};
}

const Layout::Cell& CaretLine::FindCell(double x) const
{
    const Layout::Cell* nearest = nullptr;
    double nearest_distance = INFINITY;
    for (const Layout::Cell& cell : cells) {
        const double distance = std::max({cell.box.x - x, x - cell.box.GetMaxX(), 0.0});
        const bool is_equal = std::fabs(distance - nearest_distance) <= Tolerance;
        if (is_equal ? cell.bidi_level >= nearest->bidi_level : distance > nearest_distance) continue;
        nearest = &cell;
        nearest_distance = distance;
    }
    return *nearest;
}

std::uint32_t CaretLine::FindIndex(double x) const
{
    if (cells.empty()) return first;
    const auto [left, right] = GetExtent();
    if (x <= left + Tolerance) return is_right_to_left ? end : first;
    if (x >= right - Tolerance) return is_right_to_left ? first : end;
    const Layout::Cell& cell = FindCell(x);
    const bool is_right_half = x >= cell.box.x + cell.box.width / 2;
    const bool is_behind = is_right_half != bool(cell.bidi_level & 1);
    return std::min(is_behind ? cell.first + cell.length : cell.first, end);
}

} // namespace QV::Controls
