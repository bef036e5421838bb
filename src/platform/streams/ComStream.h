// A stream that other programs' components share with the library.
#pragma once

#include "platform/streams/Stream.h"

namespace QV {

/// Unlike other streams its position may lie behind the end: reading gives nothing there, and writing fills the gap
/// with zeros. `CopyTo` refuses to copy more than there is (code 0x4007). The bytes can only be read and written, never
/// reached directly.
class IComStream : public IStream {
public:
    /// What was wrapped.
    virtual StreamPtr GetComStream() = 0;
};

/// Code 0x4007 without a stream.
ISmartPtr<IComStream> CreateComStream(const StreamPtr& stream);

} // namespace QV
