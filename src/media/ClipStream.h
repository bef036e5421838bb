// The host's handle on a clip.
#pragma once

#include "media/MediaSource.h"

namespace QV::Media {

// Passes the host's calls on to a CMediaSource, which Open creates. Before a successful Open the
// getters and selectors throw, as they go through Get; GetStream and GetSource give null instead.
// Opening again replaces the source, and the tracks selected on the old one go with it.
class CMediaClipStream final : public CRefCounter<IClipStream> {
public:
    StreamPtr GetStream() const override { return source_ ? source_->GetStream() : nullptr; }
    void Open(const ISmartPtr<ISequentialStream>& data) override;
    // The source counts in milliseconds, the host in seconds: 2500 becomes 2.5. GetFrameImage
    // converts the other way, so both must change together.
    double GetDuration() const override { return Get().GetDuration() / 1000; }
    ISmartPtr<Graphics::IBitmapDataEx> GetFrameImage(double time) override { return Get().GetFrameImage(time * 1000); }
    std::u16string GetAudioCodecName() const override { return Get().GetAudioCodecName(); }
    std::optional<std::u16string> GetAudioStreamName() const override { return Get().GetAudioStreamName(); }
    std::uint32_t GetAudioBitsPerSample() const override { return Get().GetAudioBitsPerSample(); }
    std::uint32_t GetAudioChannels() const override { return Get().GetAudioChannels(); }
    std::uint32_t GetAudioBytesPerSecond() const override { return Get().GetAudioBytesPerSecond(); }
    std::uint32_t GetAudioSampleRate() const override { return Get().GetAudioSampleRate(); }
    std::uint32_t GetAudioStreamCount() const override { return Get().GetAudioStreamCount(); }
    std::int32_t GetAudioStream() const override { return Get().GetAudioStream(); }
    void SelectAudioStream(std::int32_t track) override { Get().SelectAudioStream(track); }
    std::u16string GetVideoCodecName() const override { return Get().GetVideoCodecName(); }
    std::optional<std::u16string> GetVideoStreamName() const override { return Get().GetVideoStreamName(); }
    std::uint32_t GetVideoBitRate() const override { return Get().GetVideoBitRate(); }
    qv_size GetFrameSize() const override { return Get().GetFrameSize(); }
    double GetFrameRate() const override { return Get().GetFrameRate(); }
    std::uint32_t GetVideoStreamCount() const override { return Get().GetVideoStreamCount(); }
    std::int32_t GetVideoStream() const override { return Get().GetVideoStream(); }
    void SelectVideoStream(std::int32_t track) override { Get().SelectVideoStream(track); }

    /// Null before it was opened.
    const ISmartPtr<CMediaSource>& GetSource() const { return source_; }

private:
    // Const, yet gives a source that can be changed: the const getters and the selectors share
    // this one check.
    CMediaSource& Get() const
    {
        if (!source_) ThrowError(Error::InvalidUse);
        return *source_.Get();
    }

    // Null until Open succeeds; replaced as a whole and not reset by a failed call.
    ISmartPtr<CMediaSource> source_;
};

} // namespace QV::Media
