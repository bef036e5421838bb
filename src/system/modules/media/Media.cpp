/*
 * Hands the host one table of functions for describing, reading, playing and recording clips. The
 * table is constant; what can fail is starting GStreamer, which happens on the first request for
 * it.
 */
#include "Description.h"
#include "FrameReader.h"
#include "Playback.h"
#include "Recording.h"

namespace {

using namespace QV;

std::unique_ptr<OS::IFrameReader> ReadFrames(IByteSource& clip, std::uint32_t video_track)
{
    return Films::CFrameReader::Create(clip, video_track);
}

std::unique_ptr<OS::IPlayback> Play(IByteSource& clip, std::uint32_t audio_track, std::uint32_t video_track,
                                    OS::IPlaybackListener& listener)
{
    return Films::CPlayback::Create(clip, audio_track, video_track, listener);
}

} // namespace

// Null when GStreamer can't start. The result is kept in a static, so later calls repeat the first
// answer without trying again.
extern "C" __attribute__((visibility("default"))) const OS::SMediaModule* GetModuleTable()
{
    static constexpr OS::SMediaModule table{OS::SMediaModule::Version, &Films::Describe,          &ReadFrames, &Play,
                                            &Films::ListDevices,       &Films::CRecording::Create};
    // The host may use GStreamer, too: its arguments, its settings and its end are not ours.
    static const bool has_started = gst_init_check(nullptr, nullptr, nullptr);
    return has_started ? &table : nullptr;
}
