#pragma once

#include "media/Scanners.h"
#include "system/ScanningModule.h"

namespace QV::Media {

/// Null for a list that never finds a device.
ISmartPtr<IAcquisitionDevices> CreateScannerList(std::shared_ptr<OS::IScanners> scanners);

} // namespace QV::Media
