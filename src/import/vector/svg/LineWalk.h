// A line that text runs along.
#pragma once

#include "system/drawing/Flatten.h"

#include <optional>

namespace QV::SVG {

class CLineWalk final : private Drawing::LineSink {
public:
    explicit CLineWalk(const Drawing::Geometry& line);

    double GetLength() const { return points_.empty() ? 0 : points_.back().distance; }
    struct SPlace {
        qv_point point;
        /// In degrees, from the x axis towards the y axis.
        double angle = 0;
    };
    /// Nothing off the line.
    std::optional<SPlace> Find(double distance) const;

private:
    struct SPoint {
        qv_point point;
        /// From the start, along the line.
        double distance;
    };
    void BeginFigure(const qv_point& start, bool filled) override;
    void AddLine(const qv_point& end) override;
    void EndFigure(bool closed) override;

    /// A gap between two figures is two points at the same distance.
    std::vector<SPoint> points_;
    qv_point start_;
};

} // namespace QV::SVG
