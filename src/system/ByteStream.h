// Bytes for the system layers, which know nothing of the streams above them.
#pragma once

#include <cstddef>
#include <cstdint>

namespace QV {

class IByteSource {
public:
    virtual std::uint64_t GetSize() = 0;
    /// Answers how many bytes were read; 0 at the end.
    virtual std::size_t ReadAt(std::uint64_t position, void* buffer, std::size_t count) = 0;

protected:
    ~IByteSource() = default;
};

class IByteSink {
public:
    /// Appends everything or throws.
    virtual void Write(const void* data, std::size_t count) = 0;

protected:
    ~IByteSink() = default;
};

} // namespace QV
