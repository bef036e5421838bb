/*
 * Reads an image XObject from its stream dictionary and turns it into bitmaps on demand. Getters
 * look the entries up anew at each call; stencils and JPEG 2000 data are answered apart, because
 * there the entries may be missing or don't count. Decoded pictures live in a shared cache under
 * the object's number and the change stamp of the stream, so an edit makes the old bitmap
 * unreachable. Masks are images of their own and go through the same decoding. The conversion for
 * PDF/A first drops or corrects entries, then re-encodes the data where their filter or depth is
 * not allowed.
 */
#include "pdf/content/images/XOImage.h"

#include "codecs/images/PictureCache.h"
#include "pdf/content/images/ArchiveJpx.h"
#include "pdf/content/images/ImageBitmap.h"
#include "pdf/content/images/ImageReader.h"
#include "pdf/core/DocumentEx.h"
#include "pdf/core/Dom.h"
#include "pdf/core/document/PDFAContext.h"
#include "platform/Log.h"

namespace QV::PDF {

using Graphics::CStreamBitmap;
using Graphics::IBitmapDataEx;

// `None` has no row, so `GetFilterName` gives an empty name for it and the lookup by name never
// answers it.
static constexpr std::pair<ImageFilter, std::string_view> FilterNames[] = {{ImageFilter::ASCIIHex, "ASCIIHexDecode"},
                                                                           {ImageFilter::ASCII85, "ASCII85Decode"},
                                                                           {ImageFilter::LZW, "LZWDecode"},
                                                                           {ImageFilter::Flate, "FlateDecode"},
                                                                           {ImageFilter::RunLength, "RunLengthDecode"},
                                                                           {ImageFilter::CCITTFax, "CCITTFaxDecode"},
                                                                           {ImageFilter::JBIG2, "JBIG2Decode"},
                                                                           {ImageFilter::DCT, "DCTDecode"},
                                                                           {ImageFilter::JPX, "JPXDecode"},
                                                                           {ImageFilter::Crypt, "Crypt"}};

ImageFilter GetImageFilter(std::string_view name)
{
    for (const auto& [filter, known] : FilterNames)
        if (known == name) return filter;
    return ImageFilter::Unknown;
}

std::string_view GetFilterName(ImageFilter filter)
{
    for (const auto& [known, name] : FilterNames)
        if (known == filter) return name;
    return {};
}

ISmartPtr<IXOImage> CXOImage::FromObject(IObject* object)
{
    // A colour key is an array, not a stream, so `GetMaskImage` can pass whatever `Mask` holds and
    // gets null for a key.
    IStreamObject* stream = As<IStreamObject>(ResolveObject(object));
    if (!stream || !stream->GetNumeric("Width")) return nullptr;
    return GetWrapper<IXOImage, CXOImage>(stream);
}

CXOImage::~CXOImage()
{
    // The number is 0 until the first decoding; without this call the cache could go on holding a
    // bitmap that nobody asks for.
    if (picture_) Graphics::CPictureCache::Instance().Forget(picture_);
}

void CXOImage::Compact(std::uint32_t flags)
{
    // The number stays, so the next `GetBitmap` decodes again and stores under the same number.
    if (flags & 4 && picture_) Graphics::CPictureCache::Instance().Forget(picture_);
}

std::int32_t CXOImage::GetInteger(std::string_view key) const
{
    const INumeric* number = GetObject().GetNumeric(key);
    return number ? number->GetInteger() : 0;
}

bool CXOImage::GetFlag(std::string_view key) const
{
    const IBoolean* flag = GetObject().GetBoolean(key);
    return flag && flag->GetValue();
}

void CXOImage::SetFlag(std::string_view key, bool value)
{
    // A missing flag reads as false, so false is written as no entry.
    if (value)
        GetObject().Set(key, GetFactory().MakeBoolean(true));
    else
        GetObject().Remove(key);
}

ImageFilter CXOImage::GetFilter() const
{
    IObject* filter = GetObject().Get("Filter");
    // With [FlateDecode DCTDecode] the answer is DCT: the last filter tells what kind of data the
    // samples are in. An empty array counts as no filter.
    if (IArray* filters = As<IArray>(filter))
        filter = filters->GetCount() ? filters->Get(filters->GetCount() - 1) : nullptr;
    const IName* name = As<IName>(filter);
    // Names of one or two characters count as no filter; longer unknown ones give `Unknown`.
    return name && name->GetName().size() > 2 ? GetImageFilter(name->GetName()) : ImageFilter::None;
}

std::int32_t CXOImage::GetBitsPerComponent() const
{
    if (IsImageMask()) return 1;
    // The entry is optional there.
    if (GetFilter() == ImageFilter::JPX)
        if (const auto header = ReadJpxHeader(GetStream(), GetService())) return std::int32_t(header->depth);
    return GetInteger("BitsPerComponent");
}

ColorSpaceFamily CXOImage::GetColorSpaceFamily() const
{
    if (IsImageMask()) return ColorSpaceFamily::DeviceGray;
    IObject* space = GetObject().Get("ColorSpace");
    const IArray* array = As<IArray>(space);
    // An array such as [ICCBased stream] names its family first, so no colour space needs to be
    // built here.
    const IName* name = array && array->GetCount() ? array->GetName(0) : As<IName>(space);
    if (name) return ColorSpaceFamilyFromName(name->GetName());
    const ColorSpacePtr transformer = GetColorTransformer();
    return transformer ? transformer->GetFamily() : ColorSpaceFamily::Unknown;
}

ColorSpacePtr CXOImage::GetColorTransformer() const
{
    if (IsImageMask()) return GetDeviceColorSpace(ColorSpaceFamily::DeviceGray);
    if (IObject* space = GetObject().Get("ColorSpace"))
        return GetService().GetColorSpace(ColorSpaceFamily::Unknown, space);
    if (GetFilter() != ImageFilter::JPX) return nullptr;
    const auto header = ReadJpxHeader(GetStream(), GetService());
    // Alpha is no colour: 4 components with alpha make 3 colours, thus RGB.
    const std::uint32_t colors = header ? header->components - (header->alpha ? 1 : 0) : 0;
    return colors ? GetDeviceColorSpace(colors) : nullptr;
}

ISmartPtr<IBitmapDataEx> CXOImage::GetBitmap()
{
    Graphics::CPictureCache& cache = Graphics::CPictureCache::Instance();
    IStreamObject& stream = GetStream();
    const std::uint64_t stamp = stream.GetChangeStamp();
    // A stream that failed once is not decoded again until an edit changes its stamp.
    if (failed_stamp_ == stamp) return nullptr;
    if (!picture_) picture_ = Graphics::CPictureCache::GetNextNumber();
    const Graphics::PictureKey key{picture_, stamp, 0};
    if (auto known = cache.FindAs<CStreamBitmap>(key)) return known;
    try {
        const ISmartPtr<CStreamBitmap> bitmap = DecodeToBitmap(stream, GetService());
        cache.Store(key, bitmap,
                    Graphics::GetStride(bitmap->GetWidth(), bitmap->GetPixelFormat()) * bitmap->GetHeight());
        return bitmap;
    } catch (const CException& error) {
        // Lack of memory may pass, so it goes to the caller and the stamp is not marked as failed.
        if (error.GetCode() == Error::OutOfMemory) throw;
        Log::WriteLine(2, "Decode raster image failed");
        failed_stamp_ = stamp;
        return nullptr;
    }
}

ISmartPtr<IBitmapDataEx> CXOImage::GetBitmapWithAlpha()
{
    const ISmartPtr<IBitmapDataEx> bitmap = GetBitmap();
    const ISmartPtr<IXOImage> mask = GetMaskImage();
    const ISmartPtr<IBitmapDataEx> alpha = bitmap && mask ? mask->GetBitmap() : nullptr;
    // Without a readable mask the caller gets the bitmap of `GetBitmap` itself, in its own format
    // and shared with the cache.
    if (!alpha) return bitmap;
    const auto colors = bitmap->GetPixelFormat() == Graphics::PixelRGB24
                            ? bitmap
                            : QueryInterface<IBitmapDataEx>(bitmap->ConvertTo(Graphics::PixelRGB24));
    return colors->ApplyAlphaMask(*alpha);
}

ISmartPtr<IBitmapDataEx> CXOImage::GetBitmapWithMask()
{
    const ISmartPtr<IBitmapDataEx> bitmap = GetBitmap();
    const ISmartPtr<IXOImage> mask = GetMaskImage();
    const ISmartPtr<IBitmapDataEx> alpha = bitmap && mask ? mask->GetBitmap() : nullptr;
    return alpha ? bitmap->ComposeWithMask(*alpha, 0) : bitmap;
}

ISmartPtr<IXOImage> CXOImage::GetMaskImage() const
{
    IObject* mask = GetObject().Get("SMask");
    // An `SMask` that is there hides `Mask`, even when it turns out to be no image.
    return FromObject(mask ? mask : GetObject().Get("Mask"));
}

void CXOImage::SetSoftMask(IXOImage* mask)
{
    GetObject().Remove("Mask");
    if (!mask)
        GetObject().Remove("SMask");
    else if (auto* image = QueryInterface<CXOImage>(mask))
        GetObject().Set("SMask", GetFactory().MakeReference(&image->GetStream()));
}

ISmartPtr<IXOImage> CXOImage::CopyToDocument(IDocumentEx& target)
{
    IDOMService& service = target.GetDOMService();
    if (&service == &GetService()) ThrowError(Error::InvalidParam);
    return FromObject(service.Import(&GetStream()));
}

bool CXOImage::HasArchiveJpx() const
{
    const StreamPtr file = GetJpxFile(GetStream(), GetService());
    return file && IsArchiveJpx(ReadWholeStream(*file), GetObject().Get("ColorSpace"));
}

void CXOImage::ConvertEntriesToPDFA(IPDFAContext& context, bool is_mask)
{
    IDictionary& image = GetObject();
    const auto remove = [&](std::string_view key, std::uint32_t message) {
        // Messages go out just for entries that were there.
        if (!image.GetRaw(key)) return;
        image.Remove(key);
        context.ReportError(PDFAMessage::Warning | message);
    };
    remove("Metadata", PDFASubject::Metadata);
    remove("Alternates", PDFASubject::AlternateImages);
    remove("OPI", PDFASubject::ImageProxy);
    remove("Interpolate", PDFASubject::Interpolation);
    if (IsImageMask()) {
        if (image.GetNumeric("BitsPerComponent") && GetInteger("BitsPerComponent") != 1) {
            image.Set("BitsPerComponent", GetFactory().MakeNumber(1));
            context.ReportError(PDFAMessage::Warning | PDFASubject::StencilDepth);
        }
        remove("ColorSpace", PDFASubject::StencilColors);
        remove("Mask", PDFASubject::StencilMask);
    }
    // A mask has no mask of its own; files that say otherwise may go round in circles.
    if (const auto mask = is_mask ? nullptr : QueryInterface<CXOImage>(GetMaskImage()))
        mask->ConvertEntriesToPDFA(context, true);
    // `remove` does nothing for a missing entry, so it doesn't matter here how the check answers
    // null.
    if (!IsValidRenderingIntent(image.Get("Intent"))) remove("Intent", PDFASubject::RenderingIntent);
    // The bits above the lowest four hold the part: levels 0x10 to 0x1F are part 1.
    const bool is_first_part = context.GetLevel() >> 4 == 1;
    if (is_first_part) {
        remove("SMask", PDFASubject::SoftMask);
        // Must go before `Reencode`, which would otherwise make a new `SMask` from the alpha in
        // the data.
        image.Remove("SMaskInData");
    }
    const bool is_jpx = GetFilter() == ImageFilter::JPX, is_too_deep = is_first_part && GetBitsPerComponent() > 8;
    // Part 1 takes no JPEG 2000 at all; later parts keep a file that passes `HasArchiveJpx`.
    if (!is_too_deep && (!is_jpx || (!is_first_part && HasArchiveJpx()))) return;
    const auto encode = [&](ImageFilter filter, std::uint32_t quality) {
        Reencode({filter, ImageFilter::None, quality, {}, nullptr, is_first_part});
    };
    // Not every colour space and size fits the one.
    try {
        encode(is_jpx ? ImageFilter::DCT : ImageFilter::Flate, 100);
    } catch (const CException& error) {
        // `CheckFilter` turns the picture down before the image is touched, so the second try
        // starts from the old data. This happens to 16-bit samples outside part 1, for example,
        // since they are halved only there.
        if (error.GetCode() != Error::InvalidParam || !is_jpx) throw;
        encode(ImageFilter::Flate, 0);
    }
    context.ReportError(PDFAMessage::Warning | (is_jpx ? PDFASubject::JPEG2000 : PDFASubject::Other));
}

} // namespace QV::PDF
