/*
 * Plays a clip through GStreamer's playbin, with pictures going to a window of our own. Creation
 * sets up tracks, input and sinks and then only asks for the paused state. Whether that worked,
 * and later the end or an error, reaches the listener through the pipeline's messages. The other
 * methods steer the player directly or read its properties.
 */
#include "Playback.h"

#include <gst/app/gstappsink.h>

#include <algorithm>

namespace QV::Films {

/// Draws on GStreamer's thread.
static GstElement* MakeVideoSink(CVideoWindow& window)
{
    GstElement* sink = gst_element_factory_make("appsink", nullptr);
    if (!sink) return nullptr;
    const Data<GstCaps> caps(gst_caps_new_empty_simple("video/x-raw"));
    constexpr gint64 latest = 20 * GST_MSECOND;
    // One picture waits at most, and a newer one pushes it out. Those more than 20 ms late are
    // dropped, and "qos" tells the elements before the sink to hurry.
    g_object_set(sink, "caps", caps.get(), "max-buffers", 1u, "drop", true, "qos", true, "max-lateness", latest,
                 nullptr);
    GstAppSinkCallbacks calls{};
    calls.new_preroll = [](GstAppSink* from, gpointer data) {
        static_cast<CVideoWindow*>(data)->Show(Data<GstSample>(gst_app_sink_pull_preroll(from)));
        return GST_FLOW_OK;
    };
    calls.new_sample = [](GstAppSink* from, gpointer data) {
        static_cast<CVideoWindow*>(data)->Show(Data<GstSample>(gst_app_sink_pull_sample(from)));
        return GST_FLOW_OK;
    };
    // The sink keeps a bare pointer to the window, which must therefore outlive the pipeline.
    gst_app_sink_set_callbacks(GST_APP_SINK(sink), &calls, &window, nullptr);
    return sink;
}

/// Players refuse a track before they have found it, which they tell on threads of their own.
static void ChooseTracks(GstElement* player, std::uint32_t audio_track, std::uint32_t video_track)
{
    // The track number travels inside the pointer itself, so there is nothing to free.
    const auto choose_audio = [](GstElement* ready, gpointer track) {
        g_object_set(ready, "current-audio", GPOINTER_TO_INT(track), nullptr);
    };
    const auto choose_video = [](GstElement* ready, gpointer track) {
        g_object_set(ready, "current-video", GPOINTER_TO_INT(track), nullptr);
    };
    g_signal_connect(player, "audio-changed", G_CALLBACK(+choose_audio), GINT_TO_POINTER(audio_track));
    g_signal_connect(player, "video-changed", G_CALLBACK(+choose_video), GINT_TO_POINTER(video_track));
}

std::unique_ptr<OS::IPlayback> CPlayback::Create(IByteSource& clip, std::uint32_t audio_track,
                                                 std::uint32_t video_track, OS::IPlaybackListener& listener)
{
    Object<GstElement> player = Own(gst_element_factory_make("playbin", nullptr));
    if (!player) return nullptr;
    g_object_set(player.get(), "uri", CClipInput::Address, nullptr);
    ChooseTracks(player.get(), audio_track, video_track);
    std::unique_ptr<CPlayback> playback(new CPlayback(clip, std::move(player), listener));
    // Doesn't wait: a clip that loads slowly would hold up the caller. OnPrepared or OnFailure
    // follows.
    gst_element_set_state(playback->pipeline_.Get(), GST_STATE_PAUSED);
    return playback;
}

CPlayback::CPlayback(IByteSource& clip, Object<GstElement> player, OS::IPlaybackListener& listener)
    : listener_(listener),
      input_(clip),
      pipeline_(std::move(player), [this](const GstMessage& message) { OnMessage(message); })
{
    input_.Attach(pipeline_.Get());
    g_object_set(pipeline_.Get(), "video-sink", MakeVideoSink(window_), nullptr);
    // Whoever films with the camera on its side gets upright pictures all the same.
    if (GstElement* upright = gst_element_factory_make("videoflip", nullptr)) {
        gst_util_set_object_arg(G_OBJECT(upright), "video-direction", "auto");
        g_object_set(pipeline_.Get(), "video-filter", upright, nullptr);
    }
}

void CPlayback::OnMessage(const GstMessage& message)
{
    // The listener may delete this object, so no case touches a member after calling it.
    switch (GST_MESSAGE_TYPE(&message)) {
    case GST_MESSAGE_ASYNC_DONE: return listener_.OnPrepared();
    case GST_MESSAGE_EOS: return listener_.OnEnd();
    case GST_MESSAGE_ERROR: return listener_.OnFailure();
    // The loudspeakers that kept the time are gone.
    case GST_MESSAGE_CLOCK_LOST:
        // Going through the paused state makes the pipeline choose a new clock.
        if (!Pause() || !Play()) listener_.OnFailure();
        return;
    default: return;
    }
}

bool CPlayback::Pause()
{
    return pipeline_.Enter(GST_STATE_PAUSED);
}

bool CPlayback::Seek(double time)
{
    // One that has failed is to be loaded again.
    const bool is_loaded = GST_STATE(pipeline_.Get()) >= GST_STATE_PAUSED;
    // After a reset the state is below paused, so the clip is loaded first. A seek needs a
    // pipeline that has its data.
    return (is_loaded || Pause()) && pipeline_.Seek(time);
}

double CPlayback::GetPosition() const
{
    gint64 place = 0;
    // From nanoseconds to microseconds: 1,500,000,000 becomes 1,500,000. 0 while the place is
    // unknown.
    return gst_element_query_position(pipeline_.Get(), GST_FORMAT_TIME, &place) ? double(place) / GST_USECOND : 0;
}

double CPlayback::GetVolume() const
{
    double volume = 0;
    g_object_get(pipeline_.Get(), "volume", &volume, nullptr);
    return volume;
}

void CPlayback::SetVolume(double volume)
{
    // 1.7 becomes 1, and -0.2 becomes 0, as does NaN, which fails the comparison. Both branches
    // give a double, which a call with variable arguments can't convert by itself.
    g_object_set(pipeline_.Get(), "volume", volume >= 0 ? std::min(volume, 1.0) : 0, nullptr);
}

bool CPlayback::IsMuted() const
{
    // GLib writes a whole gboolean, which is an int: a bool would be too small for it.
    gboolean mute = false;
    g_object_get(pipeline_.Get(), "mute", &mute, nullptr);
    return mute;
}

void CPlayback::SetMute(bool mute)
{
    g_object_set(pipeline_.Get(), "mute", gboolean(mute), nullptr);
}

} // namespace QV::Films
