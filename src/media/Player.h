// Playing sound and video. Times are in microseconds.
#pragma once

#include "base/Geometry.h"
#include "base/RefObject.h"

namespace QV::OS {
class IMediaSession;
class IMediaSource;
} // namespace QV::OS

namespace QV::Media {

class IClipStream;

/// Hosts store these numbers.
enum class PlayerState : std::uint32_t { Empty = 0, Loading = 1, Stopped = 2, Paused = 3, Playing = 4 };

/// Told of each change, always on the host's thread.
class IPlayerStatus {
public:
    /// With a tick, `Playing` comes again at each. The detail is 0; nobody reads the answer.
    virtual bool OnStatus(PlayerState state, std::uint32_t detail) = 0;

protected:
    ~IPlayerStatus() = default;
};

/// Plays one clip at a time. Playing, pausing, stopping and seeking raise 0x4008 without a clip.
class IPlayerEx : public IRefObject {
public:
    /// Null when none is open.
    virtual ISmartPtr<IClipStream> GetClip() const = 0;
    virtual PlayerState GetState() const = 0;
    virtual double GetPosition() const = 0;
    /// 0 to 1.
    virtual double GetVolume() const = 0;
    virtual void SetVolume(double volume) = 0;
    virtual bool IsMuted() const = 0;
    virtual void SetMute(bool mute) = 0;
    virtual bool IsFullScreen() const = 0;
    virtual void SetFullScreen(bool full_screen) = 0;
    /// Null closes the clip, at any time; another one can be opened while the player is stopped or empty, else 0x4008.
    /// With `wait` it is ready to play afterwards; false when it can't be played. Code 0x4007 for a clip that has no
    /// data yet, 0x4006 when this machine plays nothing.
    virtual bool Open(const ISmartPtr<IClipStream>& clip, bool wait) = 0;
    /// Tells its listeners every `tick` milliseconds; never with 0. False when it doesn't play.
    virtual bool Play(std::uint32_t tick) = 0;
    virtual bool Pause() = 0;
    virtual bool Stop() = 0;
    /// Stays within the clip.
    virtual void Seek(double position) = 0;
    /// The host's listener, who must take itself away before it goes; null for none.
    virtual void SetStatusSink(IPlayerStatus* sink) = 0;
    /// Where its video is shown; null without a clip. Each clip gets a new one, in the same place.
    virtual ISmartPtr<OS::IMediaSession> GetSession() const = 0;
    /// Told before the host's.
    virtual void SetSecondStatusSink(IPlayerStatus* sink) = 0;
};

} // namespace QV::Media

namespace QV::OS {

/// Plays one source, and shows its video in a window. Players make it.
class IMediaSession : public IRefObject {
public:
    /// Null until one was loaded.
    virtual IMediaSource* GetSource() const = 0;
    virtual double GetPosition() const = 0;
    /// 0 to 1; 0 without sound.
    virtual double GetVolume() const = 0;
    virtual void SetVolume(double volume) = 0;
    virtual bool IsMuted() const = 0;
    virtual void SetMute(bool mute) = 0;
    virtual bool IsFullScreen() const = 0;
    /// The video covers the screen, or goes back into its rectangle. Keys still reach the host.
    virtual void SetFullScreen(bool full_screen) = 0;
    virtual Media::PlayerState GetState() const = 0;
    /// With `wait` it takes up to 5 seconds and answers whether the source can be played; else a listener learns that.
    virtual bool SyncLoad(const ISmartPtr<IMediaSource>& source, bool wait) = 0;
    /// These answer whether the state is the one asked for.
    virtual bool Play() = 0;
    virtual bool Pause() = 0;
    /// Goes back to the start.
    virtual bool Stop() = 0;
    /// False without a source. While it doesn't play, the next `Play` starts there.
    virtual bool SetPosition(double position) = 0;
    virtual bool HasVideo() const = 0;
    /// Where the video stands in its parent, in pixels from the top left.
    virtual void SetVideoRect(const qv_rect& rect) = 0;
    /// The X11 window that gets the video as a child, which selects no events: clicks go to the parent. 0 stops playing
    /// and closes it. The parent may be destroyed at any time.
    virtual void SetVideoWindow(std::uintptr_t parent) = 0;
    virtual void RepaintVideo() = 0;
    /// Null for none. The listener must take itself away before it goes.
    virtual void SetStatusListener(Media::IPlayerStatus* listener) = 0;
    /// Takes over the window and the rectangle of another session.
    virtual void CopyVideoPlacement(const IMediaSession* other) = 0;
};

} // namespace QV::OS
