// Pictures joined with their masks.
#include "base/Guards.h"
#include "codecs/images/ResizeEngine.h"
#include "codecs/images/StreamBitmap.h"

namespace QV::Graphics {

namespace {

/// A mask of this size, scaled by a whole ratio if need be.
ISmartPtr<IBitmapDataEx> FitMask(IBitmapDataEx& mask, std::uint32_t width, std::uint32_t height)
{
    const auto fits = [&](const IBitmapData& bitmap) {
        return bitmap.GetWidth() == width && bitmap.GetHeight() == height;
    };
    if (fits(mask)) return ISmartPtr<IBitmapDataEx>(&mask);
    if (mask.GetWidth() == 0 || width == 0) ThrowError(Error::Library);
    const double factor =
        mask.GetWidth() < width ? width / mask.GetWidth() : 1.0 / std::max(mask.GetWidth() / width, 1u);
    const auto scaled = QueryInterface<IBitmapDataEx>(mask.Scale(factor, std::int32_t(ResizeFilter::Bicubic)));
    if (!scaled || !fits(*scaled)) ThrowError(Error::Library);
    return scaled;
}

ISmartPtr<IBitmapDataEx> AddAlpha(CStreamBitmap& colors, IBitmapDataEx& mask)
{
    const std::uint32_t width = colors.GetWidth(), height = colors.GetHeight();
    const ISmartPtr<IBitmapDataEx> fitted = FitMask(mask, width, height);
    const ISmartPtr<CStreamBitmap> result = colors.CreateBlank(PixelRGBA32);
    std::vector<std::uint8_t> alpha(width);
    const CBitmapRows source_rows(colors), result_rows(*result);
    for (std::uint32_t y = 0; y < height; ++y) {
        fitted->ReadGrey(0, y, width, 1, alpha);
        const std::uint8_t* source = colors.GetRow(y);
        std::uint8_t* target = result->GetRow(y);
        for (const std::uint8_t value : alpha) {
            target = std::copy_n(source, 3, target);
            *target++ = value;
            source += 3;
        }
        result->CommitRow(y);
    }
    return result;
}

ISmartPtr<IBitmapDataEx> Compose(CStreamBitmap& colors, IBitmapDataEx& mask, std::int32_t filter)
{
    // The larger of both sides; two long strips across each other would need more memory than there is.
    constexpr std::uint64_t most_pixels = 100'000'000;
    const ResizeSize colors_size{colors.GetWidth(), colors.GetHeight()}, mask_size{mask.GetWidth(), mask.GetHeight()};
    ResizeSize size{std::max(colors_size.width, mask_size.width), std::max(colors_size.height, mask_size.height)};
    const auto count = [](const ResizeSize& of) { return std::uint64_t(of.width) * of.height; };
    if (count(size) > most_pixels) size = count(colors_size) >= count(mask_size) ? colors_size : mask_size;

    CResizeEngine engine{ResizeFilter(filter)};
    std::vector<std::uint8_t> source(MultiplySizes(count(colors_size), 4)), alpha_source(count(mask_size));
    std::vector<std::uint8_t> pixels(MultiplySizes(count(size), 4)), alpha(count(size));
    colors.ReadHidden(0, 0, colors_size.width, colors_size.height, source);
    mask.ReadGrey(0, 0, mask_size.width, mask_size.height, alpha_source);
    engine.Resize(source.data(), colors_size, pixels.data(), size, 32);
    engine.Resize(alpha_source.data(), mask_size, alpha.data(), size, 8);
    std::uint8_t* pixel = pixels.data();
    for (const std::uint8_t value : alpha) {
        for (int channel = 0; channel < 4; ++channel) pixel[channel] = MultiplyByAlpha(pixel[channel], value);
        pixel += 4;
    }
    const StreamPtr rows = CreatePixelStream();
    for (std::size_t done = 0; done < pixels.size();) {
        const std::size_t part = std::min<std::size_t>(pixels.size() - done, 64 << 20);
        rows->Write(pixels.data() + done, std::uint32_t(part));
        done += part;
    }
    return MakeRef<CStreamBitmap>(rows, size.width, size.height, PixelBGRA32);
}

} // namespace

ISmartPtr<IBitmapDataEx> CStreamBitmap::ApplyAlphaMask(IBitmapDataEx& mask)
{
    if (format_ != PixelRGB24) ThrowError(Error::InvalidUse);
    return AddAlpha(*this, mask);
}

ISmartPtr<IBitmapDataEx> CStreamBitmap::ComposeWithMask(IBitmapDataEx& mask, std::int32_t filter)
{
    if (!width_ || !height_ || !mask.GetWidth() || !mask.GetHeight()) ThrowError(Error::InvalidUse);
    return Compose(*this, mask, filter);
}

} // namespace QV::Graphics
