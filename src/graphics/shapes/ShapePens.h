// The pens and arcs of the drawing context's shapes, for those who draw lines of their own.
#pragma once

#include "graphics/contexts/DrawingContext.h"

namespace QV::Graphics {

/// Knows the dashes of each code. Both ends get the same cap.
Drawing::StrokeStyle MakePen(DashCode dash, Drawing::Cap cap, Drawing::Cap dash_cap, Drawing::Join join);
/// A part of the ellipse in a rectangle, which its chord closes when it is filled. Degrees run anticlockwise from the
/// right.
Drawing::GeometryPtr MakeArc(const qv_rect& rect, double start, double sweep);

} // namespace QV::Graphics
