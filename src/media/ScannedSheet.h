#pragma once

#include "base/RefObject.h"
#include "system/ScanningModule.h"

namespace QV::Graphics {
class IBitmapDataEx;
}

namespace QV::Media {

/// The picture of the next sheet. Null when there is none, or none that is whole; `result` then tells why.
ISmartPtr<Graphics::IBitmapDataEx> ReadSheet(OS::IScanner& scanner, OS::ScanResult& result);

} // namespace QV::Media
