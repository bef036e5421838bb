#include "system/drawing/Rasterizer.h"

namespace QV::Drawing {

void Rasterizer::BeginFigure(const qv_point& start, bool filled)
{
    start_ = current_ = start;
    is_filled_ = filled;
}

void Rasterizer::AddLine(const qv_point& end)
{
    if (is_filled_) AddEdge(current_, end);
    current_ = end;
}

void Rasterizer::EndFigure(bool)
{
    if (is_filled_) AddEdge(current_, start_);
}

void Rasterizer::AddEdge(const qv_point& from, const qv_point& to)
{
    if (from.y == to.y) return;
    const double x0 = from.x - box_.left, y0 = from.y - box_.top, x1 = to.x - box_.left, y1 = to.y - box_.top;
    if (y0 < y1)
        AddClipped(x0, y0, x1, y1, 1);
    else
        AddClipped(x1, y1, x0, y0, -1);
}

void Rasterizer::AddClipped(double x0, double y0, double x1, double y1, float direction)
{
    const double height = box_.GetHeight(), width = box_.GetWidth();
    if (y1 <= 0 || y0 >= height) return;
    const double slope = (x1 - x0) / (y1 - y0);
    if (y0 < 0) {
        x0 -= slope * y0;
        y0 = 0;
    }
    if (y1 > height) {
        x1 = x0 + slope * (height - y0);
        y1 = height;
    }
    // Whatever passes to the left still decides what lies inside; whatever passes to the right does not.
    const auto add = [&](double ax, double ay, double bx, double by) {
        if (by <= ay) return;
        edges_.push_back({float(ax), float(ay), float(bx), float(by), direction});
        top_ = std::min(top_, float(ay));
        bottom_ = std::max(bottom_, float(by));
    };
    const auto at = [&](double x) { return std::clamp(y0 + (x - x0) / slope, y0, y1); };
    if (x0 >= width && x1 >= width) return;
    if (x0 <= 0 && x1 <= 0) return add(0, y0, 0, y1);
    double low = y0, high = y1;
    if (x0 < 0) {
        low = at(0);
        add(0, y0, 0, low);
        x0 = 0;
    } else if (x0 > width) {
        low = at(width);
        x0 = width;
    }
    if (x1 < 0) {
        high = at(0);
        add(0, high, 0, y1);
        x1 = 0;
    } else if (x1 > width) {
        high = at(width);
        x1 = width;
    }
    add(x0, low, x1, high);
}

void Rasterizer::PrepareBands()
{
    if (std::int32_t(bottom_) - std::int32_t(top_) >= BandHeight)
        std::sort(edges_.begin(), edges_.end(), [](const Edge& a, const Edge& b) { return a.y0 < b.y0; });
    const std::size_t width = std::size_t(box_.GetWidth()) + 2;
    areas_.assign(width * BandHeight, 0);
    coverage_.resize(width);
}

void Rasterizer::AccumulateBand(std::int32_t top, std::int32_t bottom)
{
    std::fill_n(extents_, BandHeight, Extent{INT32_MAX, -1});
    std::size_t kept = 0;
    for (const std::uint32_t index : active_) {
        Accumulate(edges_[index], top, bottom);
        if (edges_[index].y1 > float(bottom)) active_[kept++] = index;
    }
    active_.resize(kept);
    for (; next_edge_ < edges_.size() && edges_[next_edge_].y0 < float(bottom); ++next_edge_) {
        Accumulate(edges_[next_edge_], top, bottom);
        if (edges_[next_edge_].y1 > float(bottom)) active_.push_back(std::uint32_t(next_edge_));
    }
}

/// Each cell gets what the edge adds there to everything on its right.
void Rasterizer::Accumulate(const Edge& edge, std::int32_t top, std::int32_t bottom)
{
    const std::size_t width = std::size_t(box_.GetWidth()) + 2;
    const float slope = (edge.x1 - edge.x0) / (edge.y1 - edge.y0);
    const float low_x = std::min(edge.x0, edge.x1), high_x = std::max(edge.x0, edge.x1);
    const std::int32_t first = std::max(std::int32_t(edge.y0), top);
    const std::int32_t end = std::min(std::int32_t(std::ceil(edge.y1)), bottom);
    for (std::int32_t y = first; y < end; ++y) {
        const float from = std::max(edge.y0, float(y)), to = std::min(edge.y1, float(y + 1));
        const float area = (to - from) * edge.direction;
        if (area == 0) continue;
        float left = std::clamp(edge.x0 + (from - edge.y0) * slope, low_x, high_x);
        float right = std::clamp(edge.x0 + (to - edge.y0) * slope, low_x, high_x);
        if (left > right) std::swap(left, right);
        float* row = areas_.data() + std::size_t(y - top) * width;
        const std::int32_t first_cell = std::int32_t(left), last_cell = std::int32_t(right);
        Extent& extent = extents_[y - top];
        extent.first = std::min(extent.first, first_cell);
        extent.last = std::max(extent.last, last_cell + 1);
        if (first_cell == last_cell) {
            const float behind = (left + right) * 0.5f - float(first_cell);
            row[first_cell] += area * (1 - behind);
            row[first_cell + 1] += area * behind;
            continue;
        }
        // The line crosses several cells of this row, each with the same height per width.
        const float rise = area / (right - left);
        const float start = float(first_cell + 1) - left;
        float given = 0.5f * rise * start * start;
        row[first_cell] += given;
        float covered = rise * start;
        for (std::int32_t cell = first_cell + 1; cell < last_cell; ++cell) {
            const float now = covered + 0.5f * rise;
            row[cell] += now - given;
            given = now;
            covered += rise;
        }
        const float rest = right - float(last_cell);
        const float now = covered + (area - covered) * (1 - 0.5f * rest);
        row[last_cell] += now - given;
        row[last_cell + 1] += area - now;
    }
}

static std::uint8_t ToCoverage(float area, FillRule rule)
{
    area = std::fabs(area);
    if (rule == FillRule::EvenOdd && area > 1) {
        area = std::fmod(area, 2.0f);
        if (area > 1) area = 2 - area;
    }
    return std::uint8_t(std::min(area, 1.0f) * 255 + 0.5f);
}

bool Rasterizer::ReadRow(std::int32_t row, FillRule rule, std::int32_t& first, std::int32_t& count)
{
    const Extent& extent = extents_[row];
    if (extent.last < 0) return false;
    const std::int32_t width = box_.GetWidth();
    float* areas = areas_.data() + std::size_t(row) * (std::size_t(width) + 2);
    first = extent.first;
    const std::int32_t end = std::min(extent.last + 1, width);
    float sum = 0;
    float last_sum = NAN;
    std::uint8_t value = 0;
    std::uint8_t any = 0;
    for (std::int32_t x = first; x < end; ++x) {
        sum += areas[x];
        areas[x] = 0;
        if (sum != last_sum) {
            last_sum = sum;
            value = ToCoverage(sum, rule);
        }
        coverage_[std::size_t(x - first)] = value;
        any |= value;
    }
    for (std::int32_t x = std::max(end, first); x <= std::min(extent.last, width + 1); ++x) areas[x] = 0;
    // Shapes that reach beyond the right edge of the box have no edge there.
    if (end < width && value && std::fabs(sum) > 0.002f) {
        std::fill(coverage_.begin() + (end - first), coverage_.begin() + (width - first), value);
        count = width - first;
    } else {
        count = end - first;
    }
    return any != 0 && count > 0;
}

} // namespace QV::Drawing
