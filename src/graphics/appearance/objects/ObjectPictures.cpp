#include "graphics/appearance/objects/ObjectPictures.h"

#include "content/convert/ImageWriter.h"
#include "graphics/contexts/ReducedPicture.h"
#include "pdf/content/images/XOImage.h"
#include "system/drawing/Pixels.h"

namespace QV::Graphics {

using PDF::ImagePart;

PDF::IStreamObject* ObjectPicture::GetStream() const
{
    return shared ? nullptr : Content::GetImageStream(image);
}

ISmartPtr<IBitmapDataEx> ObjectPicture::GetPixels() const
{
    if (shared) return QueryInterface<IBitmapDataEx>(shared->GetBitmap());
    if (auto* picture = QueryInterface<PDF::IXOImage>(image.Get())) return picture->GetBitmap();
    return QueryInterface<IBitmapDataEx>(image);
}

namespace {

/// How a picture's unit square, with y up, lies on pixels.
struct View {
    View(CContentPainter& painter, const PDF::Content::GraphicsState& state)
        : device(state.matrix * painter.GetMatrix() * painter.GetTarget().GetScale()),
          visible(painter.GetTarget().GetClipBox())
    {}

    ImagePart Read(IBitmapDataEx& pixels, bool is_mask) const
    {
        const double width = pixels.GetWidth(), height = pixels.GetHeight();
        const qv_matrix place(1 / width, 0, 0, -1 / height, 0, 1);
        const ReducedPicture reduced = ReducePicture(pixels, place * device, visible, is_mask);
        if (!reduced.bitmap) return {};
        const Drawing::PixelSize size = reduced.bitmap->GetSize();
        qv_rect region(0, 0, size.width, size.height);
        region.Transform(reduced.part.GetPlace() * qv_matrix::Scaling(1 / width, 1 / height));
        return {reduced.bitmap, region};
    }

    qv_matrix device;
    Drawing::PixelRect visible;
};

/// The same pixels with nothing but an alpha.
template<class GetAlpha>
ImagePart MakeAlpha(const ImagePart& part, GetAlpha get_alpha)
{
    if (!part.bitmap) return {};
    const Drawing::PixelSize size = part.bitmap->GetSize();
    ImagePart alpha{Drawing::Bitmap::Create(size), part.region};
    for (std::int32_t y = 0; y < size.height; ++y) {
        const Drawing::Pixel* from = part.bitmap->GetPixels(y);
        std::transform(from, from + size.width, alpha.bitmap->GetPixels(y),
                       [&](Drawing::Pixel pixel) { return Drawing::Pixel(get_alpha(pixel)) << 24; });
    }
    return alpha;
}

ImagePart ReadMask(CContentPainter& painter, const View& view, const ObjectPicture& mask)
{
    if (PDF::IStreamObject* stream = mask.GetStream()) {
        const PDF::ImageRaster raster = PDF::DecodeImage(*stream, painter.GetService(), view.device, view.visible);
        return raster.colors.bitmap ? MakeAlpha(raster.colors, Drawing::GetLightness) : raster.mask;
    }
    const ISmartPtr<IBitmapDataEx> pixels = mask.GetPixels();
    if (!pixels) return {};
    return IsGrey(pixels->GetPixelFormat()) ? view.Read(*pixels, true)
                                            : MakeAlpha(view.Read(*pixels, false), Drawing::GetLightness);
}

/// Dark samples paint, as in the stencils of files. Pictures that were made of one have been turned already.
ImagePart ReadStencil(const View& view, IBitmapDataEx& pixels)
{
    if (!IsGrey(pixels.GetPixelFormat()))
        return MakeAlpha(view.Read(pixels, false),
                         [](Drawing::Pixel pixel) { return 255 - Drawing::GetLightness(pixel); });
    const ImagePart mask = view.Read(pixels, true);
    return pixels.IsMaskInverted() ? mask : MakeAlpha(mask, [](Drawing::Pixel pixel) { return 255 - (pixel >> 24); });
}

PDF::ImageRaster ReadPicture(CContentPainter& painter, const PDF::Content::GraphicsState& state,
                             const ObjectPicture& picture, const PictureMask& mask, bool is_stencil)
{
    const View view(painter, state);
    PDF::ImageRaster raster;
    if (PDF::IStreamObject* stream = picture.GetStream()) {
        raster = PDF::DecodeImage(*stream, painter.GetService(), view.device, view.visible, state.device_spaces);
        raster.has_own_alpha = false;
        if (raster.colors.bitmap) raster.mask = {};
    } else if (const ISmartPtr<IBitmapDataEx> pixels = picture.GetPixels()) {
        if (is_stencil)
            raster.mask = ReadStencil(view, *pixels);
        else
            raster.colors = view.Read(*pixels, false);
        raster.has_own_alpha = GetChannels(pixels->GetPixelFormat()) == 4 && pixels->GetPixelFormat() != PixelCMYK32;
    } else {
        ThrowError(Error::InvalidFormat);
    }
    if (!mask.picture || !raster.colors.bitmap) return raster;
    raster.mask = ReadMask(painter, view, *mask.picture);
    raster.has_own_alpha = true;
    return raster;
}

} // namespace

void PaintObjectPicture(CContentPainter& painter, const PDF::Content::GraphicsState& state,
                        const ObjectPicture& picture, const PictureMask& mask, bool is_stencil)
{
    PDF::IStreamObject* stream = picture.GetStream();
    if (stream && mask.is_own) return painter.PaintImage(state, *stream);
    if (!(state.matrix * painter.GetMatrix()).IsInvertible()) return;
    painter.PaintPicture(state, {ReadPicture(painter, state, picture, mask, is_stencil)});
}

} // namespace QV::Graphics
