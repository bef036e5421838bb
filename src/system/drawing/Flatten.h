// Curves as lines, fine enough for a given scale.
#pragma once

#include "system/drawing/Geometry.h"

namespace QV::Drawing {

/// Receives the figures of a path.
class LineSink {
public:
    virtual ~LineSink() = default;
    virtual void BeginFigure(const qv_point& start, bool filled) = 0;
    virtual void AddLine(const qv_point& end) = 0;
    virtual void EndFigure(bool closed) = 0;
};

/// How far a line may stray from its curve on a bitmap: less than its pixels show.
constexpr double PixelTolerance = 0.05;

/// Every point passes `matrix`; no line strays further than `tolerance` from its curve. Points that are not finite end
/// a figure. Where a curve turns fast its lines turn by `largest_turn` at most, in radians: a wide pen shows more of
/// that than the curve itself.
void Flatten(const Geometry& geometry, const qv_matrix& matrix, double tolerance, LineSink& sink,
             double largest_turn = std::numbers::pi);

} // namespace QV::Drawing
