// How PDF content may be drawn otherwise than it wants to.
#pragma once

#include "graphics/contexts/Renderer.h"
#include "pdf/core/LayerUse.h"
#include "system/drawing/Brush.h"

namespace QV::Graphics {

struct PDFRenderOptions {
    std::uint32_t flags = 0;
    /// Dots per inch at which a page is as large as on paper: annotations that don't zoom stop growing there. 0 lets
    /// all of them grow.
    double resolution = 0;
    Drawing::Color outline_color{0, 0, 0, 1};
    /// Enlarged pictures show their pixels, whatever they ask for.
    bool has_hard_pictures = false;
    /// Rectangles that fill most of their form are not filled: who draws a field has coloured it already.
    bool skips_background = false;
    /// Of the page around masks and patterns. Who begins a page leaves it alone.
    PDF::SLayerUse layer_use{};

    bool Has(std::uint32_t flag) const { return flags & flag; }
};

} // namespace QV::Graphics
