/*
 * Collects the tags of a page and gives its stored samples as rows, whatever way they are laid
 * out. Plain strips are read line by line. Tiles and separate planes are decoded in pieces and put
 * together in a band of rows, from which Read hands out one after the other.
 */
#include "system/imaging/TiffRows.h"

#include "base/Guards.h"
#include "system/imaging/Limits.h"

namespace QV::Imaging {

TiffTags::TiffTags(TIFF* file)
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
    // Only the first extra sample counts. The array stays with the library.
    if (TIFFGetField(file, TIFFTAG_EXTRASAMPLES, &count, &kinds) && count) extra = kinds[0];
    // Without the tag, the number of samples decides between colours and grey.
    if (!TIFFGetField(file, TIFFTAG_PHOTOMETRIC, &photometric))
        photometric = samples >= 3 ? PHOTOMETRIC_RGB : PHOTOMETRIC_MINISBLACK;
    is_tiled = TIFFIsTiled(file);
}

TiffRows::TiffRows(TIFF* file, const TiffTags& tags) : file_(file), tags_(tags)
{
    // Rounded up to whole bytes: 10 pixels of one bit take 2.
    row_size_ = (std::size_t(tags.width) * tags.samples * tags.bits + 7) / 8;
    if (row_size_ > Limits::CodecMemory) ThrowError(Error::InvalidFormat);
    // A single plane is laid out like interleaved samples.
    is_separate_ = tags.planes != PLANARCONFIG_CONTIG && tags.samples > 1;
    if (!tags.is_tiled && !is_separate_) {
        // The library writes as much as TIFFScanlineSize says, so the buffer must hold that even
        // if a row needs less. `band_height_` stays 0 here, by which Read knows this case.
        rows_.resize(std::max(row_size_, std::size_t(TIFFScanlineSize(file))));
        return;
    }
    piece_width_ = tags.width;
    if (tags.is_tiled) {
        TIFFGetField(file, TIFFTAG_TILEWIDTH, &piece_width_);
        TIFFGetField(file, TIFFTAG_TILELENGTH, &band_height_);
    } else {
        TIFFGetFieldDefaulted(file, TIFFTAG_ROWSPERSTRIP, &band_height_);
    }
    // The default for rows per strip is a huge number that means one strip for everything, so it
    // is cut to the height.
    band_height_ = std::min(band_height_, tags.height);
    const tmsize_t piece_size = tags.is_tiled ? TIFFTileSize(file) : TIFFStripSize(file);
    const std::uint64_t band_size = MultiplySizes(row_size_, band_height_);
    if (piece_width_ == 0 || band_height_ == 0 || piece_size <= 0 ||
        std::max(band_size, std::uint64_t(piece_size)) > Limits::CodecMemory)
        ThrowError(Error::InvalidFormat);
    piece_.resize(std::size_t(piece_size));
    rows_.resize(std::size_t(band_size));
}

std::uint8_t* TiffRows::Read()
{
    const std::uint32_t y = next_row_++;
    if (band_height_ == 0) {
        if (TIFFReadScanline(file_, rows_.data(), y) != 1) ThrowError(Error::InvalidFormat);
        return rows_.data();
    }
    // With bands of 32 rows, row 70 is the seventh of the band loaded at row 64. The pointer is
    // good until the next call.
    if (y % band_height_ == 0) ReadBand(y);
    return rows_.data() + y % band_height_ * row_size_;
}

void TiffRows::ReadBand(std::uint32_t y)
{
    // Strips are as wide as the picture, so the inner loop runs once for them.
    for (std::uint16_t plane = 0; plane < (is_separate_ ? tags_.samples : 1); ++plane)
        for (std::uint32_t x = 0; x < tags_.width; x += piece_width_) {
            const tmsize_t size = tmsize_t(piece_.size());
            const tmsize_t read =
                tags_.is_tiled ? TIFFReadEncodedTile(file_, TIFFComputeTile(file_, x, y, 0, plane), piece_.data(), size)
                               : TIFFReadEncodedStrip(file_, TIFFComputeStrip(file_, y, plane), piece_.data(), size);
            // The last strip may have fewer rows and give fewer bytes, so only a negative result
            // is an error.
            if (read < 0) ThrowError(Error::InvalidFormat);
            CopyPiece(x, plane);
        }
}

void TiffRows::CopyPiece(std::uint32_t x, std::uint16_t plane)
{
    // For separate planes of 8 bits and three samples, plane 2 fills the bytes 2, 5, 8 and so on.
    const std::size_t step = is_separate_ ? tags_.bits / 8u : 0, pixel = step * tags_.samples;
    const std::size_t piece_row = piece_.size() / GetPieceHeight();
    const std::size_t start = std::size_t(x) * tags_.samples * tags_.bits / 8;
    // The last tile reaches beyond the right edge: of 300 pixels, the second tile of 256 holds 44.
    const std::uint32_t width = std::min(piece_width_, tags_.width - x);
    for (std::uint32_t row = 0; row < band_height_; ++row) {
        const std::uint8_t* in = piece_.data() + row * piece_row;
        std::uint8_t* out = rows_.data() + row * row_size_ + start;
        if (!is_separate_) {
            // Cuts off the padding of the last tile, which would run into the next row.
            std::copy_n(in, std::min(piece_row, row_size_ - start), out);
            continue;
        }
        out += plane * step;
        for (std::uint32_t column = 0; column < width; ++column, in += step, out += pixel) std::copy_n(in, step, out);
    }
}

/// Tiles are whole ones at the lower edge, too.
std::uint32_t TiffRows::GetPieceHeight() const
{
    // The band was cut to the picture's height, but the piece was not. For 100 rows in tiles of
    // 256, dividing its size by 100 would give a wrong row length.
    std::uint32_t height = band_height_;
    if (tags_.is_tiled) TIFFGetField(file_, TIFFTAG_TILELENGTH, &height);
    return height;
}

} // namespace QV::Imaging
