#include "system/drawing/Rasterizer.h"

#include <bit>

namespace QV::Drawing {

void Rasterizer::Reset(const PixelRect& box, Coverage coverage)
{
    cells_per_pixel_ = coverage == Coverage::Points ? PointsPerPixel : 1;
    box_ = {box.left * cells_per_pixel_, box.top * cells_per_pixel_, box.right * cells_per_pixel_,
            box.bottom * cells_per_pixel_};
    is_aliased_ = coverage != Coverage::Area;
    counted_ = {INT32_MAX, -1};
    edges_.clear();
    most_edges_ = SIZE_MAX;
    top_ = INFINITY;
    bottom_ = -INFINITY;
    rows_ = 0;
    if (!is_sweeping_) return;
    // The last sweep was broken off.
    std::fill(areas_.begin(), areas_.end(), 0.0f);
    std::fill(marks_.begin(), marks_.end(), 0);
    is_sweeping_ = false;
}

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
    const double x0 = from.x * cells_per_pixel_ - box_.left, y0 = from.y * cells_per_pixel_ - box_.top;
    const double x1 = to.x * cells_per_pixel_ - box_.left, y1 = to.y * cells_per_pixel_ - box_.top;
    if (y0 < y1)
        AddClipped(x0, y0, x1, y1, 1);
    else
        AddClipped(x1, y1, x0, y0, -1);
}

/// The first pixel whose centre doesn't lie before a place.
static std::int32_t FindCenter(float place)
{
    return std::int32_t(std::ceil(place - 0.5f));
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
    // Coordinates near the end of the number range may leave no number at all.
    const auto inside = [&](double x) { return x > 0 ? std::min(x, width) : 0; };
    const auto add = [&](double ax, double ay, double bx, double by) {
        // Flatter ones cover nothing, and their slope would be endless. Those that pass a centre are counted all the
        // same where nothing but centres counts.
        if (is_aliased_ ? FindCenter(float(ay)) >= FindCenter(float(by)) : !(float(by) - float(ay) > 1e-6f)) return;
        constexpr double no_budget = 1e18;
        if (edges_.size() >= most_edges_) return void(rows_ = no_budget);
        edges_.push_back({float(inside(ax)), float(ay), float(inside(bx)), float(by), direction});
        rows_ += by - ay + 1;
        top_ = std::min(top_, float(ay));
        bottom_ = std::max(bottom_, float(by));
    };
    const auto at = [&, first_x = x0](double x) { return std::clamp(y0 + (x - first_x) / slope, y0, y1); };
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

/// Orders the edges by the band in which they begin.
void Rasterizer::PrepareBands()
{
    const std::int32_t first_row = std::int32_t(top_);
    const std::size_t bands = std::size_t((std::int32_t(bottom_) - first_row) / BandHeight) + 1;
    band_ends_.assign(bands, 0);
    const auto band_of = [&](const Edge& edge) {
        return std::size_t((std::int32_t(edge.y0) - first_row) / BandHeight);
    };
    for (const Edge& edge : edges_) ++band_ends_[band_of(edge)];
    for (std::size_t band = 1; band < bands; ++band) band_ends_[band] += band_ends_[band - 1];
    sorted_.resize(edges_.size());
    for (std::size_t index = edges_.size(); index-- > 0;)
        sorted_[--band_ends_[band_of(edges_[index])]] = std::uint32_t(index);
    // Now each entry is where its band begins.
    band_ends_.erase(band_ends_.begin());
    band_ends_.push_back(std::uint32_t(edges_.size()));
    active_.clear();
    next_edge_ = 0;

    const std::size_t width = std::size_t(box_.GetWidth()) + 2;
    marks_a_row_ = (width >> BlockShift >> 6) + 1;
    if (areas_.size() < width * BandHeight) areas_.resize(width * BandHeight);
    if (marks_.size() < marks_a_row_ * BandHeight) marks_.resize(marks_a_row_ * BandHeight);
    if (coverage_.size() < width) coverage_.resize(width);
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
    const std::size_t end = band_ends_[std::size_t(top - std::int32_t(top_)) / BandHeight];
    for (; next_edge_ < end; ++next_edge_) {
        const std::uint32_t index = sorted_[next_edge_];
        Accumulate(edges_[index], top, bottom);
        if (edges_[index].y1 > float(bottom)) active_.push_back(index);
    }
}

void Rasterizer::Mark(std::int32_t row, std::int32_t first_cell, std::int32_t last_cell)
{
    Extent& extent = extents_[row];
    extent.first = std::min(extent.first, first_cell);
    extent.last = std::max(extent.last, last_cell);
    std::uint64_t* marks = marks_.data() + std::size_t(row) * marks_a_row_;
    for (std::int32_t block = first_cell >> BlockShift; block <= last_cell >> BlockShift; ++block)
        marks[block >> 6] |= std::uint64_t(1) << (block & 63);
}

/// Everything to the right of the edge lies on its other side, as far as centres tell.
void Rasterizer::AccumulateCenters(const Edge& edge, std::int32_t top, std::int32_t bottom)
{
    const std::size_t width = std::size_t(box_.GetWidth()) + 2;
    const float slope = (edge.x1 - edge.x0) / (edge.y1 - edge.y0);
    const float low_x = std::min(edge.x0, edge.x1), high_x = std::max(edge.x0, edge.x1);
    const std::int32_t end = std::min(FindCenter(edge.y1), bottom);
    for (std::int32_t y = std::max(FindCenter(edge.y0), top); y < end; ++y) {
        const float x = std::clamp(edge.x0 + (float(y) + 0.5f - edge.y0) * slope, low_x, high_x);
        const std::int32_t cell = std::max(FindCenter(x), 0);
        Mark(y - top, cell, cell);
        areas_[std::size_t(y - top) * width + std::size_t(cell)] += edge.direction;
    }
}

/// Each cell gets what the edge adds there to everything on its right.
void Rasterizer::Accumulate(const Edge& edge, std::int32_t top, std::int32_t bottom)
{
    if (is_aliased_) return AccumulateCenters(edge, top, bottom);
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
        Mark(y - top, first_cell, last_cell + 1);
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
        // What "fmod" gives, many times as fast.
        area -= 2 * float(std::int64_t(area / 2));
        if (area > 1) area = 2 - area;
    }
    return std::uint8_t(std::min(area, 1.0f) * 255 + 0.5f);
}

/// The first block from here on with a mark, or one beyond all.
std::int32_t Rasterizer::FindMarkedBlock(const std::uint64_t* marks, std::int32_t block) const
{
    std::size_t word = std::size_t(block) >> 6;
    std::uint64_t rest = marks[word] >> (block & 63) << (block & 63);
    while (rest == 0)
        if (++word == marks_a_row_)
            return INT32_MAX >> BlockShift;
        else
            rest = marks[word];
    return std::int32_t(word << 6) + std::countr_zero(rest);
}

bool Rasterizer::ReadRow(std::int32_t row, FillRule rule, std::int32_t& first, std::int32_t& count)
{
    const Extent& extent = extents_[row];
    if (extent.last < 0) return false;
    const std::int32_t width = box_.GetWidth();
    float* areas = areas_.data() + std::size_t(row) * (std::size_t(width) + 2);
    std::uint64_t* marks = marks_.data() + std::size_t(row) * marks_a_row_;
    first = extent.first;
    const std::int32_t end = std::min(extent.last + 1, width);
    float sum = 0, last_sum = 0;
    std::uint8_t value = 0, any = 0;
    for (std::int32_t x = first; x < end;) {
        const std::int32_t changed = std::min(FindMarkedBlock(marks, x >> BlockShift) << BlockShift, end);
        if (changed > x) {
            std::memset(&coverage_[std::size_t(x - first)], value, std::size_t(changed - x));
            x = changed;
            continue;
        }
        const std::int32_t stop = std::min((x | ((1 << BlockShift) - 1)) + 1, end);
        for (; x < stop; ++x) {
            sum += areas[x];
            areas[x] = 0;
            if (sum != last_sum) {
                last_sum = sum;
                value = ToCoverage(sum, rule);
            }
            coverage_[std::size_t(x - first)] = value;
            any |= value;
        }
    }
    for (std::int32_t x = std::max(end, first); x <= std::min(extent.last, width + 1); ++x) areas[x] = 0;
    std::fill_n(marks, marks_a_row_, 0);
    // Shapes that reach beyond the right edge of the box have no edge there.
    if (end < width && value && std::fabs(sum) > 0.002f) {
        std::memset(&coverage_[std::size_t(end - first)], value, std::size_t(width - end));
        count = width - first;
    } else {
        count = end - first;
    }
    return any != 0 && count > 0;
}

void Rasterizer::CountPoints(std::int32_t x, const std::uint8_t* inside, std::int32_t count)
{
    counted_.first = std::min(counted_.first, x / PointsPerPixel);
    counted_.last = std::max(counted_.last, (x + count - 1) / PointsPerPixel);
    for (std::int32_t index = 0; index < count; ++index)
        point_counts_[std::size_t(x + index) / PointsPerPixel] += inside[index] & 1;
}

} // namespace QV::Drawing
