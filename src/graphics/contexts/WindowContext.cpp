#include "graphics/contexts/WindowContext.h"

#include "base/Numbers.h"

namespace QV::Graphics {

static std::int32_t ToPixel(double value)
{
    return ClampTo<std::int32_t>(std::floor(value + 0.5));
}

bool CWindowContext::BindDC(const Drawing::WindowSurface& surface, const qv_rect& part)
{
    const Drawing::PixelRect pixels{ToPixel(part.x), ToPixel(part.y), ToPixel(part.GetMaxX()), ToPixel(part.GetMaxY())};
    if (surface.bitmap && HasTarget() && !is_own_ && surface.bitmap == surface_.bitmap && pixels == part_) {
        surface_.present = surface.present;
        return true;
    }
    ReleaseResources(true, true);
    surface_ = {};
    is_own_ = false;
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
    const Drawing::PixelSize pixels{ToPixel(size.width), ToPixel(size.height)};
    if (pixels.width < 1 || pixels.height < 1) return false;
    if (!BindDC({Drawing::Bitmap::Create(pixels), {}}, {0, 0, double(pixels.width), double(pixels.height)}))
        return false;
    GetTarget().Clear(ToDrawingColor(color));
    is_own_ = true;
    return true;
}

ISmartPtr<Drawing::Bitmap> CWindowContext::ReleaseBitmapTarget()
{
    if (!is_own_) return nullptr;
    const ISmartPtr<Drawing::Bitmap> bitmap = surface_.bitmap;
    BindDC({}, {});
    return bitmap;
}

void CWindowContext::Present()
{
    if (!HasTarget()) return;
    Drawing::PixelRect changed = GetTarget().TakeTouchedBox().United(std::exchange(changed_, {}));
    if (changed.IsEmpty() || !surface_.present) return;
    changed.left += part_.left, changed.right += part_.left;
    changed.top += part_.top, changed.bottom += part_.top;
    surface_.present(changed);
}

} // namespace QV::Graphics
