/*
 * Reads BMP files and hands out their rows from the top down, as palette codes, RGB or RGBA. The
 * constructor does the header work: it reads sizes, masks and palette, picks the output format and
 * refuses files too short for the size they claim. `ReadRow` then fetches one stored row at a
 * time; for run-length files it unpacks the whole picture at the first call and copies from that.
 * `next_row_` counts the calls, so rows come strictly in turn.
 */
#include "base/Exception.h"
#include "system/imaging/Formats.h"
#include "system/imaging/Limits.h"

#include <array>
#include <bit>
#include <span>

namespace QV::Imaging {

namespace {

// 4 and 5 have no name here; `GetFormat` refuses them along with what is above 6.
enum Compression : std::uint32_t { Plain = 0, RunLength8 = 1, RunLength4 = 2, BitFields = 3, BitFieldsWithAlpha = 6 };

constexpr std::uint32_t FileHeaderSize = 14;
/// The oldest files have 16-bit sizes and three bytes a colour.
constexpr std::uint32_t OldHeaderSize = 12;
/// From this one on headers may tell where alpha is.
constexpr std::uint32_t AlphaHeaderSize = 56;

class BmpSource final : public Source {
public:
    explicit BmpSource(IByteSource& file) : file_(file)
    {
        // The header's own size tells its layout: 12 is the old one, and those of 40 and more have
        // the same fields in their first 40 bytes.
        const std::uint32_t header_size = Read(14, 4);
        if (header_size == OldHeaderSize)
            ReadOldHeader();
        else if (header_size >= 40)
            ReadInfoHeader(header_size);
        else
            ThrowError(Error::InvalidFormat);
        if (header_.width == 0 || header_.height == 0) ThrowError(Error::InvalidFormat);
        pixels_ = Read(10, 4);
        if (bits_ <= 8) ReadPalette(FileHeaderSize + header_size, header_size == OldHeaderSize ? 3 : 4);
        // This also refuses unknown depths and compressions that don't go with them, so the lines
        // below can count on a valid `bits_`.
        header_.format = GetFormat();
        // Stored rows are filled up to groups of four bytes: 5 pixels of 24 bits are 120 bits, and
        // (120 + 31) / 32 * 4 gives 16 bytes.
        stride_ = (std::uint64_t(header_.width) * bits_ + 31) / 32 * 4;
        const std::uint64_t pixels = std::uint64_t(header_.width) * header_.height;
        // Comes before any buffer is made from these sizes. A plain file must be at least as long
        // as one row; a run-length file may claim only a limited number of pixels for each of its
        // bytes.
        if (HasRuns() ? pixels / Limits::PixelsPerByte > file_.GetSize() : stride_ > file_.GetSize())
            ThrowError(Error::InvalidFormat);
        // Reads stored rows, so `pixels_` and `stride_` must be set by now. If alpha is 0
        // throughout, the format stays RGB; otherwise the picture would come out wholly
        // transparent.
        if (masks_[3] && bits_ >= 16 && IsAnythingVisible()) header_.format = Graphics::PixelRGBA32;
    }

    void ReadRow(std::uint8_t* out) override
    {
        // Rows are stored from the bottom up unless the height was negative: with a height of 3
        // the calls fetch rows 2, 1 and 0. There may be at most `height` calls.
        const std::uint32_t row = is_top_down_ ? next_row_ : header_.height - 1 - next_row_;
        ++next_row_;
        if (HasRuns()) {
            // Width and height are not 0, so this is empty only before the first call. It keeps
            // the file's order of rows, and `row` fits it as well.
            if (unpacked_.empty()) Unpack();
            std::copy_n(unpacked_.data() + std::size_t(row) * header_.width, header_.width, out);
            return;
        }
        ReadStored(row);
        if (bits_ <= 24)
            ConvertRow(out);
        else
            ConvertFields(out);
    }

private:
    bool HasRuns() const { return compression_ == RunLength8 || compression_ == RunLength4; }
    // Takes one to four bytes, lowest first, whatever the machine's own order: 34 12 gives 0x1234.
    // A file that ends too soon is an error, not a 0.
    std::uint32_t Read(std::uint64_t position, std::size_t count)
    {
        std::uint8_t bytes[4] = {};
        if (file_.ReadAt(position, bytes, count) != count) ThrowError(Error::InvalidFormat);
        return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | std::uint32_t(bytes[3]) << 24;
    }

    void ReadStored(std::uint32_t row)
    {
        row_.resize(std::size_t(stride_));
        if (file_.ReadAt(pixels_ + stride_ * row, row_.data(), row_.size()) != row_.size())
            ThrowError(Error::InvalidFormat);
    }
    // For 16 and 32 bits only; `ConvertRow` handles the other depths without it.
    std::uint32_t GetPixel(std::uint32_t x) const
    {
        const std::uint8_t* bytes = row_.data() + std::size_t(x) * bits_ / 8;
        const std::uint32_t low = bytes[0] | bytes[1] << 8;
        // The upper two bytes are touched only for 32 bits, since the last pixel of a 16-bit row
        // may have nothing behind it.
        return bits_ == 16 ? low : low | bytes[2] << 16 | std::uint32_t(bytes[3]) << 24;
    }
    /// Many programs have a place for alpha and leave it empty.
    bool IsAnythingVisible()
    {
        // Stops at the first pixel with alpha; a picture without any is read to its end. `ReadRow`
        // fetches the rows again later.
        for (std::uint32_t row = 0; row < header_.height; ++row) {
            ReadStored(row);
            for (std::uint32_t x = 0; x < header_.width; ++x)
                if (GetPixel(x) & masks_[3]) return true;
        }
        return false;
    }

    void ReadOldHeader()
    {
        header_.width = Read(18, 2);
        header_.height = Read(20, 2);
        bits_ = Read(24, 2);
    }
    void ReadInfoHeader(std::uint32_t header_size)
    {
        // Both are signed. A negative height means that the top row is stored first; INT32_MIN is
        // refused because its absolute value doesn't fit the type.
        const auto width = std::int32_t(Read(18, 4)), height = std::int32_t(Read(22, 4));
        is_top_down_ = height < 0;
        if (width < 0 || height == INT32_MIN) ThrowError(Error::InvalidFormat);
        header_.width = std::uint32_t(width);
        header_.height = std::uint32_t(std::abs(height));
        bits_ = Read(28, 2);
        compression_ = Read(30, 4);
        // Dots per metre become dots per inch: 3780 * 0.0254 is about 96. A 0 leaves the default.
        if (const std::uint32_t x = Read(38, 4)) header_.resolution_x = x * 0.0254;
        if (const std::uint32_t y = Read(42, 4)) header_.resolution_y = y * 0.0254;
        color_count_ = Read(46, 4);
        if (compression_ == BitFields || compression_ == BitFieldsWithAlpha) {
            const bool has_alpha = compression_ == BitFieldsWithAlpha || header_size >= AlphaHeaderSize;
            // Byte 54 is right behind a 40-byte header (14 + 40) and is also where longer headers
            // have their masks, so one position serves both.
            for (std::size_t channel = 0; channel < (has_alpha ? 4 : 3); ++channel)
                masks_[channel] = Read(54 + 4 * channel, 4);
        } else if (bits_ == 32) {
            // Here blue is the lowest byte, and the top byte is ignored. 16 bits keep the masks
            // that the member starts with.
            masks_ = {0xFF0000, 0xFF00, 0xFF, 0};
        }
    }
    void ReadPalette(std::uint64_t position, std::uint32_t bytes_a_color)
    {
        // 0 stands for a full palette, 16 colours at 4 bits; larger counts are cut to that.
        std::uint32_t count = color_count_ ? color_count_ : 1u << bits_;
        count = std::min(count, 1u << bits_);
        for (std::uint32_t index = 0; index < count; ++index) {
            // Blue is the lowest byte, which gives the order that `palette` wants. The fourth byte
            // of newer entries is passed over, and alpha is always opaque.
            const std::uint32_t color = Read(position + std::uint64_t(index) * bytes_a_color, 3);
            header_.palette.insert(header_.palette.end(),
                                   {std::uint8_t(color), std::uint8_t(color >> 8), std::uint8_t(color >> 16), 255});
        }
    }
    Graphics::PixelFormat GetFormat() const
    {
        const bool has_fields = compression_ == BitFields || compression_ == BitFieldsWithAlpha;
        if (compression_ > BitFields && compression_ != BitFieldsWithAlpha) ThrowError(Error::InvalidFormat);
        // Runs of 4 bits come out as 8-bit codes too, since `Unpack` writes a byte for each pixel.
        if (HasRuns() && bits_ == (compression_ == RunLength8 ? 8 : 4)) return Graphics::PixelIndexed8;
        if (HasRuns() || (has_fields && bits_ != 16 && bits_ != 32)) ThrowError(Error::InvalidFormat);
        switch (bits_) {
        case 1:
        case 2:
        case 4:
        // Counts on format numbers that lie as far apart as the depths: 1 bit gives
        // `PixelIndexed1` itself, 4 bits the number 3 above it.
        case 8: return Graphics::PixelIndexed1 - 1 + bits_;
        case 16:
        case 24:
        case 32: return Graphics::PixelRGB24;
        default: ThrowError(Error::InvalidFormat);
        }
    }

    void ConvertRow(std::uint8_t* out) const
    {
        // Codes stay packed as they are stored; only the fill bytes at the end of the row are left
        // off.
        if (bits_ <= 8)
            std::copy_n(row_.data(), std::size_t(Graphics::GetStride(header_.width, header_.format)), out);
        else if (bits_ == 16)
            ConvertFields(out);
        else
            for (std::size_t index = 0; index < std::size_t(header_.width) * 3; index += 3) {
                out[index] = row_[index + 2];
                out[index + 1] = row_[index + 1];
                out[index + 2] = row_[index];
            }
    }
    void ConvertFields(std::uint8_t* out) const
    {
        const std::size_t channels = Graphics::GetChannels(header_.format);
        for (std::uint32_t x = 0; x < header_.width; ++x) {
            const std::uint32_t pixel = GetPixel(x);
            for (const std::uint32_t mask : std::span(masks_).first(channels)) {
                // Moves the field down to bit 0 and stretches it to 0 to 255 with rounding: 16 of
                // 31 becomes (16 * 255 + 15) / 31 = 132. The product needs 64 bits when a mask is
                // wide. An empty mask gives 0.
                const std::uint64_t value = mask ? (pixel & mask) >> std::countr_zero(mask) : 0;
                const std::uint64_t highest = mask ? mask >> std::countr_zero(mask) : 1;
                *out++ = std::uint8_t((value * 255 + highest / 2) / highest);
            }
        }
    }

    /// Pairs of a count and a colour; after a zero comes the end of the row, the end of all, a jump, or plain pixels.
    void Unpack()
    {
        // Starts as zeros, so pixels that the data jump over or never reach have colour 0.
        unpacked_ = AllocatePicture(header_.width, header_.height, Graphics::PixelIndexed8);
        std::vector<std::uint8_t> data(std::size_t(std::min<std::uint64_t>(file_.GetSize(), UINT32_MAX)));
        // Cut to what was really read, so that `data.size()` can bound the reads below.
        data.resize(file_.ReadAt(pixels_, data.data(), data.size()));
        const bool has_nibbles = compression_ == RunLength4;
        std::uint64_t x = 0, y = 0;
        const auto put = [&](std::uint32_t color) {
            // Pixels outside the picture are dropped while `x` still moves on, so a run that is
            // too long doesn't spill into the next row.
            if (x < header_.width && y < header_.height)
                unpacked_[std::size_t(y * header_.width + x)] = std::uint8_t(color);
            ++x;
        };
        const auto get = [&](std::size_t start, std::uint32_t index) {
            if (!has_nibbles) return std::uint32_t(data[start + index]);
            // The upper half of a byte comes first.
            return data[start + index / 2] >> (index & 1 ? 0 : 4) & 15u;
        };
        for (std::size_t place = 0; place + 1 < data.size() && y < header_.height;) {
            const std::uint32_t count = data[place], code = data[place + 1];
            place += 2;
            if (count) {
                // `place` is already past the pair, so `place - 1` is the colour byte. With 4 bits
                // its halves take turns: count 5 and 0x12 give 1, 2, 1, 2, 1.
                for (std::uint32_t index = 0; index < count; ++index)
                    put(has_nibbles ? get(place - 1, index & 1) : code);
            } else if (code == 0) {
                x = 0;
                ++y;
            } else if (code == 1) {
                break;
            } else if (code == 2) {
                if (place + 1 >= data.size()) break;
                x += data[place];
                y += data[place + 1];
                place += 2;
            } else {
                const std::size_t size = has_nibbles ? (code + 1) / 2 : code;
                // Plain pixels that are cut short are dropped as a whole; what was unpacked before
                // stays.
                if (size > data.size() - place) break;
                for (std::uint32_t index = 0; index < code; ++index) put(get(place, index));
                // Plain pixels fill an even number of bytes: 5 codes of 4 bits take 3, and 4 are
                // passed over. That may lead one byte behind the end, which the loop's condition
                // catches.
                place += (size + 1) / 2 * 2;
            }
        }
    }

    IByteSource& file_;
    std::uint32_t bits_ = 0;
    std::uint32_t compression_ = Plain;
    std::uint32_t color_count_ = 0;
    bool is_top_down_ = false;
    /// Red, green, blue and alpha; without fields five bits for each colour.
    std::array<std::uint32_t, 4> masks_{0x7C00, 0x3E0, 0x1F, 0};
    std::uint64_t pixels_ = 0;
    std::uint64_t stride_ = 0;
    std::vector<std::uint8_t> row_;
    std::vector<std::uint8_t> unpacked_;
    std::uint32_t next_row_ = 0;
};

} // namespace

std::unique_ptr<Source> OpenBmp(IByteSource& file)
{
    return std::make_unique<BmpSource>(file);
}

} // namespace QV::Imaging
