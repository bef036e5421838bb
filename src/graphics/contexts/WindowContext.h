// A drawing context for windows.
#pragma once

#include "graphics/contexts/DrawingContext.h"
#include "system/drawing/WindowSurface.h"

namespace QV::Graphics {

/// Made once for a window, which binds its surface before each painting. One unit is one pixel. `Close` shows what was
/// drawn since the last time, and nothing else.
class CWindowContext final : public IDrawingContextEx {
public:
    ContextKind GetContextKind() const override { return ContextKind::Window; }

    const Drawing::WindowSurface& GetDC() const { return surface_; }
    /// Draws on a part of the surface from now on, whose corner becomes the origin, even outside of it; a surface
    /// without bitmap ends drawing. A rendering goes on over several paintings as long as bitmap and part stay the
    /// same; else it is given up. False, and nothing bound, when nothing of the part lies on the surface.
    bool BindDC(const Drawing::WindowSurface& surface, const qv_rect& part);
    bool CreateBitmapTarget(const qv_size& size, const CColorValue& color) override;
    /// For those who have taken the touched box of the target: `Close` shows this part as well.
    void AddChange(const Drawing::PixelRect& box) { changed_ = changed_.United(box); }

private:
    void Present() override;

    Drawing::WindowSurface surface_;
    Drawing::PixelRect part_;
    Drawing::PixelRect changed_;
};

} // namespace QV::Graphics
