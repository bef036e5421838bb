// Pictures of another size.
#include "codecs/images/ResizeEngine.h"
#include "codecs/images/Samples.h"
#include "codecs/images/StreamBitmap.h"
#include "platform/Log.h"

#include <cmath>

namespace QV::Graphics {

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

std::uint8_t ToSample(std::uint32_t grey, std::uint32_t levels)
{
    return std::uint8_t((grey * levels * 2 + 255) / 510);
}

/// Colour keys of few bits, where palette and inversion have gone into the pixels.
void ScaleColorKeys(const CStreamBitmap& picture, CStreamBitmap& result, std::uint32_t levels)
{
    const CStreamBitmap::GreyTable table = picture.GetGreyTable();
    const auto map = [&](std::uint32_t sample) {
        const std::uint8_t value = table[std::min(sample, levels)];
        return ToSample(picture.IsMaskInverted() ? 255u - value : value, levels);
    };
    if (const auto key = picture.GetColorKey()) result.SetColorKey(map(*key));
    std::vector<std::uint8_t> ranges = picture.GetColorKeyRanges();
    for (std::uint8_t& bound : ranges) bound = map(bound);
    std::ranges::sort(ranges);
    result.SetColorKeyRanges(ranges);
}

ISmartPtr<CStreamBitmap> ScaleGrey(CStreamBitmap& picture, double factor, std::int32_t filter)
{
    const CTiles columns(picture.GetWidth(), factor), rows(picture.GetHeight(), factor);
    const std::uint32_t bits = picture.GetBitsPerComponent(), levels = (1u << bits) - 1;
    const ISmartPtr<CStreamBitmap> grey = CStreamBitmap::Create(columns.GetTotal(), rows.GetTotal(), PixelGrey8);
    const CBitmapRows grey_rows(*grey);
    ScaleTiles(
        columns, rows, filter, 1,
        [&](auto x, auto y, auto width, auto height, auto& out) { picture.ReadGrey(x, y, width, height, out, 1); },
        [&](auto x, auto y, auto width, const std::uint8_t* source) {
            std::memcpy(grey->GetRow(y) + x, source, width);
            grey->CommitRow(y);
        });
    const ISmartPtr<CStreamBitmap> result = bits == 8 ? grey : grey->CreateBlank(picture.GetPixelFormat());
    if (bits < 8) {
        std::vector<std::uint8_t> samples(result->GetWidth());
        const CBitmapRows result_rows(*result);
        for (std::uint32_t y = 0; y < result->GetHeight(); ++y) {
            const std::uint8_t* greys = grey->GetRow(y);
            for (std::uint8_t& sample : samples) sample = ToSample(*greys++, levels);
            PackSamples(samples.data(), samples.size(), bits, result->GetRow(y));
            result->CommitRow(y);
        }
    }
    picture.CopyAttributes(*result);
    result->SetPalette(PixelGrey8, levels + 1, nullptr);
    result->SetMaskInverted(false);
    ScaleColorKeys(picture, *result, levels);
    return result;
}

/// Scaled pixels as they are drawn, back in the order of RGB or RGBA.
void WriteColors(const std::uint8_t* source, std::uint32_t count, bool has_alpha, std::uint8_t* target)
{
    for (; count; --count, source += 4) {
        for (int channel = 2; channel >= 0; --channel)
            *target++ = has_alpha ? DivideByAlpha(source[channel], source[3]) : source[channel];
        if (has_alpha) *target++ = source[3];
    }
}

ISmartPtr<IBitmapData> ScaleColors(CStreamBitmap& picture, double factor, std::int32_t filter)
{
    const PixelFormat format = picture.GetPixelFormat();
    const CTiles columns(picture.GetWidth(), factor), rows(picture.GetHeight(), factor);
    const bool has_alpha = format == PixelRGBA32;
    // Inks would not come back from red, green and blue as they were.
    const bool is_plain = format == PixelBGRA32 || format == PixelCMYK32;
    const auto read = [&](auto x, auto y, auto width, auto height, std::vector<std::uint8_t>& out) {
        if (!is_plain) return picture.ReadHidden(x, y, width, height, out);
        const CBitmapRows source_rows(picture);
        for (std::size_t row = 0; row < height; ++row)
            std::memcpy(out.data() + row * width * 4, picture.GetRow(std::uint32_t(y + row)) + std::size_t(x) * 4,
                        std::size_t(width) * 4);
    };
    const ISmartPtr<CStreamBitmap> result =
        CStreamBitmap::Create(columns.GetTotal(), rows.GetTotal(), has_alpha || is_plain ? format : PixelRGB24);
    const std::uint32_t channels = GetChannels(result->GetPixelFormat());
    const auto write = [&](std::uint32_t x, std::uint32_t y, std::uint32_t width, const std::uint8_t* source) {
        std::uint8_t* target = result->GetRow(y) + std::size_t(x) * channels;
        if (is_plain)
            std::memcpy(target, source, std::size_t(width) * 4);
        else
            WriteColors(source, width, has_alpha, target);
        result->CommitRow(y);
    };
    {
        const CBitmapRows result_rows(*result);
        ScaleTiles(columns, rows, filter, 4, read, write);
    }
    const auto converted =
        result->GetPixelFormat() == format ? result : QueryInterface<CStreamBitmap>(result->ConvertTo(format));
    // The palette of an indexed one is new.
    if (IsIndexed(format))
        converted->SetResolutionFrom(picture.GetResolution());
    else
        picture.CopyAttributes(*converted);
    return converted;
}

} // namespace

ISmartPtr<IBitmapData> CStreamBitmap::Scale(double factor, std::int32_t filter)
{
    const double width = width_ * factor, height = height_ * factor;
    if (!(width >= 1) || !(height >= 1) || width / 1000 * height_ / 1000 > 100) return nullptr;
    try {
        return IsGrey(format_) ? ScaleGrey(*this, factor, filter) : ScaleColors(*this, factor, filter);
    } catch (const std::exception&) {
        Log::WriteLine(2, "Resize image failed");
        return nullptr;
    }
}

} // namespace QV::Graphics
