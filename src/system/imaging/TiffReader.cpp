/*
 * Reads the pages of a TIFF file as rows in the program's formats. The decoder selects a page in
 * the library and makes a source for it. That source takes the stored samples through TiffRows and
 * cuts them to bytes where needed, or, for layouts it can't take, lets libtiff convert the whole
 * picture to RGBA. Pages share the decoder's file handle with its current directory, so the
 * decoder must outlive them, and a page has to be read before the next is opened.
 */
#include "base/Exception.h"
#include "base/PixelFormat.h"
#include "base/ScreenCurve.h"
#include "system/imaging/Formats.h"
#include "system/imaging/Limits.h"
#include "system/imaging/TiffFile.h"
#include "system/imaging/TiffRows.h"

#include <cmath>

namespace QV::Imaging {

namespace {

/// The format in which samples can be taken as they are stored; 0 when the library has to convert them.
Graphics::PixelFormat GetStoredFormat(const TiffTags& tags)
{
    // ReadRow brings floats down to bytes, so they get formats with 8 bits a channel.
    if (tags.IsFloat()) {
        if (tags.photometric == PHOTOMETRIC_RGB && tags.samples >= 3)
            return tags.HasAlpha() ? Graphics::PixelRGBA32 : Graphics::PixelRGB24;
        const bool is_grey = tags.photometric == PHOTOMETRIC_MINISBLACK || tags.photometric == PHOTOMETRIC_MINISWHITE;
        return !is_grey ? 0 : tags.HasAlpha() ? Graphics::PixelRGBA32 : Graphics::PixelGrey8;
    }
    // Smaller samples come only by themselves.
    const bool is_packed = tags.samples == 1 && (tags.bits == 1 || tags.bits == 2 || tags.bits == 4 || tags.bits == 8);
    const bool has_bytes = tags.HasBytes();
    switch (tags.photometric) {
    case PHOTOMETRIC_MINISWHITE:
    case PHOTOMETRIC_MINISBLACK:
        // Again the bits lead to the format: 4 bits give PixelGrey1 + 3.
        if (is_packed) return Graphics::PixelGrey1 - 1 + tags.bits;
        if (!has_bytes) return 0;
        // Grey with alpha becomes RGBA32, for which ReadRow repeats the grey sample three times.
        return tags.HasAlpha() ? Graphics::PixelRGBA32 : Graphics::PixelGrey8;
    case PHOTOMETRIC_PALETTE: return is_packed ? Graphics::PixelIndexed1 - 1 + tags.bits : 0;
    case PHOTOMETRIC_RGB:
        if (!has_bytes || tags.samples < 3) return 0;
        return tags.HasAlpha() ? Graphics::PixelRGBA32 : Graphics::PixelRGB24;
    case PHOTOMETRIC_SEPARATED: return has_bytes && tags.samples >= 4 ? Graphics::PixelCMYK32 : 0;
    case PHOTOMETRIC_YCBCR: {
        // The JPEG codec of libtiff can give RGB itself, which the constructor of TiffPage asks
        // for. Other YCbCr pictures go through the library's conversion.
        const bool is_converted = tags.compression == COMPRESSION_JPEG && tags.planes == PLANARCONFIG_CONTIG;
        return is_converted && tags.bits == 8 && tags.samples == 3 ? Graphics::PixelRGB24 : 0;
    }
    default: return 0;
    }
}

/// Fractions of full light, as screens want them.
std::uint8_t FromLight(double light)
{
    // Written this way round, the test catches NaN along with zero and negative values.
    if (!(light > 0)) return 0;
    return std::uint8_t(ToScreenValue(std::min(light, 1.0)) * 255 + 0.5);
}

double ReadHalf(std::uint16_t bits)
{
    const int exponent = bits >> 10 & 31, fraction = bits & 1023;
    // Without an exponent the number is a tiny fraction: bits 0x0001 are 2^-24. Otherwise 1024 is
    // the implied leading one: 0x3C00 has exponent 15, so 1024 * 2^-10 = 1. NaN becomes 0.
    const double value = exponent == 0    ? std::ldexp(fraction, -24)
                         : exponent == 31 ? (fraction ? 0 : INFINITY)
                                          : std::ldexp(fraction + 1024, exponent - 25);
    return bits & 0x8000 ? -value : value;
}

class TiffPage final : public Source {
public:
    explicit TiffPage(TIFF* file) : file_(file), tags_(file)
    {
        header_.width = tags_.width;
        header_.height = tags_.height;
        // Values outside 1 to 8 have no meaning in TIFF and count as upright.
        header_.orientation = tags_.orientation >= 1 && tags_.orientation <= 8 ? tags_.orientation : 1;
        if (header_.width == 0 || header_.height == 0) ThrowError(Error::InvalidFormat);
        ReadResolution();
        header_.format = GetStoredFormat(tags_);
        is_converted_ = header_.format == 0;
        // The colour mode changes the size of a decoded row, so it must be set before TiffRows
        // asks for that size, which happens at the first ReadRow.
        if (is_converted_)
            header_.format = tags_.HasAlpha() ? Graphics::PixelRGBA32 : Graphics::PixelRGB24;
        else if (tags_.photometric == PHOTOMETRIC_YCBCR)
            TIFFSetField(file_, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        if (Graphics::IsIndexed(header_.format)) ReadPalette();
        std::uint32_t size = 0;
        const std::uint8_t* profile = nullptr;
        // ConvertFloats makes screen values out of floats, so a profile for the stored samples
        // wouldn't fit them any more.
        if (!tags_.IsFloat() && TIFFGetField(file_, TIFFTAG_ICCPROFILE, &size, &profile))
            header_.profile.assign(profile, profile + size);
        // The library has the white of daylight on the screen, and paper would be yellow there.
        static float daylight[] = {0.3127f, 0.329f};
        if (tags_.photometric == PHOTOMETRIC_CIELAB) TIFFSetField(file_, TIFFTAG_WHITEPOINT, daylight);
    }

    void ReadRow(std::uint8_t* row) override
    {
        if (is_converted_) return CopyConvertedRow(row);
        if (!rows_) rows_.emplace(file_, tags_);
        // Points into the buffer of `rows_`. The conversions below change it in place, which is
        // fine because a row is handed out once and they stay within it.
        std::uint8_t* stored = rows_->Read();
        if (tags_.IsFloat()) {
            ConvertFloats(stored);
        } else if (tags_.bits > 8) {
            CutToBytes(stored);
        }
        // Where 0 is white, inverting the bits turns 0 into 255. It works on packed pixels as
        // well, where one byte holds several.
        const std::uint8_t flip = tags_.photometric == PHOTOMETRIC_MINISWHITE ? 0xFF : 0;
        const std::size_t channels = Graphics::GetChannels(header_.format);
        // With equal channels and nothing to divide, a row is copied by bytes. This is also the
        // way of packed pixels, which the loop below can't address.
        if (channels == tags_.samples && !HasMultipliedColors()) {
            const std::size_t stride = std::size_t(Graphics::GetStride(header_.width, header_.format));
            for (std::size_t index = 0; index < stride; ++index) row[index] = stored[index] ^ flip;
            return;
        }
        // Fewer than three samples mean grey with alpha: the pair 100, 200 becomes 100, 100, 100,
        // 200.
        const bool is_grey = tags_.samples < 3;
        for (std::uint32_t x = 0; x < header_.width; ++x, stored += tags_.samples)
            for (std::size_t channel = 0; channel < channels; ++channel) {
                // The fourth channel of CMYK32 is ink and must be treated as a colour.
                const bool is_alpha = channel == 3 && header_.format == Graphics::PixelRGBA32;
                // Taken without the flip, which concerns colours only.
                const std::uint8_t alpha = stored[tags_.samples - 1];
                const std::uint8_t color = stored[is_grey ? 0 : channel] ^ flip;
                *row++ = is_alpha ? alpha : HasMultipliedColors() ? Graphics::DivideByAlpha(color, alpha) : color;
            }
    }

private:
    /// In place. Cameras and microscopes pack 10 to 14 bits a sample, the highest first.
    void CutToBytes(std::uint8_t* samples) const
    {
        const std::size_t count = std::size_t(header_.width) * tags_.samples;
        if (tags_.bits == 16) {
            const auto* words = reinterpret_cast<const std::uint16_t*>(samples);
            // Rounds to the nearest: 65535 gives 255 and 32896 gives 128. Writing bytes over the
            // words is possible because the output never overtakes the input.
            for (std::size_t index = 0; index < count; ++index)
                samples[index] = std::uint8_t((words[index] * 255u + 32767) / 65535);
            return;
        }
        // Takes the upper 8 bits of each sample out of two neighbouring bytes. With 12 bits,
        // sample 1 starts at bit 12: bytes 1 and 2 are joined and shifted right by 4. Samples have
        // more than 8 bits here, so the second byte still belongs to the sample, and writing stays
        // behind reading.
        for (std::size_t index = 0, bit = 0; index < count; ++index, bit += tags_.bits)
            samples[index] = std::uint8_t((samples[bit / 8] << 8 | samples[bit / 8 + 1]) >> (8 - bit % 8));
    }
    /// In place. Alpha is no light.
    void ConvertFloats(std::uint8_t* samples) const
    {
        const std::size_t size = tags_.bits / 8u;
        for (std::size_t index = 0; index < std::size_t(header_.width) * tags_.samples; ++index) {
            // A result takes one byte and its source at least two, so samples still to come are
            // not overwritten.
            const std::uint8_t* sample = samples + index * size;
            const auto read = [sample](auto value) {
                std::memcpy(&value, sample, sizeof value);
                return value;
            };
            // The argument of `read` only chooses the type.
            const double value = size == 2   ? ReadHalf(read(std::uint16_t()))
                                 : size == 4 ? read(float())
                                             : read(double());
            const bool is_alpha = tags_.HasAlpha() && index % tags_.samples == tags_.samples - 1u;
            // Alpha is scaled evenly, so 0.5 gives 128, whereas colours go through the screen's
            // curve.
            samples[index] = is_alpha ? std::uint8_t(std::clamp(value, 0.0, 1.0) * 255 + 0.5) : FromLight(value);
        }
    }
    bool HasMultipliedColors() const
    {
        // Associated alpha means that colours were stored multiplied: 64 at alpha 128 stands for
        // about 128. ReadRow divides them again.
        return header_.format == Graphics::PixelRGBA32 && tags_.extra == EXTRASAMPLE_ASSOCALPHA;
    }
    void ReadResolution()
    {
        std::uint16_t unit = RESUNIT_INCH;
        TIFFGetFieldDefaulted(file_, TIFFTAG_RESOLUTIONUNIT, &unit);
        const double factor = unit == RESUNIT_CENTIMETER ? 2.54 : 1;
        float x = 0, y = 0;
        // Without a unit the two numbers tell only the shape of a pixel, so the header keeps its
        // defaults.
        if (unit == RESUNIT_NONE) return;
        // 100 dots per centimetre become 254 per inch. Zero and NaN fail the comparison.
        if (TIFFGetField(file_, TIFFTAG_XRESOLUTION, &x) && x > 0) header_.resolution_x = x * factor;
        if (TIFFGetField(file_, TIFFTAG_YRESOLUTION, &y) && y > 0) header_.resolution_y = y * factor;
    }
    void ReadPalette()
    {
        const std::uint16_t *red = nullptr, *green = nullptr, *blue = nullptr;
        if (!TIFFGetField(file_, TIFFTAG_COLORMAP, &red, &green, &blue)) ThrowError(Error::InvalidFormat);
        // 16 entries for 4 bits. Indexed formats come from GetStoredFormat with at most 8 bits, so
        // there are never more than 256.
        const std::size_t count = std::size_t(1) << tags_.bits;
        const auto is_small = [count](const std::uint16_t* values) {
            return std::all_of(values, values + count, [](std::uint16_t value) { return value < 256; });
        };
        // Old programs wrote bytes where words belong.
        const int shift = is_small(red) && is_small(green) && is_small(blue) ? 0 : 8;
        // Words lose their lower byte: 0xFF00 gives 255. Entries go in as blue, green, red, alpha.
        for (std::size_t index = 0; index < count; ++index)
            header_.palette.insert(header_.palette.end(),
                                   {std::uint8_t(blue[index] >> shift), std::uint8_t(green[index] >> shift),
                                    std::uint8_t(red[index] >> shift), 255});
    }

    /// Pixels of the library are ABGR words, their colours multiplied by alpha.
    void CopyConvertedRow(std::uint8_t* row)
    {
        // The first call converts the whole picture, later ones only copy from it.
        if (pixels_.empty()) {
            // The library draws what isn't there, too: a tiny file would take half a minute.
            const std::uint64_t stored = TIFFGetSizeProc(file_)(TIFFClientdata(file_));
            // Tested before the memory is taken. The product of two 32-bit numbers fits into 64
            // bits.
            if (std::uint64_t(header_.width) * header_.height / Limits::PixelsPerByte > stored)
                ThrowError(Error::InvalidFormat);
            AllocatePicture(header_.width, header_.height, Graphics::PixelRGBA32).swap(pixels_);
            auto* words = reinterpret_cast<std::uint32_t*>(pixels_.data());
            // Asking for the orientation that the file has keeps libtiff from flipping the
            // picture, so the one in the header still applies. The last 0 lets it go on after
            // damaged data.
            if (!TIFFReadRGBAImageOriented(file_, header_.width, header_.height, words, tags_.orientation, 0))
                ThrowError(Error::InvalidFormat);
        }
        const std::uint8_t* pixel = pixels_.data() + std::size_t(next_row_++) * header_.width * 4;
        const bool has_alpha = header_.format == Graphics::PixelRGBA32;
        for (std::uint32_t x = 0; x < header_.width; ++x, pixel += 4) {
            // Pictures without alpha count as opaque, and their fourth byte is dropped.
            const std::uint32_t alpha = has_alpha ? pixel[3] : 255;
            for (int channel = 0; channel < 3; ++channel) *row++ = Graphics::DivideByAlpha(pixel[channel], alpha);
            if (has_alpha) *row++ = std::uint8_t(alpha);
        }
    }

    TIFF* file_;
    TiffTags tags_;
    bool is_converted_ = false;
    std::optional<TiffRows> rows_;
    std::vector<std::uint8_t> pixels_;
    std::uint32_t next_row_ = 0;
};

class TiffDecoder final : public Decoder {
public:
    explicit TiffDecoder(IByteSource& source) : file_(source) {}

    std::uint32_t GetFrameCount() override
    {
        // Counting walks through the whole chain of directories, so it waits until someone asks.
        if (frame_count_ == 0) frame_count_ = TIFFNumberOfDirectories(file_.Get());
        return frame_count_;
    }
    std::unique_ptr<Source> OpenFrame(std::uint32_t index) override
    {
        // Stepping on is quick; jumping goes through all pages before it.
        const bool is_next = current_ + 1 == index;
        // Pages opened in the order 0, 1, 2 use TIFFSetDirectory once and TIFFReadDirectory from
        // then on.
        if (is_next ? !TIFFReadDirectory(file_.Get()) : !TIFFSetDirectory(file_.Get(), tdir_t(index)))
            ThrowError(Error::InvalidFormat);
        current_ = index;
        return std::make_unique<TiffPage>(file_.Get());
    }

private:
    TiffFile file_;
    std::uint32_t frame_count_ = 0;
    // One more than this is no index in use, so the first page is selected by TIFFSetDirectory.
    // UINT32_MAX would wrap to 0 and make page 0 look like the next one, though libtiff has
    // already read it on opening, and the second page would come instead.
    std::uint32_t current_ = UINT32_MAX - 1;
};

} // namespace

std::unique_ptr<Decoder> OpenTiff(IByteSource& file)
{
    return std::make_unique<TiffDecoder>(file);
}

} // namespace QV::Imaging
