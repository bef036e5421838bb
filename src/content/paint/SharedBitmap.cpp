/*
 * Holds one picture either as a bitmap or as the encoded stream it came in, and decodes the stream
 * when the bitmap is asked for. Decoded pictures go to the shared picture cache under a number
 * that changes with each new picture. All ways to set a picture end in `Take`, after `CheckSize`
 * has made sure that a replacement has the size of the picture before it.
 */
#include "content/paint/SharedBitmap.h"

#include "codecs/filters/DCTFilter.h"
#include "codecs/filters/JPXFilter.h"
#include "codecs/images/ImageFiles.h"
#include "codecs/images/PictureCache.h"
#include "content/RichContent.h"

namespace QV::Content {

using Graphics::CPictureCache;
using Graphics::IBitmapData;

CSharedBitmap::~CSharedBitmap()
{
    // Only encoded pictures put anything into the cache. The number is zero until a first picture
    // is set.
    if (id_ && encoded_) CPictureCache::Instance().Forget(id_);
}

void CSharedBitmap::CheckSize(std::uint32_t width, std::uint32_t height) const
{
    // Any size but an empty one will do for the first picture. After one of 100 by 50, another of
    // 50 by 100 is refused.
    if (!width || !height || (id_ && (width != width_ || height != height_))) ThrowError(Error::InvalidUse);
}

void CSharedBitmap::Take(ISmartPtr<IBitmapData> bitmap, StreamPtr encoded, std::uint32_t width, std::uint32_t height)
{
    // Has to run while the number and the stream are still those of the old picture.
    if (id_ && encoded_) CPictureCache::Instance().Forget(id_);
    bitmap_ = std::move(bitmap);
    encoded_ = std::move(encoded);
    width_ = width;
    height_ = height;
    id_ = CPictureCache::GetNextNumber();
    is_broken_ = false;
}

void CSharedBitmap::SetBitmap(const ISmartPtr<IBitmapData>& bitmap)
{
    if (!bitmap) ThrowError(Error::InvalidParam);
    CheckSize(bitmap->GetWidth(), bitmap->GetHeight());
    Take(bitmap, nullptr, bitmap->GetWidth(), bitmap->GetHeight());
}

/// Of a JPEG or JPEG 2000 picture; nothing for others.
static std::optional<std::pair<std::uint32_t, std::uint32_t>> ReadEncodedSize(const StreamPtr& stream)
{
    // Each reader moves the stream, so it goes back to the start before each attempt.
    stream->Rewind();
    if (const auto jpeg = Encoders::ReadJpegHeader(stream)) return std::pair(jpeg->width, jpeg->height);
    stream->Rewind();
    if (const auto jpx = Encoders::GetJpxInfo(stream)) return std::pair(jpx->width, jpx->height);
    return {};
}

/// Whoever opens a PDF shows its pictures as they are stored, and looks for what is transparent in a mask beside them.
static bool ShowsAsStored(const StreamPtr& stream)
{
    stream->Rewind();
    if (const auto jpx = Encoders::GetJpxInfo(stream); jpx && jpx->alpha) return false;
    const std::optional<Imaging::PictureHeader> header = Graphics::GetImageInfo(stream);
    // Orientation 1 is upright. A picture that has to be turned first can't be shown as stored, so
    // `Load` decodes it.
    return !header || header->orientation == 1;
}

void CSharedBitmap::SetEncodedStream(const StreamPtr& host_stream)
{
    const StreamPtr stream = TakeHostStream(host_stream);
    if (!stream) ThrowError(Error::InvalidParam);
    const auto size = ReadEncodedSize(stream);
    if (!size) ThrowError(Error::InvalidFormat);
    CheckSize(size->first, size->second);
    Take(nullptr, stream, size->first, size->second);
}

ISmartPtr<IBitmapData> CSharedBitmap::GetBitmap()
{
    // Null if there is no picture or if decoding has failed before; a broken stream isn't tried
    // again until `Take` sets a new one.
    if (bitmap_ || !encoded_ || is_broken_) return bitmap_;
    CPictureCache& cache = CPictureCache::Instance();
    if (auto known = cache.FindAs<IBitmapData>({id_})) return known;
    try {
        encoded_->Rewind();
        const ISmartPtr<Graphics::IBitmapDataEx> decoded = Graphics::DecodeImage(encoded_, nullptr, true);
        // The cache is told the size in bytes: a stride of 400 with 50 rows counts as 20000.
        cache.Store({id_}, decoded,
                    Graphics::GetStride(decoded->GetWidth(), decoded->GetPixelFormat()) * decoded->GetHeight());
        return decoded;
    } catch (const CException& error) {
        // Lack of memory says nothing about the picture, so it isn't marked as broken and a later
        // call may succeed.
        if (error.GetCode() == Error::OutOfMemory) throw;
        is_broken_ = true;
        return nullptr;
    }
}

// More lenient than `SetEncodedStream`: without a stream, or with a format that can't be decoded,
// it returns and leaves the picture as it was. Other errors, and a size that doesn't match, still
// reach the caller.
void CSharedBitmap::Load(const StreamPtr& host_stream, COutputBudget* pixels)
{
    const StreamPtr stream = TakeHostStream(host_stream);
    if (!stream) return;
    if (const auto size = ReadEncodedSize(stream); size && ShowsAsStored(stream)) {
        CheckSize(size->first, size->second);
        return Take(nullptr, stream, size->first, size->second);
    }
    ISmartPtr<IBitmapData> bitmap;
    try {
        stream->Rewind();
        bitmap = Graphics::DecodeImage(stream, nullptr, false, pixels);
    } catch (const CException& error) {
        if (error.GetCode() != Error::InvalidFormat) throw;
        return;
    }
    SetBitmap(bitmap);
}

ISmartPtr<ISharedBitmap> CRichContent::CreateSharedBitmap()
{
    return MakeRef<CSharedBitmap>();
}

} // namespace QV::Content
