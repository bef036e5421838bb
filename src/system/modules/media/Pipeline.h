// What GStreamer's objects have in common here.
#pragma once

#include <gst/gst.h>

#include <functional>
#include <memory>
#include <utility>

namespace QV::Films {

struct SUnref {
    void operator()(void* object) const { gst_object_unref(object); }
};
struct SUnrefData {
    void operator()(void* data) const { gst_mini_object_unref(static_cast<GstMiniObject*>(data)); }
};
/// Elements, pads, devices and so on.
template<class T>
using Object = std::unique_ptr<T, SUnref>;
/// Messages, samples, buffers, capabilities.
template<class T>
using Data = std::unique_ptr<T, SUnrefData>;

/// Takes over what was just made.
inline Object<GstElement> Own(GstElement* made)
{
    return Object<GstElement>(made ? GST_ELEMENT(gst_object_ref_sink(made)) : nullptr);
}

/// All of its threads have ended when it is gone. What they use must stand before it in a class.
class CPipeline {
public:
    /// Errors are told at once; this is for what never answers. On a busy machine a good clip takes seconds.
    static constexpr gint64 Patience = 30 * G_USEC_PER_SEC;
    using Listener = std::function<void(GstMessage&)>;

    /// The listener gets the messages that no call here has waited for, from GLib's main context. It may delete the
    /// pipeline.
    explicit CPipeline(Object<GstElement> pipeline, Listener listener = nullptr);
    ~CPipeline();
    CPipeline(const CPipeline&) = delete;
    CPipeline& operator=(const CPipeline&) = delete;

    GstElement* Get() const { return pipeline_.get(); }
    /// Null for one that isn't there.
    Object<GstElement> Find(const char* name) const
    {
        return Object<GstElement>(gst_bin_get_by_name(GST_BIN(Get()), name));
    }
    /// Whether it is in the state after at most so many microseconds.
    bool Enter(GstState state, gint64 patience = Patience);
    bool Seek(double microseconds);
    /// Waits for the first of these messages. The others before it are lost.
    Data<GstMessage> WaitFor(int types, gint64 patience) const;

private:
    bool Settle(gint64 patience);

    Object<GstElement> pipeline_;
    Object<GstBus> bus_;
    Listener listener_;
    GSource* source_ = nullptr;
};

} // namespace QV::Films
