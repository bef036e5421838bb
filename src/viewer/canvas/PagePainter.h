// Draws the visible pages of a viewer, a few milliseconds at a time.
#pragma once

#include "viewer/DocController.h"
#include "viewer/canvas/Canvas.h"

#include <chrono>

namespace QV::Viewer {

/// Made for one state of the view. Finished pages come from the canvas's cache and go there.
class CPagePainter {
public:
    /// `area` is the part of the view that is to be drawn.
    CPagePainter(CCanvas& canvas, const CViewerConfig& config, const DocControllerPtr& controller, const qv_rect& area);

    /// These draw until their time is over, and answer whether more remains.
    bool Begin(Graphics::IDrawingContextEx& target);
    bool DrawNextBlocks(Graphics::IDrawingContextEx& target);

private:
    using Picture = CPageCache::Picture;

    std::uint64_t DrawFrame(Graphics::IDrawingContextEx& target, std::int32_t page);
    qv_rect GetViewRect(std::int32_t page) const;
    bool DrawPage(Graphics::IDrawingContextEx& target, std::int32_t page, const qv_rect& place);
    bool DrawToPicture(Graphics::IDrawingContextEx& target, std::int32_t page, const qv_rect& place);
    Picture CreatePicture(const Graphics::IDrawingContextEx& target, const qv_rect& place) const;
    bool DrawBlock(Graphics::IDrawingContextEx& target, std::int32_t page, const qv_point& origin);
    void DrawLabel(Graphics::IDrawingContextEx& target, std::int32_t page, const qv_rect& place) const;

    CCanvas& canvas_;
    const CViewerConfig& config_;
    const DocControllerPtr controller_;
    const qv_rect area_;
    const qv_point origin_;
    const ISmartPtr<CPageCache> cache_;
    const std::vector<std::int32_t> pages_;
    std::size_t position_ = 0;
    bool uses_cache_ = false;
    /// The page at the position has begun.
    bool has_begun_ = false;
    bool has_failed_ = false;
    /// Where it is drawn when it will be kept.
    Picture picture_;
};

/// Stretched and turned about its middle, when it was drawn for another view. `place` is that of its page in the view.
void DrawPagePicture(Graphics::IDrawingContextEx& target, const CCanvas& canvas, const CPageCache::Found& found,
                     const qv_rect& place);
/// What was found or is selected, over its page.
void DrawHighlight(Graphics::IDrawingContextEx& target, CCanvas& canvas, const CViewerConfig& config);

} // namespace QV::Viewer
