// The door to the module that plays and records.
#pragma once

#include "system/MediaModule.h"

namespace QV::Media {

/// Null, and a line in the log, where it or GStreamer isn't installed.
const OS::SMediaModule* GetMediaLibrary();

} // namespace QV::Media
