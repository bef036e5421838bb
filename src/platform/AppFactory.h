// Where hosts make their objects.
#pragma once

#include "platform/Stream.h"

#include <string_view>

namespace QV {

/// Objects arrive with one reference, which the caller's pointer holds. They belong to one thread at a time.
class IAppFactory {
public:
    virtual StreamPtr CreateMemoryStream() = 0;
    virtual StreamPtr OpenFileForReading(std::u16string_view path) = 0;
    /// Creates the file, or empties it.
    virtual StreamPtr CreateFileForWriting(std::u16string_view path) = 0;

protected:
    ~IAppFactory() = default;
};

} // namespace QV
