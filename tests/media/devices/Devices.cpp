// Cameras and a microphone for GStreamer on machines that have none.
#include <gst/gst.h>

#include <atomic>

namespace {

/// Thirtieths of a second, or less, from the last camera and the last microphone.
std::atomic<int> sent_pictures, sent_sounds;

// Runs in the streaming thread while a test reads the number from its own, hence the atomic. The
// buffer passes on unchanged.
GstPadProbeReturn Count(GstPad*, GstPadProbeInfo*, gpointer counter)
{
    ++*static_cast<std::atomic<int>*>(counter);
    return GST_PAD_PROBE_OK;
}

struct SDevice {
    const char* name;
    const char* kind;
    const char* source;
};
// Live sources send at the pace of the clock, so counts stand for time. The identity element
// raises an error after 15 buffers, about half a second.
constexpr SDevice Devices[] = {
    {"Test camera", "Video/Source", "videotestsrc is-live=true pattern=snow"},
    {"Camera with a loose plug", "Video/Source", "videotestsrc is-live=true ! identity error-after=15"},
    {"Test microphone", "Audio/Source", "audiotestsrc is-live=true"},
};

// The base must come first, because GObject casts between the two by address. The source points to
// a literal and is not freed.
struct TestDevice {
    GstDevice base;
    const char* source;
};
struct TestDeviceClass {
    GstDeviceClass base;
};
G_DEFINE_TYPE(TestDevice, test_device, GST_TYPE_DEVICE)

void test_device_init(TestDevice*) {}
void test_device_class_init(TestDeviceClass* type)
{
    type->base.create_element = [](GstDevice* device, const gchar*) {
        // The true asks for ghost pads, which gives the bin the "src" pad used below.
        GstElement* source =
            gst_parse_bin_from_description(reinterpret_cast<TestDevice*>(device)->source, true, nullptr);
        std::atomic<int>& counter = gst_device_has_classes(device, "Video") ? sent_pictures : sent_sounds;
        // Each new element starts its kind from zero, so a test never sees the count of an earlier
        // one.
        counter = 0;
        GstPad* end = gst_element_get_static_pad(source, "src");
        gst_pad_add_probe(end, GST_PAD_PROBE_TYPE_BUFFER, &Count, &counter, nullptr);
        // Drops only the reference taken here; the probe stays on the pad.
        gst_object_unref(end);
        return source;
    };
}

struct TestProvider {
    GstDeviceProvider base;
};
struct TestProviderClass {
    GstDeviceProviderClass base;
};
G_DEFINE_TYPE(TestProvider, test_provider, GST_TYPE_DEVICE_PROVIDER)

void test_provider_init(TestProvider*) {}
void test_provider_class_init(TestProviderClass* type)
{
    gst_device_provider_class_set_static_metadata(&type->base, "Test devices", "Source/Audio/Video", "For tests", "-");
    type->base.probe = [](GstDeviceProvider*) {
        GList* found = nullptr;
        for (const SDevice& each : Devices) {
            GstCaps* caps = gst_caps_new_any();
            auto* device = static_cast<TestDevice*>(g_object_new(test_device_get_type(), "display-name", each.name,
                                                                 "device-class", each.kind, "caps", caps, nullptr));
            // The device holds its own reference to the caps.
            gst_caps_unref(caps);
            // Not a GObject property, so it is set by hand before the list is handed over.
            device->source = each.source;
            found = g_list_append(found, device);
        }
        return found;
    };
}

gboolean Register(GstPlugin* plugin)
{
    return gst_device_provider_register(plugin, "testdevices", GST_RANK_PRIMARY, test_provider_get_type());
}

} // namespace

/// Tells a test when there is something to be recorded, however busy the machine is.
extern "C" __attribute__((visibility("default"))) int CountSent(bool pictures)
{
    return pictures ? sent_pictures : sent_sounds;
}

#define PACKAGE "velantro"
// The plugin's name has to fit its file, libgsttestdevices.so, for GStreamer to find the
// descriptor.
GST_PLUGIN_DEFINE(GST_VERSION_MAJOR, GST_VERSION_MINOR, testdevices, "Devices for tests", Register, "1", "LGPL",
                  "velantro", "-")
