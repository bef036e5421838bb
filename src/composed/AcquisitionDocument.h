// Scanned pages as a document.
#pragma once

#include "media/Scanners.h"
#include "platform/documents/Document.h"

namespace QV {

/// Pages that aren't there are code 0x4003.
class IAcquisitionDocument : public IBaseDocument {
public:
    virtual std::uint32_t GetPageCount() const = 0;
    virtual ISmartPtr<Graphics::IBitmapDataEx> GetPageImage(std::uint32_t index) const = 0;
    /// A page for each of its frames. Scanners that name no sensible resolution have one of 96 dots per inch.
    virtual void InsertImage(const ISmartPtr<Graphics::IBitmapDataEx>& picture, std::uint32_t position) = 0;
    virtual void MovePage(std::uint32_t from, std::uint32_t to) = 0;
    virtual void RemovePage(std::uint32_t index) = 0;
    /// Inserts what the device scans, in that order, and answers how many pages that were. When it fails, what it had
    /// scanned before is inserted all the same.
    virtual std::uint32_t Acquire(IAcquisitionDevice& device, std::uint32_t position) = 0;
    /// See `CreateAcquisitionDevices`.
    virtual ISmartPtr<IAcquisitionDevices> GetDevices(std::uint32_t version) = 0;
};

} // namespace QV
