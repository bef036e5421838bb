// The player that hosts use.
#pragma once

#include "media/ClipStream.h"
#include "system/Timer.h"

namespace QV::Media {

// The session has the state, the position and the volume; without one the getters answer Empty, 0
// or false, and the setters for volume, mute and full screen do nothing. Pause, Stop, Play and
// Seek throw instead.
class CMediaPlayer final : public CRefCounter<IPlayerEx>, private IPlayerStatus, private OS::ITimer {
public:
    ~CMediaPlayer() override;

    std::uint32_t GetKind() const override;
    ISmartPtr<IClipStream> GetClip() const override { return clip_; }
    PlayerState GetState() const override { return session_ ? session_->GetState() : PlayerState::Empty; }
    // In microseconds, as Seek takes it.
    double GetPosition() const override { return session_ ? session_->GetPosition() : 0; }
    double GetVolume() const override { return session_ ? session_->GetVolume() : 0; }
    void SetVolume(double volume) override;
    bool IsMuted() const override { return session_ && session_->IsMuted(); }
    void SetMute(bool mute) override;
    bool IsFullScreen() const override { return session_ && session_->IsFullScreen(); }
    void SetFullScreen(bool full_screen) override;
    bool Open(const ISmartPtr<IClipStream>& clip, bool wait) override;
    bool Play(std::uint32_t tick) override;
    // The pointer returned lives until the call is over, so a listener may close the player during
    // it.
    bool Pause() override { return GetOpenSession()->Pause(); }
    bool Stop() override { return GetOpenSession()->Stop(); }
    void Seek(double position) override;
    // Not owned: whoever sets a sink must take it back with null before the sink goes.
    void SetStatusSink(IPlayerStatus* sink) override { sink_ = sink; }
    ISmartPtr<OS::IMediaSession> GetSession() const override { return session_; }
    void SetSecondStatusSink(IPlayerStatus* sink) override { second_sink_ = sink; }

private:
    bool OnStatus(PlayerState state, std::uint32_t detail) override;
    // Looks to the sinks like the start of playing. Since the state is Playing, OnStatus leaves
    // the timer running.
    void OnTimer() override { OnStatus(PlayerState::Playing, 0); }
    /// Code 0x4008 without a clip. Listeners may let go of the player and its session, so callers hold it.
    ISmartPtr<OS::IMediaSession> GetOpenSession() const;
    void Close();

    ISmartPtr<IClipStream> clip_;
    // Set and cleared together with clip_. After a load that failed it stays, in the state Empty,
    // so that another clip can be opened.
    ISmartPtr<OS::IMediaSession> session_;
    IPlayerStatus* sink_ = nullptr;
    IPlayerStatus* second_sink_ = nullptr;
    // Letting go of it ends the ticks. Null unless Play got a tick and the clip still plays.
    ISmartPtr<IRefObject> timer_;
};

} // namespace QV::Media
