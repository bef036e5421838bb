// The basic shapes of drawings as outlines.
#pragma once

#include "import/vector/svg/Lengths.h"
#include "platform/graphics/PathSaver.h"
#include "system/drawing/Geometry.h"

namespace QV::SVG {

struct SShape {
    /// In small letters, as drawings have it.
    std::u16string_view name;
    /// Null when there is nothing to draw.
    Drawing::GeometryPtr (*build)(const XML::Node& element, const SLengths& lengths);
    /// Hands out the same piece by piece; null for shapes without markers.
    bool (*send)(const XML::Node& element, const SLengths& lengths, Graphics::IPathSaver& path) = nullptr;
    bool is_filled = true;
};
/// Null for what is no basic shape.
const SShape* FindShape(std::u16string_view name);

/// Null for a path that begins nowhere.
Drawing::GeometryPtr BuildPath(const XML::Node& element, const SLengths& lengths);

} // namespace QV::SVG
