// Files that stand in the address itself: "data:image/png;base64,iVBORw0…".
#pragma once

#include "platform/streams/Stream.h"

#include <string_view>

namespace QV {

bool IsDataUrl(std::u16string_view address);
/// Null for another address, and for one without data. The type isn't looked at: many name a wrong one.
StreamPtr OpenDataUrl(std::u16string_view address);

} // namespace QV
