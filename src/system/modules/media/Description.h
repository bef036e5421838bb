// What a clip consists of.
#pragma once

#include "system/MediaModule.h"

namespace QV::Films {

/// False when it has neither sound nor pictures.
bool Describe(IByteSource& clip, OS::SClipDescription& description);

} // namespace QV::Films
