// Which share of each pixel a shape covers.
#pragma once

#include "system/drawing/Flatten.h"

namespace QV::Drawing {

/// How a pixel that an edge crosses is measured.
enum class Coverage : std::uint8_t {
    /// By its area. Areas that lie over each other add up there, so that a shape of many small folds looks bold.
    Area,
    /// Whole when its centre lies inside, and else not at all, so that neighbours which share an edge share no pixel
    /// and
    /// leave none out.
    Center,
    /// By many points in it: right for folds as well, but slower and less smooth than the area.
    Points
};
inline Coverage GetCoverage(bool is_aliased)
{
    return is_aliased ? Coverage::Center : Coverage::Area;
}

/// Adds up signed areas, edge by edge, in floating point: nothing wraps at far coordinates, and what lies outside the
/// box costs nothing. Collect the lines, then read the rows from top to bottom once. `Reset` makes it ready for the
/// next shape and keeps its memory.
class Rasterizer final : public LineSink {
public:
    /// Only pixels inside `box` are of interest.
    explicit Rasterizer(const PixelRect& box = {}, Coverage coverage = Coverage::Area) { Reset(box, coverage); }
    void Reset(const PixelRect& box, Coverage coverage = Coverage::Area);
    /// Of the next shape: those beyond are left out, and `CountRows` answers more than any budget has.
    void LimitEdges(std::size_t count) { most_edges_ = count; }

    void BeginFigure(const qv_point& start, bool filled) override;
    void AddLine(const qv_point& end) override;
    void EndFigure(bool closed) override;
    /// A closed polygon, whatever its direction.
    void AddEdge(const qv_point& from, const qv_point& to);

    /// Rows of cells that the edges cross, each for itself: what sweeping costs.
    std::uint64_t CountRows() const { return std::uint64_t(rows_); }

    /// In each direction, where points are counted.
    static constexpr std::int32_t PointsPerPixel = 8;

    /// `row` (y, first x, coverage, count) is called for each row that has any; coverage is 1 to 255 somewhere in it.
    template<class Row>
    void Sweep(FillRule rule, Row&& row);

private:
    /// From top to bottom, relative to the box.
    struct Edge {
        float x0, y0, x1, y1;
        float direction;
    };
    /// The cells of one row that hold anything.
    struct Extent {
        std::int32_t first, last;
    };
    static constexpr std::int32_t BandHeight = 16;
    /// Cells that share one mark, which says whether any of them changes the coverage.
    static constexpr std::int32_t BlockShift = 5;

    template<class Row>
    void SweepCells(FillRule rule, Row&& row);
    /// Adds a row of points to the pixels that hold them.
    void CountPoints(std::int32_t x, const std::uint8_t* inside, std::int32_t count);

    void AddClipped(double x0, double y0, double x1, double y1, float direction);
    void PrepareBands();
    void AccumulateBand(std::int32_t top, std::int32_t bottom);
    void Accumulate(const Edge& edge, std::int32_t top, std::int32_t bottom);
    void AccumulateCenters(const Edge& edge, std::int32_t top, std::int32_t bottom);
    void Mark(std::int32_t row, std::int32_t first_cell, std::int32_t last_cell);
    std::int32_t FindMarkedBlock(const std::uint64_t* marks, std::int32_t block) const;
    bool ReadRow(std::int32_t row, FillRule rule, std::int32_t& first, std::int32_t& count);

    /// In cells: pixels, or the points in them.
    PixelRect box_;
    std::int32_t cells_per_pixel_ = 1;
    /// Cells count by their centres.
    bool is_aliased_ = false;
    qv_point start_, current_;
    bool is_filled_ = true;
    std::vector<Edge> edges_;
    std::size_t most_edges_ = SIZE_MAX;
    float top_ = INFINITY, bottom_ = -INFINITY;
    double rows_ = 0;

    std::vector<std::uint32_t> sorted_;
    std::vector<std::uint32_t> band_ends_;
    std::vector<std::uint32_t> active_;
    std::size_t next_edge_ = 0;
    /// All zero between two shapes.
    std::vector<float> areas_;
    std::vector<std::uint64_t> marks_;
    std::size_t marks_a_row_ = 0;
    bool is_sweeping_ = false;
    Extent extents_[BandHeight];
    std::vector<std::uint8_t> coverage_;
    /// Points inside, for each pixel of a row, and which of them hold any.
    std::vector<std::uint8_t> point_counts_;
    Extent counted_{INT32_MAX, -1};
};

template<class Row>
void Rasterizer::Sweep(FillRule rule, Row&& row)
{
    if (cells_per_pixel_ == 1) return SweepCells(rule, row);
    std::int32_t pixel_row = 0;
    const auto finish_row = [&] {
        if (counted_.last < 0) return;
        std::uint8_t* first = &point_counts_[std::size_t(counted_.first)];
        const std::int32_t count = counted_.last - counted_.first + 1;
        constexpr int most = PointsPerPixel * PointsPerPixel;
        std::transform(first, first + count, first, [](int points) { return std::uint8_t(points * 255 / most); });
        row(pixel_row, box_.left / PointsPerPixel + counted_.first, first, count);
        std::fill_n(first, count, std::uint8_t(0));
        counted_ = {INT32_MAX, -1};
    };
    point_counts_.assign(std::size_t(box_.GetWidth() / PointsPerPixel), 0);
    SweepCells(rule, [&](std::int32_t y, std::int32_t x, const std::uint8_t* inside, std::int32_t count) {
        if (y / PointsPerPixel != pixel_row) finish_row();
        pixel_row = y / PointsPerPixel;
        CountPoints(x - box_.left, inside, count);
    });
    finish_row();
}

template<class Row>
void Rasterizer::SweepCells(FillRule rule, Row&& row)
{
    if (edges_.empty()) return;
    PrepareBands();
    is_sweeping_ = true;
    const std::int32_t first_row = std::int32_t(top_),
                       end_row = std::min(std::int32_t(std::ceil(bottom_)), box_.GetHeight());
    for (std::int32_t top = first_row; top < end_row; top += BandHeight) {
        const std::int32_t bottom = std::min(top + BandHeight, end_row);
        AccumulateBand(top, bottom);
        for (std::int32_t y = top; y < bottom; ++y) {
            std::int32_t first, count;
            if (ReadRow(y - top, rule, first, count)) row(box_.top + y, box_.left + first, coverage_.data(), count);
        }
    }
    is_sweeping_ = false;
}

} // namespace QV::Drawing
