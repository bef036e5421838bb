// Cameras and microphones, and what they record.
#pragma once

#include "media/Media.h"
#include "system/MediaModule.h"

namespace QV::Media {

// Takes ids and formats from the devices when it is made and doesn't ask them again. Start may be
// called again, and records another film with the same order.
class CMediaRecorder final : public CRefCounter<OS::IMediaRecorder> {
public:
    /// The second device may be null.
    CMediaRecorder(const IMediaDevice& first, const IMediaDevice* second);

    RecorderState GetState() const override;
    double GetDuration() const override { return recording_ ? recording_->GetDuration() : 0; }
    StreamPtr GetOutputStream() const override { return output_; }
    bool Start() override;
    bool TogglePause() override;
    bool Stop() override;

private:
    // Filled by the constructor, except for the file, which gets a new name with each Start.
    OS::SRecordingOrder order_;
    /// The formats have names that are known, and go together.
    bool can_record_;
    // Null before the first Start, after one that failed, and after a Stop that left no finished
    // film.
    StreamPtr output_;
    // Kept after Stop, so that state and duration can still be asked.
    std::unique_ptr<OS::IRecording> recording_;
};

// What it knows of the device is fixed; state, time and film come from its latest recorder.
class CMediaDevice final : public CRefCounter<IMediaDevice> {
public:
    explicit CMediaDevice(const OS::SCaptureDevice& device);

    std::u16string GetName() const override { return name_; }
    std::u16string GetId() const override { return id_; }
    bool IsVideo() const override { return is_video_; }
    RecorderState GetState() const override { return recorder_ ? recorder_->GetState() : RecorderState::None; }
    std::u16string GetFormat() const override { return format_; }
    void SetFormat(std::u16string_view name) override;
    double GetRecordedTime() const override { return recorder_ ? recorder_->GetDuration() : 0; }
    StreamPtr GetRecording() const override;
    bool Start(const ISmartPtr<IMediaDevice>& microphone) override;
    bool TogglePause() override;
    bool Stop() override { return recorder_ && recorder_->Stop(); }
    ISmartPtr<OS::IMediaRecorder> GetRecorder() const override { return recorder_; }

private:
    const std::u16string name_;
    const std::u16string id_;
    const bool is_video_;
    // Empty until the host sets one, and Start answers false until then.
    std::u16string format_;
    // Replaced by Start and dropped by SetFormat. A host that still holds the old one keeps its
    // film.
    ISmartPtr<CMediaRecorder> recorder_;
};

} // namespace QV::Media
