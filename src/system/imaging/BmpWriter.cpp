/*
 * Writes uncompressed BMP files: the constructor puts out both headers and the palette, then each
 * `WriteRow` adds one row and its fill bytes. Rows are neither converted nor reordered. As the
 * height is written as a positive number, readers take the first row for the lowest.
 */
#include "system/imaging/PictureWriter.h"

#include "base/Exception.h"
#include "base/Numbers.h"

namespace QV::Imaging {

namespace {

// Lowest byte first: 0x1234 in two bytes becomes 34 12.
void Append(std::string& header, std::uint64_t value, int bytes)
{
    for (int index = 0; index < bytes; ++index) header += char(value >> 8 * index);
}

// Palettes of 2 bits are refused, and so is red-first order, since rows go out as they come.
bool IsKnown(Graphics::PixelFormat format)
{
    using namespace Graphics;
    const std::uint32_t bits = GetBitsPerPixel(format);
    const bool has_palette = IsGrey(format) || IsIndexed(format);
    return has_palette ? bits == 1 || bits == 4 || bits == 8 : format == PixelBGR24 || format == PixelBGRA32;
}

} // namespace

// Rows are filled up to a multiple of four: 15 bytes need (4 - 3) % 4 = 1 more, while for 16 the
// outer remainder turns 4 into 0.
BmpWriter::BmpWriter(IByteSink& sink, const PictureOptions& options)
    : sink_(sink),
      row_size_(std::size_t(Graphics::GetStride(options.width, options.format))),
      padding_((4 - row_size_ % 4) % 4)
{
    constexpr std::uint32_t file_header = 14, info_header = 40;
    const std::uint64_t pixels = std::uint64_t(row_size_ + padding_) * options.height;
    const std::uint32_t start = file_header + info_header + std::uint32_t(options.palette.size());
    // The size of the whole file must fit its 4-byte field.
    if (!IsKnown(options.format) || pixels + start > UINT32_MAX) ThrowError(Error::InvalidFormat);
    std::string header = "BM";
    Append(header, start + pixels, 4);
    Append(header, 0, 4);
    Append(header, start, 4);
    Append(header, info_header, 4);
    Append(header, options.width, 4);
    Append(header, options.height, 4);
    Append(header, 1, 2);
    Append(header, Graphics::GetBitsPerPixel(options.format), 2);
    Append(header, 0, 4);
    Append(header, pixels, 4);
    // Rounded: 96 dots per inch become 3780.
    const std::uint32_t dots_per_metre = ClampTo<std::uint32_t>(options.resolution / 0.0254 + 0.5);
    Append(header, dots_per_metre, 4);
    Append(header, dots_per_metre, 4);
    Append(header, options.palette.size() / 4, 4);
    Append(header, 0, 4);
    header.append(options.palette.begin(), options.palette.end());
    sink_.Write(header.data(), header.size());
}

void BmpWriter::WriteRow(const std::uint8_t* row)
{
    static constexpr std::uint8_t zeros[3] = {};
    sink_.Write(row, row_size_);
    if (padding_) sink_.Write(zeros, padding_);
}

} // namespace QV::Imaging
