// Those who draw whole pages, block by block.
#pragma once

#include "base/Matrix.h"

#include <cstdint>
#include <memory>

namespace QV::Graphics {

/// Bits of `StartRendering` that all renderers share. The others belong to the kind of document.
namespace RenderFlag {
/// What can't be drawn ends the rendering with code 0x400A. Otherwise it is left out.
constexpr std::uint32_t FailOnError = 0x800000;
} // namespace RenderFlag

/// How PDF content may be drawn otherwise than it wants to: bits of `StartRendering` and `RenderToBitmap`, beside those
/// above.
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

/// Made for one drawing context, to which it is then handed over; started once. It draws on a target of its own within
/// the context's clips, so nothing disturbs it between two blocks.
class IRenderer {
public:
    virtual ~IRenderer() = default;
    /// Without a matrix everything is drawn under the context's transform. With one, PDF pages and forms are drawn
    /// under the matrix alone, objects and forms of other kinds under both, as sheets hold their place there. Nothing
    /// shows outside `area`, which counts before the matrix.
    virtual void StartRendering(const qv_matrix* matrix, const qv_rect* area, std::uint32_t flags) = 0;
    /// True while more remains.
    virtual bool RenderNextBlock() = 0;
    /// Bits for what failed so far.
    virtual std::uint32_t GetResultCode() const = 0;
};

using RendererPtr = std::unique_ptr<IRenderer>;

} // namespace QV::Graphics
