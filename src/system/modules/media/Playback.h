// A clip at play.
#pragma once

#include "ClipInput.h"
#include "VideoWindow.h"
#include "system/MediaModule.h"

namespace QV::Films {

// Joins a clip's input, its window and the pipeline between them, and passes the pipeline's
// messages to the listener.
class CPlayback final : public OS::IPlayback {
public:
    /// Null without GStreamer's usual elements.
    static std::unique_ptr<OS::IPlayback> Create(IByteSource& clip, std::uint32_t audio_track,
                                                 std::uint32_t video_track, OS::IPlaybackListener& listener);

    bool Pause() override;
    bool Play() override { return pipeline_.Enter(GST_STATE_PLAYING); }
    bool Seek(double time) override;
    // Lets go of all that was loaded. A later Seek, Pause or Play loads the clip again.
    void Reset() override { pipeline_.Enter(GST_STATE_NULL); }
    double GetPosition() const override;
    double GetVolume() const override;
    void SetVolume(double volume) override;
    bool IsMuted() const override;
    void SetMute(bool mute) override;
    void Place(const OS::SVideoPlace& place, bool full_screen) override { window_.Place(place, full_screen); }

private:
    CPlayback(IByteSource& clip, Object<GstElement> player, OS::IPlaybackListener& listener);
    void OnMessage(const GstMessage& message);

    OS::IPlaybackListener& listener_;
    CClipInput input_;
    CVideoWindow window_;
    // Last, so that it is destroyed first: its threads read from the input and draw in the window,
    // and its messages go to the listener.
    CPipeline pipeline_;
};

} // namespace QV::Films
