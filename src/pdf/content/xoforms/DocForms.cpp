// Forms that hosts ask a document for: empty ones, and those around a picture.
#include "pdf/content/images/XOImage.h"
#include "pdf/content/xoforms/FormDrawing.h"
#include "pdf/core/DocProps.h"

namespace QV::PDF {

using Graphics::IBitmapDataEx;

ISmartPtr<IXOForm> CDocProps::CreateForm(double width, double height)
{
    if (!(width > 1 && height > 1)) ThrowError(Error::InvalidParam);
    return CreateFormXObject(GetService(), {0, 0, width, height});
}

ISmartPtr<IXOForm> CDocProps::CreateFormFromImage(const ISmartPtr<IXOImage>& image)
{
    if (!image) ThrowError(Error::InvalidParam);
    auto& stream = static_cast<IStreamObject&>(QueryInterface<IDocObject>(image.Get())->GetObject());
    if (&stream.GetOwner() != &GetService()) ThrowError(Error::InvalidUse);
    const double width = image->GetWidth(), height = image->GetHeight();
    CFormDrawing form(GetService(), {0, 0, width, height});
    const qv_matrix size(width, 0, 0, height, 0, 0);
    form->DrawXObject(stream, &size, nullptr, true);
    return form.Finish();
}

ISmartPtr<IXOForm> CDocProps::CreateFormFromImageFrame(const ISmartPtr<IBitmapDataEx>& first, std::uint32_t frame,
                                                       ImageFilter compression, std::uint32_t quality)
{
    if (!first) ThrowError(Error::InvalidParam);
    ISmartPtr<IBitmapDataEx> bitmap = first;
    while (frame-- > 0) {
        const auto next = QueryInterface<IBitmapDataEx>(bitmap->GetAttachment());
        if (!next || next == bitmap) break;
        bitmap = next;
    }
    return CreateFormFromImage(CreateImageFromBitmap(bitmap, compression, quality));
}

} // namespace QV::PDF
