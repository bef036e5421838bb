#include "platform/MemoryStream.h"

#include "platform/Memory.h"

#include <cstdlib>

namespace QV {

constexpr std::uint64_t LargestMemoryStream = 0x7FFFFFFF;

// Small streams stay small; with the cluster factor 0 growth must not follow single writes.
static std::uint32_t GetFirstGrowStep()
{
    return std::max<std::uint32_t>(256, 8 * OS::CMemory::Instance().GetClusterSizeKB());
}

CMemoryStream::CMemoryStream() : grow_step_(GetFirstGrowStep()) {}

CMemoryStream::~CMemoryStream()
{
    std::free(data_);
}

void CMemoryStream::Reallocate(std::uint64_t capacity)
{
    if (capacity > LargestMemoryStream) ThrowError(Error::OutOfMemory);
    if (capacity == capacity_) return;
    ++version_;
    if (capacity == 0) {
        std::free(std::exchange(data_, nullptr));
    } else {
        void* moved = std::realloc(data_, capacity);
        if (!moved) ThrowError(Error::OutOfMemory);
        data_ = static_cast<std::uint8_t*>(moved);
    }
    capacity_ = capacity;
}

std::uint32_t CMemoryStream::Read(void* buffer, std::uint32_t count)
{
    if (!buffer) ThrowError(Error::InvalidParam);
    const std::uint32_t length = std::uint32_t(std::min<std::uint64_t>(count, size_ - position_));
    if (length) std::memcpy(buffer, data_ + position_, length);
    position_ += length;
    return length;
}

std::uint32_t CMemoryStream::Write(const void* data, std::uint32_t count)
{
    if (!data) ThrowError(Error::InvalidParam);
    if (count == 0) return 0;
    if (position_ + count > capacity_) {
        const std::uint64_t wanted = position_ + std::max(count, grow_step_);
        Reallocate(position_ + count > LargestMemoryStream ? wanted : std::min(wanted, LargestMemoryStream));
        // At first in steps of four times the last, then by half of what is there: a large stream is copied few times.
        if (grow_step_ < 8192 * std::uint64_t(OS::CMemory::Instance().GetClusterSizeKB())) grow_step_ *= 4;
        grow_step_ = std::uint32_t(std::max<std::uint64_t>(grow_step_, capacity_ / 2));
    }
    std::memcpy(data_ + position_, data, count);
    position_ += count;
    if (position_ > size_) {
        size_ = position_;
        ++version_;
    }
    return count;
}

void CMemoryStream::Seek(std::uint64_t distance, SeekOrigin origin)
{
    position_ = ResolveSeek(position_, size_, distance, origin);
}

void CMemoryStream::SetSize(std::uint64_t size)
{
    Reallocate(size);
    ++version_;
    size_ = size;
    position_ = std::min(position_, size);
}

void CMemoryStream::CopyTo(IStream& target, std::uint64_t count)
{
    const std::uint32_t length = std::uint32_t(std::min(count, size_ - position_));
    if (length) target.Write(data_ + position_, length);
}

std::uint8_t* CMemoryStream::GetDirectBuffer(std::uint32_t& length, std::uint64_t position)
{
    length = position < size_ ? std::uint32_t(size_ - position) : 0;
    return length ? data_ + position : nullptr;
}

} // namespace QV
