// How a page of a TIFF file keeps its samples, and the rows that it holds.
#pragma once

#include <cstdint>
#include <tiffio.h>
#include <vector>

namespace QV::Imaging {

struct TiffTags {
    explicit TiffTags(TIFF* file);
    bool HasAlpha() const
    {
        const bool is_color = photometric == PHOTOMETRIC_RGB || photometric == PHOTOMETRIC_YCBCR;
        return extra != EXTRASAMPLE_UNSPECIFIED && samples == (is_color ? 4 : 2);
    }

    /// Samples that are bytes, or longer ones which can be cut to bytes.
    bool HasBytes() const
    {
        const bool is_packed = bits > 8 && bits < 16 && (samples == 1 || planes == PLANARCONFIG_CONTIG);
        return bits == 8 || (sample_format == SAMPLEFORMAT_UINT && (bits == 16 || is_packed));
    }

    bool IsFloat() const { return sample_format == SAMPLEFORMAT_IEEEFP && (bits == 16 || bits == 32 || bits == 64); }

    std::uint32_t width = 0, height = 0;
    std::uint16_t sample_format = SAMPLEFORMAT_UINT;
    std::uint16_t bits = 1, samples = 1, planes = PLANARCONFIG_CONTIG, orientation = ORIENTATION_TOPLEFT;
    std::uint16_t compression = COMPRESSION_NONE, photometric = 0, extra = EXTRASAMPLE_UNSPECIFIED;
    bool is_tiled = false;
};

/// Rows with all their samples side by side, whatever pieces the file keeps them in.
class TiffRows {
public:
    /// The tags must live as long.
    TiffRows(TIFF* file, const TiffTags& tags);
    /// The next row, which may be changed; code 0x4005 when it can't be read.
    std::uint8_t* Read();

private:
    void ReadBand(std::uint32_t y);
    void CopyPiece(std::uint32_t x, std::uint16_t plane);
    std::uint32_t GetPieceHeight() const;

    TIFF* file_;
    const TiffTags& tags_;
    std::size_t row_size_;
    bool is_separate_;
    std::uint32_t piece_width_ = 0;
    /// Rows that are read at once; 0 when they come one by one.
    std::uint32_t band_height_ = 0;
    std::vector<std::uint8_t> piece_;
    std::vector<std::uint8_t> rows_;
    std::uint32_t next_row_ = 0;
};

} // namespace QV::Imaging
