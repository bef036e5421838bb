// Pictures of a part of a page, for hosts.
#pragma once

#include "graphics/contexts/BitmapContext.h"
#include "viewer/DocController.h"
#include "viewer/canvas/Canvas.h"

namespace QV::Viewer {

struct PagePart {
    std::int32_t page = -1;
    /// On the page as it is shown at zoom 1.
    qv_point center;
    /// Pixels for one unit of that.
    double scale = 1;
    /// In pixels, as the view is turned.
    qv_size size;
};

/// As the view shows it. Codes: 0x4007 for null, 0x4008 without a document.
void DrawPagePart(CCanvas& canvas, const CViewerConfig& config, IViewerDocController* controller, const PagePart& part,
                  Graphics::IDrawingContext* target);
/// Null for one that would be too large.
ISmartPtr<Graphics::IBitmapDataEx> CreatePagePicture(CCanvas& canvas, const CViewerConfig& config,
                                                     IViewerDocController* controller, const PagePart& part);

} // namespace QV::Viewer
