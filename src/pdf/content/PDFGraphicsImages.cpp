// Pictures of the drawing interface.
#include "pdf/content/PDFGraphics.h"
#include "pdf/content/XOImage.h"

namespace QV::PDF::Content {

using namespace Graphics;

namespace {

/// What inline images can't have: a palette, a transparent colour, samples that are turned.
bool FitsInline(IBitmapDataEx& bitmap)
{
    const PixelFormat format = bitmap.GetPixelFormat();
    return (IsGrey(format) || format == PixelRGB24 || format == PixelCMYK32) && !bitmap.IsMaskInverted() &&
           !bitmap.GetColorKey() && bitmap.GetColorKeyRanges().empty() &&
           bitmap.GetPaletteInterface().GetPaletteCount() == 0;
}

// Makes an image object for pictures and soft masks alike. The dictionary gets its first entries
// before the wrapper is made, and only the wrapper then fills in the samples.
ISmartPtr<IXOImage> MakeImage(CObjectStorage& storage, IBitmapDataEx& bitmap)
{
    IStreamObject* stream = storage.MakeStream(CreateMemoryStream());
    // An image is known by its width.
    stream->Set("Width", storage.MakeNumber(bitmap.GetWidth()));
    stream->Set("Type", storage.MakeName("XObject"));
    const ISmartPtr<IXOImage> image = CXOImage::FromObject(stream);
    image->SetBitmap(bitmap, ImageFilter::Flate, 75);
    return image;
}

} // namespace

IStreamObject* CPDFGraphics::DrawImage(IBitmapDataEx& bitmap, IBitmapDataEx* mask, bool is_stencil,
                                       std::uint64_t inline_limit)
{
    // The limit counts pixels and includes its own value: with 4096, 64 by 64 still goes inline
    // and 65 by 64 doesn't. Widened first, so that the product can't overflow. A picture with a
    // mask always becomes an object, since the mask needs an entry of its own.
    if (!mask && std::uint64_t(bitmap.GetWidth()) * bitmap.GetHeight() <= inline_limit && FitsInline(bitmap)) {
        // An inline image may not stand inside a text object.
        EndText();
        content_->AddInlineImage(bitmap, is_stencil);
        // Null tells the caller that no object was made and the picture is in the content itself.
        return nullptr;
    }
    const ISmartPtr<IXOImage> image = MakeImage(GetFactory(), bitmap);
    if (is_stencil) image->SetImageMask(true);
    if (mask) {
        // A soft mask must be grey. One that is grey already and not inverted is used without
        // conversion.
        const ISmartPtr<IBitmapData> grey = IsGrey(mask->GetPixelFormat()) && !mask->IsMaskInverted()
                                                ? ISmartPtr<IBitmapData>(mask)
                                                : mask->ConvertTo(PixelRGB24)->ConvertTo(PixelGrey8);
        image->SetSoftMask(MakeImage(GetFactory(), *QueryInterface<IBitmapDataEx>(grey.Get())).Get());
    }
    auto& stream = static_cast<IStreamObject&>(QueryInterface<IDocObject>(image.Get())->GetObject());
    DrawXObject(stream);
    return &stream;
}

} // namespace QV::PDF::Content
