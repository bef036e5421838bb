// Files whose bytes are used where the system keeps them: installed fonts, resource packs.
#pragma once

#include "platform/streams/Stream.h"

#include <string_view>

namespace QV {

/// A read-only stream; all streams on one file share its memory, also between processes. Only for files that are
/// replaced as a whole when they change: one that is cut while it is open ends the process. Null when there is no such
/// file, or an empty one. `path` is as the system takes it.
StreamPtr OpenMappedFile(const std::string& path);

} // namespace QV
