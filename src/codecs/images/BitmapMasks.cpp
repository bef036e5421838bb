// Pictures joined with their masks.
#include "base/Guards.h"
#include "codecs/images/ResizeEngine.h"
#include "codecs/images/StreamBitmap.h"

namespace QV::Graphics {

namespace {

ResizeSize GetSize(const IBitmapData& bitmap)
{
    return {bitmap.GetWidth(), bitmap.GetHeight()};
}

std::size_t CountPixels(const ResizeSize& size)
{
    return MultiplySizes(size.width, size.height);
}

std::vector<std::uint8_t> ReadMask(IBitmapDataEx& mask, const ResizeSize& size, CResizeEngine& engine)
{
    const ResizeSize own_size = GetSize(mask);
    std::vector<std::uint8_t> source(CountPixels(own_size)), alpha(CountPixels(size));
    mask.ReadGrey(0, 0, own_size.width, own_size.height, source);
    engine.Resize(source.data(), own_size, alpha.data(), size, 8);
    return alpha;
}

ISmartPtr<IBitmapDataEx> AddAlpha(CStreamBitmap& colors, IBitmapDataEx& mask)
{
    const ResizeSize size = GetSize(colors);
    CResizeEngine engine{ResizeFilter::Bicubic};
    const std::vector<std::uint8_t> alpha = ReadMask(mask, size, engine);
    const ISmartPtr<CStreamBitmap> result = colors.CreateBlank(PixelRGBA32);
    const CBitmapRows source_rows(colors), result_rows(*result);
    const std::uint8_t* value = alpha.data();
    for (std::uint32_t y = 0; y < size.height; ++y) {
        const std::uint8_t* source = colors.GetRow(y);
        std::uint8_t* target = result->GetRow(y);
        for (std::uint32_t x = 0; x < size.width; ++x) {
            target = std::copy_n(source, 3, target);
            *target++ = *value++;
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
    const ResizeSize colors_size = GetSize(colors), mask_size = GetSize(mask);
    ResizeSize size{std::max(colors_size.width, mask_size.width), std::max(colors_size.height, mask_size.height)};
    if (CountPixels(size) > most_pixels)
        size = CountPixels(colors_size) >= CountPixels(mask_size) ? colors_size : mask_size;

    CResizeEngine engine{ResizeFilter(filter)};
    std::vector<std::uint8_t> source(MultiplySizes(CountPixels(colors_size), 4)),
        pixels(MultiplySizes(CountPixels(size), 4));
    colors.ReadHidden(0, 0, colors_size.width, colors_size.height, source);
    engine.Resize(source.data(), colors_size, pixels.data(), size, 32);
    std::uint8_t* pixel = pixels.data();
    for (const std::uint8_t value : ReadMask(mask, size, engine)) {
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
