#include "import/metafile/Dib.h"

#include "codecs/images/ImageFiles.h"

#include <algorithm>
#include <array>

namespace QV::GDI {

using namespace Graphics;

namespace {

enum Compression : std::uint32_t { Plain = 0, RunLength8 = 1, RunLength4 = 2, BitFields = 3, Jpeg = 4, Png = 5 };

struct SHeader {
    std::uint32_t size = 0;
    std::int64_t width = 0;
    std::int64_t height = 0;
    std::uint32_t bits = 0;
    std::uint32_t compression = Plain;
    std::uint32_t color_count = 0;
    std::array<std::uint32_t, 4> masks{};
    bool is_top_down = false;

    bool IsOld() const { return size == 12; }
    std::uint64_t GetStride() const { return (std::uint64_t(width) * bits + 31) / 32 * 4; }
};

SHeader ReadHeader(const CRecordData& info)
{
    SHeader header;
    header.size = info.Get<std::uint32_t>(0);
    if (header.IsOld()) {
        header.width = info.Get<std::uint16_t>(4);
        header.height = info.Get<std::uint16_t>(6);
        header.bits = info.Get<std::uint16_t>(10);
    } else {
        info.Require(0, std::max(header.size, 40u));
        header.width = info.Get<std::int32_t>(4);
        header.height = info.Get<std::int32_t>(8);
        header.bits = info.Get<std::uint16_t>(14);
        header.compression = info.Get<std::uint32_t>(16);
        header.color_count = info.Get<std::uint32_t>(32);
        if (header.compression == BitFields)
            for (std::size_t channel = 0; channel < 3; ++channel)
                header.masks[channel] = info.Get<std::uint32_t>(40 + 4 * channel);
    }
    header.is_top_down = header.height < 0;
    header.height = std::abs(header.height);
    const bool is_file = header.compression == Jpeg || header.compression == Png;
    if (header.size != 12 && header.size < 40) ThrowError(Error::InvalidFormat);
    if (header.width < 1 || header.height < 1 || (!header.bits && !is_file)) ThrowError(Error::InvalidFormat);
    return header;
}

/// Blue, green, red and an empty byte for each colour.
std::vector<std::uint8_t> ReadColors(const SHeader& header, const SDib& dib, const PalettePtr& palette)
{
    const std::uint32_t most = 1u << header.bits;
    const std::uint64_t entry = dib.usage == SDib::PaletteNumbers ? 2 : header.IsOld() ? 3 : 4;
    const std::uint64_t start = header.size + (header.compression == BitFields && header.size == 40 ? 12 : 0);
    const std::uint64_t there = dib.info.GetSize() > start ? (dib.info.GetSize() - start) / entry : 0;
    const std::uint64_t wanted = header.color_count && header.color_count < most ? header.color_count : most;
    std::vector<std::uint8_t> colors(std::size_t(most) * 4);
    for (std::uint32_t index = 0; index < most; ++index) {
        std::uint8_t* color = colors.data() + std::size_t(index) * 4;
        std::optional<std::size_t> number;
        if (dib.usage == SDib::PalettePixels) {
            number = index;
            std::fill_n(color, 3, std::uint8_t(index));
        } else if (index >= std::min(wanted, there)) {
            // Two colours without a table are black and white.
            if (there == 0 && most == 2) std::fill_n(color, 3, index ? 255 : 0);
        } else if (dib.usage == SDib::PaletteNumbers) {
            number = dib.info.Get<std::uint16_t>(start + index * entry);
        } else {
            std::copy_n(dib.info.GetBytes().data() + start + index * entry, 3, color);
        }
        if (!number || !palette || *number >= palette->size()) continue;
        const ColorRef found = (*palette)[*number];
        for (int channel = 0; channel < 3; ++channel) color[2 - channel] = std::uint8_t(found >> 8 * channel);
    }
    return colors;
}

/// The file that others would have written for the picture, with the rows that are there.
StreamPtr WriteFile(const SHeader& header, std::int64_t rows, const SDib& dib, const PalettePtr& palette,
                    bool has_alpha)
{
    constexpr std::uint32_t file_header = 14, info_header = 56;
    const std::vector<std::uint8_t> colors =
        header.bits <= 8 ? ReadColors(header, dib, palette) : std::vector<std::uint8_t>();
    std::array<std::uint32_t, 4> masks = header.masks;
    const bool needs_masks = header.compression == BitFields || has_alpha;
    if (header.compression != BitFields) masks = {0xFF0000, 0xFF00, 0xFF, 0};
    if (has_alpha) masks[3] = ~(masks[0] | masks[1] | masks[2]);

    std::string file;
    const auto write = [&](std::integral auto value) {
        file.append(reinterpret_cast<const char*>(&value), sizeof value);
    };
    const std::uint32_t start = file_header + info_header + std::uint32_t(colors.size());
    write(std::uint16_t(0x4D42));
    write(std::uint32_t(start + dib.bits.GetSize()));
    write(std::uint32_t(0));
    write(start);
    write(info_header);
    write(std::int32_t(header.width));
    write(std::int32_t(header.is_top_down ? -rows : rows));
    write(std::uint16_t(1));
    write(std::uint16_t(header.bits));
    write(std::uint32_t(needs_masks ? BitFields : header.compression));
    for (int index = 0; index < 5; ++index) write(std::uint32_t(0));
    for (const std::uint32_t mask : masks) write(mask);
    file.append(colors.begin(), colors.end());
    const std::span<const std::uint8_t> pixels = dib.bits.GetBytes();
    file.append(pixels.begin(), pixels.end());
    return CreateMemoryStream(file.data(), file.size());
}

void DivideByAlpha(IBitmapDataEx& bitmap)
{
    const CBitmapRows rows(bitmap);
    for (std::uint32_t y = 0; y < bitmap.GetHeight(); ++y) {
        std::uint8_t* pixel = bitmap.GetRow(y);
        for (std::uint32_t x = 0; x < bitmap.GetWidth(); ++x, pixel += 4)
            for (int channel = 0; channel < 3; ++channel)
                pixel[channel] = Graphics::DivideByAlpha(pixel[channel], pixel[3]);
        bitmap.CommitRow(y);
    }
}

} // namespace

void TakePixels(COutputBudget& budget, std::uint64_t width, std::uint64_t height)
{
    constexpr std::uint64_t bytes_of_pixel = 4;
    budget.Take(
        MultiplySizes(MultiplySizes(width, height, Error::InvalidFormat), bytes_of_pixel, Error::InvalidFormat));
}

SDib ReadDib(const CRecordData& record, std::uint64_t offset, std::uint32_t usage)
{
    const auto get_part = [&](std::uint64_t place) {
        const auto size = record.Get<std::uint32_t>(place + 4);
        return size ? record.GetPart(record.Get<std::uint32_t>(place), size) : CRecordData();
    };
    return {get_part(offset), get_part(offset + 8), usage};
}

SDibPicture DecodeDib(const SDib& dib, const PalettePtr& palette, bool has_alpha, COutputBudget& pixels,
                      const std::optional<SScanLines>& band)
{
    if (dib.IsEmpty()) return {};
    try {
        const SHeader header = ReadHeader(dib.info);
        SDibPicture picture{nullptr, header.height, 0, header.is_top_down};
        if (header.compression == Jpeg || header.compression == Png) {
            const std::span<const std::uint8_t> bytes = dib.bits.GetBytes();
            const StreamPtr file = CreateMemoryStream(bytes.data(), bytes.size());
            // The header in front may say anything.
            const std::optional<Imaging::PictureHeader> info = GetImageInfo(file);
            if (!info) return {};
            TakePixels(pixels, info->width, info->height);
            picture.bitmap = DecodeImage(file);
            return picture;
        }
        TakePixels(pixels, std::uint64_t(header.width), std::uint64_t(header.height));
        has_alpha = has_alpha && header.bits == 32;
        std::int64_t rows = band ? std::min<std::int64_t>(band->count, header.height) : header.height;
        if (header.compression != RunLength8 && header.compression != RunLength4)
            rows = std::min(rows, std::int64_t(dib.bits.GetSize() / header.GetStride()));
        if (rows < 1) return {};
        picture.bitmap = DecodeImage(WriteFile(header, rows, dib, palette, has_alpha));
        if (picture.bitmap->GetPixelFormat() == PixelRGBA32) DivideByAlpha(*picture.bitmap);
        const std::int64_t first = band ? band->first : 0;
        picture.bottom = header.is_top_down ? header.height - first - rows : first;
        return picture;
    } catch (const CException& error) {
        if (error.GetCode() == Error::OutOfMemory) throw;
        return {};
    }
}

ISmartPtr<IBitmapDataEx> MakeStencil(IBitmapDataEx& bitmap, std::uint32_t painted)
{
    const ISmartPtr<CStreamBitmap> stencil = CStreamBitmap::Create(bitmap.GetWidth(), bitmap.GetHeight(), PixelGrey1);
    const CBitmapRows source(bitmap), target(*stencil);
    const std::size_t stride = std::size_t(GetStride(bitmap.GetWidth(), PixelGrey1));
    // PDF paints where the bits are 0.
    const std::uint8_t turn = painted ? 0xFF : 0;
    for (std::uint32_t y = 0; y < bitmap.GetHeight(); ++y) {
        const std::uint8_t* row = bitmap.GetRow(y);
        std::uint8_t* out = stencil->GetRow(y);
        for (std::size_t byte = 0; byte < stride; ++byte) out[byte] = row[byte] ^ turn;
        stencil->CommitRow(y);
    }
    return stencil;
}

ColorRef GetPaletteColor(IBitmapDataEx& bitmap, std::uint32_t index)
{
    const IPaletteData& palette = bitmap.GetPaletteInterface();
    if (index >= palette.GetPaletteCount()) return index ? White : 0;
    const std::uint8_t* color = palette.GetPaletteData() + std::size_t(index) * 4;
    return ColorRef(color[2] | color[1] << 8 | color[0] << 16);
}

} // namespace QV::GDI
