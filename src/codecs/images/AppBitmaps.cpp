// Pictures that hosts make of their own pixels and files.
#include "base/Guards.h"
#include "codecs/images/ImageFiles.h"
#include "codecs/images/PictureCache.h"
#include "platform/App.h"

namespace QV {

ISmartPtr<Graphics::IBitmapDataEx> CApp::CreateBitmap(std::uint32_t width, std::uint32_t height,
                                                      Graphics::PixelFormat format,
                                                      const ISmartPtr<ISequentialStream>& rows)
{
    // A sequential stream alone is not enough: the rows must also offer IStream, or the call
    // fails.
    const StreamPtr stream = TakeHostStream(QueryInterface<IStream>(rows));
    if (!stream) ThrowError(Error::InvalidParam);
    return MakeRef<Graphics::CStreamBitmap>(stream, width, height, format);
}

void CApp::ReleasePictures(std::uint64_t bytes_to_keep)
{
    Graphics::CPictureCache::Instance().Shrink(bytes_to_keep);
}

ISmartPtr<Graphics::IBitmapDataEx> CAppFactory::CreateStreamBitmap(std::uint32_t width, std::uint32_t height,
                                                                   Graphics::PixelFormat format, const void* pixels)
{
    // The size is cast to 32 bits for Write below, so a larger one would be cut short.
    constexpr std::uint64_t largest = 0xFFFFFFFF;
    const std::uint64_t size = MultiplySizes(Graphics::GetStride(width, format), height);
    // The caller's pixels must hold `height` rows of GetStride bytes each, as that much is read
    // from them. Indexed formats are refused, since no palette comes with the pixels.
    if (!pixels || size == 0 || size > largest || Graphics::IsIndexed(format)) ThrowError(Error::InvalidParam);
    const StreamPtr rows = Graphics::CreatePixelStream();
    rows->Write(pixels, std::uint32_t(size));
    auto bitmap = MakeRef<Graphics::CStreamBitmap>(rows, width, height, format);
    const std::uint32_t bits = Graphics::GetBitsPerChannel(format);
    // One palette entry for each grey level: 16 with 4 bits.
    if (Graphics::IsGrey(format)) bitmap->SetPalette(Graphics::PixelGrey8, 1u << bits, nullptr);
    return bitmap;
}

ISmartPtr<Graphics::IBitmapDataEx> CAppFactory::CreateWICObject(const StreamPtr& file)
{
    return Graphics::DecodeImage(TakeHostStream(file));
}

ISmartPtr<Graphics::IBitmapDataEx> CAppFactory::CreateWICObjectEx(Graphics::IBitmapDataEx& picture)
{
    const std::uint32_t width = picture.GetWidth(), height = picture.GetHeight();
    const StreamPtr rows = Graphics::CreatePixelStream();
    // One buffer serves for all rows, which go into the stream from the top down without gaps. The
    // copy is BGRA whatever the format of `picture`, and apart from the pixels only the resolution
    // is handed on.
    std::vector<std::uint8_t> row(Graphics::GetStride(width, Graphics::PixelBGRA32));
    for (std::uint32_t y = 0; y < height; ++y) {
        picture.ReadBGRA(0, y, width, 1, row);
        rows->Write(row.data(), std::uint32_t(row.size()));
    }
    auto copy = MakeRef<Graphics::CStreamBitmap>(rows, width, height, Graphics::PixelBGRA32);
    copy->SetResolutionFrom(picture.GetResolution());
    return copy;
}

} // namespace QV
