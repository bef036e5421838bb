/*
 * Gives each clip that a host opens a session of its own, and passes the host's calls on to it.
 * Open checks the clip, carries the video's place over from the old session, drops that one and
 * loads the new one. What happens comes back through OnStatus, which tells the sinks. A timer that
 * Play may start uses the same way to report again and again while the clip plays.
 */
#include "media/MediaPlayer.h"

#include "media/MediaSession.h"
#include "platform/Kinds.h"
#include "platform/Log.h"

#include <algorithm>

namespace QV::Media {

CMediaPlayer::~CMediaPlayer()
{
    Close();
}

std::uint32_t CMediaPlayer::GetKind() const
{
    return KindPlayer;
}

void CMediaPlayer::Close()
{
    // Others may hold the session longer than the player does, and it has a bare pointer to its
    // listener, so that is taken back before the session is let go.
    timer_ = nullptr;
    if (session_) session_->SetStatusListener(nullptr);
    session_ = nullptr;
    clip_ = nullptr;
}

ISmartPtr<OS::IMediaSession> CMediaPlayer::GetOpenSession() const
{
    if (!session_) ThrowError(Error::InvalidUse);
    return session_;
}

bool CMediaPlayer::Open(const ISmartPtr<IClipStream>& clip, bool wait)
{
    if (!clip) {
        if (session_) Log::WriteLine(5, "Reset media player");
        Close();
        return true;
    }
    // A loading, playing or paused clip has to be stopped first; null was accepted above in any
    // state. The checks from here to the error for an empty clip come before Close, so a refused
    // clip leaves the old one open.
    if (GetState() != PlayerState::Empty && GetState() != PlayerState::Stopped) ThrowError(Error::InvalidUse);
    const auto* opened = dynamic_cast<const CMediaClipStream*>(clip.Get());
    const ISmartPtr<CMediaSource> source = opened ? opened->GetSource() : nullptr;
    if (!source) {
        Log::WriteLine(2, "Can't open empty media clip");
        ThrowError(Error::InvalidParam);
    }
    const ISmartPtr<OS::IMediaSession> session = MakeRef<CMediaSession>();
    // Has to come before Close, which lets go of the old session. For a first clip there is none,
    // and null changes nothing.
    session->CopyVideoPlacement(session_.Get());
    Close();
    session_ = session;
    clip_ = clip;
    // SyncLoad reports Loading at once, so the listener must be set by now. The local pointer
    // keeps the session alive if a sink closes the player meanwhile.
    session->SetStatusListener(this);
    return session->SyncLoad(source, wait);
}

bool CMediaPlayer::Play(std::uint32_t tick)
{
    const ISmartPtr<CMediaPlayer> hold(this);
    const ISmartPtr<OS::IMediaSession> session = GetOpenSession();
    // Whoever was told may have closed it.
    const bool plays = session->Play() && session_ == session;
    // A tick of 0 means no repeated reports.
    if (plays && tick) timer_ = OS::CreateTimer(this, tick);
    return plays;
}

void CMediaPlayer::Seek(double position)
{
    const ISmartPtr<OS::IMediaSession> session = GetOpenSession();
    // The clip counts in milliseconds, the session in microseconds: 90,000 becomes 90,000,000.
    // Positions behind the end become the end; negative ones and NaN become 0.
    const double end = clip_->GetDuration() * 1000;
    session->SetPosition(position > 0 ? std::min(position, end) : 0);
}

void CMediaPlayer::SetVolume(double volume)
{
    if (session_) session_->SetVolume(volume);
}

void CMediaPlayer::SetMute(bool mute)
{
    if (session_) session_->SetMute(mute);
}

void CMediaPlayer::SetFullScreen(bool full_screen)
{
    if (session_) session_->SetFullScreen(full_screen);
}

bool CMediaPlayer::OnStatus(PlayerState state, std::uint32_t detail)
{
    // Whoever is told may let go of the player.
    const ISmartPtr<CMediaPlayer> hold(this);
    // Before they are told: they may play it again.
    if (state != PlayerState::Playing) timer_ = nullptr;
    if (second_sink_) second_sink_->OnStatus(state, detail);
    if (sink_) sink_->OnStatus(state, detail);
    return true;
}

} // namespace QV::Media
