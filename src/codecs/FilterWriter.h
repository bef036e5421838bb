// Collects what a decoder puts out byte by byte.
#pragma once

#include "base/Guards.h"
#include "platform/streams/Stream.h"

#include <algorithm>
#include <cstring>
#include <memory>

namespace QV::Filters {

/// Hands full chunks to the stream and counts them against the budget. Call `Flush` at the end: the destructor drops
/// what is left.
class CFilterWriter {
public:
    CFilterWriter(IStream& target, COutputBudget& budget)
        : target_(target),
          budget_(budget),
          chunk_(new std::uint8_t[ChunkSize])
    {}

    void WriteByte(std::uint8_t byte)
    {
        if (used_ == ChunkSize) Flush();
        chunk_[used_++] = byte;
    }
    void Write(const std::uint8_t* data, std::size_t count)
    {
        Append(count, [&](std::uint8_t* room, std::size_t part) {
            std::memcpy(room, data, part);
            data += part;
        });
    }
    void Repeat(std::uint8_t byte, std::size_t count)
    {
        Append(count, [&](std::uint8_t* room, std::size_t part) { std::memset(room, byte, part); });
    }
    void Flush()
    {
        budget_.Take(used_);
        if (used_) target_.Write(chunk_.get(), std::uint32_t(used_));
        used_ = 0;
    }

private:
    static constexpr std::size_t ChunkSize = 65536;

    template<class Fill>
    void Append(std::size_t count, Fill fill)
    {
        while (count) {
            if (used_ == ChunkSize) Flush();
            const std::size_t part = std::min(count, ChunkSize - used_);
            fill(chunk_.get() + used_, part);
            used_ += part;
            count -= part;
        }
    }

    IStream& target_;
    COutputBudget& budget_;
    std::unique_ptr<std::uint8_t[]> chunk_;
    std::size_t used_ = 0;
};

} // namespace QV::Filters
