/*
 * Fetches single RGB pictures from a clip at a given time. The pipeline is made with a gap between
 * decoder and converter, and the signal handler closes it once the pad of the wanted track turns
 * up. Each read then pauses the pipeline, seeks, takes the one picture that the sink has prepared
 * and copies it out without padding.
 */
#include "FrameReader.h"

#include <gst/app/gstappsink.h>
#include <gst/video/video.h>

#include <algorithm>

namespace QV::Films {

std::unique_ptr<OS::IFrameReader> CFrameReader::Create(IByteSource& clip, std::uint32_t track)
{
    Object<GstElement> pipeline =
        Own(gst_parse_launch("uridecodebin name=reader uri=appsrc:// "
                             "videoconvert name=converter ! videoflip video-direction=auto ! video/x-raw,format=RGB ! "
                             "appsink name=pictures sync=false",
                             nullptr));
    if (!pipeline) return nullptr;
    return std::unique_ptr<OS::IFrameReader>(new CFrameReader(clip, track, std::move(pipeline)));
}

CFrameReader::CFrameReader(IByteSource& clip, std::uint32_t track, Object<GstElement> pipeline)
    : input_(clip),
      tracks_to_skip_(track),
      pipeline_(std::move(pipeline)),
      converter_(pipeline_.Find("converter")),
      pictures_(pipeline_.Find("pictures"))
{
    const Object<GstElement> reader = pipeline_.Find("reader");
    input_.Attach(reader.get());
    g_signal_connect(reader.get(), "pad-added", G_CALLBACK(&TakeTrack), this);
}

void CFrameReader::TakeTrack(GstElement*, GstPad* pad, CFrameReader* reader)
{
    // With 2, the first two pads count down to 0 and the third is linked. The counter then wraps
    // round to its largest value, so pads that come later are passed over.
    if (reader->tracks_to_skip_-- != 0) return;
    const Object<GstPad> target(gst_element_get_static_pad(reader->converter_.get(), "sink"));
    gst_pad_link(pad, target.get());
}

/// Behind the end some formats go on showing the last frame. What a file says of its length may be a guess.
static bool IsBehindFrame(double microseconds, GstSample* sample)
{
    const GstBuffer* buffer = gst_sample_get_buffer(sample);
    const GstSegment* segment = gst_sample_get_segment(sample);
    // Without valid times nothing can be told, and the picture counts as good.
    if (!segment || !GST_BUFFER_PTS_IS_VALID(buffer) || !GST_BUFFER_DURATION_IS_VALID(buffer)) return false;
    const std::uint64_t start = gst_segment_to_stream_time(segment, GST_FORMAT_TIME, GST_BUFFER_PTS(buffer));
    // A frame that starts at 1.96 s and lasts 40 ms ends at 2 s: asking for 2,100,000 microseconds
    // is behind it.
    return GST_CLOCK_TIME_IS_VALID(start) && microseconds * GST_USECOND > double(start + GST_BUFFER_DURATION(buffer));
}

bool CFrameReader::Read(double time, OS::SVideoFrame& frame)
{
    if (!pipeline_.Enter(GST_STATE_PAUSED) || !pipeline_.Seek(time)) return false;
    // No need to wait: the seek has settled, so the picture is there by now or won't come.
    const Data<GstSample> sample(gst_app_sink_try_pull_preroll(GST_APP_SINK(pictures_.get()), 0));
    GstVideoInfo info;
    GstVideoFrame picture;
    if (!sample || IsBehindFrame(time, sample.get()) ||
        !gst_video_info_from_caps(&info, gst_sample_get_caps(sample.get())) ||
        !gst_video_frame_map(&picture, &info, gst_sample_get_buffer(sample.get()), GST_MAP_READ))
        return false;
    frame.width = std::uint32_t(GST_VIDEO_FRAME_WIDTH(&picture));
    frame.height = std::uint32_t(GST_VIDEO_FRAME_HEIGHT(&picture));
    const std::size_t row_size = std::size_t(frame.width) * 3;
    frame.pixels.resize(row_size * frame.height);
    const auto* row = static_cast<const std::uint8_t*>(GST_VIDEO_FRAME_PLANE_DATA(&picture, 0));
    // Rows may be padded: 5 pixels take 15 bytes, but the next row usually starts after 16.
    for (std::size_t y = 0; y < frame.height; ++y, row += GST_VIDEO_FRAME_PLANE_STRIDE(&picture, 0))
        std::copy_n(row, row_size, frame.pixels.data() + y * row_size);
    gst_video_frame_unmap(&picture);
    return true;
}

} // namespace QV::Films
