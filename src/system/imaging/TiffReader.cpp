#include "base/Exception.h"
#include "system/imaging/Formats.h"
#include "system/imaging/Limits.h"
#include "system/imaging/TiffFile.h"

namespace QV::Imaging {

namespace {

struct TiffTags {
    explicit TiffTags(TIFF* file)
    {
        TIFFGetField(file, TIFFTAG_IMAGEWIDTH, &width);
        TIFFGetField(file, TIFFTAG_IMAGELENGTH, &height);
        TIFFGetFieldDefaulted(file, TIFFTAG_BITSPERSAMPLE, &bits);
        TIFFGetFieldDefaulted(file, TIFFTAG_SAMPLESPERPIXEL, &samples);
        TIFFGetFieldDefaulted(file, TIFFTAG_SAMPLEFORMAT, &sample_format);
        TIFFGetFieldDefaulted(file, TIFFTAG_PLANARCONFIG, &planes);
        TIFFGetFieldDefaulted(file, TIFFTAG_ORIENTATION, &orientation);
        TIFFGetFieldDefaulted(file, TIFFTAG_COMPRESSION, &compression);
        std::uint16_t count = 0;
        const std::uint16_t* kinds = nullptr;
        if (TIFFGetField(file, TIFFTAG_EXTRASAMPLES, &count, &kinds) && count) extra = kinds[0];
        if (!TIFFGetField(file, TIFFTAG_PHOTOMETRIC, &photometric))
            photometric = samples >= 3 ? PHOTOMETRIC_RGB : PHOTOMETRIC_MINISBLACK;
        is_tiled = TIFFIsTiled(file);
    }
    bool HasAlpha() const
    {
        const bool is_color = photometric == PHOTOMETRIC_RGB || photometric == PHOTOMETRIC_YCBCR;
        return extra != EXTRASAMPLE_UNSPECIFIED && samples == (is_color ? 4 : 2);
    }

    /// Samples that are bytes, or words which can be cut to bytes.
    bool HasBytes() const { return bits == 8 || (bits == 16 && sample_format == SAMPLEFORMAT_UINT); }

    std::uint32_t width = 0, height = 0;
    std::uint16_t sample_format = SAMPLEFORMAT_UINT;
    std::uint16_t bits = 1, samples = 1, planes = PLANARCONFIG_CONTIG, orientation = ORIENTATION_TOPLEFT;
    std::uint16_t compression = COMPRESSION_NONE, photometric = 0, extra = EXTRASAMPLE_UNSPECIFIED;
    bool is_tiled = false;
};

/// The format in which rows can be taken as they are stored; 0 when the library has to convert them.
Graphics::PixelFormat GetStoredFormat(const TiffTags& tags)
{
    if (tags.is_tiled || (tags.planes != PLANARCONFIG_CONTIG && tags.samples > 1)) return 0;
    const bool has_known_depth = tags.bits == 1 || tags.bits == 2 || tags.bits == 4 || tags.bits == 8;
    const bool has_bytes = tags.HasBytes();
    switch (tags.photometric) {
    case PHOTOMETRIC_MINISWHITE:
    case PHOTOMETRIC_MINISBLACK:
        if (tags.samples != 1 || (!has_known_depth && !has_bytes)) return 0;
        return Graphics::PixelGrey1 - 1 + std::min<std::uint32_t>(tags.bits, 8);
    case PHOTOMETRIC_PALETTE: return tags.samples == 1 && has_known_depth ? Graphics::PixelIndexed1 - 1 + tags.bits : 0;
    case PHOTOMETRIC_RGB:
        if (!has_bytes) return 0;
        if (tags.samples == 3) return Graphics::PixelRGB24;
        return tags.samples == 4 && tags.extra == EXTRASAMPLE_UNASSALPHA ? Graphics::PixelRGBA32 : 0;
    case PHOTOMETRIC_SEPARATED: return has_bytes && tags.samples == 4 ? Graphics::PixelCMYK32 : 0;
    case PHOTOMETRIC_YCBCR:
        return tags.compression == COMPRESSION_JPEG && tags.bits == 8 && tags.samples == 3 ? Graphics::PixelRGB24 : 0;
    default: return 0;
    }
}

class TiffPage final : public Source {
public:
    explicit TiffPage(TIFF* file) : file_(file), tags_(file)
    {
        header_.width = tags_.width;
        header_.height = tags_.height;
        if (header_.width == 0 || header_.height == 0) ThrowError(Error::InvalidFormat);
        ReadResolution();
        header_.format = GetStoredFormat(tags_);
        is_converted_ = header_.format == 0;
        if (is_converted_)
            header_.format = tags_.HasAlpha() ? Graphics::PixelRGBA32 : Graphics::PixelRGB24;
        else if (tags_.photometric == PHOTOMETRIC_YCBCR)
            TIFFSetField(file_, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        if (Graphics::IsIndexed(header_.format)) ReadPalette();
    }

    void ReadRow(std::uint8_t* row) override
    {
        if (is_converted_) {
            CopyConvertedRow(row);
            return;
        }
        const std::size_t stride = std::size_t(Graphics::GetStride(header_.width, header_.format));
        if (row_.empty()) row_.resize(std::max(stride, std::size_t(TIFFScanlineSize(file_))));
        if (TIFFReadScanline(file_, row_.data(), next_row_++) != 1) ThrowError(Error::InvalidFormat);
        if (tags_.bits == 16) {
            const auto* words = reinterpret_cast<const std::uint16_t*>(row_.data());
            for (std::size_t index = 0; index < stride; ++index)
                row_[index] = std::uint8_t((words[index] * 255u + 32767) / 65535);
        }
        const std::uint8_t flip = tags_.photometric == PHOTOMETRIC_MINISWHITE ? 0xFF : 0;
        for (std::size_t index = 0; index < stride; ++index) row[index] = row_[index] ^ flip;
    }

private:
    void ReadResolution()
    {
        std::uint16_t unit = RESUNIT_INCH;
        TIFFGetFieldDefaulted(file_, TIFFTAG_RESOLUTIONUNIT, &unit);
        const double factor = unit == RESUNIT_CENTIMETER ? 2.54 : 1;
        float x = 0, y = 0;
        if (unit == RESUNIT_NONE) return;
        if (TIFFGetField(file_, TIFFTAG_XRESOLUTION, &x) && x > 0) header_.resolution_x = x * factor;
        if (TIFFGetField(file_, TIFFTAG_YRESOLUTION, &y) && y > 0) header_.resolution_y = y * factor;
    }
    void ReadPalette()
    {
        const std::uint16_t *red = nullptr, *green = nullptr, *blue = nullptr;
        if (!TIFFGetField(file_, TIFFTAG_COLORMAP, &red, &green, &blue)) ThrowError(Error::InvalidFormat);
        const std::size_t count = std::size_t(1) << tags_.bits;
        const auto is_small = [count](const std::uint16_t* values) {
            return std::all_of(values, values + count, [](std::uint16_t value) { return value < 256; });
        };
        // Old programs wrote bytes where words belong.
        const int shift = is_small(red) && is_small(green) && is_small(blue) ? 0 : 8;
        for (std::size_t index = 0; index < count; ++index)
            header_.palette.insert(header_.palette.end(),
                                   {std::uint8_t(blue[index] >> shift), std::uint8_t(green[index] >> shift),
                                    std::uint8_t(red[index] >> shift), 255});
    }

    /// Pixels of the library are ABGR words, their colours multiplied by alpha.
    void CopyConvertedRow(std::uint8_t* row)
    {
        if (pixels_.empty()) {
            AllocatePicture(header_.width, header_.height, Graphics::PixelRGBA32).swap(pixels_);
            auto* words = reinterpret_cast<std::uint32_t*>(pixels_.data());
            if (!TIFFReadRGBAImageOriented(file_, header_.width, header_.height, words, tags_.orientation, 0))
                ThrowError(Error::InvalidFormat);
        }
        const std::uint8_t* pixel = pixels_.data() + std::size_t(next_row_++) * header_.width * 4;
        const bool has_alpha = header_.format == Graphics::PixelRGBA32;
        for (std::uint32_t x = 0; x < header_.width; ++x, pixel += 4) {
            const std::uint32_t alpha = has_alpha ? pixel[3] : 255;
            for (int channel = 0; channel < 3; ++channel)
                *row++ = std::uint8_t(alpha ? std::min(255u, (pixel[channel] * 255u + alpha / 2) / alpha) : 0);
            if (has_alpha) *row++ = std::uint8_t(alpha);
        }
    }

    TIFF* file_;
    TiffTags tags_;
    bool is_converted_ = false;
    std::vector<std::uint8_t> row_;
    std::vector<std::uint8_t> pixels_;
    std::uint32_t next_row_ = 0;
};

class TiffDecoder final : public Decoder {
public:
    explicit TiffDecoder(IByteSource& source) : file_(source) {}

    std::uint32_t GetFrameCount() override
    {
        if (frame_count_ == 0) frame_count_ = TIFFNumberOfDirectories(file_.Get());
        return frame_count_;
    }
    std::unique_ptr<Source> OpenFrame(std::uint32_t index) override
    {
        // Stepping on is quick; jumping goes through all pages before it.
        const bool is_next = current_ + 1 == index;
        if (is_next ? !TIFFReadDirectory(file_.Get()) : !TIFFSetDirectory(file_.Get(), tdir_t(index)))
            ThrowError(Error::InvalidFormat);
        current_ = index;
        return std::make_unique<TiffPage>(file_.Get());
    }

private:
    TiffFile file_;
    std::uint32_t frame_count_ = 0;
    std::uint32_t current_ = UINT32_MAX - 1;
};

} // namespace

std::unique_ptr<Decoder> OpenTiff(IByteSource& file)
{
    return std::make_unique<TiffDecoder>(file);
}

} // namespace QV::Imaging
