// Plays one clip, with its video in a window of the host's.
#pragma once

#include "media/MediaSource.h"

namespace QV::Media {

class CMediaSession final : public CRefCounter<OS::IMediaSession>, private OS::IPlaybackListener {
public:
    OS::IMediaSource* GetSource() const override { return source_.Get(); }
    double GetPosition() const override;
    double GetVolume() const override;
    void SetVolume(double volume) override;
    bool IsMuted() const override { return playback_ && playback_->IsMuted(); }
    void SetMute(bool mute) override;
    bool IsFullScreen() const override { return is_full_screen_; }
    void SetFullScreen(bool full_screen) override;
    PlayerState GetState() const override { return state_; }
    bool SyncLoad(const ISmartPtr<OS::IMediaSource>& source, bool wait) override;
    bool Play() override;
    bool Pause() override;
    bool Stop() override;
    bool SetPosition(double position) override;
    bool HasVideo() const override { return playback_ && source_->GetVideoStreamCount() > 0; }
    void SetVideoRect(const qv_rect& rect) override;
    void SetVideoWindow(std::uintptr_t parent) override;
    /// The window system keeps the picture, and repaints it by itself.
    void RepaintVideo() override {}
    void SetStatusListener(IPlayerStatus* listener) override { listener_ = listener; }
    void CopyVideoPlacement(const IMediaSession* other) override;

private:
    // Called from GLib's main context.
    void OnPrepared() override;
    void OnEnd() override;
    void OnFailure() override;

    void Tell(PlayerState state);
    /// After a failure: false, so that it can be what the caller answers.
    bool Break();
    void Rewind();
    void PlaceVideo();

    ISmartPtr<CMediaSource> source_;
    std::unique_ptr<CStreamSource> data_;
    std::unique_ptr<OS::IPlayback> playback_;
    IPlayerStatus* listener_ = nullptr;
    PlayerState state_ = PlayerState::Empty;
    /// While it doesn't play.
    double position_ = 0;
    OS::SVideoPlace place_;
    bool is_full_screen_ = false;
};

} // namespace QV::Media
