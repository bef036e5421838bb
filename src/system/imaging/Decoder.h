// Picture files of all kinds that programs open: BMP, GIF, JPEG, JPEG 2000, JPEG XR, PNG and TIFF.
#pragma once

#include "base/PixelFormat.h"
#include "system/ByteStream.h"

#include <memory>
#include <vector>

namespace QV::Imaging {

struct PictureHeader {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    /// One of those in `base/PixelFormat.h`; samples of 16 bits are cut to 8.
    Graphics::PixelFormat format = 0;
    /// Dots per inch; 96 when the file names none.
    double resolution_x = 96;
    double resolution_y = 96;
    /// Where the picture's top is: 1 for the first row. 2 to 8 are those of cameras: 3 and 6 turn it by 180 and by 90
    /// degrees to the right, 8 by 90 to the left, and 2, 4, 5 and 7 mirror it as well.
    std::uint32_t orientation = 1;
    /// Of indexed pictures: blue, green, red and alpha of each colour.
    std::vector<std::uint8_t> palette;
    /// The ICC profile that a JPEG, JPEG 2000, PNG or TIFF file has for its colours; empty without one.
    std::vector<std::uint8_t> profile;
};

/// One picture of a file, row by row. It must be gone before its decoder is.
class Source {
public:
    virtual ~Source() = default;
    const PictureHeader& GetHeader() const { return header_; }
    /// The next row from the top, packed as `Graphics::GetStride` says; code 0x4005 for data that can't be read.
    virtual void ReadRow(std::uint8_t* row) = 0;

protected:
    PictureHeader header_;
};

class Decoder {
public:
    /// Null for what is no picture. The source must outlive the decoder.
    static std::unique_ptr<Decoder> Open(IByteSource& source);
    virtual ~Decoder() = default;

    /// Frames of a GIF, pages of a TIFF, else one.
    virtual std::uint32_t GetFrameCount() = 0;
    /// Frames come as they are stored, each with its own size. Open one at a time. Code 0x4005 for a damaged one.
    virtual std::unique_ptr<Source> OpenFrame(std::uint32_t index) = 0;
};

} // namespace QV::Imaging
