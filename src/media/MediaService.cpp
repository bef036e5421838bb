// What the factory gives hosts for sound and video.
#include "media/MediaLibrary.h"
#include "media/MediaPlayer.h"
#include "media/MediaRecorder.h"
#include "platform/App.h"
#include "platform/Log.h"
#include "system/Module.h"

namespace QV {

namespace Media {

// Callers have to check for null each time; the log gets a line for each call that finds no
// module.
const OS::SMediaModule* GetMediaLibrary()
{
    const auto* library = OS::OpenModule<OS::SMediaModule>();
    if (!library) Log::WriteLine(2, "Media Library is not available");
    return library;
}

namespace {

// Makes players and clips, and keeps the list of devices that hosts walk through.
class CMedia final : public IMedia {
public:
    ISmartPtr<IPlayerEx> CreatePlayer() override { return MakeRef<CMediaPlayer>(); }
    ISmartPtr<IClipStream> CreateClipStream() override { return MakeRef<CMediaClipStream>(); }
    ISmartPtr<IMediaDevice> GetNextDevice(const IMediaDevice* previous) override
    {
        if (!previous) ListDevices();
        const auto known = std::find_if(devices_.begin(), devices_.end(),
                                        [&](const auto& device) { return device.Get() == previous; });
        // With two devices, null gives the first, the first gives the second, and the second gives
        // null. A device that isn't in the list gives null as well; adding one to the end would be
        // out of bounds.
        const auto next = !previous ? devices_.begin() : known == devices_.end() ? known : known + 1;
        return next == devices_.end() ? nullptr : *next;
    }
    ISmartPtr<IMediaDevice> FindDevice(std::u16string_view name) override
    {
        if (name.empty()) ThrowError(Error::InvalidParam);
        ListDevices();
        // Of devices with the same name, the first in the list is found.
        for (const auto& device : devices_)
            if (device->GetName() == name) return device;
        return nullptr;
    }

private:
    void ListDevices()
    {
        // Emptied before the module is looked for, so without one there are no devices.
        devices_.clear();
        const OS::SMediaModule* library = GetMediaLibrary();
        if (!library) return;
        for (const OS::SCaptureDevice& device : library->list_devices())
            devices_.push_back(MakeRef<CMediaDevice>(device));
    }

    // Each listing makes new objects. Devices from an earlier one can still be used by whoever
    // holds them, but GetNextDevice doesn't find them any more.
    std::vector<ISmartPtr<IMediaDevice>> devices_;
};

} // namespace

} // namespace Media

// All callers share one service, made at the first call.
Media::IMedia* CAppFactory::GetMediaService()
{
    // Never destroyed: the host's other objects may go later.
    static Media::CMedia& service = *new Media::CMedia;
    return &service;
}

} // namespace QV
