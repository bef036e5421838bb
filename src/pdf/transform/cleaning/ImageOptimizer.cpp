/*
 * Decides for one picture whether it gets fewer pixels, another colour class or a new compression,
 * and carries that out. The setters reject values outside their range by throwing, so the later
 * steps can rely on the settings. A change of class rebuilds the picture from its bitmap, scaling
 * included; if there is none or it cannot be made, the picture is merely shrunk in its own class.
 */
#include "pdf/transform/cleaning/ImageOptimizer.h"

#include <algorithm>

namespace QV::PDF {

using namespace Graphics;

void CImageOptimizer::SetCompression(std::uint32_t filter)
{
    constexpr ImageFilter known[] = {ImageFilter::None, ImageFilter::Flate, ImageFilter::DCT, ImageFilter::JPX,
                                     ImageFilter::Unknown};
    // Fax coding holds one bit per pixel, so it is accepted only when this optimizer is for black
    // and white pictures. Unknown is allowed and means that pictures keep their filter.
    const bool is_fax = ImageFilter(filter) == ImageFilter::CCITTFax && class_ == ImageClass::BlackAndWhite;
    if (!is_fax && std::ranges::find(known, ImageFilter(filter)) == std::end(known)) ThrowError(Error::InvalidParam);
    compression_ = ImageFilter(filter);
}

void CImageOptimizer::SetPixelThreshold(std::uint32_t pixels)
{
    if (pixels < 255) ThrowError(Error::InvalidParam);
    pixel_threshold_ = pixels;
}

static bool IsUsableFactor(double factor)
{
    // Both ends are excluded: 0.01 and 0.99 themselves are refused.
    return factor > 0.01 && factor < 0.99;
}

void CImageOptimizer::SetScaleFactor(double factor)
{
    if (!IsUsableFactor(factor)) ThrowError(Error::InvalidParam);
    scale_factor_ = factor;
}

void CImageOptimizer::SetTargetClass(ImageClass target)
{
    if (target != ImageClass::Color && target != ImageClass::Grey && target != ImageClass::BlackAndWhite)
        ThrowError(Error::InvalidParam);
    target_class_ = target;
}

/// 1 for pictures that keep their size.
double CImageOptimizer::GetFactor(const CXOImage& image) const
{
    const double width = image.GetWidth(), height = image.GetHeight();
    if (width < 1 || height < 1 || width * height < pixel_threshold_) return 1;
    constexpr std::uint32_t least_base = 15;
    // A base of 15 or more takes precedence over the fixed factor: a base of 500000 with a
    // threshold of 1000000 gives 0.5. The cast keeps the division from being done in integers.
    double factor = scale_base_ < least_base ? scale_factor_ : double(scale_base_) / pixel_threshold_;
    if (!IsUsableFactor(factor)) return 1;
    // No side gets shorter than a pixel.
    factor = std::max(factor, 1 / std::min(width, height));
    return factor > 0.99 ? 1 : factor;
}

ImageClass GetImageClass(const CXOImage& image)
{
    // One bit counts as black and white whatever the colour space, even if a palette gives the two
    // values other colours. A picture without a known space counts as colour.
    if (image.GetBitsPerComponent() == 1) return ImageClass::BlackAndWhite;
    const ColorSpacePtr space = image.GetColorTransformer();
    const ColorSpaceFamily family = space ? space->GetFamily() : ColorSpaceFamily::Unknown;
    const bool is_grey = family == ColorSpaceFamily::DeviceGray || family == ColorSpaceFamily::CalGray ||
                         (family == ColorSpaceFamily::ICCBased && space->GetComponentCount() == 1);
    return is_grey ? ImageClass::Grey : ImageClass::Color;
}

/// Spot colours would become something else, and a mask that is a part of the colours would not fit them any more.
static bool MayChangeClass(const CXOImage& image)
{
    if (image.IsImageMask() || image.GetColorKeyMask()) return false;
    const ColorSpacePtr space = image.GetColorTransformer();
    if (!space) return false;
    // A palette is judged by the space its entries are in, so an indexed picture over a Separation
    // space is refused too.
    const auto indexed = space->GetIndexedColors();
    const ColorSpaceFamily family = indexed ? indexed->base.GetFamily() : space->GetFamily();
    return family != ColorSpaceFamily::Separation && family != ColorSpaceFamily::DeviceN && !image.HasMatte();
}

bool CImageOptimizer::ChangeClass(CXOImage& image, double factor, ImageFilter filter) const
{
    ISmartPtr<IBitmapData> picture = image.GetBitmap();
    if (picture && factor < 1) picture = picture->Scale(factor, std::int32_t(resample_mode_));
    // Nothing has been changed in the picture up to here, so the caller can still fall back to
    // shrinking it.
    if (!picture) return false;
    const PixelFormat wanted = target_class_ == ImageClass::Color  ? PixelRGB24
                               : target_class_ == ImageClass::Grey ? PixelGrey8
                                                                   : PixelGrey1;
    // Conversion goes in steps, first to RGB, then to grey, then to one bit, so a black and white
    // target passes through both others.
    if (picture->GetPixelFormat() != PixelRGB24) picture = picture->ConvertTo(PixelRGB24);
    if (wanted != PixelRGB24) picture = picture->ConvertTo(PixelGrey8);
    if (wanted == PixelGrey1) picture = picture->ConvertTo(PixelGrey1);
    const bool is_photograph = filter == ImageFilter::DCT || filter == ImageFilter::JPX;
    const bool is_small = std::min(picture->GetWidth(), picture->GetHeight()) < 32;
    // Photographic filters are used for grey and colour pictures with both sides at least 32
    // pixels. A colour picture of 20 by 400 asked for as DCT is stored with Flate instead.
    const bool fits =
        filter == ImageFilter::CCITTFax ? wanted == PixelGrey1 : is_photograph && !is_small && wanted != PixelGrey1;
    // The stencil is for the place, not for the colours.
    IObject* stencil = image.GetObject().GetRaw("Mask");
    image.SetBitmap(*QueryInterface<IBitmapDataEx>(picture.Get()), fits ? filter : ImageFilter::Flate, quality_);
    if (stencil) image.GetObject().Set("Mask", stencil);
    return true;
}

void CImageOptimizer::Optimize(CXOImage& image, std::uint32_t what, bool is_mask) const
{
    // The name before the colons finds the set of flags and not this method, because such a lookup
    // ignores functions.
    const bool is_coded_anew = what & Optimize::RecompressImages && compression_ != ImageFilter::Unknown;
    const ImageFilter filter = is_coded_anew ? compression_ : image.GetFilter();
    // Black and white is small, and loses thin lines.
    const bool may_scale = image.GetBitsPerComponent() != 1 && image.CanScale();
    const double factor = what & Optimize::ScaleImages && may_scale ? GetFactor(image) : 1;
    // Masks can still be scaled and recompressed, but they keep their class.
    const bool changes_class =
        what & Optimize::ChangeImageClass && target_class_ != class_ && !is_mask && MayChangeClass(image);
    if (changes_class && ChangeClass(image, factor, filter)) return;
    // When only the size changes, the picture's present filter is used again. With neither a new
    // coding nor a smaller size it is not touched.
    if (is_coded_anew || factor < 1) image.Shrink({filter, quality_, factor, std::int32_t(resample_mode_)});
}

} // namespace QV::PDF
