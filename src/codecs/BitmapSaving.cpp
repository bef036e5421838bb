// Pictures as files.
#include "base/PixelRows.h"
#include "codecs/StreamBitmap.h"
#include "system/imaging/Jpeg.h"
#include "system/imaging/PictureWriter.h"

namespace QV::Graphics {

namespace {

// Gathers the small writes of the picture writers into chunks of 256 KB. The destructor writes
// nothing, so `Flush` has to follow the last write. The target is held by reference and must
// outlive the sink.
class CStreamSink final : public IByteSink {
public:
    explicit CStreamSink(IStream& target) : target_(target) { buffer_.reserve(BufferSize); }

    void Write(const void* data, std::size_t count) override
    {
        const auto* bytes = static_cast<const std::uint8_t*>(data);
        // What is held goes out first, so that a large block written directly can't overtake it.
        // With 200,000 bytes held, another 100,000 would pass 262,144: the old ones are written
        // and the new ones start the buffer afresh.
        if (buffer_.size() + count > BufferSize) Flush();
        if (count >= BufferSize)
            target_.Write(bytes, std::uint32_t(count));
        else
            buffer_.insert(buffer_.end(), bytes, bytes + count);
    }
    void Flush()
    {
        if (!buffer_.empty()) target_.Write(buffer_.data(), std::uint32_t(buffer_.size()));
        buffer_.clear();
    }

private:
    static constexpr std::size_t BufferSize = 1 << 18;

    IStream& target_;
    std::vector<std::uint8_t> buffer_;
};

/// Blue, green, red and alpha of each entry, for files that keep a palette.
std::vector<std::uint8_t> GetFilePalette(IBitmapDataEx& bitmap)
{
    // Grey palettes have one byte per entry, which is repeated for all three colours: 0x40 becomes
    // 40 40 40 FF. Others have four, of which the last is replaced by 255. Without palette data
    // the result is empty.
    IPaletteData& palette = bitmap.GetPaletteInterface();
    const std::uint8_t* entries = palette.GetPaletteData();
    std::vector<std::uint8_t> colors;
    if (!entries) return colors;
    const bool is_grey = palette.GetPaletteKind() == PixelGrey8;
    for (std::uint32_t index = 0; index < palette.GetPaletteCount(); ++index) {
        const std::uint8_t* entry = entries + std::size_t(index) * (is_grey ? 1 : 4);
        for (int channel = 0; channel < 3; ++channel) colors.push_back(entry[is_grey ? 0 : channel]);
        colors.push_back(255);
    }
    return colors;
}

Imaging::PictureOptions GetOptions(IBitmapDataEx& bitmap, std::span<const std::uint8_t> palette)
{
    return {bitmap.GetWidth(), bitmap.GetHeight(), bitmap.GetPixelFormat(), bitmap.GetResolution(), palette};
}

void SaveBMP(IBitmapDataEx& bitmap, IByteSink& sink)
{
    const std::vector<std::uint8_t> palette = GetFilePalette(bitmap);
    Imaging::PictureOptions options = GetOptions(bitmap, palette);
    // BMP stores blue first. The rows are swapped into a buffer of their own, so the bitmap itself
    // stays as it is.
    const bool is_rgb = options.format == PixelRGB24;
    if (is_rgb) options.format = PixelBGR24;
    std::vector<std::uint8_t> swapped(is_rgb ? std::size_t(GetStride(options.width, options.format)) : 0);
    Imaging::BmpWriter writer(sink, options);
    const CBitmapRows rows(bitmap);
    // The rows go out from the bottom up. Testing before the decrement lets the unsigned counter
    // end after row 0 and copes with a height of 0.
    for (std::uint32_t row = bitmap.GetHeight(); row-- > 0;) {
        const std::uint8_t* pixels = bitmap.GetRow(row);
        if (is_rgb) SwapRedAndBlue(pixels, swapped.data(), options.width);
        writer.WriteRow(is_rgb ? swapped.data() : pixels);
    }
}

void SavePNG(IBitmapDataEx& bitmap, IByteSink& sink)
{
    const std::vector<std::uint8_t> palette = GetFilePalette(bitmap);
    Imaging::PngWriter writer(sink, GetOptions(bitmap, palette));
    const CBitmapRows rows(bitmap);
    for (std::uint32_t row = 0; row < bitmap.GetHeight(); ++row) writer.WriteRow(bitmap.GetRow(row));
    writer.Finish();
}

// The writer learns the number of channels but not their order. That suffices because
// `GetFileFormat` has narrowed the format to grey, RGB or CMYK before.
void SaveJPEG(IBitmapDataEx& bitmap, IByteSink& sink, std::uint32_t quality)
{
    Imaging::JpegWriter writer(sink, {bitmap.GetWidth(), bitmap.GetHeight(), GetChannels(bitmap.GetPixelFormat()),
                                      quality, bitmap.GetResolution()});
    const CBitmapRows rows(bitmap);
    for (std::uint32_t row = 0; row < bitmap.GetHeight(); ++row) writer.WriteRow(bitmap.GetRow(row));
    writer.Finish();
}

/// The nearest format that the files know.
PixelFormat GetFileFormat(PixelFormat format, ImageContainer container)
{
    // Each format returned maps to itself for the same container, so the copy that `SaveToStream`
    // makes needs no second conversion.
    const bool is_jpeg = container == ImageContainer::JPEG, is_bmp = container == ImageContainer::BMP;
    if (IsGrey(format) || IsIndexed(format)) {
        // JPEG has no palettes, so indexed pixels become full colours.
        if (is_jpeg) return IsGrey(format) ? PixelGrey8 : PixelRGB24;
        // Two bits per pixel are widened to eight for BMP; other grey and indexed depths stay.
        return is_bmp && GetBitsPerPixel(format) == 2 ? (IsGrey(format) ? PixelGrey8 : PixelIndexed8) : format;
    }
    if (is_jpeg) return format == PixelCMYK32 ? format : PixelRGB24;
    const bool has_alpha = format == PixelRGBA32 || format == PixelBGRA32;
    // BMP takes blue first as it is, and alpha in that order only. The remaining containers get
    // red first.
    if (is_bmp && (format == PixelBGR24 || has_alpha)) return has_alpha ? PixelBGRA32 : PixelBGR24;
    return has_alpha ? PixelRGBA32 : PixelRGB24;
}

} // namespace

void CStreamBitmap::SaveToStream(const StreamPtr& target, ImageContainer container, std::uint32_t quality)
{
    // The range test leans on the order of the enumerators. It also admits containers without a
    // writer, which end in the `default` below. The quality is checked for each container, though
    // JPEG alone uses it.
    if (!target || quality > 100 || container < ImageContainer::BMP || container > ImageContainer::JPEGXR)
        ThrowError(Error::InvalidParam);
    const PixelFormat format = GetFileFormat(format_, container);
    if (format != format_) {
        const ISmartPtr<IBitmapData> converted = ConvertTo(format);
        // The writers take the resolution from the bitmap they save, so the copy has to carry it.
        converted->SetResolution(resolution_);
        converted->SaveToStream(target, container, quality);
        return;
    }
    CStreamSink sink(*target);
    switch (container) {
    case ImageContainer::BMP: SaveBMP(*this, sink); break;
    case ImageContainer::PNG: SavePNG(*this, sink); break;
    case ImageContainer::JPEG: SaveJPEG(*this, sink, quality); break;
    default: ThrowError(Error::NotImplemented);
    }
    // Without this the last part, up to 256 KB, would never reach the target.
    sink.Flush();
}

} // namespace QV::Graphics
