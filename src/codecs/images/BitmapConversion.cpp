// Pictures in another pixel format.
#include "base/Guards.h"
#include "codecs/images/ColorQuantizer.h"
#include "codecs/images/Samples.h"
#include "codecs/images/StreamBitmap.h"
#include "platform/App.h"
#include "platform/streams/BitStreams.h"

namespace QV::Graphics {

namespace {

/// Fills the target row by row from the source.
template<class Convert>
ISmartPtr<CStreamBitmap> ConvertRows(CStreamBitmap& source, const ISmartPtr<CStreamBitmap>& target, Convert convert)
{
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
    const int order[3] = {red, 1, 2 - red};
    for (int channel = 0; channel < 3; ++channel) {
        const std::uint32_t color = pixel[order[channel]];
        rgb[channel] = std::uint8_t(alpha > 250 ? color : (color * alpha >> 8) + 255 - alpha);
    }
}

std::vector<std::uint8_t> ReadAll(IStream& stream, std::uint64_t size)
{
    std::vector<std::uint8_t> bytes(size);
    stream.Rewind();
    for (std::uint64_t done = 0; done < size;) {
        const std::uint32_t piece = std::uint32_t(std::min<std::uint64_t>(size - done, 1 << 30));
        const std::uint32_t read = stream.Read(bytes.data() + done, piece);
        if (!read) ThrowError(Error::InvalidUse);
        done += read;
    }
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
        dithering.MapRow(pixels);
        PackSamples(pixels.data(), pixels.size(), 1, dots);
    });
}

} // namespace

ISmartPtr<CStreamBitmap> CStreamBitmap::ConvertToRGB()
{
    if (format_ == PixelBGR24) return SwapRedAndBlue(PixelRGB24);
    const ISmartPtr<CStreamBitmap> rgb = CreateBlank(PixelRGB24);
    const std::uint32_t width = width_;
    if (format_ == PixelBGRA32 || format_ == PixelRGBA32)
        return ConvertRows(*this, rgb, [&, red = format_ == PixelBGRA32 ? 2 : 0](auto* source, auto* target) {
            for (std::uint32_t x = 0; x < width; ++x) PutOnWhite(source + 4 * x, red, target + 3 * x);
        });
    if (format_ == PixelCMYK32) {
        IRGBHelper& converter = GetColorConverter();
        return ConvertRows(*this, rgb, [&](auto* source, auto* target) {
            converter.TransformRow(source, target, width, rendering_intent_);
        });
    }
    if ((!IsGrey(format_) && !IsIndexed(format_)) || !GetSampleReader(GetBitsPerPixel(format_)))
        ThrowError(Error::NotImplemented);

    const ColorTable table = GetColorTable();
    std::vector<std::uint8_t> samples(width);
    ConvertRows(*this, rgb, [&](auto* source, auto* target) {
        UnpackSamples(source, 0, width, GetBitsPerComponent(), samples.data());
        for (const std::uint8_t sample : samples) {
            const std::uint32_t color = table[sample];
            *target++ = std::uint8_t(color >> 16);
            *target++ = std::uint8_t(color >> 8);
            *target++ = std::uint8_t(color);
        }
    });
    if (color_key_ && *color_key_ < table.size()) {
        rgb->SetColorKey(table[*color_key_] | 0xFF000000);
    } else if (IsGrey(format_) && color_key_ranges_.size() == 2) {
        std::uint8_t low = std::uint8_t(table[color_key_ranges_[0]]), high = std::uint8_t(table[color_key_ranges_[1]]);
        if (low > high) std::swap(low, high);
        rgb->SetColorKeyRanges(std::array{low, high, low, high, low, high});
    }
    return rgb;
}

ISmartPtr<CStreamBitmap> CStreamBitmap::SwapRedAndBlue(PixelFormat format)
{
    ISmartPtr<CStreamBitmap> copy = Clone(true);
    copy->format_ = format;
    std::vector<std::uint8_t>& ranges = copy->color_key_ranges_;
    if (ranges.size() >= 6) std::swap_ranges(ranges.begin(), ranges.begin() + 2, ranges.begin() + 4);
    const std::uint32_t channels = GetChannels(format);
    const CBitmapRows rows(*copy);
    for (std::uint32_t y = 0; y < height_; ++y) {
        std::uint8_t* pixel = copy->GetRow(y);
        for (std::uint32_t x = 0; x < width_; ++x, pixel += channels) std::swap(pixel[0], pixel[2]);
        copy->CommitRow(y);
    }
    return copy;
}

ISmartPtr<CStreamBitmap> CStreamBitmap::ConvertRGBTo(PixelFormat format)
{
    const std::uint32_t width = width_;
    switch (format) {
    case PixelBGR24: return SwapRedAndBlue(format);
    case PixelRGBA32:
        return ConvertRows(*this, CreateBlank(format), [&](auto* source, auto* target) {
            for (std::uint32_t x = 0; x < width; ++x, source += 3, target += 4) {
                std::copy_n(source, 3, target);
                target[3] = 255;
            }
        });
    case PixelCMYK32: {
        const ISmartPtr<IRGBHelper> converter = CApp::Instance().CreateColorTransformer(true);
        if (!converter) ThrowError(Error::InvalidUse);
        return ConvertRows(*this, CreateBlank(format), [&](auto* source, auto* target) {
            converter->TransformRow(source, target, width, rendering_intent_);
        });
    }
    default:
        if (!GetSampleReader(GetBitsPerPixel(format)) || (!IsGrey(format) && !IsIndexed(format)))
            ThrowError(Error::NotImplemented);
        return Quantize(format);
    }
}

ISmartPtr<CStreamBitmap> CStreamBitmap::Quantize(PixelFormat format)
{
    const std::uint32_t bits = GetBitsPerChannel(format);
    const bool is_grey = IsGrey(format);
    const ISmartPtr<CStreamBitmap> result = CreateBlank(format);
    if (is_grey && bits == 8) {
        result->SetPalette(PixelGrey8, 256, nullptr);
        return ConvertRows(*this, result, [&](auto* source, auto* target) {
            for (std::uint32_t x = 0; x < width_; ++x, source += 3)
                target[x] = GetGrey(source[0], source[1], source[2]);
        });
    }
    if (format == PixelGrey1)
        return DitherRows(*this, result, [](const std::uint8_t* row, std::vector<std::uint8_t>& greys) {
            for (std::uint8_t& grey : greys) {
                grey = GetGrey(row[0], row[1], row[2]);
                row += 3;
            }
        });
    std::vector<std::uint8_t> pixels = ReadAll(*rows_, GetStride(width_, format_) * height_);
    if (is_grey)
        for (std::size_t index = 0; index < pixels.size(); index += 3)
            pixels[index] = pixels[index + 1] = pixels[index + 2] =
                GetGrey(pixels[index], pixels[index + 1], pixels[index + 2]);
    std::vector<std::uint8_t> indices(std::size_t(width_) * height_);
    result->palette_kind_ = is_grey ? PixelGrey8 : PixelBGRA32;
    result->palette_.assign((is_grey ? 1 : 4) << bits, 255);
    Encoders::QuantizeRGB({pixels.data(), width_, height_}, 1u << bits, true, is_grey, indices.data(),
                          result->palette_.data());
    const CBitmapRows rows(*result);
    for (std::uint32_t y = 0; y < height_; ++y) {
        PackSamples(indices.data() + std::size_t(y) * width_, width_, bits, result->GetRow(y));
        result->CommitRow(y);
    }
    return result;
}

ISmartPtr<CStreamBitmap> CStreamBitmap::ChangeDepth(PixelFormat format)
{
    const std::uint32_t from = GetBitsPerComponent(), to = GetBitsPerChannel(format);
    const bool is_grey = IsGrey(format);
    const ISmartPtr<CStreamBitmap> result = CreateBlank(format);
    // Mixed inks are enough here, and greys as the palette has them.
    std::vector<std::uint8_t> palette;
    if (is_grey) {
        const GreyTable table = GetGreyTable();
        if (format == PixelGrey1)
            return DitherRows(*this, result, [&](const std::uint8_t* row, std::vector<std::uint8_t>& greys) {
                UnpackSamples(row, 0, width_, from, greys.data());
                for (std::uint8_t& grey : greys) grey = table[grey];
            });
        palette.assign(table.begin(), table.begin() + (std::ptrdiff_t(1) << from));
    } else {
        const ColorTable table = GetColorTable();
        palette.resize(std::size_t(4) << from);
        std::memcpy(palette.data(), table.data(), palette.size());
    }
    result->palette_kind_ = is_grey ? PixelGrey8 : PixelBGRA32;
    result->palette_.assign((is_grey ? 1 : 4) << to, 255);
    if (to < from) {
        const std::vector<std::uint8_t> source = ReadAll(*rows_, GetStride(width_, format_) * height_);
        const std::uint64_t stride = GetStride(width_, format);
        std::vector<std::uint8_t> target(stride * height_);
        Encoders::QuantizeIndexed({source.data(), width_, height_, from, palette}, to, is_grey, target.data(),
                                  result->palette_.data());
        const CBitmapRows rows(*result);
        for (std::uint32_t y = 0; y < height_; ++y) {
            std::copy_n(target.data() + y * stride, stride, result->GetRow(y));
            result->CommitRow(y);
        }
        return result;
    }
    const bool to_ramp = format == PixelGrey8;
    if (to_ramp)
        result->SetPalette(PixelGrey8, 256, nullptr);
    else
        std::copy(palette.begin(), palette.end(), result->palette_.begin());
    std::vector<std::uint8_t> samples(width_);
    return ConvertRows(*this, result, [&](auto* source, auto* target) {
        UnpackSamples(source, 0, width_, from, samples.data());
        if (to_ramp)
            for (std::uint8_t& sample : samples) sample = palette[sample];
        PackSamples(samples.data(), width_, to, target);
    });
}

ISmartPtr<CStreamBitmap> CStreamBitmap::MakePaletteGrey()
{
    ISmartPtr<CStreamBitmap> copy = Clone(true);
    const ColorTable table = GetColorTable();
    const std::size_t count = std::size_t(1) << GetBitsPerComponent();
    copy->alternative_palette_.clear();
    copy->palette_.resize(count);
    for (std::size_t entry = 0; entry < count; ++entry)
        copy->palette_[entry] = GetGrey(table[entry] >> 16 & 0xFF, table[entry] >> 8 & 0xFF, table[entry] & 0xFF);
    copy->palette_kind_ = PixelGrey8;
    copy->format_ = (PixelGrey1 & ~0xFu) | GetBitsPerComponent();
    return copy;
}

ISmartPtr<CStreamBitmap> CStreamBitmap::Convert(PixelFormat format)
{
    if (format == format_) return Clone(true);
    // All else reads every row, and some ways ask for memory first.
    const std::uint64_t size = MultiplySizes(GetStride(width_, format_), height_, Error::InvalidUse);
    if (rows_->GetSize() < size) ThrowError(Error::InvalidUse);
    if (format_ == PixelRGB24 && format != PixelBGRA32) return ConvertRGBTo(format);
    if (format == PixelRGB24) return ConvertToRGB();
    if (format + format_ == PixelBGRA32 + PixelRGBA32 && (format == PixelBGRA32 || format == PixelRGBA32))
        return SwapRedAndBlue(format);
    if ((IsGrey(format_) && IsGrey(format)) || (IsIndexed(format_) && IsIndexed(format))) return ChangeDepth(format);
    if (IsIndexed(format_) && IsGrey(format)) {
        ISmartPtr<CStreamBitmap> grey = MakePaletteGrey();
        return grey->format_ == format ? grey : grey->ChangeDepth(format);
    }
    if (format == PixelBGRA32) {
        const ISmartPtr<CStreamBitmap> result = CreateBlank(format);
        std::uint32_t y = 0;
        return ConvertRows(*this, result, [&](auto*, auto* target) {
            ReadBGRA(0, y++, width_, 1, {target, std::size_t(width_) * 4}, nullptr);
        });
    }
    return ConvertToRGB()->Convert(format);
}

ISmartPtr<IBitmapData> CStreamBitmap::ConvertTo(PixelFormat format)
{
    return Convert(format);
}

ISmartPtr<IBitmapDataEx> CStreamBitmap::ConvertFromRGBA(PixelFormat format, bool inverted, bool grey)
{
    if (format_ != PixelRGBA32) ThrowError(Error::InvalidUse);
    const bool has_grey_format = IsGrey(format) && GetSampleReader(GetBitsPerPixel(format));
    const PixelFormat result_format = has_grey_format ? format : grey ? PixelGrey8 : PixelRGB24;
    const std::uint32_t bits = GetBitsPerChannel(result_format);
    std::vector<std::uint8_t> samples(width_);
    return ConvertRows(*this, CreateBlank(result_format), [&](auto* source, auto* target) {
        if (result_format == PixelRGB24) {
            for (std::uint32_t x = 0; x < width_; ++x) std::copy_n(source + 4 * x, 3, target + 3 * x);
            return;
        }
        for (std::uint8_t& sample : samples) {
            sample = GetGrey(source[0], source[1], source[2]);
            if (inverted) sample = std::uint8_t(255 - sample);
            sample = std::uint8_t(sample >> (8 - bits));
            source += 4;
        }
        PackSamples(samples.data(), width_, bits, target);
    });
}

} // namespace QV::Graphics
