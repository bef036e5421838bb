// PNG, BMP, TIFF and GIF files, row by row.
#pragma once

#include "base/PixelFormat.h"
#include "system/ByteStream.h"

#include <memory>
#include <span>

namespace QV::Imaging {

struct PictureOptions {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    Graphics::PixelFormat format = Graphics::PixelRGB24;
    /// Dots per inch.
    double resolution = 96;
    /// For indexed pictures, and in a BMP for grey ones too: blue, green, red and alpha of each colour.
    std::span<const std::uint8_t> palette;
};

/// Grey and indexed pictures, RGB24, RGBA32 and grey with alpha. A fixed filter and fast compression: the usual
/// defaults take most of the time of a simple page. Code 0x4005 for other formats.
class PngWriter {
public:
    /// 8 bits each. No picture of the system has this format.
    static constexpr Graphics::PixelFormat GreyWithAlpha = 0x128;

    /// The sink must outlive the writer.
    PngWriter(IByteSink& sink, const PictureOptions& options);
    ~PngWriter();
    PngWriter(const PngWriter&) = delete;
    PngWriter& operator=(const PngWriter&) = delete;

    void WriteRow(const std::uint8_t* row);
    /// After exactly as many rows as the picture has.
    void Finish();

private:
    struct State;
    std::unique_ptr<State> state_;
};

/// Grey and indexed pictures of 1, 4 and 8 bits, BGR24, and BGRA32, whose alpha few programs read. Code 0x4005 for
/// other formats and for more than 4 GB.
class BmpWriter {
public:
    BmpWriter(IByteSink& sink, const PictureOptions& options);
    /// From the lowest row up.
    void WriteRow(const std::uint8_t* row);

private:
    IByteSink& sink_;
    std::size_t row_size_;
    std::size_t padding_;
};

/// Any number of pages, each with a format of its own: grey and indexed ones, RGB24, RGBA32 and CMYK32. Pictures of
/// one bit are packed as fax machines do it. The file is made in memory. Code 0x4005 when the library refuses.
class TiffWriter {
public:
    TiffWriter();
    ~TiffWriter();
    TiffWriter(const TiffWriter&) = delete;
    TiffWriter& operator=(const TiffWriter&) = delete;

    void StartPage(const PictureOptions& options);
    void WriteRow(const std::uint8_t* row);
    /// Writes everything.
    void Finish(IByteSink& sink);

private:
    struct State;
    std::unique_ptr<State> state_;
};

/// One index a pixel, and a palette of up to 256 colours. A colour without alpha shows what lies behind.
class GifWriter {
public:
    /// The sink must outlive the writer.
    GifWriter(IByteSink& sink, const PictureOptions& options);
    ~GifWriter();
    GifWriter(const GifWriter&) = delete;
    GifWriter& operator=(const GifWriter&) = delete;

    void WriteRow(const std::uint8_t* row);
    void Finish();

private:
    struct State;
    std::unique_ptr<State> state_;
};

} // namespace QV::Imaging
