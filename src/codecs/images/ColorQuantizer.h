// Few colours for many: palettes of at most 256 entries by median cut.
#pragma once

#include <cstdint>
#include <vector>

namespace QV::Encoders {

struct QuantizedPixels {
    /// Pixels of red, green and blue, with a fourth byte that is ignored when `has_fourth_byte`.
    const std::uint8_t* pixels;
    std::uint32_t width;
    std::uint32_t height;
    bool has_fourth_byte = false;
};

/// Writes one index a pixel. The palette gets blue, green, red and a byte that stays as it is for each colour, or with
/// `grey` one byte; it must have room for `budget` entries. Answers the number of colours chosen, 0 without pixels.
/// Code 0x4007 for a budget outside 1 to 256.
std::uint32_t QuantizeRGB(const QuantizedPixels& source, std::uint32_t budget, bool dither, bool grey,
                          std::uint8_t* indices, std::uint8_t* palette);

/// The same for rows of packed indices with a palette, which become rows of fewer bits.
struct QuantizedRows {
    const std::uint8_t* rows;
    std::uint32_t width;
    std::uint32_t height;
    std::uint32_t bits;
    std::vector<std::uint8_t> palette;
};
std::uint32_t QuantizeIndexed(const QuantizedRows& source, std::uint32_t target_bits, bool grey,
                              std::uint8_t* target_rows, std::uint8_t* palette);

/// Black and white dots that look like greys from afar, row by row from the top.
class CDotDithering {
public:
    explicit CDotDithering(std::uint32_t width) : here_(std::size_t(width) + 2), below_(here_.size()) {}
    /// Turns a row of greys into 0 for black and 1 for white.
    void MapRow(std::vector<std::uint8_t>& greys);

private:
    /// What the pixels above were off, with one place more on either side.
    std::vector<std::int32_t> here_, below_;
    bool is_leftward_ = false;
};

} // namespace QV::Encoders
