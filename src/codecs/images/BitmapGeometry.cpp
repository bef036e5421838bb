// Pictures cut out and turned.
#include "base/Guards.h"
#include "base/Numbers.h"
#include "codecs/images/Samples.h"
#include "codecs/images/StreamBitmap.h"

namespace QV::Graphics {

namespace {

ISmartPtr<CStreamBitmap> Cut(CStreamBitmap& picture, std::uint32_t x, std::uint32_t y, std::uint32_t width,
                             std::uint32_t height)
{
    // The row and offset sums below check nothing themselves, so the rectangle has to be tested
    // first.
    picture.CheckRectangle(x, y, width, height);
    const ISmartPtr<CStreamBitmap> copy = CStreamBitmap::Create(width, height, picture.GetPixelFormat());
    picture.CopyAttributes(*copy);
    const std::uint32_t bits = GetBitsPerPixel(picture.GetPixelFormat());
    std::vector<std::uint8_t> samples(bits < 8 ? width : 0);
    const CBitmapRows source_rows(picture), copy_rows(*copy);
    for (std::uint32_t row = 0; row < height; ++row) {
        const std::uint8_t* source = picture.GetRow(y + row);
        std::uint8_t* target = copy->GetRow(row);
        if (bits < 8) {
            // A cut can start inside a byte: x = 3 with 4 bits is half way into byte 1. So the
            // samples are unpacked and packed again from the start of a byte.
            UnpackSamples(source, x, width, bits, samples.data());
            PackSamples(samples.data(), width, bits, target);
        } else {
            std::memcpy(target, source + std::size_t(x) * bits / 8, std::size_t(width) * bits / 8);
        }
        copy->CommitRow(row);
    }
    return copy;
}

/// Puts a row's pixels `step` pixels apart.
template<std::size_t Size>
void SpreadPixels(const std::uint8_t* source, std::uint32_t count, std::uint8_t* target, std::ptrdiff_t step)
{
    // The step counts pixels, not bytes, and is negative when the row runs upwards or to the left.
    for (; count; --count, source += Size, target += step * std::ptrdiff_t(Size)) std::memcpy(target, source, Size);
}

/// The pixels of a turned picture of that size, those of less than a byte in a byte each.
std::vector<std::uint8_t> TurnPixels(CStreamBitmap& picture, std::int32_t degrees, std::uint32_t width,
                                     std::uint32_t height, std::size_t pixel_size)
{
    const std::uint32_t bits = picture.GetBitsPerComponent(), old_width = picture.GetWidth();
    // This holds the whole turned picture, with a full byte even for a one-bit pixel, so the size
    // is multiplied with a check.
    std::vector<std::uint8_t> pixels(MultiplySizes(std::uint64_t(width) * pixel_size, height));
    std::vector<std::uint8_t> samples(bits < 8 ? old_width : 0);
    const CBitmapRows rows(picture);
    for (std::uint32_t y = 0; y < picture.GetHeight(); ++y) {
        const std::uint8_t* source = picture.GetRow(y);
        if (bits < 8) {
            UnpackSamples(source, 0, old_width, bits, samples.data());
            source = samples.data();
        }
        // Where this row's first pixel goes, and how far apart the others follow.
        const std::size_t column = degrees == 90 ? width - 1 - y : degrees == 180 ? width - 1 : y;
        // Turns go clockwise. A picture 3 wide and 2 high becomes 2 wide and 3 high: at 90 degrees
        // its first row starts in column 1 of row 0 and goes down, to pixels 1, 3, 5; at 270
        // degrees it starts in column 0 of row 2 and goes up, to pixels 4, 2, 0.
        const std::size_t row = degrees == 90 ? 0 : height - 1 - (degrees == 180 ? y : 0);
        const std::ptrdiff_t step = degrees == 90    ? std::ptrdiff_t(width)
                                    : degrees == 180 ? -1
                                                     : -std::ptrdiff_t(width);
        std::uint8_t* target = pixels.data() + (row * width + column) * pixel_size;
        // Any size but 1 and 3 is moved as 4 bytes, so a format with another number of channels
        // would need its own case here.
        const auto spread = pixel_size == 1 ? SpreadPixels<1> : pixel_size == 3 ? SpreadPixels<3> : SpreadPixels<4>;
        spread(source, old_width, target, step);
    }
    return pixels;
}

} // namespace

ISmartPtr<IBitmapDataEx> CStreamBitmap::CopyRect(std::uint32_t x, std::uint32_t y, std::uint32_t width,
                                                 std::uint32_t height)
{
    return Cut(*this, x, y, width, height);
}

ISmartPtr<IBitmapData> CStreamBitmap::CopyRectF(double x, double y, double width, double height)
{
    std::uint32_t values[4];
    const double given[4] = {x, y, width, height};
    for (int index = 0; index < 4; ++index) {
        // Written as a negation so that NaN fails too. Values just below zero, such as -0.5, get
        // through to the clamping.
        if (!(given[index] > -1)) ThrowError(Error::InvalidParam);
        values[index] = ClampTo<std::uint32_t>(given[index]);
    }
    return Cut(*this, values[0], values[1], values[2], values[3]);
}

ISmartPtr<IBitmapData> CStreamBitmap::Rotate(std::int32_t degrees)
{
    if (degrees != 90 && degrees != 180 && degrees != 270) ThrowError(Error::InvalidParam);
    const bool is_upright = degrees == 180;
    // A quarter turn swaps the sides, a half turn keeps them.
    const std::uint32_t width = is_upright ? width_ : height_, height = is_upright ? height_ : width_;
    const ISmartPtr<CStreamBitmap> turned = Create(width, height, format_);
    CopyAttributes(*turned);
    const std::uint32_t bits = GetBitsPerComponent();
    // Samples of less than 8 bits take a byte each while they are turned and are packed again
    // below; with 8 bits a pixel's channels move together, 3 bytes for RGB24.
    const std::size_t pixel_size = bits == 8 ? GetChannels(format_) : 1;
    const std::vector<std::uint8_t> pixels = TurnPixels(*this, degrees, width, height, pixel_size);
    const CBitmapRows rows(*turned);
    for (std::uint32_t y = 0; y < height; ++y) {
        const std::uint8_t* source = pixels.data() + std::size_t(y) * width * pixel_size;
        if (bits < 8)
            PackSamples(source, width, bits, turned->GetRow(y));
        else
            std::memcpy(turned->GetRow(y), source, width * pixel_size);
        turned->CommitRow(y);
    }
    return turned;
}

} // namespace QV::Graphics
