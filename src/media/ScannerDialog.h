#pragma once

#include "system/ScanningModule.h"

#include <string_view>

namespace QV::Media {

/// Lets the user choose source, mode and resolution, which the scanner then has. False when he cancels; without a
/// screen true at once.
bool AskForScanSettings(OS::IScanner& scanner, std::u16string_view caption, std::uintptr_t window);

} // namespace QV::Media
