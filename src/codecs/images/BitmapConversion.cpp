// Pictures in another pixel format.
#include "codecs/images/ColorQuantizer.h"
#include "codecs/images/Samples.h"
#include "codecs/images/StreamBitmap.h"
#include "platform/App.h"

namespace QV::Graphics {

namespace {

/// Fills the target row by row from the source.
template<class Convert>
ISmartPtr<CStreamBitmap> ConvertRows(CStreamBitmap& source, const ISmartPtr<CStreamBitmap>& target, Convert convert)
{
    // `convert` is called once for each row, from the top down, and gets no row number. Callers
    // build on that order: the way to BGRA counts its rows itself, and one dithering object is fed
    // with all rows in turn. The target must be as high as the source.
    const CBitmapRows source_rows(source), target_rows(*target);
    for (std::uint32_t y = 0; y < source.GetHeight(); ++y) {
        convert(source.GetRow(y), target->GetRow(y));
        target->CommitRow(y);
    }
    return target;
}

/// On white paper. Nearly opaque pixels count as opaque.
void PutOnWhite(const std::uint8_t* pixel, int red, std::uint8_t* rgb)
{
    const std::uint32_t alpha = pixel[3];
    // Where red, green and blue lie in the source: 0, 1, 2 in RGBA, but 2, 1, 0 in BGRA.
    const int order[3] = {red, 1, 2 - red};
    for (int channel = 0; channel < 3; ++channel) {
        const std::uint32_t color = pixel[order[channel]];
        // The shift divides by 256, not 255, so without the limit opaque white would come out as
        // 254. Below it, color 200 with alpha 128 gives 100 + 127 = 227, and alpha 0 gives 255.
        // The sum can't pass 255, as its first part is at most alpha.
        rgb[channel] = std::uint8_t(alpha > 250 ? color : (color * alpha >> 8) + 255 - alpha);
    }
}

std::vector<std::uint8_t> ReadAll(CStreamBitmap& source)
{
    // Rows keep their packed form and lie one stride apart. The whole picture is in memory at
    // once, because the quantizers take it in a single call.
    const std::uint64_t stride = GetStride(source.GetWidth(), source.GetPixelFormat());
    std::vector<std::uint8_t> bytes(stride * source.GetHeight());
    const CBitmapRows rows(source);
    for (std::uint32_t y = 0; y < source.GetHeight(); ++y)
        std::copy_n(source.GetRow(y), stride, bytes.data() + y * stride);
    return bytes;
}

/// `read` turns a row of the source into greys. The target has one bit a pixel.
template<class Read>
ISmartPtr<CStreamBitmap> DitherRows(CStreamBitmap& source, const ISmartPtr<CStreamBitmap>& target, Read read)
{
    target->SetPalette(PixelGrey8, 2, nullptr);
    std::vector<std::uint8_t> pixels(source.GetWidth());
    Encoders::CDotDithering dithering(source.GetWidth());
    return ConvertRows(source, target, [&](const std::uint8_t* row, std::uint8_t* dots) {
        read(row, pixels);
        // Turns the greys into 0 or 1 in place, which is what PackSamples needs for one bit a
        // pixel.
        dithering.MapRow(pixels);
        PackSamples(pixels.data(), pixels.size(), 1, dots);
    });
}

using GreyTable = CStreamBitmap::GreyTable;
using ColorTable = CStreamBitmap::ColorTable;

// Swaps the first and third channel of each pixel, which turns RGB into BGR and back, with or
// without alpha. The copy gets the new format first and its bytes are then changed in place, so
// `source` stays as it is.
ISmartPtr<CStreamBitmap> CopySwapped(CStreamBitmap& source, PixelFormat format)
{
    const ISmartPtr<CStreamBitmap> copy = source.CloneAs(format);
    std::vector<std::uint8_t> ranges = source.GetColorKeyRanges();
    // The ranges are pairs of bytes, one pair a channel, so the first pair changes places with the
    // third: 10, 20, 30, 40, 50, 60 becomes 50, 60, 30, 40, 10, 20.
    if (ranges.size() >= 6) std::swap_ranges(ranges.begin(), ranges.begin() + 2, ranges.begin() + 4);
    copy->SetColorKeyRanges(ranges);
    const std::uint32_t channels = GetChannels(format);
    const CBitmapRows rows(*copy);
    for (std::uint32_t y = 0; y < source.GetHeight(); ++y) {
        std::uint8_t* pixel = copy->GetRow(y);
        for (std::uint32_t x = 0; x < source.GetWidth(); ++x, pixel += channels) std::swap(pixel[0], pixel[2]);
        copy->CommitRow(y);
    }
    return copy;
}

/// A colour that is left out stays left out.
void SetColorKeys(CStreamBitmap& source, const ColorTable& table, CStreamBitmap& rgb)
{
    const std::optional<std::uint32_t> key = source.GetColorKey();
    const std::vector<std::uint8_t>& ranges = source.GetColorKeyRanges();
    if (key && *key < table.size()) {
        // The source's key is an index into the table, but the result needs a colour; the top byte
        // makes it opaque.
        rgb.SetColorKey(table[*key] | 0xFF000000);
    } else if (IsGrey(source.GetPixelFormat()) && ranges.size() == 2) {
        std::uint8_t low = std::uint8_t(table[ranges[0]]), high = std::uint8_t(table[ranges[1]]);
        // A palette that runs from light to dark turns the ends round. In an inverted 4-bit ramp
        // samples 2 to 5 become 221 and 170, so the range is 170 to 221, given once for each of
        // the three channels.
        if (low > high) std::swap(low, high);
        rgb.SetColorKeyRanges(std::array{low, high, low, high, low, high});
    }
}

ISmartPtr<CStreamBitmap> ConvertToRGB(CStreamBitmap& source)
{
    const PixelFormat format = source.GetPixelFormat();
    if (format == PixelBGR24) return CopySwapped(source, PixelRGB24);
    const ISmartPtr<CStreamBitmap> rgb = source.CreateBlank(PixelRGB24);
    const std::uint32_t width = source.GetWidth();
    if (format == PixelBGRA32 || format == PixelRGBA32)
        return ConvertRows(source, rgb, [&, red = format == PixelBGRA32 ? 2 : 0](auto* pixels, auto* target) {
            for (std::uint32_t x = 0; x < width; ++x) PutOnWhite(pixels + 4 * x, red, target + 3 * x);
        });
    if (format == PixelCMYK32) {
        IRGBHelper& converter = source.GetColorConverter();
        return ConvertRows(source, rgb, [&](auto* pixels, auto* target) {
            converter.TransformRow(pixels, target, width, source.GetRenderingIntent());
        });
    }
    // What is left has to be grey or indexed, with a depth that can be unpacked; other formats
    // fail here before a row is read.
    if ((!IsGrey(format) && !IsIndexed(format)) || !GetSampleReader(GetBitsPerPixel(format)))
        ThrowError(Error::NotImplemented);

    const ColorTable table = source.GetColorTable();
    std::vector<std::uint8_t> samples(width);
    ConvertRows(source, rgb, [&](auto* row, auto* target) {
        UnpackSamples(row, 0, width, source.GetBitsPerComponent(), samples.data());
        for (const std::uint8_t sample : samples) {
            // Red is in bits 16 to 23: 0xFF204060 gives 32, 64, 96. The top byte is dropped, so a
            // palette's alpha has no effect here.
            const std::uint32_t color = table[sample];
            *target++ = std::uint8_t(color >> 16);
            *target++ = std::uint8_t(color >> 8);
            *target++ = std::uint8_t(color);
        }
    });
    SetColorKeys(source, table, *rgb);
    return rgb;
}

/// The palette of a new picture: greys, or colours with alpha.
std::vector<std::uint8_t>& MakePalette(CStreamBitmap& picture, bool is_grey, std::uint32_t bits)
{
    picture.SetPaletteKind(is_grey ? PixelGrey8 : PixelBGRA32);
    std::vector<std::uint8_t>& palette = picture.GetPaletteArrays().palette;
    // One byte an entry for greys, four for colours: 4 bits give 16 or 64 bytes. Entries that the
    // caller does not fill stay white and opaque. The reference points into the picture's own
    // arrays, so the picture must outlive its use.
    palette.assign((is_grey ? 1 : 4) << bits, 255);
    return palette;
}

/// From RGB to few colours or greys.
ISmartPtr<CStreamBitmap> Quantize(CStreamBitmap& source, PixelFormat format)
{
    // The source must be RGB24, as its pixels are read three bytes at a time. Eight-bit greys need
    // no chosen palette and one-bit greys are dithered, both row by row; other depths need the
    // whole picture at once.
    const std::uint32_t bits = GetBitsPerChannel(format), width = source.GetWidth(), height = source.GetHeight();
    const bool is_grey = IsGrey(format);
    const ISmartPtr<CStreamBitmap> result = source.CreateBlank(format);
    if (is_grey && bits == 8) {
        result->SetPalette(PixelGrey8, 256, nullptr);
        return ConvertRows(source, result, [&](auto* pixels, auto* target) {
            for (std::uint32_t x = 0; x < width; ++x, pixels += 3) target[x] = GetGrey(pixels[0], pixels[1], pixels[2]);
        });
    }
    if (format == PixelGrey1)
        return DitherRows(source, result, [](const std::uint8_t* row, std::vector<std::uint8_t>& greys) {
            for (std::uint8_t& grey : greys) {
                grey = GetGrey(row[0], row[1], row[2]);
                row += 3;
            }
        });
    std::vector<std::uint8_t> pixels = ReadAll(source);
    // With its three channels made equal, each pixel is a grey, though the quantizer still takes
    // RGB.
    if (is_grey)
        for (std::size_t index = 0; index < pixels.size(); index += 3)
            pixels[index] = pixels[index + 1] = pixels[index + 2] =
                GetGrey(pixels[index], pixels[index + 1], pixels[index + 2]);
    // One byte an index until PackSamples brings them to the target's depth, two to a byte with 4
    // bits.
    std::vector<std::uint8_t> indices(std::size_t(width) * height);
    Encoders::QuantizeRGB({pixels.data(), width, height}, 1u << bits, true, is_grey, indices.data(),
                          MakePalette(*result, is_grey, bits).data());
    const CBitmapRows rows(*result);
    for (std::uint32_t y = 0; y < height; ++y) {
        PackSamples(indices.data() + std::size_t(y) * width, width, bits, result->GetRow(y));
        result->CommitRow(y);
    }
    return result;
}

ISmartPtr<CStreamBitmap> ConvertRGBTo(CStreamBitmap& source, PixelFormat format)
{
    const std::uint32_t width = source.GetWidth();
    switch (format) {
    case PixelBGR24: return CopySwapped(source, format);
    case PixelRGBA32:
        return ConvertRows(source, source.CreateBlank(format), [&](auto* pixels, auto* target) {
            for (std::uint32_t x = 0; x < width; ++x, pixels += 3, target += 4) {
                std::copy_n(pixels, 3, target);
                target[3] = 255;
            }
        });
    case PixelCMYK32: {
        const ISmartPtr<IRGBHelper> converter = CApp::Instance().CreateColorTransformer(true);
        if (!converter) ThrowError(Error::InvalidUse);
        return ConvertRows(source, source.CreateBlank(format), [&](auto* pixels, auto* target) {
            converter->TransformRow(pixels, target, width, source.GetRenderingIntent());
        });
    }
    default:
        // BGRA does not come this way: Convert sends it to ReadBGRA, and this test would refuse
        // it.
        if (!GetSampleReader(GetBitsPerPixel(format)) || (!IsGrey(format) && !IsIndexed(format)))
            ThrowError(Error::NotImplemented);
        return Quantize(source, format);
    }
}

/// Into fewer bits, with a palette chosen for them.
ISmartPtr<CStreamBitmap> ReduceDepth(CStreamBitmap& source, const std::vector<std::uint8_t>& palette,
                                     PixelFormat format)
{
    const std::uint32_t bits = GetBitsPerChannel(format), width = source.GetWidth(), height = source.GetHeight();
    const ISmartPtr<CStreamBitmap> result = source.CreateBlank(format);
    const std::vector<std::uint8_t> samples = ReadAll(source);
    const std::uint64_t stride = GetStride(width, format);
    std::vector<std::uint8_t> target(stride * height);
    // Takes the packed samples as they are and gives packed ones in the new depth, so the rows are
    // only copied below. MakePalette has to size the palette before the quantizer fills it.
    Encoders::QuantizeIndexed({samples.data(), width, height, source.GetBitsPerComponent(), palette}, bits,
                              IsGrey(format), target.data(), MakePalette(*result, IsGrey(format), bits).data());
    const CBitmapRows rows(*result);
    for (std::uint32_t y = 0; y < height; ++y) {
        std::copy_n(target.data() + y * stride, stride, result->GetRow(y));
        result->CommitRow(y);
    }
    return result;
}

/// Between greys, or between indexed colours.
ISmartPtr<CStreamBitmap> ChangeDepth(CStreamBitmap& source, PixelFormat format)
{
    const std::uint32_t from = source.GetBitsPerComponent(), to = GetBitsPerChannel(format);
    const std::uint32_t width = source.GetWidth();
    // Mixed inks are enough here, and greys as the palette has them.
    std::vector<std::uint8_t> palette;
    if (IsGrey(format)) {
        const GreyTable table = source.GetGreyTable();
        if (format == PixelGrey1)
            return DitherRows(source, source.CreateBlank(format),
                              [&](const std::uint8_t* row, std::vector<std::uint8_t>& greys) {
                                  UnpackSamples(row, 0, width, from, greys.data());
                                  for (std::uint8_t& grey : greys) grey = table[grey];
                              });
        palette.assign(table.begin(), table.begin() + (std::ptrdiff_t(1) << from));
    } else {
        const ColorTable table = source.GetColorTable();
        palette.resize(std::size_t(4) << from);
        // Table entries are 0xAARRGGBB, which a little-endian machine keeps in memory as blue,
        // green, red, alpha: the order of a BGRA palette.
        std::memcpy(palette.data(), table.data(), palette.size());
    }
    if (to < from) return ReduceDepth(source, palette, format);
    const ISmartPtr<CStreamBitmap> result = source.CreateBlank(format);
    // For eight-bit greys the samples become the greys themselves. Other targets keep the samples
    // as indices: from 2 to 4 bits the 4 old entries come first, and the other 12 stay at 255,
    // where no sample points.
    const bool to_ramp = format == PixelGrey8;
    if (to_ramp)
        result->SetPalette(PixelGrey8, 256, nullptr);
    else
        std::copy(palette.begin(), palette.end(), MakePalette(*result, IsGrey(format), to).begin());
    std::vector<std::uint8_t> samples(width);
    return ConvertRows(source, result, [&](auto* row, auto* target) {
        UnpackSamples(row, 0, width, from, samples.data());
        if (to_ramp)
            for (std::uint8_t& sample : samples) sample = palette[sample];
        PackSamples(samples.data(), width, to, target);
    });
}

/// An indexed picture with the same samples, whose palette has greys.
ISmartPtr<CStreamBitmap> MakePaletteGrey(CStreamBitmap& source)
{
    const std::uint32_t bits = source.GetBitsPerComponent();
    // The low four bits of these format codes hold the bits per pixel, so this is the grey format
    // with the depth of the source, and the samples can stay untouched.
    const ISmartPtr<CStreamBitmap> copy = source.CloneAs((PixelGrey1 & ~0xFu) | bits);
    const ColorTable table = source.GetColorTable();
    // Only `palette` gets greys here, so the other array that came with the copy is emptied.
    copy->GetPaletteArrays().alternative.clear();
    std::vector<std::uint8_t>& palette = MakePalette(*copy, true, bits);
    for (std::size_t entry = 0; entry < palette.size(); ++entry)
        palette[entry] = GetGrey(table[entry] >> 16 & 0xFF, table[entry] >> 8 & 0xFF, table[entry] & 0xFF);
    return copy;
}

// The order of the tests counts: direct ways come first, and the last line goes over RGB24 for the
// rest, such as CMYK to grey. That second call can't repeat itself, as targets RGB24 and BGRA32
// are dealt with before it, and RGB24 to anything else ends in ConvertRGBTo.
ISmartPtr<CStreamBitmap> Convert(CStreamBitmap& source, PixelFormat to)
{
    const PixelFormat from = source.GetPixelFormat();
    if (to == from) return source.Clone(true);
    // All else reads every row, and some ways ask for memory first.
    source.RequireAllRows();
    if (from == PixelRGB24 && to != PixelBGRA32) return ConvertRGBTo(source, to);
    if (to == PixelRGB24) return ConvertToRGB(source);
    // If the sum fits and the target is one of the two formats, the source must be the other.
    if (to + from == PixelBGRA32 + PixelRGBA32 && (to == PixelBGRA32 || to == PixelRGBA32))
        return CopySwapped(source, to);
    if ((IsGrey(from) && IsGrey(to)) || (IsIndexed(from) && IsIndexed(to))) return ChangeDepth(source, to);
    // Changing the palette is enough when the depth is already right; only otherwise are the
    // samples converted too.
    if (IsIndexed(from) && IsGrey(to)) {
        const ISmartPtr<CStreamBitmap> grey = MakePaletteGrey(source);
        return grey->GetPixelFormat() == to ? grey : ChangeDepth(*grey, to);
    }
    if (to == PixelBGRA32) {
        std::uint32_t y = 0;
        return ConvertRows(source, source.CreateBlank(to), [&](auto*, auto* target) {
            source.ReadBGRA(0, y++, source.GetWidth(), 1, {target, std::size_t(source.GetWidth()) * 4}, nullptr);
        });
    }
    return Convert(*ConvertToRGB(source), to);
}

} // namespace

ISmartPtr<IBitmapData> CStreamBitmap::ConvertTo(PixelFormat format)
{
    return Convert(*this, format);
}

ISmartPtr<IBitmapDataEx> CStreamBitmap::ConvertFromRGBA(PixelFormat format, bool inverted, bool grey)
{
    if (format_ != PixelRGBA32) ThrowError(Error::InvalidUse);
    const bool has_grey_format = IsGrey(format) && GetSampleReader(GetBitsPerPixel(format));
    // A grey format that can be packed wins, then `grey` asks for 8 bits, and everything else
    // becomes RGB24.
    const PixelFormat result_format = has_grey_format ? format : grey ? PixelGrey8 : PixelRGB24;
    const std::uint32_t bits = GetBitsPerChannel(result_format);
    std::vector<std::uint8_t> samples(width_);
    return ConvertRows(*this, CreateBlank(result_format), [&](auto* source, auto* target) {
        if (result_format == PixelRGB24) {
            // Alpha is dropped, not blended with white as in ConvertToRGB, and `inverted` has no
            // effect on colours.
            for (std::uint32_t x = 0; x < width_; ++x) std::copy_n(source + 4 * x, 3, target + 3 * x);
            return;
        }
        for (std::uint8_t& sample : samples) {
            sample = GetGrey(source[0], source[1], source[2]);
            if (inverted) sample = std::uint8_t(255 - sample);
            // Keeps the upper bits: with 4 bits a grey of 200 becomes 12, and inverted it is 55
            // and becomes 3.
            sample = std::uint8_t(sample >> (8 - bits));
            source += 4;
        }
        PackSamples(samples.data(), width_, bits, target);
    });
}

} // namespace QV::Graphics
