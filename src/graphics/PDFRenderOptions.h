// How PDF content may be drawn otherwise than it wants to.
#pragma once

#include "pdf/core/LayerUse.h"
#include "system/drawing/Brush.h"

#include <cstdint>

namespace QV::Graphics {

/// Bits of `StartRendering` and `RenderToBitmap`, beside those of `RenderFlag`.
namespace PDFRenderFlag {
/// Leaves out what is blended otherwise than normally.
constexpr std::uint32_t HideBlended = 0x2;
/// All text in the colour for outlines.
constexpr std::uint32_t OutlineText = 0x1000;
/// Areas behind the page's text are not filled …
constexpr std::uint32_t SkipFillsBehindText = 0x2000;
/// … but get their outline instead.
constexpr std::uint32_t OutlineSkippedFills = 0x4000;
/// Lines, rectangles and pictures stay between pixels where they lie there.
constexpr std::uint32_t NoSnapping = 0x8000;
/// Annotations as they are for paper.
constexpr std::uint32_t Printing = 0x4000000;
/// On screen only those annotations that paper shows, too.
constexpr std::uint32_t PrintableOnly = 0x8000000;
/// Without the annotations that a tool of the viewer draws itself meanwhile. Only the viewer's own painting sets it.
constexpr std::uint32_t LeaveToTools = 0x10000000;
} // namespace PDFRenderFlag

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
