#include "ClipInput.h"

#include <algorithm>
#include <cstring>

namespace QV::Films {

/// Asked for each element that may go on with a part of the clip, at every depth.
static int RefuseWhatLeadsElsewhere(GstElement*, GstPad*, GstCaps*, GstElementFactory* factory, gpointer)
{
    // GStreamer names these answers in its own source only.
    constexpr int take = 0, skip = 2;
    const char* classes = gst_element_factory_get_metadata(factory, GST_ELEMENT_METADATA_KLASS);
    for (const char* name : {"Adaptive", "Network", "Editing"})
        if (classes && std::strstr(classes, name)) return skip;
    // Files of studios: one reader ends the whole program when the index is too short, the other one never answers.
    return std::strstr(GST_OBJECT_NAME(factory), "mxf") ? skip : take;
}

static void Guard(gpointer decoder)
{
    if (g_signal_lookup("autoplug-select", G_OBJECT_TYPE(decoder)))
        g_signal_connect(decoder, "autoplug-select", G_CALLBACK(&RefuseWhatLeadsElsewhere), nullptr);
}

void CClipInput::Attach(gpointer reader)
{
    g_signal_connect(reader, "source-setup", G_CALLBACK(&SetUpSource), this);
    // Some ask here, others only where they keep their decoders.
    Guard(reader);
    const auto guard = [](GstElement*, GstElement* element, gpointer) { Guard(element); };
    if (g_signal_lookup("element-setup", G_OBJECT_TYPE(reader)))
        g_signal_connect(reader, "element-setup", G_CALLBACK(+guard), nullptr);
}

void CClipInput::SetUpSource(gpointer, GstElement* source, CClipInput* input)
{
    if (const Object<GstObject> decoder{gst_object_get_parent(GST_OBJECT(source))}) Guard(decoder.get());
    GstAppSrcCallbacks calls{};
    calls.need_data = [](GstAppSrc* target, guint count, gpointer data) {
        static_cast<CClipInput*>(data)->Push(target, count);
    };
    calls.seek_data = [](GstAppSrc*, guint64 place, gpointer data) -> gboolean {
        static_cast<CClipInput*>(data)->position_ = place;
        return true;
    };
    input->position_ = 0;
    auto* target = GST_APP_SRC(source);
    // GStreamer's reader of AIFF sounds, where it may choose what it reads, sends the first of them before anybody
    // listens.
    gst_app_src_set_stream_type(target, IsAiff(input->clip_) ? GST_APP_STREAM_TYPE_SEEKABLE
                                                             : GST_APP_STREAM_TYPE_RANDOM_ACCESS);
    gst_app_src_set_size(target, gint64(input->clip_.GetSize()));
    gst_app_src_set_callbacks(target, &calls, input, nullptr);
}

void CClipInput::Push(GstAppSrc* source, guint count)
{
    constexpr std::uint64_t usual = 1 << 16;
    std::size_t done = 0;
    gpointer bytes = nullptr;
    try {
        const std::uint64_t rest = clip_.GetSize() - std::min(clip_.GetSize(), position_);
        const std::uint64_t wanted = std::min(count == guint(-1) ? usual : std::uint64_t(count), rest);
        bytes = wanted ? g_try_malloc(wanted) : nullptr;
        if (bytes) done = clip_.ReadAt(position_, bytes, wanted);
    } catch (...) {
        // What can't be read is the end.
        done = 0;
    }
    if (done == 0) {
        g_free(bytes);
        gst_app_src_end_of_stream(source);
        return;
    }
    GstBuffer* buffer = gst_buffer_new_wrapped(bytes, done);
    GST_BUFFER_OFFSET(buffer) = position_;
    position_ += done;
    gst_app_src_push_buffer(source, buffer);
}

} // namespace QV::Films
