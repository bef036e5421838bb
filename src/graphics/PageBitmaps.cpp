// Pages as pictures.
#include "base/Numbers.h"
#include "base/PixelRows.h"
#include "codecs/StreamBitmap.h"
#include "graphics/Limits.h"
#include "graphics/PageRenderer.h"

namespace QV::PDF {

namespace {

/// Whole pixels; code 0x4007 when nothing, or more than a picture may hold, would be left.
Drawing::PixelSize GetPixelSize(const qv_rect& bounds)
{
    const double width = bounds.width + 0.5, height = bounds.height + 0.5;
    if (!(width >= 1) || !(height >= 1) || width * height > Graphics::Limits::PagePixels)
        ThrowError(Error::InvalidParam);
    return {ClampTo<std::int32_t>(width), ClampTo<std::int32_t>(height)};
}

/// Without the alpha, which is full everywhere.
ISmartPtr<Graphics::IBitmapData> ToRGB(const Drawing::Bitmap& drawn)
{
    const auto [width, height] = drawn.GetSize();
    const auto picture =
        Graphics::CStreamBitmap::Create(std::uint32_t(width), std::uint32_t(height), Graphics::PixelRGB24);
    const Graphics::CBitmapRows rows(*picture);
    for (std::int32_t y = 0; y < height; ++y) {
        PackPixels(drawn.GetRow(y), picture->GetRow(std::uint32_t(y)), std::size_t(width));
        picture->CommitRow(std::uint32_t(y));
    }
    return picture;
}

ISmartPtr<Graphics::IBitmapData> ToBGRA(const Drawing::Bitmap& drawn)
{
    const auto [width, height] = drawn.GetSize();
    const auto picture =
        Graphics::CStreamBitmap::Create(std::uint32_t(width), std::uint32_t(height), Graphics::PixelBGRA32);
    const Graphics::CBitmapRows rows(*picture);
    for (std::int32_t y = 0; y < height; ++y) {
        std::memcpy(picture->GetRow(std::uint32_t(y)), drawn.GetRow(y), std::size_t(width) * 4);
        picture->CommitRow(std::uint32_t(y));
    }
    return picture;
}

} // namespace

ISmartPtr<Graphics::IBitmapData> CPage::RenderToBitmap(const BackgroundColor& background, const qv_matrix* matrix,
                                                       std::uint32_t flags, std::uint32_t annotation_mask)
{
    const qv_matrix to_pixels = matrix ? *matrix : GetDisplayMatrix(1, 0, 0, 0, 72);
    qv_rect bounds = GetBoxRect();
    bounds.Transform(to_pixels);
    const ISmartPtr<Drawing::Bitmap> drawn = Drawing::Bitmap::Create(GetPixelSize(bounds));
    const Drawing::TargetPtr target = Drawing::Target::CreateForBitmap(drawn);
    const auto part = [](std::uint8_t value) { return float(value) / 255; };
    target->Clear({part(background.red), part(background.green), part(background.blue), part(background.alpha)});
    Graphics::CPageRenderer renderer(*target, GetService(), to_pixels);
    renderer.StartPage(*this, annotation_mask);
    while (renderer.RenderNextBlock()) {
    }
    return background.alpha == 255 && !(flags & KeepAlpha) ? ToRGB(*drawn) : ToBGRA(*drawn);
}

} // namespace QV::PDF
