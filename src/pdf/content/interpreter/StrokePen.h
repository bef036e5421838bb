// The pen of a graphics state, as the drawing layer takes it.
#pragma once

#include "pdf/content/operators/GraphicsState.h"
#include "system/drawing/Stroke.h"

namespace QV::PDF::Content {

/// Its caps and corners. Dashes are left out, since they count in widths of the line as it is drawn.
Drawing::StrokeStyle MakeSolidPen(const StrokeState& stroke);

} // namespace QV::PDF::Content
