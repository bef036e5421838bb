// Sound and video for hosts: clips, and recording with cameras and microphones. For players see `Player.h`.
#pragma once

#include "media/Player.h"
#include "platform/graphics/BitmapData.h"

#include <optional>
#include <string>
#include <string_view>

namespace QV::Media {

/// What can be heard and seen in a clip. One track of each kind is chosen, the first one at the beginning; players play
/// what was chosen when they opened the clip.
///
/// Codes: 0x4008 for what a clip without sound or without video is asked about it, and for all questions to a clip that
/// isn't open; 0x4003 for a track that isn't there. What the clip doesn't tell is 0.
class IClipTracks : public IRefObject {
public:
    /// "AAC", "MP3", "PCM" …; empty without sound.
    virtual std::u16string GetAudioCodecName() const = 0;
    /// The language of the chosen track, such as "en".
    virtual std::optional<std::u16string> GetAudioStreamName() const = 0;
    virtual std::uint32_t GetAudioBitsPerSample() const = 0;
    virtual std::uint32_t GetAudioChannels() const = 0;
    virtual std::uint32_t GetAudioBytesPerSecond() const = 0;
    virtual std::uint32_t GetAudioSampleRate() const = 0;
    virtual std::uint32_t GetAudioStreamCount() const = 0;
    /// -1 without sound.
    virtual std::int32_t GetAudioStream() const = 0;
    virtual void SelectAudioStream(std::int32_t track) = 0;
    /// "H264", "WMV3" …; empty without video.
    virtual std::u16string GetVideoCodecName() const = 0;
    virtual std::optional<std::u16string> GetVideoStreamName() const = 0;
    /// In 1024 bits a second.
    virtual std::uint32_t GetVideoBitRate() const = 0;
    virtual qv_size GetFrameSize() const = 0;
    /// Frames a second.
    virtual double GetFrameRate() const = 0;
    virtual std::uint32_t GetVideoStreamCount() const = 0;
    /// -1 without video.
    virtual std::int32_t GetVideoStream() const = 0;
    virtual void SelectVideoStream(std::int32_t track) = 0;
};

/// A film or a sound. Times are in milliseconds here.
class IClipStream : public IClipTracks {
public:
    /// Null when none is open.
    virtual StreamPtr GetStream() const = 0;
    /// The host may close its stream, or replace the file. Whatever fails, the clip stays what it was. Codes: 0x4007
    /// without a stream, 0x4005 for what can't be played, 0x4006 when this machine plays nothing. Playlists can't be
    /// played: they would tell others that somebody has opened them.
    virtual void Open(const ISmartPtr<ISequentialStream>& data) = 0;
    virtual double GetDuration() const = 0;
    /// Null behind the end.
    virtual ISmartPtr<Graphics::IBitmapDataEx> GetFrameImage(double time) = 0;
};

} // namespace QV::Media

namespace QV::OS {

/// What a clip has opened, and what plays. Times are in microseconds.
class IMediaSource : public Media::IClipTracks {
public:
    virtual StreamPtr GetStream() const = 0;
    virtual double GetDuration() const = 0;
    virtual ISmartPtr<Graphics::IBitmapDataEx> GetFrameImage(double time) = 0;
};

} // namespace QV::OS

namespace QV::Media {

/// Hosts store these numbers.
enum class RecorderState : std::uint32_t {
    /** Has no film, or has failed. */ None = 0,
    Finished = 1,
    Paused = 2,
    Recording = 3
};

} // namespace QV::Media

namespace QV::OS {

/// Records one film after the other. Devices are free when it goes.
class IMediaRecorder : public IRefObject {
public:
    /// A device that is pulled out finishes the film, a full disk ends it without one.
    virtual Media::RecorderState GetState() const = 0;
    /// In microseconds, without pauses.
    virtual double GetDuration() const = 0;
    /// Each film has its own.
    virtual StreamPtr GetOutputStream() const = 0;
    virtual bool Start() = 0;
    virtual bool TogglePause() = 0;
    /// False without a film, and for one that has failed.
    virtual bool Stop() = 0;
};

} // namespace QV::OS

namespace QV::Media {

/// A camera or a microphone.
class IMediaDevice : public IRefObject {
public:
    virtual std::u16string GetName() const = 0;
    virtual std::u16string GetId() const = 0;
    virtual bool IsVideo() const = 0;
    virtual RecorderState GetState() const = 0;
    virtual std::u16string GetFormat() const = 0;
    /// Cameras record "H264", in an MP4 file, or "WMV3", in a WMV file. Microphones record "AAC", "MP3" or "WMA9"; the
    /// last one goes with "WMV3" only, the others with "H264". Forgets what was recorded. Code 0x4007 without a name.
    virtual void SetFormat(std::u16string_view name) = 0;
    /// In microseconds, without pauses.
    virtual double GetRecordedTime() const = 0;
    /// Code 0x4008 before the film is finished.
    virtual StreamPtr GetRecording() const = 0;
    /// A camera may get a microphone. False when it can't record, above all without a format. Code 0x4008 while it
    /// records, and for other pairs.
    virtual bool Start(const ISmartPtr<IMediaDevice>& microphone) = 0;
    /// Code 0x4008 unless it records.
    virtual bool TogglePause() = 0;
    /// False when there is no film that could be played.
    virtual bool Stop() = 0;
    /// Null before the first recording.
    virtual ISmartPtr<OS::IMediaRecorder> GetRecorder() const = 0;
};

class IMedia {
public:
    /// Empty.
    virtual ISmartPtr<IPlayerEx> CreatePlayer() = 0;
    /// Without data.
    virtual ISmartPtr<IClipStream> CreateClipStream() = 0;
    /// Null looks for the devices anew and gives the first one; each gives the next, the last one null. Microphones
    /// come first. Null, too, when this machine records nothing.
    virtual ISmartPtr<IMediaDevice> GetNextDevice(const IMediaDevice* previous) = 0;
    /// Looks for the devices anew. Null for a name that none has; code 0x4007 without a name.
    virtual ISmartPtr<IMediaDevice> FindDevice(std::u16string_view name) = 0;

protected:
    ~IMedia() = default;
};

} // namespace QV::Media
