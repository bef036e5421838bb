/*
 * Lists cameras and microphones and records from them into a file. An order becomes the text of a
 * pipeline: a container that writes to disk, and one branch for each kind of track, into which the
 * chosen device's source is linked. A recording runs or is paused until it is stopped or an error
 * comes; both ways lead to End, which finishes the file once and fixes state and length. Methods
 * called after that leave the pipeline alone.
 */
#include "Recording.h"

namespace QV::Films {

using OS::RecordedAudio;
using OS::RecordedVideo;
using OS::RecordingState;

namespace {

// Frees the list together with the reference that it holds to each device.
struct SListDelete {
    void operator()(GList* list) const { g_list_free_full(list, gst_object_unref); }
};
using DeviceList = std::unique_ptr<GList, SListDelete>;

constexpr const char* Microphones = "Audio/Source";
constexpr const char* Cameras = "Video/Source";

DeviceList FindDevices(const char* kind)
{
    const Object<GstDeviceMonitor> monitor(gst_device_monitor_new());
    gst_device_monitor_add_filter(monitor.get(), kind, nullptr);
    // The monitor was never started, so this call looks for the devices itself.
    return DeviceList(gst_device_monitor_get_devices(monitor.get()));
}

// Takes over the text and frees it; null becomes an empty string.
std::string TakeText(gchar* text)
{
    const std::string taken = text ? text : "";
    g_free(text);
    return taken;
}

std::string GetName(GstDevice* device)
{
    return TakeText(gst_device_get_display_name(device));
}

/// Each kind of device has its own properties.
std::string GetProperty(GstDevice* device, std::initializer_list<const char*> names)
{
    const std::unique_ptr<GstStructure, decltype(&gst_structure_free)> properties(gst_device_get_properties(device),
                                                                                  &gst_structure_free);
    // The order is one of preference: the first name that has a text wins.
    for (const char* name : names)
        if (const char* value = properties ? gst_structure_get_string(properties.get(), name) : nullptr) return value;
    return {};
}

// ListDevices gives this out and MakeSource searches for it, so both must build it in the same
// way. Devices without such a property go by their display name.
std::string GetId(GstDevice* device)
{
    const std::string id = GetProperty(device, {"node.name", "device.path", "api.v4l2.path", "device.name"});
    return id.empty() ? GetName(device) : id;
}

/// What the loudspeakers play.
bool IsMonitor(GstDevice* device)
{
    return GetProperty(device, {"device.class"}) == "monitor";
}

// Searches anew, as devices may have come or gone since they were listed. Null when the wanted one
// isn't there.
GstElement* MakeSource(const std::string& id, const char* kind)
{
    const DeviceList devices = FindDevices(kind);
    for (const GList* each = devices.get(); each; each = each->next) {
        auto* device = GST_DEVICE(each->data);
        if (GetId(device) == id && !IsMonitor(device)) return gst_device_create_element(device, nullptr);
    }
    return nullptr;
}

// The entrances are named after what comes in there. Cameras may send JPEG pictures.

const char* GetVideoBranch(RecordedVideo format)
{
    // Each branch ends in "file. ", which links it to the container of that name, and in a space,
    // so that another branch can follow.
    switch (format) {
    case RecordedVideo::H264:
        return "decodebin name=camera ! queue ! videoconvert ! openh264enc bitrate=600000 ! h264parse ! queue ! file. ";
    case RecordedVideo::WMV:
        return "decodebin name=camera ! queue ! videoconvert ! videorate ! avenc_wmv2 bitrate=600000 ! "
               // This encoder counts from an hour of its own, and the container doesn't ask.
               "identity single-segment=true ! queue ! file. ";
    default: return "";
    }
}

const char* GetAudioBranch(RecordedAudio format)
{
    switch (format) {
    case RecordedAudio::AAC:
        return "queue name=microphone ! audioconvert ! audioresample ! voaacenc bitrate=128000 ! aacparse ! queue ! "
               "file. ";
    case RecordedAudio::MP3:
        return "queue name=microphone ! audioconvert ! audioresample ! lamemp3enc target=bitrate cbr=true bitrate=128 "
               "! mpegaudioparse ! queue ! file. ";
    case RecordedAudio::WMA:
        return "queue name=microphone ! audioconvert ! audioresample ! avenc_wmav2 bitrate=128000 ! queue ! file. ";
    default: return "";
    }
}

const char* GetContainer(const OS::SRecordingOrder& order)
{
    // MP3 without pictures needs no container and passes through "identity" unchanged. H264 with
    // MP3 goes to "mp4mux", and a single WMV or WMA track is enough for "asfmux".
    if (order.video == RecordedVideo::WMV || order.audio == RecordedAudio::WMA) return "asfmux";
    return order.video == RecordedVideo::None && order.audio == RecordedAudio::MP3 ? "identity" : "mp4mux";
}

bool Connect(GstElement* pipeline, const char* entrance, const std::string& device, const char* kind)
{
    const Object<GstElement> target(gst_bin_get_by_name(GST_BIN(pipeline), entrance));
    // No entrance means that the order has no such track, which is no failure.
    if (!target) return true;
    GstElement* source = MakeSource(device, kind);
    return source && gst_bin_add(GST_BIN(pipeline), source) && gst_element_link(source, target.get());
}

} // namespace

std::vector<OS::SCaptureDevice> ListDevices()
{
    std::vector<OS::SCaptureDevice> found;
    for (const char* kind : {Microphones, Cameras}) {
        const DeviceList devices = FindDevices(kind);
        for (const GList* each = devices.get(); each; each = each->next) {
            auto* device = GST_DEVICE(each->data);
            // Comparing pointers is enough here: the loop goes over these very constants.
            if (!IsMonitor(device)) found.push_back({GetName(device), GetId(device), kind == Cameras});
        }
    }
    return found;
}

std::unique_ptr<OS::IRecording> CRecording::Create(const OS::SRecordingOrder& order)
{
    const std::string description = std::string(GetContainer(order)) + " name=file ! filesink name=disk " +
                                    GetVideoBranch(order.video) + GetAudioBranch(order.audio);
    Object<GstElement> pipeline =
        Own(gst_parse_launch_full(description.c_str(), nullptr, GST_PARSE_FLAG_FATAL_ERRORS, nullptr));
    if (!pipeline || !Connect(pipeline.get(), "camera", order.video_device, Cameras) ||
        !Connect(pipeline.get(), "microphone", order.audio_device, Microphones))
        return nullptr;
    const Object<GstElement> disk(gst_bin_get_by_name(GST_BIN(pipeline.get()), "disk"));
    g_object_set(disk.get(), "location", order.file.c_str(), nullptr);
    std::unique_ptr<CRecording> recording(new CRecording(std::move(pipeline)));
    if (recording->pipeline_.Enter(GST_STATE_PLAYING)) return recording;
    // Keeps the destructor from waiting for the end of a recording that never ran: End returns at
    // once in this state.
    recording->state_ = RecordingState::Failed;
    return nullptr;
}

CRecording::CRecording(Object<GstElement> pipeline)
    : pipeline_(std::move(pipeline), [this](const GstMessage& message) {
          if (GST_MESSAGE_TYPE(&message) == GST_MESSAGE_ERROR) OnError(message);
      })
{}

// Goes from the element that sent the message up through the bins around it. The pipeline itself
// is left out, because bins take on the source flag from what they contain, and then every error
// would seem to come from a device.
bool CRecording::IsOfDevice(const GstMessage& message) const
{
    const GstObject* whole = GST_OBJECT(pipeline_.Get());
    for (GstObject* each = GST_MESSAGE_SRC(&message); each && each != whole; each = GST_OBJECT_PARENT(each))
        if (GST_IS_ELEMENT(each) && GST_OBJECT_FLAG_IS_SET(each, GST_ELEMENT_FLAG_SOURCE)) return true;
    return false;
}

/// Who pulls out the camera keeps the film.
void CRecording::OnError(const GstMessage& message)
{
    End(IsOfDevice(message));
}

void CRecording::End(bool is_whole)
{
    // Only the first call counts. The destructor calls this, too, after a Stop or an error.
    if (state_ != RecordingState::Running && state_ != RecordingState::Paused) return;
    // Must come before the change of state, since GetDuration then gives only the stored value.
    duration_ = GetDuration();
    if (is_whole) {
        // Who is paused doesn't pass on the end.
        if (state_ == RecordingState::Paused) gst_element_set_state(pipeline_.Get(), GST_STATE_PLAYING);
        // The container needs the end to complete the file: MP4 gets its index only then.
        gst_element_send_event(pipeline_.Get(), gst_event_new_eos());
        is_whole = false;
        // More errors of a lost device are passed over while the end makes its way to the disk.
        // Another error, or no message within the patience, leaves the recording failed.
        while (const auto message = pipeline_.WaitFor(GST_MESSAGE_EOS | GST_MESSAGE_ERROR, CPipeline::Patience)) {
            is_whole = GST_MESSAGE_TYPE(message.get()) == GST_MESSAGE_EOS;
            if (is_whole || !IsOfDevice(*message)) break;
        }
    }
    state_ = is_whole ? RecordingState::Complete : RecordingState::Failed;
    gst_element_set_state(pipeline_.Get(), GST_STATE_NULL);
}

double CRecording::GetDuration() const
{
    if (state_ != RecordingState::Running && state_ != RecordingState::Paused) return duration_;
    // While running, the clock tells the time. While paused, the start time holds the running time
    // at which the pause began, so pauses don't count.
    const GstClockTime time = state_ == RecordingState::Running ? gst_element_get_current_running_time(pipeline_.Get())
                                                                : gst_element_get_start_time(pipeline_.Get());
    return GST_CLOCK_TIME_IS_VALID(time) ? double(time) / GST_USECOND : 0;
}

bool CRecording::Pause(bool pause)
{
    if (state_ != RecordingState::Running && state_ != RecordingState::Paused) return false;
    // Live sources send nothing while they are paused, so there is nothing to wait for.
    if (gst_element_set_state(pipeline_.Get(), pause ? GST_STATE_PAUSED : GST_STATE_PLAYING) ==
        GST_STATE_CHANGE_FAILURE)
        return false;
    // Only now, so that a refused change leaves the old state.
    state_ = pause ? RecordingState::Paused : RecordingState::Running;
    return true;
}

} // namespace QV::Films
