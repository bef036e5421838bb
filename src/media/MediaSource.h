// A clip's data, and what is known of them.
#pragma once

#include "media/Media.h"
#include "platform/streams/ByteStreams.h"
#include "system/MediaModule.h"

namespace QV::Media {

// Shared by the clip and the session that plays it. The description stays as Create got it; what
// changes later is the choice of tracks and the reader for frames. A session asks for the tracks
// when it loads, so a later choice doesn't reach it.
class CMediaSource final : public CRefCounter<OS::IMediaSource> {
public:
    /// Null, and a line in the log, for what is no clip.
    static ISmartPtr<CMediaSource> Create(const OS::SMediaModule& library, const StreamPtr& stream);

    // The host's own stream, just to be given back; reading goes through data_.
    StreamPtr GetStream() const override { return stream_; }
    double GetDuration() const override { return clip_.duration; }
    std::u16string GetAudioCodecName() const override;
    std::optional<std::u16string> GetAudioStreamName() const override;
    // This and the other numbers of a track throw without one, while the counts and GetAudioStream
    // answer for such clips too.
    std::uint32_t GetAudioBitsPerSample() const override { return GetAudio().bits_per_sample; }
    std::uint32_t GetAudioChannels() const override { return GetAudio().channels; }
    std::uint32_t GetAudioBytesPerSecond() const override { return GetAudio().bytes_per_second; }
    std::uint32_t GetAudioSampleRate() const override { return GetAudio().sample_rate; }
    std::uint32_t GetAudioStreamCount() const override { return std::uint32_t(clip_.audio.size()); }
    // The index alone wouldn't tell, as it is 0 without sound as well.
    std::int32_t GetAudioStream() const override { return clip_.audio.empty() ? -1 : std::int32_t(audio_track_); }
    void SelectAudioStream(std::int32_t track) override;
    std::u16string GetVideoCodecName() const override;
    std::optional<std::u16string> GetVideoStreamName() const override;
    // Rounded down: 2,000,000 bits a second give 1953.
    std::uint32_t GetVideoBitRate() const override { return GetVideo().bits_per_second / 1024; }
    qv_size GetFrameSize() const override { return qv_size(GetVideo().width, GetVideo().height); }
    double GetFrameRate() const override { return GetVideo().frame_rate; }
    std::uint32_t GetVideoStreamCount() const override { return std::uint32_t(clip_.video.size()); }
    std::int32_t GetVideoStream() const override { return clip_.video.empty() ? -1 : std::int32_t(video_track_); }
    void SelectVideoStream(std::int32_t track) override;
    ISmartPtr<Graphics::IBitmapDataEx> GetFrameImage(double time) override;

    /// The same data for another thread.
    StreamPtr CreateView() const { return CreateStreamView(*data_); }
    const OS::SMediaModule& GetLibrary() const { return library_; }

private:
    CMediaSource(const OS::SMediaModule& library, const StreamPtr& stream);
    const OS::SAudioTrack& GetAudio() const;
    const OS::SVideoTrack& GetVideo() const;

    // Not owned, so the module has to outlive the source.
    const OS::SMediaModule& library_;
    StreamPtr stream_;
    /// What the host does with its stream is no matter here.
    StreamPtr data_;
    // An empty list means that the clip has no track of that kind.
    OS::SClipDescription clip_;
    std::uint32_t audio_track_ = 0;
    std::uint32_t video_track_ = 0;
    // The order of these fields matters. It is made from data_, which must be there before it, and
    // the reader below uses it, so that has to be destroyed first.
    CStreamSource pictures_data_;
    // Null before the first frame, after a read that failed, and after a change of the video
    // track.
    std::unique_ptr<OS::IFrameReader> pictures_;
};

} // namespace QV::Media
