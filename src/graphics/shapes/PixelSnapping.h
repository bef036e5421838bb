// Moves lines and rectangles to whole pixels, so that tables, frames and pictures have sharp edges.
#pragma once

#include "base/Matrix.h"

namespace QV::Graphics {

/// The rectangle widened to whole pixels; `matrix` leads to pixels. Unchanged where it turns the axes.
qv_rect SnapRect(const qv_matrix& matrix, const qv_rect& rect);
/// The whole pixels nearest to the rectangle, at least one each way. What is filled so leaves the text beside it alone,
/// and rules of one width look alike.
qv_rect AlignRect(const qv_matrix& matrix, const qv_rect& rect);
/// Where a straight line of so many pixels' width covers whole pixels.
qv_point SnapPoint(const qv_matrix& matrix, const qv_point& point, double width);

} // namespace QV::Graphics
