// Outlines as areas.
#pragma once

#include "base/Guards.h"
#include "system/drawing/Flatten.h"

#include <vector>

namespace QV::Drawing {

enum class Cap : std::uint8_t { Flat, Square, Round, Triangle };
enum class Join : std::uint8_t { Miter, Bevel, Round };

struct StrokeStyle {
    Cap start_cap = Cap::Flat;
    Cap end_cap = Cap::Flat;
    Cap dash_cap = Cap::Flat;
    Join join = Join::Miter;
    /// Below 1 it counts as 10.
    double miter_limit = 10;
    /// In stroke widths, as is the offset. Solid when one is negative or all are 0.
    std::vector<double> dashes;
    double dash_offset = 0;
    /// May count the dashes of many strokes together. Lines are solid once it is used up.
    CStepBudget* dashes_left = nullptr;
    /// May count the rows of pixels that the edges of many outlines cross. One that would cross more is left out.
    CStepBudget* rows_left = nullptr;

    double GetMiterLimit() const { return miter_limit >= 1 ? miter_limit : 10; }
};

/// Gives the area that a pen of `width` covers to `sink` as closed figures, which together are filled by the non-zero
/// rule. The pen works in the geometry's own space, so `matrix` shapes it too. Dashes outside `visible`, which lies in
/// that space, may be left out: a line of two thousand kilometres is mostly such. Answers whether much of the area lies
/// over itself, as with a coast whose bays are smaller than the pen.
bool WidenStroke(const Geometry& geometry, const qv_matrix& matrix, double width, const StrokeStyle& style,
                 double tolerance, LineSink& sink, const qv_rect* visible = nullptr);

} // namespace QV::Drawing
