// Pictures that are put into a document, and forms that show one.
#include "codecs/cryptography/Hashes.h"
#include "codecs/images/ImageFiles.h"
#include "codecs/images/PhotographRows.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/StreamData.h"

namespace QV::PDF {

using namespace Graphics;

namespace {

bool WantsDCT(IBitmapDataEx& bitmap, const IRasterOptions& options)
{
    const auto smallest = std::uint32_t(options.GetDCTMinSize());
    if (std::min(bitmap.GetWidth(), bitmap.GetHeight()) < smallest) return false;
    switch (bitmap.GetPixelFormat()) {
    case PixelRGB24:
    case PixelRGBA32: return options.GetDCTForRGB();
    case PixelGrey8: return options.GetDCTForGray();
    case PixelCMYK32: return options.GetDCTForCMYK();
    default: return false;
    }
}

/// Drawings and plain areas get so small without loss that DCT would only spoil them. Photographs end the test early.
bool ShrinksToNothing(IBitmapDataEx& bitmap, std::int32_t quality)
{
    constexpr std::uint64_t piece = 1 << 20;
    const StreamPtr pixels = bitmap.GetStream();
    const std::uint64_t size = pixels ? pixels->GetSize() : 0;
    const double limit = double(size) * (quality > 90 ? 0.05 : 0.02);
    std::uint64_t encoded = 0;
    for (std::uint64_t start = 0; start < size; start += piece) {
        const StreamPtr section = CreateStreamSection(pixels, start, std::min(piece, size - start));
        encoded += PackData(section)->GetSize();
        if (double(encoded) >= limit) return false;
    }
    return size != 0;
}

/// Of everything that the picture's place in the file is made from, but for the compression.
std::string GetDigest(IBitmapDataEx& bitmap)
{
    Encoders::CEncoderSHA hasher(1);
    const auto add = [&](auto value) { hasher.UpdateData(&value, sizeof value); };
    add(bitmap.GetWidth());
    add(bitmap.GetHeight());
    add(bitmap.GetPixelFormat());
    add(bitmap.GetRenderingIntent());
    add(bitmap.GetColorKey().value_or(0));
    add(bitmap.GetColorKey().has_value());
    hasher.UpdateData(bitmap.GetColorKeyRanges().data(), bitmap.GetColorKeyRanges().size());
    const CBitmapRows rows(bitmap);
    const std::size_t stride = GetStride(bitmap.GetWidth(), bitmap.GetPixelFormat());
    for (std::uint32_t y = 0; y < bitmap.GetHeight(); ++y) hasher.UpdateData(bitmap.GetRow(y), stride);
    const IPaletteData& palette = bitmap.GetPaletteInterface();
    const std::size_t entry_size = palette.GetPaletteKind() == PixelGrey8 ? 1 : 4;
    add(palette.GetPaletteCount());
    if (palette.GetPaletteCount()) hasher.UpdateData(palette.GetPaletteData(), palette.GetPaletteCount() * entry_size);
    return hasher.Final();
}

ISmartPtr<IXOImage> MakeImage(CObjectStorage& storage)
{
    IStreamObject* stream = storage.MakeStream(nullptr);
    stream->Set("Type", storage.MakeName("XObject"));
    // An image is known by its width.
    stream->Set("Width", storage.MakeNumber(0));
    return CXOImage::FromObject(stream);
}

IStreamObject& GetStreamOf(const ISmartPtr<IXOImage>& image)
{
    return static_cast<IStreamObject&>(QueryInterface<IDocObject>(image.Get())->GetObject());
}

} // namespace

ISmartPtr<IXOImage> CDocProps::ShareImage(const std::string& digest, const std::function<void(IXOImage&)>& fill)
{
    const auto found = digest.empty() ? shared_images_.end() : shared_images_.find(digest);
    if (found != shared_images_.end() && found->second.stream->GetChangeStamp() == found->second.change_stamp)
        return CXOImage::FromObject(found->second.stream);
    const ISmartPtr<IXOImage> image = MakeImage(GetFactory());
    fill(*image);
    IStreamObject& stream = GetStreamOf(image);
    if (!digest.empty()) {
        // Only changes of what has a place of its own are noted.
        MakeIndirect(&stream);
        shared_images_[digest] = {&stream, stream.GetChangeStamp()};
    }
    return image;
}

ISmartPtr<IXOImage> CDocProps::CreateImageFromBitmap(const ISmartPtr<IBitmapDataEx>& bitmap, ImageFilter compression,
                                                     std::uint32_t quality, bool shared)
{
    constexpr ImageFilter known[] = {ImageFilter::None, ImageFilter::Flate, ImageFilter::CCITTFax, ImageFilter::DCT,
                                     ImageFilter::Unknown};
    if (!bitmap || std::ranges::find(known, compression) == std::end(known)) ThrowError(Error::InvalidParam);
    const bool is_chosen_here = compression == ImageFilter::Unknown;
    const SPhotograph photograph = is_chosen_here ? GetPhotograph(*bitmap) : SPhotograph();
    if (photograph.file) {
        // Packed anew it would be larger, or lose some of what it shows.
        if (photograph.orientation == 1) return CreateImageFromStream(photograph.file, shared);
        // Readers don't turn it. Without any loss it would take ten times the room.
        compression = ImageFilter::DCT;
        quality = UnseenLossQuality;
    } else if (is_chosen_here) {
        quality = std::uint32_t(raster_options_.GetDCTQuality());
        const bool is_photograph =
            WantsDCT(*bitmap, raster_options_) &&
            !(raster_options_.GetFlateTest() && ShrinksToNothing(*bitmap, raster_options_.GetDCTQuality()));
        compression = is_photograph ? ImageFilter::DCT : ImageFilter::Flate;
    }
    const std::string digest = shared && shares_images_ ? GetDigest(*bitmap) : std::string();
    return ShareImage(digest, [&](IXOImage& image) {
        // The document's options have their own bound for small pictures.
        if (is_chosen_here)
            dynamic_cast<CXOImage&>(image).StoreBitmap(*bitmap, compression, quality);
        else
            image.SetBitmap(*bitmap, compression, quality);
    });
}

ISmartPtr<IXOImage> CDocProps::CreateImageFromStream(const StreamPtr& file, bool shared)
{
    if (!file) ThrowError(Error::InvalidParam);
    std::string digest;
    if (shared && shares_images_) {
        Encoders::CEncoderSHA hasher(1);
        file->Rewind();
        digest = Encoders::DigestStream(hasher, *file);
    }
    return ShareImage(digest, [&](IXOImage& image) { image.SetImageFile(file); });
}

ISmartPtr<IXOImage> CreateSoftMask(IDOMService& document, IBitmapDataEx& picture)
{
    ISmartPtr<IBitmapDataEx> grey(&picture);
    if (!Graphics::IsGrey(picture.GetPixelFormat()) || picture.IsMaskInverted())
        grey = QueryInterface<IBitmapDataEx>(picture.ConvertTo(Graphics::PixelRGB24)->ConvertTo(Graphics::PixelGrey8));
    return document.GetDocProps().CreateImageFromBitmap(grey, ImageFilter::Unknown, 0, true);
}

} // namespace QV::PDF
