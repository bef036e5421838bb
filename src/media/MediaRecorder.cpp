/*
 * Records cameras and microphones through the media module into a temporary file. A device checks
 * whether it may start, then makes a new recorder from itself and the microphone. The recorder
 * turns their ids and formats into one order, gives it to the module, and derives its own state
 * from the module's recording. The film can be fetched from the device once that state is
 * Finished.
 */
#include "media/MediaRecorder.h"

#include "base/Unicode.h"
#include "media/MediaLibrary.h"
#include "platform/Log.h"
#include "platform/files/FileSystem.h"
#include "system/Random.h"

namespace QV::Media {

using OS::RecordedAudio;
using OS::RecordedVideo;

// Names must match exactly, in upper case too. Others give None, with which the constructor
// refuses to record.
static RecordedVideo FindVideo(std::u16string_view name)
{
    return name == u"H264" ? RecordedVideo::H264 : name == u"WMV3" ? RecordedVideo::WMV : RecordedVideo::None;
}

static RecordedAudio FindAudio(std::u16string_view name)
{
    return name == u"AAC"    ? RecordedAudio::AAC
           : name == u"MP3"  ? RecordedAudio::MP3
           : name == u"WMA9" ? RecordedAudio::WMA
                             : RecordedAudio::None;
}

CMediaRecorder::CMediaRecorder(const IMediaDevice& first, const IMediaDevice* second)
{
    // A microphone that records alone is the first device itself; the second one counts only
    // beside a camera.
    const IMediaDevice* microphone = first.IsVideo() ? second : &first;
    if (first.IsVideo()) {
        order_.video_device = ToUtf8(first.GetId());
        order_.video = FindVideo(first.GetFormat());
    }
    if (microphone) {
        order_.audio_device = ToUtf8(microphone->GetId());
        order_.audio = FindAudio(microphone->GetFormat());
    }
    // Each device that takes part needs a known format. A missing one does no harm: a camera alone
    // has None for its sound.
    const bool has_formats = (!first.IsVideo() || order_.video != RecordedVideo::None) &&
                             (!microphone || order_.audio != RecordedAudio::None);
    const bool is_pair = first.IsVideo() && microphone;
    // Both sides must be of the same family. WMV3 with WMA9 compares true with true and H264 with
    // AAC false with false, so both pass; H264 with WMA9 compares false with true and is refused.
    can_record_ =
        has_formats && (!is_pair || (order_.video == RecordedVideo::WMV) == (order_.audio == RecordedAudio::WMA));
}

RecorderState CMediaRecorder::GetState() const
{
    if (!recording_) return RecorderState::None;
    switch (recording_->GetState()) {
    case OS::RecordingState::Running: return RecorderState::Recording;
    case OS::RecordingState::Paused: return RecorderState::Paused;
    case OS::RecordingState::Complete: return RecorderState::Finished;
    // Whatever else the module reports counts as having no film.
    default: return RecorderState::None;
    }
}

bool CMediaRecorder::Start()
{
    // The film before goes first, so a start that fails leaves neither its state nor its data
    // behind.
    recording_ = nullptr;
    output_ = nullptr;
    OS::CFileSystem& files = OS::CFileSystem::Instance();
    const OS::SMediaModule* library = GetMediaLibrary();
    if (!library || !can_record_ || !files.GetTempFilesEnabled()) return false;
    try {
        const std::u16string name = files.GetTempFolder() + FromUtf8(OS::NewGuidText());
        // Created before the module gets the path, because this stream is how the film is read
        // once the name is gone.
        output_ = files.OpenFile(name, OS::OpenMode::Create, OS::ReadAccess | OS::WriteAccess);
        order_.file = OS::ToSystemPath(name);
        recording_ = library->record(order_);
        // Both have it open, and nobody else needs it.
        files.DeleteFile(name);
    } catch (const CException&) {
        // Errors of the file system end here: the host gets false, not an exception.
        Log::WriteLine(2, "No room for a recording");
    }
    if (!recording_) output_ = nullptr;
    return recording_ != nullptr;
}

bool CMediaRecorder::TogglePause()
{
    // Running asks for a pause, any other state for going on.
    return recording_ && recording_->Pause(GetState() == RecorderState::Recording);
}

bool CMediaRecorder::Stop()
{
    if (recording_) recording_->Stop();
    // The state decides, not the call to stop: a recording that failed on the way is not a film.
    const bool is_finished = GetState() == RecorderState::Finished;
    // What filled the disk must not stay there.
    if (!is_finished) output_ = nullptr;
    return is_finished;
}

// The device

CMediaDevice::CMediaDevice(const OS::SCaptureDevice& device)
    : name_(FromUtf8(device.name)),
      id_(FromUtf8(device.id)),
      is_video_(device.is_video)
{}

void CMediaDevice::SetFormat(std::u16string_view name)
{
    // Only an empty name is refused here. An unknown one is stored, and makes Start answer false
    // later.
    if (name.empty()) ThrowError(Error::InvalidParam);
    format_ = name;
    recorder_ = nullptr;
}

bool CMediaDevice::Start(const ISmartPtr<IMediaDevice>& microphone)
{
    const RecorderState state = GetState();
    const bool is_busy = state == RecorderState::Recording || state == RecorderState::Paused;
    // Refused are a device that still records or pauses, a microphone that is given another
    // device, and a camera given as the microphone.
    if (is_busy || (microphone && (!is_video_ || microphone->IsVideo()))) ThrowError(Error::InvalidUse);
    // The microphone may be another one, or have another format.
    recorder_ = MakeRef<CMediaRecorder>(*this, microphone.Get());
    // After false the recorder stays, but its state is None, so the device can be started again.
    return recorder_->Start();
}

bool CMediaDevice::TogglePause()
{
    // Also keeps the next line from a null recorder, since a device without one has the state
    // None.
    if (GetState() != RecorderState::Recording && GetState() != RecorderState::Paused) ThrowError(Error::InvalidUse);
    return recorder_->TogglePause();
}

StreamPtr CMediaDevice::GetRecording() const
{
    // Finished implies that there is a recorder, and that its film hasn't been dropped.
    if (GetState() != RecorderState::Finished) ThrowError(Error::InvalidUse);
    return recorder_->GetOutputStream();
}

} // namespace QV::Media
