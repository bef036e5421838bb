#include "Pipeline.h"

#include <algorithm>

namespace QV::Films {

CPipeline::CPipeline(Object<GstElement> pipeline, Listener listener)
    : pipeline_(std::move(pipeline)),
      bus_(gst_element_get_bus(Get())),
      listener_(std::move(listener))
{
    if (!listener_) return;
    const GstBusFunc tell = [](GstBus*, GstMessage* message, gpointer data) -> gboolean {
        // The call may delete what holds it.
        const Listener call = static_cast<CPipeline*>(data)->listener_;
        call(*message);
        return G_SOURCE_CONTINUE;
    };
    source_ = gst_bus_create_watch(bus_.get());
    g_source_set_callback(source_, G_SOURCE_FUNC(tell), this, nullptr);
    g_source_attach(source_, nullptr);
}

CPipeline::~CPipeline()
{
    if (source_) {
        g_source_destroy(source_);
        g_source_unref(source_);
    }
    gst_element_set_state(Get(), GST_STATE_NULL);
}

Data<GstMessage> CPipeline::WaitFor(int types, gint64 patience) const
{
    const GstClockTime wait = GstClockTime(std::max<gint64>(patience, 0)) * GST_USECOND;
    return Data<GstMessage>(gst_bus_timed_pop_filtered(bus_.get(), wait, GstMessageType(types)));
}

bool CPipeline::Enter(GstState state, gint64 patience)
{
    const GstStateChangeReturn change = gst_element_set_state(Get(), state);
    return change == GST_STATE_CHANGE_ASYNC ? Settle(patience) : change != GST_STATE_CHANGE_FAILURE;
}

bool CPipeline::Seek(double microseconds)
{
    // An end that nobody has heard of yet is none any more.
    while (const Data<GstMessage> message = WaitFor(GST_MESSAGE_EOS | GST_MESSAGE_ERROR, 0))
        if (GST_MESSAGE_TYPE(message.get()) == GST_MESSAGE_ERROR) return false;
    constexpr double last = 9e15;
    const auto place = gint64(std::clamp(microseconds, 0.0, last) * GST_USECOND);
    constexpr auto flags = GstSeekFlags(GST_SEEK_FLAG_FLUSH | GST_SEEK_FLAG_ACCURATE);
    return gst_element_seek_simple(Get(), GST_FORMAT_TIME, flags, place) && Settle(Patience);
}

/// Whether any thread has something to do. GStreamer loses errors that come while it still puts its elements together:
/// whoever met one has stopped then, and nobody tells.
static bool IsAtWork(GstElement* pipeline)
{
    static constexpr auto look_at_pad = [](GstElement*, GstPad* pad, gpointer is_at_work) -> gboolean {
        if (gst_pad_get_task_state(pad) == GST_TASK_STARTED) *static_cast<bool*>(is_at_work) = true;
        return true;
    };
    const auto look_at_element = [](const GValue* element, gpointer is_at_work) {
        gst_element_foreach_pad(GST_ELEMENT(g_value_get_object(element)), +look_at_pad, is_at_work);
    };
    bool is_at_work = false;
    GstIterator* elements = gst_bin_iterate_recurse(GST_BIN(pipeline));
    while (gst_iterator_foreach(elements, +look_at_element, &is_at_work) == GST_ITERATOR_RESYNC)
        gst_iterator_resync(elements);
    gst_iterator_free(elements);
    return is_at_work;
}

/// Broken data don't end a change of state: only a message tells of them.
bool CPipeline::Settle(gint64 patience)
{
    const gint64 end = g_get_monotonic_time() + patience;
    Data<GstMessage> ended;
    bool is_settled = false;
    for (;;) {
        const GstStateChangeReturn change = gst_element_get_state(Get(), nullptr, nullptr, 0);
        is_settled = change != GST_STATE_CHANGE_ASYNC && change != GST_STATE_CHANGE_FAILURE;
        if (change != GST_STATE_CHANGE_ASYNC) break;
        constexpr int steps = GST_MESSAGE_ERROR | GST_MESSAGE_EOS | GST_MESSAGE_ASYNC_DONE | GST_MESSAGE_STATE_CHANGED;
        constexpr gint64 pause = G_USEC_PER_SEC / 2;
        const gint64 rest = end - g_get_monotonic_time();
        Data<GstMessage> message = WaitFor(steps, std::min(rest, pause));
        if (!message && rest > pause && IsAtWork(Get())) continue;
        if (!message || GST_MESSAGE_TYPE(message.get()) == GST_MESSAGE_ERROR) break;
        if (GST_MESSAGE_TYPE(message.get()) == GST_MESSAGE_EOS) ended = std::move(message);
    }
    // A short clip may be over by now, which is for the listener.
    if (ended) gst_bus_post(bus_.get(), ended.release());
    return is_settled;
}

} // namespace QV::Films
