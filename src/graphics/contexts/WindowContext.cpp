/*
 * Ties a window's surface to a drawing target and reports what was touched there once the context
 * closes. While bitmap and part stay the same, binding again only takes over the new callback, so
 * a rendering can go on; otherwise target and rendering are let go first.
 */
#include "graphics/contexts/WindowContext.h"

#include "base/Numbers.h"

namespace QV::Graphics {

static std::int32_t ToPixel(double value)
{
    // Halves go up for negative values too: 1.5 becomes 2 and -1.5 becomes -1.
    return ClampTo<std::int32_t>(std::floor(value + 0.5));
}

bool CWindowContext::BindDC(const Drawing::WindowSurface& surface, const qv_rect& part)
{
    const Drawing::PixelRect pixels{ToPixel(part.x), ToPixel(part.y), ToPixel(part.GetMaxX()), ToPixel(part.GetMaxY())};
    if (surface.bitmap && HasTarget() && surface.bitmap == surface_.bitmap && pixels == part_) {
        surface_.present = surface.present;
        return true;
    }
    ReleaseResources(true, true);
    surface_ = {};
    if (!surface.bitmap) return true;
    const Drawing::PixelSize size = surface.bitmap->GetSize();
    if (pixels.Intersected({0, 0, size.width, size.height}).IsEmpty()) return false;
    surface_ = surface;
    part_ = pixels;
    SetTarget(Drawing::Target::CreateForBitmap(surface.bitmap, &part_));
    return true;
}

bool CWindowContext::CreateBitmapTarget(const qv_size& size, const CColorValue& color)
{
    // Lets go of the window's surface, so that closing doesn't report changes of the new picture
    // to it.
    BindDC({}, {});
    return IDrawingContextEx::CreateBitmapTarget(size, color);
}

void CWindowContext::Present()
{
    if (!HasTarget()) return;
    Drawing::PixelRect changed = GetTarget().TakeTouchedBox().United(std::exchange(changed_, {}));
    if (changed.IsEmpty() || !surface_.present) return;
    // Boxes count from the part's corner, the callback from the surface's: with the part at 100, a
    // left edge of 3 becomes 103.
    changed.left += part_.left, changed.right += part_.left;
    changed.top += part_.top, changed.bottom += part_.top;
    surface_.present(changed);
}

} // namespace QV::Graphics
