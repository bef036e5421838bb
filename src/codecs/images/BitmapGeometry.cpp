// Pictures cut out, turned, scaled, and joined with masks.
#include "base/Guards.h"
#include "base/Numbers.h"
#include "codecs/images/ResizeEngine.h"
#include "codecs/images/Samples.h"
#include "codecs/images/StreamBitmap.h"
#include "platform/Log.h"

#include <cmath>

namespace QV::Graphics {

ISmartPtr<IBitmapDataEx> CStreamBitmap::CopyRect(std::uint32_t x, std::uint32_t y, std::uint32_t width,
                                                 std::uint32_t height)
{
    CheckRectangle(x, y, width, height);
    const ISmartPtr<CStreamBitmap> copy = Create(width, height, format_);
    CopyAttributes(*copy);
    const std::uint32_t bits = GetBitsPerPixel(format_);
    std::vector<std::uint8_t> samples(bits < 8 ? width : 0);
    const CBitmapRows source_rows(*this), copy_rows(*copy);
    for (std::uint32_t row = 0; row < height; ++row) {
        const std::uint8_t* source = GetRow(y + row);
        std::uint8_t* target = copy->GetRow(row);
        if (bits < 8) {
            UnpackSamples(source, x, width, bits, samples.data());
            PackSamples(samples.data(), width, bits, target);
        } else {
            std::memcpy(target, source + std::size_t(x) * bits / 8, std::size_t(width) * bits / 8);
        }
        copy->CommitRow(row);
    }
    return copy;
}

ISmartPtr<IBitmapData> CStreamBitmap::CopyRectF(double x, double y, double width, double height)
{
    std::uint32_t values[4];
    const double given[4] = {x, y, width, height};
    for (int index = 0; index < 4; ++index) {
        if (!(given[index] > -1)) ThrowError(Error::InvalidParam);
        values[index] = ClampTo<std::uint32_t>(given[index]);
    }
    return CopyRect(values[0], values[1], values[2], values[3]);
}

/// Puts a row's pixels `step` pixels apart.
template<std::size_t Size>
static void SpreadPixels(const std::uint8_t* source, std::uint32_t count, std::uint8_t* target, std::ptrdiff_t step)
{
    for (; count; --count, source += Size, target += step * std::ptrdiff_t(Size)) std::memcpy(target, source, Size);
}

ISmartPtr<IBitmapData> CStreamBitmap::Rotate(std::int32_t degrees)
{
    if (degrees != 90 && degrees != 180 && degrees != 270) ThrowError(Error::InvalidParam);
    const bool is_upright = degrees == 180;
    const std::uint32_t width = is_upright ? width_ : height_, height = is_upright ? height_ : width_;
    const ISmartPtr<CStreamBitmap> turned = Create(width, height, format_);
    CopyAttributes(*turned);
    turned->color_converter_ = color_converter_;

    const std::uint32_t bits = GetBitsPerComponent();
    const std::size_t pixel_size = bits == 8 ? GetChannels(format_) : 1;
    std::vector<std::uint8_t> pixels(MultiplySizes(std::uint64_t(width) * pixel_size, height));
    std::vector<std::uint8_t> samples(bits < 8 ? width_ : 0);
    {
        const CBitmapRows rows(*this);
        for (std::uint32_t y = 0; y < height_; ++y) {
            const std::uint8_t* source = GetRow(y);
            if (bits < 8) {
                UnpackSamples(source, 0, width_, bits, samples.data());
                source = samples.data();
            }
            // Where this row's first pixel goes, and how far apart the others follow.
            const std::size_t column = degrees == 90 ? width - 1 - y : degrees == 180 ? width - 1 : y;
            const std::size_t row = degrees == 90 ? 0 : height - 1 - (is_upright ? y : 0);
            const std::ptrdiff_t step = degrees == 90    ? std::ptrdiff_t(width)
                                        : degrees == 180 ? -1
                                                         : -std::ptrdiff_t(width);
            std::uint8_t* target = pixels.data() + (row * width + column) * pixel_size;
            const auto spread = pixel_size == 1 ? SpreadPixels<1> : pixel_size == 3 ? SpreadPixels<3> : SpreadPixels<4>;
            spread(source, width_, target, step);
        }
    }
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

namespace {

/// Large pictures are scaled piece by piece, so that memory stays small. Each piece is rounded up for itself.
class CTiles {
public:
    struct Tile {
        std::uint32_t start, size;
        std::uint32_t out_start, out_size;
    };

    CTiles(std::uint32_t size, double factor)
    {
        const std::uint32_t count = size <= Edge ? 1 : (size - 201) / Edge + 1;
        for (std::uint32_t index = 0; index < count; ++index) {
            const std::uint32_t start = index * Edge, length = index + 1 < count ? Edge : size - start;
            const std::uint32_t out = std::uint32_t(std::max(std::ceil(length * factor), 1.0));
            tiles_.push_back({start, length, total_, out});
            total_ += out;
        }
    }
    const std::vector<Tile>& Get() const { return tiles_; }
    std::uint32_t GetTotal() const { return total_; }

private:
    static constexpr std::uint32_t Edge = 1000;
    std::vector<Tile> tiles_;
    std::uint32_t total_ = 0;
};

/// `read` fills a buffer with the pixels of a tile, `write` takes one row of the result and its place.
template<class Read, class Write>
void ScaleTiles(const CTiles& columns, const CTiles& rows, std::int32_t filter, std::uint32_t channels, Read read,
                Write write)
{
    CResizeEngine engine{ResizeFilter(filter)};
    std::vector<std::uint8_t> source, target;
    for (const CTiles::Tile& row : rows.Get())
        for (const CTiles::Tile& column : columns.Get()) {
            source.resize(std::size_t(column.size) * row.size * channels);
            target.resize(std::size_t(column.out_size) * row.out_size * channels);
            read(column.start, row.start, column.size, row.size, source);
            engine.Resize(source.data(), {column.size, row.size}, target.data(), {column.out_size, row.out_size},
                          8 * channels);
            for (std::uint32_t y = 0; y < row.out_size; ++y)
                write(column.out_start, row.out_start + y, column.out_size,
                      target.data() + std::size_t(y) * column.out_size * channels);
        }
}

} // namespace

ISmartPtr<IBitmapData> CStreamBitmap::Scale(double factor, std::int32_t filter)
{
    const double width = width_ * factor, height = height_ * factor;
    if (!(width >= 1) || !(height >= 1) || width / 1000 * height_ / 1000 > 100) return nullptr;
    try {
        return IsGrey(format_) ? ScaleGrey(factor, filter) : ScaleColors(factor, filter);
    } catch (const std::exception&) {
        Log::WriteLine(2, "Resize image failed");
        return nullptr;
    }
}

ISmartPtr<CStreamBitmap> CStreamBitmap::ScaleGrey(double factor, std::int32_t filter)
{
    const CTiles columns(width_, factor), rows(height_, factor);
    const std::uint32_t bits = GetBitsPerComponent(), levels = (1u << bits) - 1;
    const ISmartPtr<CStreamBitmap> grey = Create(columns.GetTotal(), rows.GetTotal(), PixelGrey8);
    {
        const CBitmapRows guard(*grey);
        ScaleTiles(
            columns, rows, filter, 1,
            [&](auto x, auto y, auto width, auto height, auto& out) { ReadGrey(x, y, width, height, out, 1); },
            [&](auto x, auto y, auto width, const std::uint8_t* source) {
                std::memcpy(grey->GetRow(y) + x, source, width);
                grey->CommitRow(y);
            });
    }
    const ISmartPtr<CStreamBitmap> result = bits == 8 ? grey : Create(columns.GetTotal(), rows.GetTotal(), format_);
    const auto to_sample = [&](std::uint32_t value) { return std::uint8_t((value * levels * 2 + 255) / 510); };
    if (bits < 8) {
        std::vector<std::uint8_t> samples(result->width_);
        const CBitmapRows grey_rows(*grey), result_rows(*result);
        for (std::uint32_t y = 0; y < result->height_; ++y) {
            std::transform(grey->GetRow(y), grey->GetRow(y) + result->width_, samples.begin(), to_sample);
            PackSamples(samples.data(), result->width_, bits, result->GetRow(y));
            result->CommitRow(y);
        }
    }
    CopyAttributes(*result);
    // Palette and inversion are in the pixels now.
    result->SetPalette(PixelGrey8, levels + 1, nullptr);
    result->mask_inverted_ = false;
    GreyTable table = GetGreyTable();
    const auto map = [&](std::uint32_t sample) {
        const std::uint8_t value = table[std::min(sample, levels)];
        return to_sample(mask_inverted_ ? 255u - value : value);
    };
    if (color_key_) result->color_key_ = map(*color_key_);
    for (std::uint8_t& bound : result->color_key_ranges_) bound = map(bound);
    if (result->color_key_ranges_.size() == 2 && result->color_key_ranges_[0] > result->color_key_ranges_[1])
        std::swap(result->color_key_ranges_[0], result->color_key_ranges_[1]);
    return result;
}

ISmartPtr<IBitmapData> CStreamBitmap::ScaleColors(double factor, std::int32_t filter)
{
    const CTiles columns(width_, factor), rows(height_, factor);
    const bool has_alpha = format_ == PixelRGBA32 || format_ == PixelBGRA32;
    // Inks would not come back from red, green and blue as they were.
    const bool is_plain = format_ == PixelBGRA32 || format_ == PixelCMYK32;
    const ISmartPtr<CStreamBitmap> result =
        Create(columns.GetTotal(), rows.GetTotal(), has_alpha || is_plain ? format_ : PixelRGB24);
    const auto write = [&](std::uint32_t x, std::uint32_t y, std::uint32_t width, const std::uint8_t* source) {
        std::uint8_t* target = result->GetRow(y) + std::size_t(x) * GetChannels(result->format_);
        if (is_plain) {
            std::memcpy(target, source, std::size_t(width) * 4);
        } else {
            for (; width; --width, source += 4) {
                for (int channel = 2; channel >= 0; --channel)
                    *target++ = has_alpha ? DivideByAlpha(source[channel], source[3]) : source[channel];
                if (has_alpha) *target++ = source[3];
            }
        }
        result->CommitRow(y);
    };
    {
        const CBitmapRows guard(*result);
        ScaleTiles(
            columns, rows, filter, 4,
            [&](auto x, auto y, auto width, auto height, auto& out) {
                if (!is_plain) return ReadRectangle(x, y, width, height, out, nullptr, false);
                const CBitmapRows source_rows(*this);
                for (std::size_t row = 0; row < height; ++row)
                    std::memcpy(out.data() + row * width * 4, GetRow(std::uint32_t(y + row)) + std::size_t(x) * 4,
                                std::size_t(width) * 4);
            },
            write);
    }
    if (!has_alpha && !IsIndexed(format_)) {
        result->color_key_ = color_key_;
        result->color_key_ranges_ = color_key_ranges_;
    }
    result->rendering_intent_ = rendering_intent_;
    result->resolution_ = resolution_;
    if (result->format_ == format_) return result;
    return result->ConvertTo(format_);
}

/// A mask of this size, scaled by a whole ratio if need be.
static ISmartPtr<IBitmapDataEx> FitMask(IBitmapDataEx& mask, std::uint32_t width, std::uint32_t height)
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

ISmartPtr<IBitmapDataEx> CStreamBitmap::ApplyAlphaMask(IBitmapDataEx& mask)
{
    if (format_ != PixelRGB24) ThrowError(Error::InvalidUse);
    const ISmartPtr<IBitmapDataEx> fitted = FitMask(mask, width_, height_);
    const ISmartPtr<CStreamBitmap> result = CreateBlank(PixelRGBA32);
    std::vector<std::uint8_t> alpha(width_);
    const CBitmapRows source_rows(*this), result_rows(*result);
    for (std::uint32_t y = 0; y < height_; ++y) {
        fitted->ReadGrey(0, y, width_, 1, alpha);
        const std::uint8_t* source = GetRow(y);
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

ISmartPtr<IBitmapDataEx> CStreamBitmap::ComposeWithMask(IBitmapDataEx& mask, std::int32_t filter)
{
    if (!width_ || !height_ || !mask.GetWidth() || !mask.GetHeight()) ThrowError(Error::InvalidUse);
    // The larger of both sides; two long strips across each other would need more memory than there is.
    constexpr std::uint64_t most_pixels = 100'000'000;
    const ResizeSize colors_size{width_, height_}, mask_size{mask.GetWidth(), mask.GetHeight()};
    ResizeSize size{std::max(colors_size.width, mask_size.width), std::max(colors_size.height, mask_size.height)};
    const auto count = [](const ResizeSize& of) { return std::uint64_t(of.width) * of.height; };
    if (count(size) > most_pixels) size = count(colors_size) >= count(mask_size) ? colors_size : mask_size;

    CResizeEngine engine{ResizeFilter(filter)};
    std::vector<std::uint8_t> source(MultiplySizes(count(colors_size), 4)), alpha_source(count(mask_size));
    std::vector<std::uint8_t> pixels(MultiplySizes(count(size), 4)), alpha(count(size));
    ReadRectangle(0, 0, width_, height_, source, nullptr, false);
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

} // namespace QV::Graphics
