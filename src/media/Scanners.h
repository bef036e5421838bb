// Scanners and cameras that make pictures of sheets.
#pragma once

#include "base/Geometry.h"
#include "base/PixelFormat.h"
#include "base/RefObject.h"

#include <string>
#include <string_view>
#include <vector>

namespace QV {

namespace Graphics {
class IBitmapDataEx;
}

enum class ScannerKind : std::int32_t { Other = 0, Scanner = 1, Camera = 2 };

/// One device with its settings. They are read from it when they are first asked for or changed, which raises code 5
/// when it is gone or busy, and reach it with the next scan. Between calls others can use it.
class IAcquisitionDevice : public IRefObject {
public:
    /// Maker and model.
    virtual const std::u16string& GetName() const = 0;
    /// Tells two of the same model apart.
    virtual const std::u16string& GetId() const = 0;
    /// Dots per inch; 0 for a device that doesn't tell.
    virtual std::uint32_t GetResolution() = 0;
    /// 16 at least. Code 0x4007 for what the device doesn't do; between the values that it knows it takes the nearest.
    virtual void SetResolution(std::uint32_t dots_per_inch) = 0;
    /// `PixelGrey1`, `PixelGrey8` or `PixelRGB24`; `PixelIndexed8` for one that is set to make dots of grey.
    virtual Graphics::PixelFormat GetColorMode() = 0;
    /// One of the first three. Code 0x4007 for what the device doesn't do.
    virtual void SetColorMode(Graphics::PixelFormat mode) = 0;
    /// What is scanned, in points from the upper left corner. False when the device doesn't tell.
    virtual bool GetCropBox(qv_rect& area) = 0;
    /// Cut to what the device reaches; code 0x4008 when nothing is left, 0x4007 for an area without size.
    virtual void SetCropBox(const qv_rect& area) = 0;
    virtual ScannerKind GetDeviceKind() const = 0;
    virtual bool GetShowDialog() const = 0;
    /// Whether the user is asked for the settings before each scan. The dialog belongs to the host's X11 window, or to
    /// none with 0. Without a screen nobody is asked.
    virtual void SetShowDialog(bool show, std::uintptr_t window) = 0;
    /// Adds the picture of a sheet, or of all sheets in the feeder. When the user cancels, that is no error. Code
    /// 0x4001 when the device fails or its feeder was empty from the start; what was scanned before is in the list.
    virtual void Acquire(std::vector<ISmartPtr<Graphics::IBitmapDataEx>>& pictures) = 0;
};

/// The devices that were there when the list was first asked, which takes seconds: networks are searched, too.
class IAcquisitionDevices : public IRefObject {
public:
    /// The first one after null; null after the last one. Code 0x4007 for a device of another list.
    virtual ISmartPtr<IAcquisitionDevice> GetNextDevice(const IAcquisitionDevice* previous) = 0;
    /// The first one of exactly that name, or null.
    virtual ISmartPtr<IAcquisitionDevice> FindDevice(std::u16string_view name) = 0;
};

/// Versions 1 and 2 are the same. With other numbers, and where the module for scanning is missing, nothing is found.
ISmartPtr<IAcquisitionDevices> CreateAcquisitionDevices(std::uint32_t version);

} // namespace QV
