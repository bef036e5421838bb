#include "ooxml/layout/LayoutArea.h"

#include "ooxml/Limits.h"

#include <algorithm>
#include <cmath>
#include <tuple>

namespace QV::OOXML {

/// Whole thousandths: with a tolerance, two could each come before the other.
static long long GetOrder(double value)
{
    return std::llround(std::clamp(value, -1e12, 1e12) * 1000);
}

static bool IsAbove(const qv_rect& a, const qv_rect& b)
{
    return std::tuple(GetOrder(a.y), GetOrder(a.x), GetOrder(-a.width)) <
           std::tuple(GetOrder(b.y), GetOrder(b.x), GetOrder(-b.width));
}

static bool IsLeftOf(const qv_rect& a, const qv_rect& b)
{
    return std::tuple(GetOrder(a.x), GetOrder(-a.width)) < std::tuple(GetOrder(b.x), GetOrder(-b.width));
}

void CLayoutArea::Reset(const qv_rect& rect)
{
    rect_ = rect;
    used_height_ = 0;
    free_.assign(1, rect);
}

/// The largest parts of a free rectangle that stay beside an obstacle.
static void AddPieces(const qv_rect& free, const qv_rect& obstacle, std::vector<qv_rect>& pieces)
{
    const double right = obstacle.GetMaxX(), bottom = obstacle.GetMaxY();
    if (free.GetMaxX() > right) pieces.emplace_back(right, free.y, free.GetMaxX() - right, free.height);
    if (free.GetMaxY() > bottom) pieces.emplace_back(free.x, bottom, free.width, free.GetMaxY() - bottom);
    if (obstacle.x > free.x) pieces.emplace_back(free.x, free.y, obstacle.x - free.x, free.height);
    if (obstacle.y > free.y) pieces.emplace_back(free.x, free.y, free.width, obstacle.y - free.y);
}

void CLayoutArea::ExcludeRect(const qv_rect& obstacle)
{
    std::vector<qv_rect> kept, pieces;
    for (const qv_rect& free : free_) {
        if (free.Intersects(obstacle))
            AddPieces(free, obstacle, pieces);
        else
            kept.push_back(free);
    }
    // Large ones first, so that each is compared with all that may hold it.
    std::ranges::stable_sort(pieces, std::greater(), &qv_rect::GetArea);
    for (const qv_rect& piece : pieces) {
        const auto holds = [&](const qv_rect& other) { return other.ContainsRect(piece); };
        if (std::ranges::none_of(kept, holds)) kept.push_back(piece);
    }
    std::ranges::sort(kept, IsAbove);
    // Hundreds of pictures multiply the pieces; text passes over the smallest ones.
    if (kept.size() > Limits::FreeRectangles) kept.resize(Limits::FreeRectangles);
    free_ = std::move(kept);
}

bool CLayoutArea::HasObstacles() const
{
    constexpr double tolerance = 1e-6;
    return std::ranges::none_of(free_, [&](const qv_rect& free) {
        return free.x <= rect_.x && free.GetMaxX() >= rect_.GetMaxX() && free.GetMaxY() >= rect_.GetMaxY() &&
               free.y <= rect_.y + used_height_ + tolerance;
    });
}

std::vector<qv_rect> CLayoutArea::FindSlots(double minimum_width, double band_height, const qv_rect* clip) const
{
    const double top = rect_.y + used_height_, bottom = top + band_height;
    constexpr double tolerance = 1e-6;
    std::vector<qv_rect> found;
    for (qv_rect slot : free_) {
        if (slot.y >= bottom) break;
        if (slot.y > top + tolerance || slot.GetMaxY() < bottom - tolerance) continue;
        if (clip) slot.Intersect(*clip);
        if (!slot.IsEmpty() && slot.width >= minimum_width) found.push_back(slot);
    }
    std::ranges::sort(found, IsLeftOf);
    std::vector<qv_rect> slots;
    for (const qv_rect& slot : found)
        if (slots.empty() || slot.GetMaxX() > slots.back().GetMaxX()) slots.push_back(slot);
    return slots;
}

} // namespace QV::OOXML
