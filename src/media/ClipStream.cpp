/*
 * Opens a clip from the host's data: needs the media library, wraps the stream into a source and
 * refuses one without a usable duration.
 */
#include "media/ClipStream.h"

#include "media/MediaLibrary.h"
#include "platform/Log.h"

namespace QV::Media {

void CMediaClipStream::Open(const ISmartPtr<ISequentialStream>& data)
{
    if (!data) ThrowError(Error::InvalidParam);
    const OS::SMediaModule* library = GetMediaLibrary();
    if (!library) ThrowError(Error::NotImplemented);
    const StreamPtr stream = QueryInterface<IStream>(data);
    const ISmartPtr<CMediaSource> source = CMediaSource::Create(*library, TakeHostStream(stream));
    if (!source) ThrowError(Error::InvalidFormat);
    if (source->GetDuration() < 1) {
        Log::WriteLine(2, "Invalid Media Stream (dur): ", stream->GetSize());
        ThrowError(Error::InvalidFormat);
    }
    // Set last, so that a failed call leaves the clip opened before.
    source_ = source;
}

} // namespace QV::Media
