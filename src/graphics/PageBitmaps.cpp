// Pages as pictures.
#include "base/Numbers.h"
#include "base/PixelRows.h"
#include "codecs/StreamBitmap.h"
#include "graphics/Limits.h"
#include "graphics/PageRenderer.h"
#include "platform/MemoryStream.h"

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

/// The picture keeps the memory in which it was drawn: pages are large, and copying them costs more than drawing many
/// of them. Without `with_alpha` each row moves together in its place.
ISmartPtr<Graphics::IBitmapData> MakePicture(Drawing::Bitmap& drawn, bool with_alpha)
{
    const auto [width, height] = drawn.GetSize();
    const Graphics::PixelFormat format = with_alpha ? Graphics::PixelBGRA32 : Graphics::PixelRGB24;
    const std::uint64_t stride = Graphics::GetStride(std::uint64_t(width), format);
    if (!with_alpha)
        for (std::int32_t y = 0; y < height; ++y)
            PackPixels(drawn.GetRow(y), drawn.GetRow(0) + std::uint64_t(y) * stride, std::size_t(width));
    return MakeRef<Graphics::CStreamBitmap>(CMemoryStream::Create(drawn.TakeMemory(), stride * std::uint64_t(height)),
                                            std::uint32_t(width), std::uint32_t(height), format);
}

} // namespace

ISmartPtr<Graphics::IBitmapData> CPage::RenderToBitmap(const BackgroundColor& background, const qv_matrix* matrix,
                                                       std::uint32_t flags, std::uint32_t annotation_mask)
{
    const qv_matrix to_pixels = matrix ? *matrix : GetDisplayMatrix(1, 0, 0, 0, 72);
    qv_rect bounds = GetBoxRect();
    bounds.Transform(to_pixels);
    const ISmartPtr<Drawing::Bitmap> drawn = Drawing::Bitmap::Create(GetPixelSize(bounds));
    {
        const Drawing::TargetPtr target = Drawing::Target::CreateForBitmap(drawn);
        const auto part = [](std::uint8_t value) { return float(value) / 255; };
        target->Clear({part(background.red), part(background.green), part(background.blue), part(background.alpha)});
        Graphics::CPageRenderer renderer(*target, GetService(), to_pixels);
        renderer.StartPage(*this, annotation_mask);
        while (renderer.RenderNextBlock()) {
        }
        // The renderer ends its clips when it goes, and draws for it.
    }
    return MakePicture(*drawn, background.alpha != 255 || flags & KeepAlpha);
}

} // namespace QV::PDF
