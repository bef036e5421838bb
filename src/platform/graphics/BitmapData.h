// Pictures as hosts and all subsystems see them.
#pragma once

#include "base/PixelFormat.h"
#include "platform/graphics/RGBHelper.h"
#include "platform/streams/Stream.h"

#include <optional>
#include <span>
#include <vector>

namespace QV::Graphics {

/// The palette of a picture: the colours of an indexed one, the grey values of one with few bits.
class IPaletteData {
public:
    virtual std::uint32_t GetPaletteCount() const = 0;
    /// PixelGrey8 (a byte an entry), PixelBGRA32 or PixelCMYK32 (four bytes); 0 without a palette.
    virtual PixelFormat GetPaletteKind() const = 0;
    virtual const std::uint8_t* GetPaletteData() const = 0;
    /// 2 to 256 entries. Only grey ones may be left out: 2, 4, 16 or 256 even steps from black to white take their
    /// place. Code 0x4007, and nothing changed, for anything else.
    virtual void SetPalette(PixelFormat kind, std::uint32_t count, const std::uint8_t* entries) = 0;

protected:
    ~IPaletteData() = default;
};

/// File formats of `IBitmapData::SaveToStream`.
enum class ImageContainer : std::uint32_t { BMP = 1, JPEG, PNG, TIFF, GIF, JPEGXR };

/// A picture of any size, which need not be in memory as a whole. What makes a new picture never changes this one.
class IBitmapData : public IRefObject {
public:
    virtual std::uint32_t GetWidth() const = 0;
    virtual std::uint32_t GetHeight() const = 0;
    virtual PixelFormat GetPixelFormat() const = 0;
    /// Dots per inch.
    virtual double GetResolution() const = 0;
    /// Values up to 20 are ignored.
    virtual void SetResolution(double dots_per_inch) = 0;
    virtual IPaletteData& GetPaletteInterface() = 0;

    /// The picture's own bytes when all of them are in memory, else null.
    virtual std::uint8_t* GetPixelBuffer() = 0;
    /// One row, until the next call. What the caller writes there counts after `CommitRow`. Code 0x4007 for a row that
    /// isn't there, 0x4008 for a picture whose pixels are missing. With `ReleaseRow` it gives its buffer back and
    /// answers null.
    virtual std::uint8_t* GetRow(std::uint32_t row) = 0;
    static constexpr std::uint32_t ReleaseRow = 0xFFFFFFFF;
    /// False when the row was in the picture's own memory, where it needs no writing back.
    virtual bool CommitRow(std::uint32_t row) = 0;

    /// In another pixel format; with the same one a copy. Code 0x4006 for a pair of formats that has no conversion.
    virtual ISmartPtr<IBitmapData> ConvertTo(PixelFormat format) = 0;
    /// Fractions are cut off. Code 0x4007 for what does not lie inside.
    virtual ISmartPtr<IBitmapData> CopyRectF(double x, double y, double width, double height) = 0;
    /// Clockwise by 90, 180 or 270 degrees.
    virtual ISmartPtr<IBitmapData> Rotate(std::int32_t degrees) = 0;
    /// Null when the result would be smaller than a pixel or larger than can be worked with. `filter`: see
    /// `codecs/images/ResizeEngine.h`.
    virtual ISmartPtr<IBitmapData> Scale(double factor, std::int32_t filter) = 0;
    /// Quality 0 to 100.
    virtual void SaveToStream(const StreamPtr& target, ImageContainer container, std::uint32_t quality) = 0;
};

/// What the library itself needs of a picture.
class IBitmapDataEx : public IBitmapData {
public:
    virtual std::uint32_t GetBitsPerComponent() const = 0;
    /// 1 perceptual, 2 relative colorimetric, 3 saturation, 4 absolute colorimetric.
    virtual std::int32_t GetRenderingIntent() const = 0;
    /// Takes any value.
    virtual void SetResolutionFrom(double dots_per_inch) = 0;
    /// The rows. Another stream may be put in its place.
    virtual StreamPtr& GetStream() = 0;

    /// For filling in place; follow with `SetPaletteKind`. The second one, when it is not empty, is what
    /// `GetPaletteInterface` and grey reading see.
    struct PaletteArrays {
        std::vector<std::uint8_t>& palette;
        std::vector<std::uint8_t>& alternative;
    };
    virtual PaletteArrays GetPaletteArrays() = 0;
    virtual void SetPaletteKind(PixelFormat kind) = 0;
    /// Read as a mask or as grey, samples are turned: black is white.
    virtual bool IsMaskInverted() const = 0;
    virtual void SetMaskInverted(bool inverted) = 0;

    /// The colour that is transparent: a sample of a grey or indexed picture, else a pixel as `ReadBGRA` gives it, read
    /// as a little-endian number with the alpha 0xFF on top.
    virtual void SetColorKey(std::uint32_t key) = 0;
    virtual std::optional<std::uint32_t> GetColorKey() const = 0;
    /// Lowest and highest value for each channel, in the pixel's byte order. Ignored when the number does not fit the
    /// format. A single key comes first.
    virtual void SetColorKeyRanges(std::span<const std::uint8_t> ranges) = 0;
    virtual const std::vector<std::uint8_t>& GetColorKeyRanges() const = 0;

    /// Other frames of the same file hang on the first one; null at the end.
    virtual ISmartPtr<IRefObject> GetAttachment() const = 0;
    virtual void SetAttachment(ISmartPtr<IRefObject> attachment) = 0;
    /// From CMYK to RGB; without one the picture asks the application when it needs it.
    virtual void SetColorConverter(ISmartPtr<IRGBHelper> converter) = 0;

    // Reading a rectangle, row after row without gaps. Code 0x4007 when it, or the mask, does not cover it.

    /// Pixels for drawing: blue, green, red, alpha, the colours multiplied by alpha. What the colour key hides is four
    /// zero bytes. A mask, read at the same place, gives the alpha instead of the key.
    virtual void ReadBGRA(std::uint32_t x, std::uint32_t y, std::uint32_t width, std::uint32_t height,
                          std::span<std::uint8_t> out, IBitmapDataEx* mask = nullptr) = 0;
    /// Only for grey pictures, else code 0x4008. A step above 1 skips columns and rows.
    virtual void ReadGrey(std::uint32_t x, std::uint32_t y, std::uint32_t width, std::uint32_t height,
                          std::span<std::uint8_t> out, std::uint32_t step = 1) = 0;
    /// One colour, with the grey as its alpha; pixels as those of `ReadBGRA`.
    struct Tint {
        std::uint8_t red, green, blue;
    };
    virtual void ReadTinted(std::uint32_t x, std::uint32_t y, std::uint32_t width, std::uint32_t height,
                            std::span<std::uint8_t> out, Tint tint) = 0;

    /// RGBA without its alpha, as RGB or grey. Code 0x4008 for other pictures.
    virtual ISmartPtr<IBitmapDataEx> ConvertFromRGBA(PixelFormat format, bool inverted, bool grey) = 0;
    virtual ISmartPtr<IBitmapDataEx> CopyRect(std::uint32_t x, std::uint32_t y, std::uint32_t width,
                                              std::uint32_t height) = 0;
    /// An RGB picture with a grey one as its alpha, scaled to fit.
    virtual ISmartPtr<IBitmapDataEx> ApplyAlphaMask(IBitmapDataEx& mask) = 0;
    /// Colour and mask of any sizes become one picture for drawing.
    virtual ISmartPtr<IBitmapDataEx> ComposeWithMask(IBitmapDataEx& mask, std::int32_t filter) = 0;

    /// Stands for the pixels as they are now, among all pictures of the process: whoever keeps something made of them
    /// compares it. 0 once somebody has their own bytes, which change unseen.
    virtual std::uint64_t GetPixelsNumber() = 0;
};

} // namespace QV::Graphics
