// Pictures and metafiles in EMF+ drawings.
#include "codecs/images/ImageFiles.h"
#include "import/metafile/Dib.h"
#include "import/metafile/GDIPlusObjects.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/MetafileFlags.h"

#include <algorithm>

namespace QV::GDIPlus {

using namespace Graphics;

namespace {

/// Where a pixel has its channels, and what it becomes.
struct SPixelKind {
    // As the file gives it; ReadPixels finds the kind by it.
    std::uint32_t number;
    // Per pixel in the file's rows. The bitmap's pixels may be smaller: 48 bits become 24.
    std::uint32_t bits;
    PixelFormat format;
    // The colours have been multiplied by alpha, and ConvertRow divides them again.
    bool is_multiplied = false;
};
// A 16-bit kind that isn't grey is read as 5-5-5 unless ConvertRow knows its number, so a new one
// needs a case there as well as a line here.
constexpr SPixelKind kinds[] = {
    {0x00030101, 1, PixelIndexed1},      {0x00030402, 4, PixelIndexed4},      {0x00030803, 8, PixelIndexed8},
    {0x00101004, 16, PixelGrey8},        {0x00021005, 16, PixelRGB24},        {0x00021006, 16, PixelRGB24},
    {0x00021808, 24, PixelRGB24},        {0x00022009, 32, PixelRGB24},        {0x0010300C, 48, PixelRGB24},
    {0x0026200A, 32, PixelRGBA32},       {0x000E200B, 32, PixelRGBA32, true}, {0x0034400D, 64, PixelRGBA32},
    {0x001C400E, 64, PixelRGBA32, true}, {0x0000200F, 32, PixelCMYK32}};

void ConvertRow(const SPixelKind& kind, const std::uint8_t* in, std::uint32_t width, std::uint8_t* out)
{
    // Indexed pixels stay packed as they are; their colours come from SetPalette.
    if (kind.bits <= 8) {
        std::copy_n(in, std::size_t(GetStride(width, kind.format)), out);
        return;
    }
    const std::size_t channels = GetChannels(kind.format), step = kind.bits / 8;
    for (std::uint32_t x = 0; x < width; ++x, in += step, out += channels) {
        if (kind.format == PixelGrey8) {
            // Of the two bytes of a grey value, the second is the high one.
            out[0] = in[1];
        } else if (kind.bits == 16) {
            // The low byte comes first. 0x07E0 with wide green has green 63, which becomes 255,
            // and no red or blue; read as 5-5-5 it would have green 31 and red 1.
            const std::uint32_t pixel = in[0] | in[1] << 8;
            const bool has_wide_green = kind.number == 0x00021006;
            const std::uint32_t red = pixel >> (has_wide_green ? 11 : 10) & 31,
                                green = pixel >> 5 & (has_wide_green ? 63 : 31);
            out[0] = std::uint8_t(red * 255 / 31);
            out[1] = std::uint8_t(green * 255 / (has_wide_green ? 63 : 31));
            out[2] = std::uint8_t((pixel & 31) * 255 / 31);
        } else if (kind.format == PixelCMYK32) {
            std::reverse_copy(in, in + 4, out);
        } else {
            // Blue comes first. Wide channels count by their high byte.
            const std::size_t size = kind.bits >= 48 ? 2 : 1;
            // For 64 bits, red is taken from byte 5 and alpha from byte 7. For 32 bits without
            // alpha there are three channels, and the step of 4 passes over the fourth byte.
            for (std::size_t channel = 0; channel < channels; ++channel)
                out[channel] = in[(channel < 3 ? 2 - channel : 3) * size + size - 1];
            // Alpha is the last channel read, so the division has to wait until the loop above is
            // done.
            if (!kind.is_multiplied) continue;
            for (std::size_t channel = 0; channel < 3; ++channel) out[channel] = DivideByAlpha(out[channel], out[3]);
        }
    }
}

/// Pictures in a document have no palette with alpha.
void LookUpRow(const std::vector<ArgbColor>& palette, std::uint32_t bits, const std::uint8_t* in, std::uint32_t width,
               std::uint8_t* out)
{
    for (std::uint32_t x = 0; x < width; ++x) {
        // The leftmost pixel is in the highest bits. With 4 bits, x = 3 gives `bit` 4 and reads
        // the low half of in[1].
        const std::uint32_t bit = x % (8 / bits) * bits;
        const std::uint32_t index = in[x / (8 / bits)] >> (8 - bits - bit) & ((1u << bits) - 1);
        // An index beyond the palette becomes clear black instead of reading past its end.
        const ArgbColor color = index < palette.size() ? palette[index] : 0;
        for (const int shift : {16, 8, 0, 24}) *out++ = std::uint8_t(color >> shift);
    }
}

void SetPalette(CStreamBitmap& bitmap, const std::vector<ArgbColor>& colors)
{
    // Four bytes for each index the format can hold, 1024 for 8 bits. Entries that the file leaves
    // out stay zero, and surplus colours are dropped.
    std::vector<std::uint8_t> entries(std::size_t(4) << GetBitsPerPixel(bitmap.GetPixelFormat()));
    for (std::size_t index = 0; index < std::min(colors.size(), entries.size() / 4); ++index) {
        for (std::size_t channel = 0; channel < 3; ++channel)
            entries[4 * index + channel] = std::uint8_t(colors[index] >> 8 * channel);
        // Alpha from the file is ignored: palettes with clear colours go through LookUpRow
        // instead.
        entries[4 * index + 3] = 255;
    }
    bitmap.SetPalette(PixelBGRA32, std::uint32_t(entries.size() / 4), entries.data());
}

/// Null for pixels of unknown kinds.
ISmartPtr<IBitmapDataEx> ReadPixels(CDataCursor cursor, COutputBudget& pixels)
{
    // In the table, just the three indexed kinds have this bit; a palette precedes their pixels.
    constexpr std::uint32_t indexed = 0x10000;
    const auto width = cursor.Take<std::int32_t>(), height = cursor.Take<std::int32_t>(),
               stride = cursor.Take<std::int32_t>();
    const auto number = cursor.Take<std::uint32_t>();
    // This is the word at 24, which ReadBitmap has already used to choose between pixels and a
    // file.
    cursor.Take<std::uint32_t>();
    const auto kind = std::ranges::find(kinds, number, &SPixelKind::number);
    if (width < 1 || height < 1 || kind == std::end(kinds)) return nullptr;
    bool has_alpha = false;
    std::vector<ArgbColor> palette;
    if (number & indexed) {
        has_alpha = cursor.Take<std::uint32_t>() & 1;
        palette = cursor.TakeArray<ArgbColor>(cursor.Take<std::uint32_t>());
        // The flag alone isn't enough: when every colour is opaque, the picture can stay indexed,
        // which is smaller than four channels.
        has_alpha = has_alpha && std::ranges::any_of(palette, [](ArgbColor color) { return color >> 24 < 255; });
    }
    // A row must hold all its pixels: 10 pixels of 1 bit need 2 bytes. The sum is done in 64 bits
    // so that a large width can't overflow. The loop below relies on this when it reads whole
    // rows.
    if (stride < 0 || (std::uint64_t(width) * kind->bits + 7) / 8 > std::uint64_t(stride))
        ThrowError(Error::InvalidFormat);
    const CRecordData rows = cursor.TakePart(std::uint64_t(stride) * std::uint64_t(height));
    // Charged before the bitmap is created, so that a huge size meets the budget before it takes
    // memory.
    GDI::TakePixels(pixels, std::uint64_t(width), std::uint64_t(height));
    const auto bitmap =
        CStreamBitmap::Create(std::uint32_t(width), std::uint32_t(height), has_alpha ? PixelRGBA32 : kind->format);
    const CBitmapRows target(*bitmap);
    for (std::uint32_t y = 0; y < std::uint32_t(height); ++y) {
        const std::uint8_t* row = rows.GetBytes().data() + std::size_t(stride) * y;
        if (has_alpha)
            LookUpRow(palette, kind->bits, row, std::uint32_t(width), bitmap->GetRow(y));
        else
            ConvertRow(*kind, row, std::uint32_t(width), bitmap->GetRow(y));
        bitmap->CommitRow(y);
    }
    // With alpha the bitmap is RGBA and its colours have been looked up already.
    if (IsIndexed(kind->format) && !has_alpha) SetPalette(*bitmap, palette);
    return bitmap;
}

// Hands the file to the document as it is if possible, and decodes it otherwise. Null when its
// header isn't recognised.
ISmartPtr<PDF::IXOImage> ReadFile(const CRecordData& file, PDF::CDocProps& document, COutputBudget& pixels)
{
    const std::span<const std::uint8_t> bytes = file.GetBytes();
    const StreamPtr stream = CreateMemoryStream(bytes.data(), bytes.size());
    const std::optional<Imaging::PictureHeader> header = GetImageInfo(stream);
    if (!header) return nullptr;
    // The header's size is charged before anything is decoded.
    GDI::TakePixels(pixels, header->width, header->height);
    try {
        return document.CreateImageFromStream(stream);
    } catch (const CException& error) {
        // Neither JPEG nor JPEG 2000.
        if (error.GetCode() != Error::InvalidFormat) throw;
    }
    // Reached only after InvalidFormat; other errors leave through the throw above.
    return document.CreateImageFromBitmap(DecodeImage(stream), PDF::ImageFilter::Unknown, 0);
}

} // namespace

// Reads the picture on the first call and keeps the outcome, good or bad. An image without an
// object is one that couldn't be read.
const CGDIPlusImage::SImage& CGDIPlusImage::Get(Metafile::CImport& import)
{
    if (image_) return *image_;
    // Set before reading, since the readers fill it in, and so that a failed picture is neither
    // read nor reported again.
    image_.emplace();
    enum : std::uint32_t { Bitmap = 1, Metafile = 2 };
    CDataCursor cursor(data_);
    cursor.Take<std::uint32_t>();
    const auto kind = cursor.Take<std::uint32_t>();
    try {
        if (kind == Bitmap) ReadBitmap(cursor, import);
        if (kind == Metafile) ReadMetafile(cursor, import);
    } catch (const CException& error) {
        // Other errors cost just this picture, not the whole drawing.
        if (error.GetCode() == Error::OutOfMemory) throw;
    }
    if (!image_->object) import.ReportLoss(PDF::MetafileFlag::RefuseLostImages);
    return *image_;
}

// Needs image_ to be set, as Get does first. The cast isn't checked: callers pass images and
// forms, which are streams in PDF.
void CGDIPlusImage::SetObject(PDF::IDocObject& object)
{
    image_->object = static_cast<PDF::IStreamObject*>(&object.GetObject());
}

void CGDIPlusImage::ReadBitmap(CDataCursor cursor, Metafile::CImport& import)
{
    enum : std::uint32_t { Pixels, File };
    PDF::CDocProps& document = import.GetDocument().GetDocProps();
    ISmartPtr<PDF::IXOImage> image;
    // Offsets count from the start of the data: two words that Get has read, then width, height,
    // stride and pixel format, then this one at 24.
    const auto kind = data_.Get<std::uint32_t>(24);
    if (kind == File) {
        // The size comes from the file itself; the numbers before it aren't used.
        image = ReadFile(data_.GetRest(28), document, import.GetPixels());
    } else if (kind == Pixels) {
        if (const ISmartPtr<IBitmapDataEx> bitmap = ReadPixels(cursor, import.GetPixels()))
            image = document.CreateImageFromBitmap(bitmap, PDF::ImageFilter::Unknown, 0);
    }
    if (!image) return;
    const double width = image->GetWidth(), height = image->GetHeight();
    image_->frame = {0, 0, width, height};
    // Images in PDF fill the unit square with their top at y = 1, while the frame has y downwards.
    // For a height of 10, y = 1 goes to 0 and y = 0 to 10.
    image_->matrix = {width, 0, 0, -height, 0, height};
    SetObject(*QueryInterface<PDF::IDocObject>(image.Get()));
}

void CGDIPlusImage::ReadMetafile(CDataCursor cursor, Metafile::CImport& import)
{
    enum : std::uint32_t { OldKind = 1, OldPlaceableKind = 2 };
    const auto kind = cursor.Take<std::uint32_t>();
    const CRecordData file = cursor.TakeSizedPart();
    // Older metafiles aren't run, and the image stays without an object.
    if (kind == OldKind || kind == OldPlaceableKind) return import.ReportLoss(PDF::MetafileFlag::RefuseOldMetafiles);
    const ISmartPtr<PDF::IXOFormEx> form = import.Run(file, 0);
    // The frame in pixels of the device that the metafile was made on, with the last one.
    const qv_point device = file.GetPoint<std::int32_t>(72), millimeters = file.GetPoint<std::int32_t>(80);
    // The frame is in hundredths of a millimetre. With 1920 pixels on 480 mm the scale is 0.04, so
    // 1010 to 3000 gives x = 40 and a width of 80 + 1 = 81.
    const qv_point from = file.GetPoint<std::int32_t>(24), to = file.GetPoint<std::int32_t>(32);
    const qv_point scale(device.x / millimeters.x / 100, device.y / millimeters.y / 100);
    const double x = std::trunc(from.x * scale.x), y = std::trunc(from.y * scale.y);
    qv_rect& frame = image_->frame = {x, y, std::round(to.x * scale.x - x) + 1, std::round(to.y * scale.y - y) + 1};
    const qv_rect box = form->GetBBox();
    // These are scales from the form's box to the frame, not sizes.
    const double width = frame.width / box.width, height = frame.height / box.height;
    // Moves the lower left corner of the form's box to the left end of the frame's greatest y, and
    // its top to frame.y, so the picture stands upright where y runs downwards.
    image_->matrix = {width, 0, 0, -height, frame.x - box.x * width, frame.GetMaxY() + box.y * height};
    SetObject(*QueryInterface<PDF::IDocObject>(form.Get()));
}

} // namespace QV::GDIPlus
