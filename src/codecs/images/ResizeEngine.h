// Resampling of plain pixel buffers.
#pragma once

#include <cstdint>
#include <vector>

namespace QV::Graphics {

/// How neighbouring pixels are weighed. Hosts and settings store these numbers; others count as bilinear.
enum class ResizeFilter : std::int32_t {
    Box = 1,
    Linear = 2,
    Bilinear = 3,
    Bicubic = 4,
    Blackman = 5,
    CatmullRom = 6,
    Lanczos3 = 7,
    Gauss = 8,
    BSpline = 9
};

struct ResizeSize {
    std::uint32_t width;
    std::uint32_t height;
    bool operator==(const ResizeSize&) const = default;
};

/// Keep one for many pictures: its buffer stays.
class CResizeEngine {
public:
    explicit CResizeEngine(ResizeFilter filter) : filter_(filter) {}

    /// Rows without gaps, one byte a pixel or four, each channel for itself. The target has room for its size. False
    /// when the sizes are equal and the pixels were only copied. Code 0x4007 for an empty side or other pixels.
    bool Resize(const std::uint8_t* source, ResizeSize from, std::uint8_t* target, ResizeSize to,
                std::uint32_t bits_per_pixel);

private:
    ResizeFilter filter_;
    std::vector<std::uint8_t> between_;
};

} // namespace QV::Graphics
