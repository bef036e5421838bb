// The outlines that drawings write as text: "M 10 10 h 20 a 5 5 0 0 1 5 5 z".
#pragma once

#include "platform/graphics/PathSaver.h"

#include <string_view>

namespace QV::SVG {

/// The "d" of a path, up to the first error. False when it doesn't begin anywhere.
bool ParsePathData(std::string_view text, Graphics::IPathSaver& path);
/// The corners of a polygon or polyline, up to the first that is none. False without any.
bool ParsePoints(std::string_view text, bool closes, Graphics::IPathSaver& path);

} // namespace QV::SVG
