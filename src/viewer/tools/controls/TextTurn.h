// How text in a box of a page is turned in a view.
#pragma once

#include "base/Matrix.h"

namespace QV::Controls {

/// `view` leads from the page's user space to the view, where the box lies. `rotation` is that of the text on its page,
/// counter-clockwise in degrees. The text is laid out upright, and the matrix brings it to its place.
qv_matrix GetTextTurn(const qv_matrix& view, const qv_rect& box, std::int32_t rotation);

} // namespace QV::Controls
