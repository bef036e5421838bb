// Giving images new data.
#include "codecs/filters/DCTFilter.h"
#include "codecs/filters/JPXFilter.h"
#include "codecs/images/ImageFiles.h"
#include "codecs/images/Samples.h"
#include "pdf/content/images/ImageReader.h"
#include "pdf/content/images/SampleScaling.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/ValueConversions.h"

namespace QV::PDF {

using namespace Graphics;

namespace {

// The samples as they go to the encoder, not as the file has them: alpha is not counted beside the
// colours, and `bits` is the depth after halving.
struct Picture {
    std::uint32_t width;
    std::uint32_t height;
    std::uint32_t components;
    std::uint32_t bits;
};

/// Encoder and dictionary for one picture and its filters.
class CImageEncoding {
public:
    // Builds the steps that `EncodeData` and `SetEncodedData` share, so that data and dictionary
    // agree. `None` leaves the list empty and `outer` unread; `Reencode` turns that pair down
    // before it comes here.
    CImageEncoding(CObjectStorage& storage, const Picture& picture, ImageFilter filter, ImageFilter outer,
                   std::uint32_t quality)
    {
        if (filter == ImageFilter::None) return;
        const auto set = [&](std::string_view key, std::uint32_t value) {
            params_.SetInteger(key, std::int32_t(value));
            if (entries_) entries_->Set(key, storage.MakeNumber(value));
        };
        if (filter == ImageFilter::CCITTFax) {
            entries_ = storage.MakeDictionary();
            // -1 means Group 4, in which each row is coded against the one above it.
            entries_->Set("K", storage.MakeNumber(-1));
            entries_->Set("BlackIs1", storage.MakeBoolean(true));
            set("Columns", picture.width);
            set("Rows", picture.height);
        } else if (filter == ImageFilter::DCT || filter == ImageFilter::JPX) {
            if (filter == ImageFilter::DCT) entries_ = storage.MakeDictionary();
            set("Width", picture.width);
            set("Height", picture.height);
            set("Components", picture.components);
            set("Quality", quality);
        }
        // Steps stand in the order of reading, so the outer filter comes first: DCT with Flate
        // behind it gives FlateDecode, DCTDecode. `GetFilter` relies on the last name being the
        // one next to the samples.
        if (outer != ImageFilter::None) steps_.push_back({GetFilterName(outer)});
        steps_.push_back({GetFilterName(filter), &params_, entries_});
    }
    // `steps_` holds the address of `params_`; a copy would go on pointing into the old object.
    // For the same reason the object must live as long as its steps are in use.
    CImageEncoding(const CImageEncoding&) = delete;
    CImageEncoding& operator=(const CImageEncoding&) = delete;

    const std::vector<EncodingStep>& GetSteps() const { return steps_; }

private:
    Filters::CFilterParams params_;
    IDictionary* entries_ = nullptr;
    std::vector<EncodingStep> steps_;
};

std::string_view GetDeviceSpaceName(std::uint32_t components)
{
    return components >= 4 ? "DeviceCMYK" : components == 3 ? "DeviceRGB" : "DeviceGray";
}

bool IsPictureFormat(ImageFilter filter)
{
    return filter == ImageFilter::DCT || filter == ImageFilter::JPX;
}

// Size doesn't count here; `ChooseFilter` and `SetBitmap` look at it. LZW, run lengths, JBIG2 and
// the ASCII filters get false, so none of them is written.
bool Fits(const Picture& picture, bool is_indexed, ImageFilter filter)
{
    const bool has_colors = picture.components == 1 || picture.components == 3 || picture.components == 4;
    if (filter == ImageFilter::CCITTFax) return picture.bits == 1 && picture.components == 1;
    // Lossy coding shifts samples a little, which in a list of colours would pick other entries,
    // so numbers of colours are kept out.
    if (IsPictureFormat(filter)) return picture.bits == 8 && !is_indexed && has_colors;
    return filter == ImageFilter::None || filter == ImageFilter::Flate;
}

void CheckFilter(const Picture& picture, bool is_indexed, ImageFilter filter)
{
    if (!Fits(picture, is_indexed, filter)) ThrowError(Error::InvalidParam);
}

/// The wanted one, or the next best that takes the picture.
ImageFilter ChooseFilter(const Picture& picture, bool is_indexed, ImageFilter wanted)
{
    constexpr std::uint32_t least_side = 32;
    if (wanted == ImageFilter::JBIG2) wanted = ImageFilter::CCITTFax;
    const bool is_small = std::min(picture.width, picture.height) < least_side;
    // A picture of 200 by 20 that should become DCT gets Flate, as its shorter side is below 32.
    // Fax has no such limit.
    return Fits(picture, is_indexed, wanted) && !(IsPictureFormat(wanted) && is_small) ? wanted : ImageFilter::Flate;
}

/// Copies the samples of one row that `takes` chooses by their number in the pixel.
template<class Takes>
void CopySamples(const std::uint8_t* source, const ImageLayout& layout, std::vector<std::uint8_t>& row, Takes takes)
{
    // Short samples are only or-ed into the row, so it must start as zeros; the spare bits at its
    // end stay 0 as well.
    std::fill(row.begin(), row.end(), 0);
    std::size_t from = 0, to = 0;
    for (std::uint32_t x = 0; x < layout.width; ++x)
        for (std::uint32_t sample = 0; sample < layout.components; ++sample, from += layout.bits) {
            if (!takes(sample)) continue;
            if (layout.bits >= 8) {
                std::copy_n(source + from / 8, layout.bits / 8, row.data() + to / 8);
            } else {
                // Works for 1, 2 and 4 bits, where no sample crosses a byte. With 4 bits, `from` =
                // 4 and `to` = 0, the low half of the first byte goes to the high half of the
                // first byte in the new row.
                const std::uint32_t value =
                    source[from / 8] >> (8 - layout.bits - from % 8) & ((1u << layout.bits) - 1);
                row[to / 8] |= std::uint8_t(value << (8 - layout.bits - to % 8));
            }
            to += layout.bits;
        }
}

/// Colours and alpha of a picture, each for itself and with as many bits as they have.
struct Samples {
    StreamPtr colors = CreatePixelStream();
    StreamPtr alpha = CreatePixelStream();
};

/// `edit`, which may be empty, changes the colours on the way.
Samples ReadSamples(CImageReader& reader, const IXOImage::RowEditor& edit)
{
    const ImageLayout& layout = reader.GetLayout();
    const std::uint32_t colors = layout.space ? layout.space->GetComponentCount() : 1;
    const auto get_stride = [&](std::uint32_t samples) {
        // Rounds up to whole bytes: 10 pixels of 3 samples with 4 bits are 120 bits, so 15 bytes;
        // 10 pixels of 1 bit need 2. The product is made in 64 bits so that wide pictures don't
        // overflow.
        return std::size_t((std::uint64_t(layout.width) * samples * layout.bits + 7) / 8);
    };
    // One past the last sample when there is no alpha, a number that no sample has.
    const std::uint32_t alpha = layout.alpha.value_or(layout.components);
    Samples samples;
    std::vector<std::uint8_t> color_row(get_stride(colors)), alpha_row(get_stride(1));
    std::uint32_t y = 0;
    reader.ReadRows([&](const std::uint8_t* source) {
        if (colors == layout.components)
            std::copy_n(source, color_row.size(), color_row.begin());
        else
            CopySamples(source, layout, color_row, [&](std::uint32_t sample) {
                // The place of a sample among the colours leaves alpha out: with alpha at 0 and
                // RGB behind it, samples 1, 2, 3 count as 0, 1, 2 and are taken. Samples beyond
                // the colours of the space are dropped.
                return sample != alpha && sample - (sample > alpha ? 1 : 0) < colors;
            });
        // The editor gets the packed row after alpha was split off and before the row is stored,
        // so what it writes is what gets encoded.
        if (edit) edit(y++, color_row);
        samples.colors->Write(color_row.data(), std::uint32_t(color_row.size()));
        if (!layout.alpha) return;
        CopySamples(source, layout, alpha_row, [&](std::uint32_t sample) { return sample == alpha; });
        samples.alpha->Write(alpha_row.data(), std::uint32_t(alpha_row.size()));
    });
    return samples;
}

IStreamObject* MakeSoftMask(CObjectStorage& storage, const StreamPtr& alpha, const Picture& picture, ImageFilter filter,
                            std::uint32_t quality)
{
    // The mask follows its picture to DCT or JPEG 2000 when it has the 8 bits that these need;
    // else, also for fax, it gets Flate.
    const CImageEncoding encoding(storage, picture,
                                  IsPictureFormat(filter) && picture.bits == 8 ? filter : ImageFilter::Flate,
                                  ImageFilter::None, quality);
    // Encoded before the stream is made, so a failure here leaves no unfinished mask behind.
    const StreamPtr data = EncodeData(alpha, encoding.GetSteps());
    IStreamObject* mask = storage.MakeStream(nullptr);
    mask->Set("Type", storage.MakeName("XObject"));
    mask->Set("Subtype", storage.MakeName("Image"));
    mask->Set("Width", storage.MakeNumber(picture.width));
    mask->Set("Height", storage.MakeNumber(picture.height));
    mask->Set("BitsPerComponent", storage.MakeNumber(picture.bits));
    mask->Set("ColorSpace", storage.MakeName("DeviceGray"));
    SetEncodedData(*mask, data, encoding.GetSteps());
    return mask;
}

} // namespace

void CXOImage::Recompress(ImageFilter filter, ImageFilter outer, std::uint32_t quality)
{
    // Photographs may get another quality.
    if (filter != GetFilter() || IsPictureFormat(filter) || IsModified()) Reencode({filter, outer, quality, {}});
}

void CXOImage::EditSamples(const RowEditor& edit)
{
    constexpr std::uint32_t quality = 90;
    const ColorSpaceFamily family = GetColorSpaceFamily();
    // A JPEG stays one only in a device colour space; with an ICC profile, for example, it goes to
    // Flate. JPEG 2000 with 8 bits goes there too.
    const bool is_plain = family == ColorSpaceFamily::DeviceGray || family == ColorSpaceFamily::DeviceRGB ||
                          family == ColorSpaceFamily::DeviceCMYK;
    const ImageFilter filter = GetFilter() == ImageFilter::DCT && is_plain ? ImageFilter::DCT
                               : GetBitsPerComponent() == 1 && (family == ColorSpaceFamily::DeviceGray || IsImageMask())
                                   ? ImageFilter::CCITTFax
                                   : ImageFilter::Flate;
    Reencode({filter, ImageFilter::None, quality, edit});
}

bool CXOImage::HasMatte() const
{
    // A `Matte` of its own means that this image is the soft mask of another one and must keep
    // matching its pixels.
    const IStreamObject* mask = GetObject().GetStream("SMask");
    return GetObject().Get("Matte") || (mask && mask->Get("Matte"));
}

bool CXOImage::CanScale() const
{
    // `Decode` would give the numbers of a list another meaning, and `LookUpColors`, which scaling
    // goes through, takes them as they stand.
    const bool is_renumbered = GetColorSpaceFamily() == ColorSpaceFamily::Indexed && GetObject().Get("Decode");
    // 2 says that the data carry alpha already multiplied into the colours. `Reencode` gives the
    // new mask a `Matte` and the full size, so the picture must keep its size too.
    return !GetColorKeyMask() && !HasMatte() && !is_renumbered && GetObject().GetNumber("SMaskInData", 0) != 2;
}

bool CXOImage::Shrink(const SShrinking& how)
{
    if (how.factor < 1 && !CanScale()) ThrowError(Error::InvalidUse);
    // A colour that is to be transparent must not change.
    const bool must_be_exact = IsPictureFormat(how.filter) && GetColorKeyMask();
    return Reencode({must_be_exact ? ImageFilter::Flate : how.filter, ImageFilter::None, how.quality, {}, &how});
}

/// Lists of such colours, too.
static bool IsLab(const ICSTransformer* space)
{
    const auto colors = space ? space->GetIndexedColors() : std::nullopt;
    return space && (colors ? colors->base.GetFamily() : space->GetFamily()) == ColorSpaceFamily::Lab;
}

/// Answers the colour space of the new samples where it is another one: that of the colours in a list.
static IObject* Scale(StreamPtr& data, Picture& picture, const ICSTransformer* space, IObject* object,
                      const CXOImage::SShrinking& how)
{
    SSampleRows rows{data, picture.width, picture.height, picture.components, picture.bits};
    const std::optional<IndexedColors> colors = space ? space->GetIndexedColors() : std::nullopt;
    // After this the list is gone: a 4-bit picture with an RGB list has 3 components of 8 bits,
    // which can be mixed.
    if (colors) rows = LookUpColors(rows, *colors);
    rows = ScaleSamples(rows, how.factor, how.resize_filter);
    data = rows.data;
    picture = {rows.width, rows.height, rows.components, rows.bits};
    if (!colors) return nullptr;
    IArray* list = As<IArray>(object);
    if (!list || list->GetCount() < 2) ThrowError(Error::InvalidFormat);
    // In [Indexed base highest colours] the second item is the space of the entries. The clone can
    // stand in the image by itself while the old array is dropped.
    return list->GetRaw(1)->Clone(list->GetFactory());
}

// Decodes the image, passes the samples through what `how` asks for and encodes them again.
// Reading, editing, scaling and encoding all come before the first `Set` on the image, so a throw
// from them, or a false, leaves it as it was. Keep new steps that can fail above that point.
bool CXOImage::Reencode(const SEncoding& how)
{
    const bool takes_outer = how.filter != ImageFilter::None && how.filter != ImageFilter::Flate;
    if (how.outer != ImageFilter::None && (!takes_outer || how.outer != ImageFilter::Flate))
        ThrowError(Error::InvalidParam);
    IStreamObject& image = GetStream();
    CObjectStorage& storage = GetFactory();
    CImageReader reader(image, GetService());
    const ImageLayout& layout = reader.GetLayout();
    Picture picture{layout.width, layout.height, layout.space ? layout.space->GetComponentCount() : 1, layout.bits};
    // Only samples of exactly 16 bits are halved. The colour key is divided by 256 further down to
    // match the higher byte that is kept: 4660, or 0x1234, becomes 18, or 0x12.
    const bool is_halved = how.halves_depth && layout.bits == 16;
    // Set before the check so that 16-bit samples pass for DCT; `layout.bits` keeps 16, as the
    // rows are still read that deep.
    if (is_halved) picture.bits = 8;
    bool is_indexed = layout.space && layout.space->GetFamily() == ColorSpaceFamily::Indexed;
    // Shrinking needs no check: `ChooseFilter` falls back to Flate instead of throwing.
    if (!how.shrinking) CheckFilter(picture, is_indexed, how.filter);
    Samples samples = ReadSamples(reader, how.edit);
    if (is_halved)
        samples.colors =
            HalveDepth({samples.colors, picture.width, picture.height, picture.components, layout.bits}).data;
    IObject* space = nullptr;
    if (how.shrinking && how.shrinking->factor < 1)
        space = Scale(samples.colors, picture, layout.space.Get(), image.Get("ColorSpace"), *how.shrinking);
    // Once scaling has put colours in the place of numbers, the picture may become DCT.
    is_indexed &= !space;

    // Chosen after scaling, because the new size counts: 50 by 50 at half the size is 25 by 25,
    // too small for DCT.
    ImageFilter filter = how.shrinking ? ChooseFilter(picture, is_indexed, how.filter) : how.filter;
    // Other programs take such samples in a JPEG file for those of the screen.
    if (how.shrinking && IsPictureFormat(filter) && IsLab(layout.space.Get())) filter = ImageFilter::Flate;
    const CImageEncoding encoding(storage, picture, filter, how.outer, how.quality);
    const StreamPtr data = EncodeData(samples.colors, encoding.GetSteps());
    // An equal length counts as no gain; the image is still untouched here.
    if (how.shrinking && data->GetSize() >= GetService().GetStreamData(image)->GetSize()) return false;
    // Alpha in the data counts only when `SMaskInData` says so; otherwise it is dropped with the
    // old data.
    const bool has_alpha = layout.alpha && GetObject().GetNumber("SMaskInData", 0) != 0;
    IStreamObject* mask = has_alpha ? MakeSoftMask(storage, samples.alpha,
                                                   {layout.width, layout.height, 1, layout.bits}, filter, how.quality)
                                    : nullptr;
    // Colours multiplied by alpha are colours mixed with one whose components are all 0; `Matte`
    // states it with a 0 for each, [0 0 0] for RGB.
    if (mask && layout.is_premultiplied) {
        IArray* matte = storage.MakeArray();
        for (std::uint32_t color = 0; color < picture.components; ++color) matte->Add(storage.MakeNumber(0));
        mask->Set("Matte", matte);
    }
    // Must come before `Describe`, which compares the component count with the space that the
    // image has by then.
    if (space) image.Set("ColorSpace", space);
    Describe(picture.width, picture.height, picture.components, picture.bits);
    SetEncodedData(image, data, encoding.GetSteps());
    image.Remove("SMaskInData");
    // The samples of the colour that is to be transparent.
    if (IArray* key = is_halved ? image.GetArray("Mask") : nullptr)
        for (std::uint32_t index = 0; index < key->GetCount(); ++index)
            if (const INumeric* sample = key->GetNumeric(index))
                key->Set(index, storage.MakeNumber(sample->GetInteger() / 256));
    if (!mask) return true;
    image.Set("SMask", storage.MakeReference(mask));
    image.Remove("Mask");
    return true;
}

/// What the old data told by themselves.
void CXOImage::Describe(std::uint32_t width, std::uint32_t height, std::uint32_t components, std::uint32_t bits)
{
    IDictionary& image = GetObject();
    CObjectStorage& storage = GetFactory();
    // Pictures in a format of their own may hold other colours than the dictionary names.
    const ColorSpacePtr stated = image.Get("ColorSpace") ? GetColorTransformer() : nullptr;
    // A stencil has no colour space. Others keep theirs while the count fits, so an ICC space with
    // 3 components survives new RGB samples.
    if (!IsImageMask() && (!stated || stated->GetComponentCount() != components))
        image.Set("ColorSpace", storage.MakeName(GetDeviceSpaceName(components)));
    const auto set = [&](std::string_view key, std::uint32_t value) {
        // Looks at the entry itself, as `GetBitsPerComponent` would answer from a JPEG 2000
        // header; a missing entry reads as 0 and is written.
        if (GetInteger(key) != std::int32_t(value)) image.Set(key, storage.MakeNumber(value));
    };
    if (!IsImageMask()) set("BitsPerComponent", bits);
    set("Width", width);
    set("Height", height);
}

namespace {

/// Colours of drawing are multiplied by alpha, those of a file are not.
ISmartPtr<IBitmapDataEx> UndoMultiplication(IBitmapDataEx& bitmap)
{
    const auto plain = QueryInterface<IBitmapDataEx>(bitmap.ConvertTo(PixelRGBA32));
    const CBitmapRows rows(*plain);
    for (std::uint32_t y = 0; y < plain->GetHeight(); ++y) {
        std::uint8_t* pixel = plain->GetRow(y);
        // With alpha 128 a stored 64 stands for about 128. Alpha itself stays.
        for (std::uint32_t x = 0; x < plain->GetWidth(); ++x, pixel += 4)
            for (int channel = 0; channel < 3; ++channel) pixel[channel] = DivideByAlpha(pixel[channel], pixel[3]);
        plain->CommitRow(y);
    }
    return plain;
}

StreamPtr CopyRows(IBitmapDataEx& bitmap)
{
    const StreamPtr rows = CreatePixelStream();
    const std::uint32_t stride = std::uint32_t(GetStride(bitmap.GetWidth(), bitmap.GetPixelFormat()));
    const CBitmapRows guard(bitmap);
    for (std::uint32_t y = 0; y < bitmap.GetHeight(); ++y) rows->Write(bitmap.GetRow(y), stride);
    return rows;
}

/// Colours and alpha of an RGBA picture, each for itself.
std::pair<StreamPtr, StreamPtr> SplitAlpha(IBitmapDataEx& bitmap)
{
    const StreamPtr colors = CreatePixelStream(), alpha = CreatePixelStream();
    std::vector<std::uint8_t> color_row(std::size_t(bitmap.GetWidth()) * 3), alpha_row(bitmap.GetWidth());
    const CBitmapRows guard(bitmap);
    for (std::uint32_t y = 0; y < bitmap.GetHeight(); ++y) {
        const std::uint8_t* pixel = bitmap.GetRow(y);
        // Pixel 1 stands in bytes 4 to 7: the first three go to bytes 3 to 5 of the colours, the
        // last to byte 1 of alpha.
        for (std::size_t x = 0; x < alpha_row.size(); ++x, pixel += 4) {
            std::copy_n(pixel, 3, color_row.data() + 3 * x);
            alpha_row[x] = pixel[3];
        }
        colors->Write(color_row.data(), std::uint32_t(color_row.size()));
        alpha->Write(alpha_row.data(), std::uint32_t(alpha_row.size()));
    }
    return {colors, alpha};
}

/// The palette as a colour space of the file; greys that rise evenly need none.
IObject* MakeColorSpace(CObjectStorage& storage, IBitmapDataEx& bitmap)
{
    const PixelFormat format = bitmap.GetPixelFormat();
    const IPaletteData& palette = bitmap.GetPaletteInterface();
    const std::uint32_t count = palette.GetPaletteCount(), levels = (1u << bitmap.GetBitsPerComponent()) - 1;
    const std::uint8_t* entries = palette.GetPaletteData();
    if (format == PixelCMYK32 || format == PixelRGB24 || format == PixelRGBA32)
        return storage.MakeName(format == PixelCMYK32 ? "DeviceCMYK" : "DeviceRGB");
    const bool has_greys = palette.GetPaletteKind() == PixelGrey8;
    bool is_ramp = has_greys || count == 0;
    // With 2 bits the even greys are 0, 85, 170, 255. A 1-bit list of 255, 0 fails at entry 0 and
    // is written as a list. Without entries the loop doesn't run and the answer is DeviceGray.
    for (std::uint32_t entry = 0; is_ramp && entry < std::min(count, levels + 1); ++entry)
        is_ramp = entries[entry] == entry * 255 / levels;
    if (is_ramp) return storage.MakeName("DeviceGray");

    std::string colors;
    const bool has_inks = palette.GetPaletteKind() == PixelCMYK32;
    // Grey and CMYK entries go over as they are. Others have 4 bytes, blue first, of which three
    // are written, red first: entry 1 takes bytes 6, 5, 4.
    if (has_greys || has_inks)
        colors.assign(entries, entries + std::size_t(count) * (has_inks ? 4 : 1));
    else
        for (std::size_t entry = 0; entry < count; ++entry)
            for (const std::size_t channel : {2, 1, 0}) colors.push_back(char(entries[4 * entry + channel]));
    IArray* space = storage.MakeArray();
    space->Add(storage.MakeName("Indexed"));
    space->Add(storage.MakeName(has_greys ? "DeviceGray" : has_inks ? "DeviceCMYK" : "DeviceRGB"));
    // The highest number, not the count: 255 for 256 colours.
    space->Add(storage.MakeNumber(count - 1));
    space->Add(storage.MakeString(colors));
    return space;
}

/// Lowest and highest sample of each component; null without a key.
IArray* MakeColorKey(CObjectStorage& storage, const IBitmapDataEx& bitmap)
{
    std::vector<std::uint8_t> ranges = bitmap.GetColorKeyRanges();
    // A single key wins over the ranges. It gives the same value as lowest and highest: 0x102030
    // in RGB becomes 16 16 32 32 48 48.
    if (const auto key = bitmap.GetColorKey()) {
        ranges.clear();
        // The last component stands in the lowest byte.
        for (std::uint32_t channel = GetChannels(bitmap.GetPixelFormat()); channel-- > 0;)
            ranges.insert(ranges.end(), 2, std::uint8_t(*key >> 8 * channel));
    }
    if (ranges.empty()) return nullptr;
    IArray* bounds = storage.MakeArray();
    for (const std::uint8_t bound : ranges) bounds->Add(storage.MakeNumber(bound));
    return bounds;
}

} // namespace

void CXOImage::SetBitmap(IBitmapDataEx& given, ImageFilter filter, std::uint32_t quality)
{
    // The limit holds for callers of this method alone; `StoreBitmap` goes without it.
    const bool is_small = std::min(given.GetWidth(), given.GetHeight()) < 32;
    if (IsPictureFormat(filter) && is_small) ThrowError(Error::InvalidParam);
    StoreBitmap(given, filter, quality);
}

void CXOImage::StoreBitmap(IBitmapDataEx& given, ImageFilter filter, std::uint32_t quality)
{
    ISmartPtr<IBitmapDataEx> bitmap(&given);
    if (given.GetPixelFormat() == PixelBGR24) bitmap = QueryInterface<IBitmapDataEx>(given.ConvertTo(PixelRGB24));
    // BGRA is taken as a drawing with colours multiplied by alpha, RGBA as one without, so RGBA
    // passes unchanged.
    if (given.GetPixelFormat() == PixelBGRA32) bitmap = UndoMultiplication(given);
    const PixelFormat format = bitmap->GetPixelFormat();
    const bool has_alpha = format == PixelRGBA32;
    const bool is_known = has_alpha || format == PixelRGB24 || format == PixelCMYK32 ||
                          ((IsGrey(format) || IsIndexed(format)) && GetSampleReader(GetBitsPerPixel(format)));
    if (!is_known) ThrowError(Error::InvalidParam);
    const Picture picture{given.GetWidth(), given.GetHeight(), has_alpha ? 3 : GetChannels(format),
                          GetBitsPerChannel(format)};
    CheckFilter(picture, IsIndexed(format), filter);

    // Everything that can fail comes before the first change.
    CObjectStorage& storage = GetFactory();
    const auto [colors, alpha] = has_alpha ? SplitAlpha(*bitmap) : std::pair(CopyRows(*bitmap), StreamPtr());
    const CImageEncoding encoding(storage, picture, filter, ImageFilter::None, quality);
    const StreamPtr data = EncodeData(colors, encoding.GetSteps());
    IStreamObject* soft_mask =
        has_alpha ? MakeSoftMask(storage, alpha, {picture.width, picture.height, 1, 8}, filter, quality) : nullptr;

    IStreamObject& image = GetStream();
    if (soft_mask) image.Set("SMask", storage.MakeReference(soft_mask));
    // A colour key replaces a stencil under the same name; with an alpha channel no key is
    // written.
    if (IArray* key = has_alpha ? nullptr : MakeColorKey(storage, *bitmap))
        image.Set("Mask", key);
    else
        image.Remove("Mask");
    image.Set("Subtype", storage.MakeName("Image"));
    image.Set("Width", storage.MakeNumber(picture.width));
    image.Set("Height", storage.MakeNumber(picture.height));
    image.Set("BitsPerComponent", storage.MakeNumber(picture.bits));
    // `Decode` was made for the old samples and would change the meaning of the new ones.
    image.Remove("Decode");
    if (picture.bits != 1) image.Remove("ImageMask");
    image.Set("ColorSpace", MakeColorSpace(storage, *bitmap));
    SetIntent(RenderingIntent(bitmap->GetRenderingIntent()));
    SetEncodedData(image, data, encoding.GetSteps());
}

void CXOImage::SetIntent(RenderingIntent intent)
{
    if (intent == GetIntent()) return;
    const auto set = [&](std::string_view name) { GetObject().Set("Intent", GetFactory().MakeName(name)); };
    switch (intent) {
    case RenderingIntent::Perceptual: set("Perceptual"); break;
    case RenderingIntent::RelativeColorimetric: GetObject().Remove("Intent"); break;
    case RenderingIntent::Saturation: set("Saturation"); break;
    case RenderingIntent::AbsoluteColorimetric: set("AbsoluteColorimetric"); break;
    }
}

/// Readers of PDF files don't look for a profile within the picture.
static IObject* MakeColorSpace(IDOMService& service, const StreamPtr& file, std::uint32_t colors)
{
    CObjectStorage& storage = service.GetObjectStorage();
    const std::optional<Imaging::PictureHeader> header = GetImageInfo(file);
    if (!header || !HasOwnColors(*header)) return storage.MakeName(GetDeviceSpaceName(colors));
    IStreamObject* profile =
        WriteStreamData(service, CreateMemoryStream(header->profile.data(), header->profile.size()));
    profile->Set("N", storage.MakeNumber(colors));
    IArray* space = storage.MakeArray();
    space->Add(storage.MakeName("ICCBased"));
    space->Add(storage.MakeReference(profile));
    return space;
}

void CXOImage::SetImageFile(const StreamPtr& host_file)
{
    const StreamPtr file = TakeHostStream(host_file);
    if (!file) ThrowError(Error::InvalidParam);
    std::uint32_t width, height, colors;
    bool has_inverted_inks = false;
    const auto jpeg = Encoders::ReadJpegHeader(file);
    if (jpeg) {
        width = jpeg->width, height = jpeg->height, colors = jpeg->components;
        // With the Adobe marker, CMYK is stored inverted, 255 for no ink. The `Decode` set below
        // turns it back, so 255 reads as 0.
        has_inverted_inks = colors == 4 && jpeg->has_adobe_marker;
    } else {
        const auto header = Encoders::GetJpxInfo(file);
        if (!header) ThrowError(Error::InvalidFormat);
        width = header->width, height = header->height;
        // RGB with alpha has 4 components in the file and counts as 3 colours, not as CMYK.
        colors = header->components - (header->alpha ? 1 : 0);
    }
    if (colors != 1 && colors != 3 && colors != 4) ThrowError(Error::InvalidParam);
    // A copy, so that the image doesn't depend on the stream of the host later on.
    const StreamPtr data = CreatePixelStream();
    CopyStreamData(*file, *data);
    data->Rewind();

    IStreamObject& image = GetStream();
    CObjectStorage& storage = GetFactory();
    // These described the old picture. `Decode` goes first and comes back only for inverted inks.
    for (const std::string_view key : {"Decode", "Mask", "Intent", "ImageMask"}) image.Remove(key);
    if (has_inverted_inks)
        image.Set("Decode", MakeNumberArray(storage, std::array{1.0, 0.0, 1.0, 0.0, 1.0, 0.0, 1.0, 0.0}));
    image.Set("Subtype", storage.MakeName("Image"));
    image.Set("Width", storage.MakeNumber(width));
    image.Set("Height", storage.MakeNumber(height));
    image.Set("BitsPerComponent", storage.MakeNumber(8));
    image.Set("ColorSpace", MakeColorSpace(GetService(), data, colors));
    // The step only names the filter: there is no `EncodeData` here, so the bytes of the file go
    // in unchanged.
    const EncodingStep step{jpeg ? "DCTDecode" : "JPXDecode"};
    SetEncodedData(image, data, {&step, 1});
}

} // namespace QV::PDF
