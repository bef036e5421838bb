// The pens of the drawing context's shapes, for those who draw lines of their own.
#pragma once

#include "graphics/contexts/DrawingContext.h"

namespace QV::Graphics {

/// Knows the dashes of each code. Both ends get the same cap.
Drawing::StrokeStyle MakePen(DashCode dash, Drawing::Cap cap, Drawing::Cap dash_cap, Drawing::Join join);

} // namespace QV::Graphics
