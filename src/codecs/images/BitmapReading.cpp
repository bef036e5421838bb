// What renderers take from a picture: pixels for drawing, and greys.
#include "base/Guards.h"
#include "codecs/images/Samples.h"
#include "codecs/images/StreamBitmap.h"
#include "platform/App.h"

#include <bit>

namespace QV::Graphics {

static_assert(std::endian::native == std::endian::little, "pixels are read as little-endian numbers");

void CStreamBitmap::CheckRectangle(std::uint32_t x, std::uint32_t y, std::uint32_t width, std::uint32_t height) const
{
    if (std::uint64_t(x) + width > width_ || std::uint64_t(y) + height > height_) ThrowError(Error::InvalidParam);
}

IRGBHelper& CStreamBitmap::GetColorConverter()
{
    if (!color_converter_) color_converter_ = CApp::Instance().CreateColorTransformer(false);
    if (!color_converter_) ThrowError(Error::InvalidUse);
    return *color_converter_;
}

CStreamBitmap::GreyTable CStreamBitmap::GetGreyTable() const
{
    const std::vector<std::uint8_t>& palette = GetEffectivePalette();
    const std::uint32_t largest = (1u << GetBitsPerComponent()) - 1;
    GreyTable table{};
    for (std::uint32_t value = 0; value <= largest; ++value)
        table[value] = palette.empty() ? std::uint8_t(value * 255 / largest)
                                       : palette[std::min<std::size_t>(value, palette.size() - 1)];
    return table;
}

CStreamBitmap::ColorTable CStreamBitmap::GetColorTable()
{
    ColorTable table{};
    const bool is_grey = IsGrey(format_);
    if (is_grey || (palette_kind_ != PixelBGRA32 && palette_kind_ != PixelCMYK32)) {
        const GreyTable greys = is_grey || !palette_.empty() ? GetGreyTable() : GreyTable{};
        for (std::size_t value = 0; value < table.size(); ++value) table[value] = 0xFF000000 | greys[value] * 0x010101u;
        return table;
    }
    if (palette_.size() < 4) return table;
    std::vector<std::uint8_t> pixels = palette_;
    // Inks stand in the second palette when somebody has mixed them already.
    if (palette_kind_ == PixelCMYK32 && alternative_palette_.empty()) {
        std::vector<std::uint8_t> colors(palette_.size() / 4 * 3);
        GetColorConverter().TransformRow(palette_.data(), colors.data(), std::uint32_t(palette_.size() / 4),
                                         rendering_intent_);
        for (std::size_t entry = 0; entry < palette_.size() / 4; ++entry) {
            for (std::size_t channel = 0; channel < 3; ++channel)
                pixels[4 * entry + channel] = colors[3 * entry + 2 - channel];
            pixels[4 * entry + 3] = 255;
        }
    }
    const std::size_t last = pixels.size() / 4 - 1;
    for (std::size_t value = 0; value < table.size(); ++value)
        std::memcpy(&table[value], pixels.data() + 4 * std::min(value, last), 4);
    return table;
}

namespace {

bool IsWithin(const std::uint8_t* channels, const std::vector<std::uint8_t>& ranges)
{
    for (std::size_t index = 0; index < ranges.size(); index += 2, ++channels)
        if (*channels < ranges[index] || *channels > ranges[index + 1]) return false;
    return true;
}

/// Makes samples transparent that the colour key hides.
void HideSamples(std::span<std::uint32_t> table, const IBitmapDataEx& bitmap)
{
    const std::optional<std::uint32_t> key = bitmap.GetColorKey();
    const std::vector<std::uint8_t>& ranges = bitmap.GetColorKeyRanges();
    if (key) {
        if (*key < table.size()) table[*key] = 0;
    } else if (!ranges.empty()) {
        for (std::size_t value = ranges[0]; value <= ranges[1]; ++value) table[value] = 0;
    }
}

/// The same for whole pixels. `source` has one channel a byte.
void HidePixels(const std::uint8_t* source, std::uint8_t* pixels, std::uint32_t count, const IBitmapDataEx& bitmap)
{
    const std::optional<std::uint32_t> key = bitmap.GetColorKey();
    const std::vector<std::uint8_t>& ranges = bitmap.GetColorKeyRanges();
    if (!key && ranges.empty()) return;
    const std::uint32_t channels = GetChannels(bitmap.GetPixelFormat());
    for (; count; --count, source += channels, pixels += 4) {
        std::uint32_t pixel;
        std::memcpy(&pixel, pixels, 4);
        if (key ? pixel == *key : IsWithin(source, ranges)) std::memset(pixels, 0, 4);
    }
}

void MultiplyByOwnAlpha(std::uint8_t* pixels, std::uint32_t count)
{
    for (; count; --count, pixels += 4)
        for (int channel = 0; channel < 3; ++channel) pixels[channel] = MultiplyByAlpha(pixels[channel], pixels[3]);
}

} // namespace

void CStreamBitmap::ReadPixels(const std::uint8_t* row, std::uint32_t x, std::uint32_t count, std::uint8_t* out,
                               const ColorTable& table)
{
    const std::uint32_t channels = GetChannels(format_);
    const std::uint8_t* source = row + std::size_t(x) * channels;
    std::uint8_t* pixel = out;
    switch (format_) {
    case PixelRGB24:
        for (std::uint32_t left = count; left; --left, source += 3, pixel += 4)
            pixel[0] = source[2], pixel[1] = source[1], pixel[2] = source[0], pixel[3] = 255;
        return;
    case PixelBGR24:
        for (std::uint32_t left = count; left; --left, source += 3, pixel += 4)
            pixel[0] = source[0], pixel[1] = source[1], pixel[2] = source[2], pixel[3] = 255;
        return;
    case PixelRGBA32:
        for (std::uint32_t left = count; left; --left, source += 4, pixel += 4)
            pixel[0] = source[2], pixel[1] = source[1], pixel[2] = source[0], pixel[3] = source[3];
        MultiplyByOwnAlpha(out, count);
        return;
    case PixelBGRA32: std::memcpy(out, source, std::size_t(count) * 4); return;
    case PixelCMYK32: {
        std::vector<std::uint8_t> colors(std::size_t(count) * 3);
        GetColorConverter().TransformRow(source, colors.data(), count, rendering_intent_);
        const std::uint8_t* color = colors.data();
        for (std::uint32_t left = count; left; --left, color += 3, pixel += 4)
            pixel[0] = color[2], pixel[1] = color[1], pixel[2] = color[0], pixel[3] = 255;
        return;
    }
    default: break;
    }
    // Grey or indexed. The samples go to the end of the room for pixels, which then overwrite them from behind.
    std::uint8_t* samples = out + std::size_t(count) * 3;
    UnpackSamples(row, x, count, GetBitsPerComponent(), samples);
    for (std::uint32_t index = 0; index < count; ++index)
        std::memcpy(out + std::size_t(index) * 4, &table[samples[index]], 4);
}

void CStreamBitmap::ReadRectangle(std::uint32_t x, std::uint32_t y, std::uint32_t width, std::uint32_t height,
                                  std::span<std::uint8_t> out, IBitmapDataEx* mask, bool with_key)
{
    CheckRectangle(x, y, width, height);
    if (out.size() < MultiplySizes(std::uint64_t(width) * 4, height)) ThrowError(Error::InvalidParam);
    const bool has_samples = (IsGrey(format_) || IsIndexed(format_)) && GetSampleReader(GetBitsPerPixel(format_));
    const bool has_alpha = format_ == PixelRGBA32 || format_ == PixelBGRA32;
    if (has_alpha) mask = nullptr;
    ColorTable table{};
    if (has_samples) {
        table = GetColorTable();
        if (with_key && !mask) HideSamples(table, *this);
    } else if (format_ != PixelRGB24 && format_ != PixelBGR24 && format_ != PixelCMYK32 && !has_alpha) {
        return;
    }
    const CBitmapRows rows(*this);
    std::vector<std::uint8_t> alpha(mask ? width : 0);
    std::uint8_t* pixels = out.data();
    for (std::uint32_t row = y; row < y + height; ++row, pixels += std::size_t(width) * 4) {
        const std::uint8_t* source = GetRow(row);
        ReadPixels(source, x, width, pixels, table);
        if (mask) {
            mask->ReadGrey(x, row, width, 1, alpha);
            for (std::uint32_t index = 0; index < width; ++index) pixels[4 * index + 3] = alpha[index];
            MultiplyByOwnAlpha(pixels, width);
        } else if (with_key && !has_samples && !has_alpha) {
            HidePixels(source + std::size_t(x) * GetChannels(format_), pixels, width, *this);
        }
    }
}

void CStreamBitmap::ReadBGRA(std::uint32_t x, std::uint32_t y, std::uint32_t width, std::uint32_t height,
                             std::span<std::uint8_t> out, IBitmapDataEx* mask)
{
    ReadRectangle(x, y, width, height, out, mask, true);
}

void CStreamBitmap::ReadGrey(std::uint32_t x, std::uint32_t y, std::uint32_t width, std::uint32_t height,
                             std::span<std::uint8_t> out, std::uint32_t step)
{
    if (!IsGrey(format_) || !GetSampleReader(GetBitsPerPixel(format_))) ThrowError(Error::InvalidUse);
    CheckRectangle(x, y, width, height);
    if (step == 0) ThrowError(Error::InvalidParam);
    const std::uint64_t columns = (std::uint64_t(width) + step - 1) / step,
                        rows = (std::uint64_t(height) + step - 1) / step;
    if (out.size() < MultiplySizes(columns, rows)) ThrowError(Error::InvalidParam);
    GreyTable table = GetGreyTable();
    if (mask_inverted_)
        for (std::uint8_t& grey : table) grey = std::uint8_t(255 - grey);
    const CBitmapRows guard(*this);
    const SampleReader read = GetSampleReader(GetBitsPerComponent());
    std::uint8_t* grey = out.data();
    for (std::uint64_t row = 0; row < rows; ++row) {
        const std::uint8_t* source = GetRow(std::uint32_t(y + row * step));
        if (step == 1) {
            UnpackSamples(source, x, width, GetBitsPerComponent(), grey);
            for (std::uint32_t index = 0; index < width; ++index) grey[index] = table[grey[index]];
        } else {
            for (std::uint64_t column = 0; column < columns; ++column)
                grey[column] = table[read(source, x + column * step)];
        }
        grey += columns;
    }
}

void CStreamBitmap::ReadTinted(std::uint32_t x, std::uint32_t y, std::uint32_t width, std::uint32_t height,
                               std::span<std::uint8_t> out, Tint tint)
{
    CheckRectangle(x, y, width, height);
    const std::uint64_t count = std::uint64_t(width) * height;
    if (out.size() / 4 < count) ThrowError(Error::InvalidParam);
    std::vector<std::uint8_t> alpha(count);
    ReadGrey(x, y, width, height, alpha, 1);
    std::uint8_t* pixel = out.data();
    for (const std::uint8_t value : alpha) {
        *pixel++ = MultiplyByAlpha(tint.blue, value);
        *pixel++ = MultiplyByAlpha(tint.green, value);
        *pixel++ = MultiplyByAlpha(tint.red, value);
        *pixel++ = value;
    }
}

} // namespace QV::Graphics
