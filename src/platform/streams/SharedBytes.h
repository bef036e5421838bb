// Bytes that many read, at the same time and on several threads.
#pragma once

#include "platform/streams/Stream.h"

#include <memory>
#include <span>

namespace QV {

/// A read-only stream; its views share the bytes, which live as long as the last of them. Writing raises 0x4000.
StreamPtr CreateSharedStream(std::shared_ptr<const void> owner, std::span<const std::uint8_t> bytes);

/// The same over what a stream has in memory. Nobody else may use that stream any more. One without bytes in memory
/// comes back as it is.
StreamPtr ShareStream(const StreamPtr& stream);

} // namespace QV
