// What is left of rectangles.
#pragma once

#include "base/Geometry.h"

#include <optional>
#include <span>
#include <vector>

namespace QV::PDF::Content {

/// What the holes leave of a rectangle, as rectangles that are each as large as they can be. Those may overlap where
/// `may_overlap` allows it, so that no seam shows between them. Nothing when there is no such answer, or a long one.
std::optional<std::vector<qv_rect>> CutRectangle(const qv_rect& rect, std::span<const qv_rect> holes, bool may_overlap);

} // namespace QV::PDF::Content
