// The lines that elements ask for.
#pragma once

#include "system/drawing/Stroke.h"
#include "xps/markup/Dictionaries.h"

namespace QV::XPS {

struct SPen {
    /// In the element's units; nothing shows without one.
    double width = 1;
    Drawing::StrokeStyle style;
};

SPen ReadPen(const XML::Node& element);

} // namespace QV::XPS
