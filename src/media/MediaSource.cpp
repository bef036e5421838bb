/*
 * Has the media module describe a stream, and answers questions about the clip from that
 * description. Create gives out a source only if the description succeeded. The chosen tracks are
 * indexes into its lists, and frames are read by a reader that is opened when first needed and
 * kept for the next call.
 */
#include "media/MediaSource.h"

#include "base/Unicode.h"
#include "platform/App.h"
#include "platform/Log.h"
#include "platform/streams/SharedBytes.h"

namespace QV::Media {

ISmartPtr<CMediaSource> CMediaSource::Create(const OS::SMediaModule& library, const StreamPtr& stream)
{
    if (!stream) return nullptr;
    ISmartPtr<CMediaSource> source;
    // MakeRef can't reach the private constructor.
    source.Attach(new CMediaSource(library, stream));
    CStreamSource data(source->CreateView());
    // Writes straight into the new source; when it fails, that goes with whatever was filled in.
    if (!library.describe(data, source->clip_)) {
        Log::WriteLine(2, "Invalid media stream: ", stream->GetSize());
        return nullptr;
    }
    Log::WriteLine(4, "Load media stream: ", source->GetDuration(), ", audio: ", source->GetAudioStreamCount(),
                   ", video: ", source->GetVideoStreamCount());
    return source;
}

CMediaSource::CMediaSource(const OS::SMediaModule& library, const StreamPtr& stream)
    : library_(library),
      stream_(stream),
      data_(ShareStream(CreateStreamView(*stream))),
      pictures_data_(CreateView())
{}

const OS::SAudioTrack& CMediaSource::GetAudio() const
{
    // This check is what makes the numeric getters throw for a clip without sound. The index needs
    // none: it starts at 0, and SelectAudioStream takes only tracks that exist.
    if (clip_.audio.empty()) ThrowError(Error::InvalidUse);
    return clip_.audio[audio_track_];
}

const OS::SVideoTrack& CMediaSource::GetVideo() const
{
    if (clip_.video.empty()) ThrowError(Error::InvalidUse);
    return clip_.video[video_track_];
}

static std::optional<std::u16string> GetOptional(const std::string& text)
{
    // An empty text means that the clip names no language.
    return text.empty() ? std::nullopt : std::optional(FromUtf8(text));
}

std::u16string CMediaSource::GetAudioCodecName() const
{
    // Looks for itself, since GetAudio would throw where an empty name is wanted.
    return clip_.audio.empty() ? u"" : FromUtf8(GetAudio().format);
}

std::optional<std::u16string> CMediaSource::GetAudioStreamName() const
{
    return clip_.audio.empty() ? std::nullopt : GetOptional(GetAudio().language);
}

std::u16string CMediaSource::GetVideoCodecName() const
{
    return clip_.video.empty() ? u"" : FromUtf8(GetVideo().format);
}

std::optional<std::u16string> CMediaSource::GetVideoStreamName() const
{
    return clip_.video.empty() ? std::nullopt : GetOptional(GetVideo().language);
}

void CMediaSource::SelectAudioStream(std::int32_t track)
{
    // One comparison catches both sides: -1 becomes 4,294,967,295, which is behind the end of the
    // list.
    if (std::uint32_t(track) >= clip_.audio.size()) ThrowError(Error::OutOfRange);
    audio_track_ = std::uint32_t(track);
}

void CMediaSource::SelectVideoStream(std::int32_t track)
{
    if (std::uint32_t(track) >= clip_.video.size()) ThrowError(Error::OutOfRange);
    // An open reader belongs to the track it was opened for, so another track needs a new one.
    // Choosing the same track again keeps it.
    if (std::exchange(video_track_, std::uint32_t(track)) != std::uint32_t(track)) pictures_ = nullptr;
}

ISmartPtr<Graphics::IBitmapDataEx> CMediaSource::GetFrameImage(double time)
{
    if (clip_.video.empty()) return nullptr;
    // Opened for the first frame, or anew after a failure or a change of track.
    if (!pictures_) pictures_ = library_.read_frames(pictures_data_, video_track_);
    OS::SVideoFrame frame;
    // A time behind the end comes here too and gives null; the next call starts with a new reader.
    if (!pictures_ || !pictures_->Read(time, frame)) {
        // Behind broken data it doesn't go on.
        pictures_ = nullptr;
        return nullptr;
    }
    return CApp::Instance().GetFactory().CreateStreamBitmap(frame.width, frame.height, Graphics::PixelRGB24,
                                                            frame.pixels.data());
}

} // namespace QV::Media
