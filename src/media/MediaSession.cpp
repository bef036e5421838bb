/*
 * Plays one clip with the media module and keeps the state that the host sees. SyncLoad makes the
 * playback; the module then reports through OnPrepared, OnEnd and OnFailure, while the host's
 * calls come in directly. Both ways end in Tell, which reaches the listener. A listener may call
 * the session again from there, so state and position are brought up to date before Tell, and
 * Play, Pause and Stop look at the state anew after it.
 */
#include "media/MediaSession.h"

#include "base/Numbers.h"
#include "platform/Log.h"

namespace QV::Media {

void CMediaSession::Tell(PlayerState state)
{
    state_ = state;
    if (listener_) listener_->OnStatus(state, 0);
}

// Loading

bool CMediaSession::SyncLoad(const ISmartPtr<OS::IMediaSource>& source, bool wait)
{
    const ISmartPtr<CMediaSource> clip = QueryInterface<CMediaSource>(source);
    // The old playback reads from data_, so it has to go before data_ is replaced below.
    playback_ = nullptr;
    position_ = 0;
    Tell(PlayerState::Loading);
    if (clip) {
        data_ = std::make_unique<CStreamSource>(clip->CreateView());
        // A clip without sound or video gives -1 for that track, which becomes 0 here.
        playback_ = clip->GetLibrary().play(*data_, std::uint32_t(std::max(clip->GetAudioStream(), 0)),
                                            std::uint32_t(std::max(clip->GetVideoStream(), 0)), *this);
    }
    // With wait, the clip must also manage to pause, which shows that it can be played.
    if (!playback_ || (wait && !playback_->Pause())) {
        // The source counts in microseconds; the log gets milliseconds.
        Log::WriteLine(2, "Can't open media clip: ", clip ? clip->GetDuration() / 1000 : 0.0, "ms");
        playback_ = nullptr;
        Tell(PlayerState::Empty);
        return false;
    }
    // From here on a playback comes with a source, which HasVideo and GetVolume rely on.
    source_ = clip;
    // Window, rectangle and full screen may have been set before there was a playback.
    PlaceVideo();
    // Without wait the state stays Loading until OnPrepared is called.
    if (wait) Tell(PlayerState::Stopped);
    return true;
}

/// The host's listener may throw, and GLib passes nothing on.
template<class Action>
static void Run(CMediaSession& session, Action action)
{
    // The listener may let go of the last pointer to the session during the action.
    const ISmartPtr<CMediaSession> hold(&session);
    try {
        action();
    } catch (const std::exception& error) {
        Log::WriteLine(2, "Media session fails ", error.what());
    }
}

void CMediaSession::OnPrepared()
{
    // Does nothing when SyncLoad or SetPosition has already told that the clip is ready.
    if (state_ == PlayerState::Loading) Run(*this, [this] { Tell(PlayerState::Stopped); });
}

void CMediaSession::OnEnd()
{
    if (state_ != PlayerState::Playing) return;
    Run(*this, [this] {
        // Rewinds before telling, so a listener can play the clip again at once, from the
        // beginning.
        Rewind();
        Tell(PlayerState::Stopped);
    });
}

void CMediaSession::OnFailure()
{
    Run(*this, [this] { Break(); });
}

// Playing

bool CMediaSession::Break()
{
    Log::WriteLine(2, "Media clip is broken");
    // A clip that was ready once is reset and can be tried again, as Stopped. One that fails while
    // loading loses its playback and becomes Empty.
    const bool was_ready = state_ != PlayerState::Loading;
    if (was_ready)
        playback_->Reset();
    else
        playback_ = nullptr;
    position_ = 0;
    Tell(was_ready ? PlayerState::Stopped : PlayerState::Empty);
    return false;
}

void CMediaSession::Rewind()
{
    // Seeks only if pausing worked; if either fails, the playback is reset instead.
    if (!playback_->Pause() || !playback_->Seek(0)) playback_->Reset();
    position_ = 0;
}

bool CMediaSession::Play()
{
    if (state_ != PlayerState::Stopped && state_ != PlayerState::Paused) return false;
    if (!playback_->Play()) return Break();
    Tell(PlayerState::Playing);
    // The listener may have paused or stopped it already; then the answer is false.
    return state_ == PlayerState::Playing;
}

bool CMediaSession::Pause()
{
    // Pausing twice is no error: the second call answers true. Other states can't be paused.
    if (state_ != PlayerState::Playing) return state_ == PlayerState::Paused;
    if (!playback_->Pause()) return Break();
    // Has to be noted before the state changes, because GetPosition reads this value as soon as
    // the clip no longer plays.
    position_ = playback_->GetPosition();
    Tell(PlayerState::Paused);
    return state_ == PlayerState::Paused;
}

bool CMediaSession::Stop()
{
    if (state_ != PlayerState::Playing && state_ != PlayerState::Paused) return state_ == PlayerState::Stopped;
    Rewind();
    Tell(PlayerState::Stopped);
    return state_ == PlayerState::Stopped;
}

bool CMediaSession::SetPosition(double position)
{
    if (!playback_) return false;
    if (!playback_->Seek(position)) return Break();
    position_ = position;
    // That has waited until the clip was ready.
    OnPrepared();
    return true;
}

double CMediaSession::GetPosition() const
{
    return state_ == PlayerState::Playing ? playback_->GetPosition() : position_;
}

double CMediaSession::GetVolume() const
{
    return playback_ && source_->GetAudioStreamCount() > 0 ? playback_->GetVolume() : 0;
}

void CMediaSession::SetVolume(double volume)
{
    if (playback_) playback_->SetVolume(volume);
}

void CMediaSession::SetMute(bool mute)
{
    if (playback_) playback_->SetMute(mute);
}

// The window

void CMediaSession::PlaceVideo()
{
    // Without video the place is just kept in the fields.
    if (HasVideo()) playback_->Place(place_, is_full_screen_);
}

void CMediaSession::SetFullScreen(bool full_screen)
{
    if (std::exchange(is_full_screen_, full_screen) != full_screen) PlaceVideo();
}

void CMediaSession::SetVideoRect(const qv_rect& rect)
{
    const auto to_pixel = [](double value) {
        // No page is larger, whatever the zoom, and differences stay in range.
        constexpr std::int32_t last = 1'000'000'000;
        // The limit leaves room for the widths below: from -1,000,000,000 to 1,000,000,000 is
        // 2,000,000,000, which still fits 32 bits.
        return std::clamp(ClampTo<std::int32_t>(std::trunc(value + 0.5)), -last, last);
    };
    place_.left = to_pixel(rect.x);
    place_.top = to_pixel(rect.y);
    // Edges are rounded, not sizes, so rectangles that share an edge meet without a gap. From 10.4
    // to 30.6 gives 10 and 31, a width of 21, though 20.2 alone would round to 20.
    place_.width = to_pixel(rect.GetMaxX()) - place_.left;
    place_.height = to_pixel(rect.GetMaxY()) - place_.top;
    PlaceVideo();
}

void CMediaSession::SetVideoWindow(std::uintptr_t parent)
{
    place_.parent = parent;
    PlaceVideo();
    // A clip whose window is taken away doesn't play on.
    if (!parent) Stop();
}

void CMediaSession::CopyVideoPlacement(const IMediaSession* other)
{
    const auto* session = dynamic_cast<const CMediaSession*>(other);
    // Null is allowed and changes nothing; a session of another class has no place that could be
    // read.
    if (other && !session) ThrowError(Error::InvalidParam);
    if (session) place_ = session->place_;
}

} // namespace QV::Media
