// Scanned pages as a document.
#pragma once

#include "platform/LaterInterfaces.h"
#include "platform/documents/Document.h"

namespace QV {

namespace Graphics {
class IBitmapDataEx;
}

/// Pages that aren't there are code 0x4003.
class IAcquisitionDocument : public IBaseDocument {
public:
    virtual std::uint32_t GetPageCount() const = 0;
    virtual ISmartPtr<Graphics::IBitmapDataEx> GetPageImage(std::uint32_t index) const = 0;
    /// Scanners that name no sensible resolution have one of 96 dots per inch.
    virtual void InsertImage(const ISmartPtr<Graphics::IBitmapDataEx>& picture, std::uint32_t position) = 0;
    virtual void MovePage(std::uint32_t from, std::uint32_t to) = 0;
    virtual void RemovePage(std::uint32_t index) = 0;
    /// The number of pages that were scanned and inserted. Code 0x4006 until the library knows scanners.
    virtual std::uint32_t Acquire(IAcquisitionDevice& device, std::uint32_t position) = 0;
    /// Code 0x4006 until the library knows scanners.
    virtual ISmartPtr<IAcquisitionDevices> GetDevices(std::uint32_t options) = 0;
};

} // namespace QV
