// Films and sounds from cameras and microphones.
#pragma once

#include "Pipeline.h"
#include "system/MediaModule.h"

namespace QV::Films {

std::vector<OS::SCaptureDevice> ListDevices();

class CRecording final : public OS::IRecording {
public:
    /// Null when it can't begin.
    static std::unique_ptr<OS::IRecording> Create(const OS::SRecordingOrder& order);
    ~CRecording() override { Stop(); }

    OS::RecordingState GetState() const override { return state_; }
    double GetDuration() const override;
    bool Pause(bool pause) override;
    void Stop() override { End(true); }

private:
    explicit CRecording(Object<GstElement> pipeline);
    bool IsOfDevice(const GstMessage& message) const;
    void OnError(const GstMessage& message);
    /// Closes the file, whatever came before.
    void End(bool is_whole);

    OS::RecordingState state_ = OS::RecordingState::Running;
    double duration_ = 0;
    CPipeline pipeline_;
};

} // namespace QV::Films
