/*
 * Finds the scanners of this machine and hands them out as devices. `CreateAcquisitionDevices`
 * opens the scanning module for a known version and gives what it starts to a `CScannerList`,
 * which searches when it is first asked and keeps the devices it found. Because they are kept, a
 * caller can pass a device back to get the one after it.
 */
#include "media/ScannerList.h"

#include "media/ScannerDevice.h"
#include "platform/Log.h"
#include "system/Module.h"

namespace QV::Media {

namespace {

class CScannerList final : public CRefCounter<IAcquisitionDevices> {
public:
    explicit CScannerList(std::shared_ptr<OS::IScanners> scanners) : scanners_(std::move(scanners)) {}

    std::uint32_t GetKind() const override { return KindDefault; }
    ISmartPtr<IAcquisitionDevice> GetNextDevice(const IAcquisitionDevice* previous) override
    {
        // A walk through the list begins with null, so the search happens here and not at later
        // steps.
        if (!previous) Search();
        auto next = devices_.begin();
        if (previous) {
            // Compares the objects themselves, not names or ids: a device for the same scanner
            // from another list isn't found.
            next = std::find(devices_.begin(), devices_.end(), previous);
            if (next == devices_.end()) ThrowError(Error::InvalidParam);
            ++next;
        }
        return next == devices_.end() ? nullptr : *next;
    }
    ISmartPtr<IAcquisitionDevice> FindDevice(std::u16string_view name) override
    {
        Search();
        for (const ISmartPtr<IAcquisitionDevice>& device : devices_)
            if (device->GetName() == name) return device;
        return nullptr;
    }

private:
    void Search()
    {
        // Once something was found the list stays as it is, which keeps earlier devices valid as
        // places in it. An empty list is searched again at the next call.
        if (!devices_.empty()) return;
        if (!scanners_) return Log::WriteLine(3, "Scanning is not available!");
        for (const OS::SScannerInfo& info : scanners_->List())
            devices_.push_back(MakeRef<CScannerDevice>(scanners_, info));
        Log::WriteLine(3, std::uint64_t(devices_.size()), "scanner(s)");
    }

    std::shared_ptr<OS::IScanners> scanners_;
    std::vector<ISmartPtr<IAcquisitionDevice>> devices_;
};

} // namespace

ISmartPtr<IAcquisitionDevices> CreateScannerList(std::shared_ptr<OS::IScanners> scanners)
{
    return MakeRef<CScannerList>(std::move(scanners));
}

} // namespace QV::Media

namespace QV {

ISmartPtr<IAcquisitionDevices> CreateAcquisitionDevices(std::uint32_t version)
{
    const bool is_known = version == 1 || version == 2;
    const OS::SScanningModule* module = is_known ? OS::OpenModule<OS::SScanningModule>() : nullptr;
    return Media::CreateScannerList(module ? module->start() : nullptr);
}

} // namespace QV
