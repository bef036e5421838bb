/*
 * Writes a PNG file to a sink as the rows come in. The constructor puts out the signature and the
 * chunks that precede the pixels. Rows are then filtered and given to the deflater, whose output
 * returns to the writer's state and leaves as IDAT chunks. Finish must come last, as it flushes
 * the deflater before the end chunk.
 */
#include "system/imaging/PictureWriter.h"

#include "base/Exception.h"
#include "base/Numbers.h"
#include "system/imaging/PictureDeflater.h"

#include <zlib.h>

namespace QV::Imaging {

namespace {

/// The colour type of the file for a pixel format.
std::uint8_t GetColorType(Graphics::PixelFormat format)
{
    if (format == PngWriter::GreyWithAlpha) return 4;
    if (Graphics::IsGrey(format)) return 0;
    if (Graphics::IsIndexed(format)) return 3;
    if (format == Graphics::PixelRGB24) return 2;
    if (format == Graphics::PixelRGBA32) return 6;
    ThrowError(Error::InvalidFormat);
}

void Append(std::string& text, std::uint32_t value)
{
    // Highest byte first, as PNG wants its numbers: 0x01020304 is written as 1, 2, 3, 4.
    for (int shift = 24; shift >= 0; shift -= 8) text += char(value >> shift);
}

} // namespace

struct PngWriter::State final : IByteSink {
    explicit State(IByteSink& output) : output(output), deflater(*this) {}

    void WriteChunk(const char* name, const void* data, std::size_t size)
    {
        std::string head;
        Append(head, std::uint32_t(size));
        head.append(name, 4);
        output.Write(head.data(), head.size());
        if (size) output.Write(data, size);
        // The checksum covers the name and the data, but not the length.
        uLong check = crc32(0, reinterpret_cast<const Bytef*>(name), 4);
        // zlib starts afresh when it gets a null pointer, so for an empty chunk such as IEND the
        // call would lose the checksum of the name.
        if (size) check = crc32_z(check, static_cast<const Bytef*>(data), size);
        std::string tail;
        Append(tail, std::uint32_t(check));
        output.Write(tail.data(), tail.size());
    }
    /// What the deflater hands on.
    void Write(const void* data, std::size_t size) override { WriteChunk("IDAT", data, size); }

    IByteSink& output;
    PictureDeflater deflater;
    /// The filtered row behind its filter byte, and the row before it.
    std::vector<std::uint8_t> filtered;
    std::vector<std::uint8_t> previous;
};

PngWriter::PngWriter(IByteSink& sink, const PictureOptions& options) : state_(new State(sink))
{
    sink.Write("\x89PNG\r\n\x1A\n", 8);
    std::string header;
    Append(header, options.width);
    Append(header, options.height);
    header += char(Graphics::GetBitsPerChannel(options.format));
    header += char(GetColorType(options.format));
    // Compression method, filter method and no interlacing.
    header += std::string(3, '\0');
    state_->WriteChunk("IHDR", header.data(), header.size());
    std::string density;
    // 96 dots per inch are 3779.5 per metre, and are stored as 3780.
    const std::uint32_t dots_per_metre = ClampTo<std::uint32_t>(options.resolution / 0.0254 + 0.5);
    Append(density, dots_per_metre);
    Append(density, dots_per_metre);
    // The unit is the metre.
    density += '\1';
    state_->WriteChunk("pHYs", density.data(), density.size());
    if (Graphics::IsIndexed(options.format)) {
        std::string colors, alphas;
        // Turns BGRA entries into RGB and a separate list of alphas. An incomplete entry at the
        // end is left out.
        for (std::size_t index = 0; index + 3 < options.palette.size(); index += 4) {
            for (const std::size_t channel : {2, 1, 0}) colors += char(options.palette[index + channel]);
            alphas += char(options.palette[index + 3]);
        }
        state_->WriteChunk("PLTE", colors.data(), colors.size());
        // Opaque palettes need no tRNS chunk. Where there is one, it has to follow PLTE.
        if (alphas.find_first_not_of('\xFF') != std::string::npos)
            state_->WriteChunk("tRNS", alphas.data(), alphas.size());
    }
    // Starts as zeros, so that the first row passes the filter unchanged, as PNG defines it.
    state_->previous.resize(std::size_t(Graphics::GetStride(options.width, options.format)));
    state_->filtered.resize(state_->previous.size() + 1);
}

PngWriter::~PngWriter() = default;

void PngWriter::WriteRow(const std::uint8_t* row)
{
    constexpr std::uint8_t difference_to_row_above = 2;
    std::uint8_t* __restrict filtered = state_->filtered.data();
    std::uint8_t* previous = state_->previous.data();
    const std::size_t size = state_->previous.size();
    filtered[0] = difference_to_row_above;
    // Differences wrap around: 3 below 5 gives 254, and a reader gets 254 + 5 = 259, which is 3
    // again in a byte.
    for (std::size_t index = 0; index < size; ++index) filtered[index + 1] = std::uint8_t(row[index] - previous[index]);
    // The row as it came, not the filtered one, is what the next difference needs.
    std::memcpy(previous, row, size);
    state_->deflater.Write(filtered, size + 1);
}

void PngWriter::Finish()
{
    state_->deflater.Finish();
    state_->WriteChunk("IEND", nullptr, 0);
}

} // namespace QV::Imaging
