// What the module for media offers: films and sounds are described, played and recorded. Times are in microseconds, texts
// in UTF-8.
//
// Clips are read on other threads, and whatever uses one must go before its source does. All else happens on the host's
// thread; listeners are called from GLib's main context, as timers are, and must not throw.
#pragma once

#include "system/ByteStream.h"

#include <memory>
#include <string>
#include <vector>

namespace QV::OS {

/// What a clip doesn't tell is 0 or empty.
struct SAudioTrack {
    /// "AAC", "MP3", "PCM" …
    std::string format;
    std::string language;
    std::uint32_t bits_per_sample = 0;
    std::uint32_t channels = 0;
    std::uint32_t bytes_per_second = 0;
    /// Of one channel.
    std::uint32_t sample_rate = 0;
};

struct SVideoTrack {
    /// "H264", "WMV3" …
    std::string format;
    std::string language;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    double frame_rate = 0;
    std::uint32_t bits_per_second = 0;
};

struct SClipDescription {
    double duration = 0;
    std::vector<SAudioTrack> audio;
    std::vector<SVideoTrack> video;
};

struct SVideoFrame {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    /// Red, green and blue, row by row without gaps.
    std::vector<std::uint8_t> pixels;
};

/// Single pictures of a clip.
class IFrameReader {
public:
    virtual ~IFrameReader() = default;
    /// False behind the end, and for what can't be decoded.
    virtual bool Read(double time, SVideoFrame& frame) = 0;
};

/// What nobody waits for. The playback may be deleted in each call.
class IPlaybackListener {
public:
    virtual void OnPrepared() = 0;
    virtual void OnEnd() = 0;
    virtual void OnFailure() = 0;

protected:
    ~IPlaybackListener() = default;
};

struct SVideoPlace {
    /// The number by which the window system knows it; 0 for none.
    std::uintptr_t parent = 0;
    std::int32_t left = 0;
    std::int32_t top = 0;
    std::int32_t width = 0;
    std::int32_t height = 0;
};

/// One clip at play. It starts to load when it is made.
class IPlayback {
public:
    virtual ~IPlayback() = default;
    // These answer whether it has worked, for which they wait up to five seconds.

    /// Ready to play, or paused.
    virtual bool Pause() = 0;
    virtual bool Play() = 0;
    virtual bool Seek(double time) = 0;
    /// After a failure; it can be played anew from the start.
    virtual void Reset() = 0;

    virtual double GetPosition() const = 0;
    /// 0 to 1.
    virtual double GetVolume() const = 0;
    virtual void SetVolume(double volume) = 0;
    virtual bool IsMuted() const = 0;
    virtual void SetMute(bool mute) = 0;
    /// Without a place pictures are dropped. The window of the parent may go at any time.
    virtual void Place(const SVideoPlace& place, bool full_screen) = 0;
};

struct SCaptureDevice {
    std::string name;
    /// The same as long as the device is there.
    std::string id;
    bool is_video = false;
};

enum class RecordedVideo { None, H264, WMV };
enum class RecordedAudio { None, AAC, MP3, WMA };

struct SRecordingOrder {
    /// Identifiers; empty without a format.
    std::string video_device;
    std::string audio_device;
    RecordedVideo video = RecordedVideo::None;
    RecordedAudio audio = RecordedAudio::None;
    /// It is there, and may be deleted once the recording has begun.
    std::string file;
};

enum class RecordingState { Running, Paused, /** The file is whole. */ Complete, Failed };

/// Devices and file are free when it goes.
class IRecording {
public:
    virtual ~IRecording() = default;
    /// A device that goes completes the recording.
    virtual RecordingState GetState() const = 0;
    /// Without pauses.
    virtual double GetDuration() const = 0;
    virtual bool Pause(bool pause) = 0;
    virtual void Stop() = 0;
};

struct SMediaModule {
    static constexpr const char* Name = "media";
    static constexpr std::uint32_t Version = 1;

    std::uint32_t version;
    /// False for what is no clip. Opens nothing that the clip may name, here and below.
    bool (*describe)(IByteSource& clip, SClipDescription& description);
    /// The number of a track counts from 0 among those of its kind.
    std::unique_ptr<IFrameReader> (*read_frames)(IByteSource& clip, std::uint32_t video_track);
    std::unique_ptr<IPlayback> (*play)(IByteSource& clip, std::uint32_t audio_track, std::uint32_t video_track,
                                       IPlaybackListener& listener);
    /// Microphones first.
    std::vector<SCaptureDevice> (*list_devices)();
    /// Null when it can't begin: a device is gone or busy, or an encoder isn't installed.
    std::unique_ptr<IRecording> (*record)(const SRecordingOrder& order);
};

} // namespace QV::OS
