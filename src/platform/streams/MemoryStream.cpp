/*
 * Keeps a stream's bytes in one block, which writes enlarge by doubling and which comes from the
 * heap or, from `LargeBlock` on, from a `ClearMemory`. `memory_` tells who owns the block: itself
 * when it has data, otherwise `data_` must go to `std::free`. The position stays within the size,
 * the size within the capacity and that within `LargestMemoryStream`, so differences don't wrap
 * and lengths fit into 32 bits. The version rises when the block moves or the size changes.
 */
#include "platform/streams/MemoryStream.h"

#include <cstdlib>

namespace QV {

constexpr std::uint64_t LargestMemoryStream = 0x7FFFFFFF;
constexpr std::uint64_t SmallestCapacity = 256;

/// From here on data lie on large pages of their own.
constexpr std::uint64_t LargeBlock = 4 << 20;

ISmartPtr<CMemoryStream> CMemoryStream::Create(ClearMemory memory, std::uint64_t size)
{
    if (size > memory.GetSize() || size > LargestMemoryStream) ThrowError(Error::InvalidParam);
    const ISmartPtr<CMemoryStream> stream = Create();
    stream->memory_ = std::move(memory);
    stream->data_ = stream->memory_.GetData();
    stream->size_ = stream->capacity_ = size;
    return stream;
}

CMemoryStream::~CMemoryStream()
{
    if (!memory_.GetData()) std::free(data_);
}

void CMemoryStream::Reallocate(std::uint64_t capacity)
{
    if (capacity > LargestMemoryStream) ThrowError(Error::OutOfMemory);
    if (capacity == capacity_) return;
    ++version_;
    if (capacity < LargeBlock && !memory_.GetData()) {
        // Capacity 0 is freed separately, since what `realloc` does with it depends on the
        // implementation. A failed `realloc` leaves the old block in place, so the throw loses no
        // data.
        void* moved = capacity ? std::realloc(data_, capacity) : nullptr;
        if (capacity && !moved) ThrowError(Error::OutOfMemory);
        if (!capacity) std::free(data_);
        data_ = static_cast<std::uint8_t*>(moved);
    } else {
        MoveTo(capacity);
    }
    capacity_ = capacity;
}

/// To or from large pages.
void CMemoryStream::MoveTo(std::uint64_t capacity)
{
    ClearMemory large = capacity >= LargeBlock ? ClearMemory(capacity) : ClearMemory();
    std::uint8_t* block = large.GetData();
    if (!block && capacity) block = static_cast<std::uint8_t*>(std::malloc(capacity));
    if (!block && capacity) ThrowError(Error::OutOfMemory);
    if (const std::uint64_t kept = std::min(size_, capacity)) std::memcpy(block, data_, kept);
    // Must come before `memory_` is replaced, which until then tells who owns the old block.
    if (!memory_.GetData()) std::free(data_);
    memory_ = std::move(large);
    data_ = block;
}

void CMemoryStream::Grow(std::uint64_t needed)
{
    // From capacity 0 a need of 10 bytes gives 256; from 256, a need of 300 gives 512 and one of
    // 1,000 exactly 1,000.
    const std::uint64_t wanted = std::min(std::max(2 * capacity_, SmallestCapacity), LargestMemoryStream);
    Reallocate(std::max(needed, wanted));
}

std::uint32_t CMemoryStream::Read(void* buffer, std::uint32_t count)
{
    const std::uint32_t length = ReadAt(position_, buffer, count);
    position_ += length;
    return length;
}

std::uint32_t CMemoryStream::ReadAt(std::uint64_t position, void* buffer, std::uint32_t count)
{
    if (!buffer) ThrowError(Error::InvalidParam);
    const std::uint32_t length = std::uint32_t(std::min<std::uint64_t>(count, size_ - std::min(size_, position)));
    if (length) std::memcpy(buffer, data_ + position, length);
    return length;
}

std::uint32_t CMemoryStream::Write(const void* data, std::uint32_t count)
{
    if (!data) ThrowError(Error::InvalidParam);
    if (count == 0) return 0;
    if (position_ + count > capacity_) {
        // The data may be the stream's own: copies within a stream read from the memory that moves here.
        const auto distance = std::uintptr_t(data) - std::uintptr_t(data_);
        Grow(position_ + count);
        // The distance is unsigned: an address below the block wraps to a huge value, so one
        // comparison checks both ends.
        if (distance < size_) data = data_ + distance;
    }
    std::memmove(data_ + position_, data, count);
    position_ += count;
    // Overwriting within the size keeps direct pointers valid and shows through them, so the
    // version stays.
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

// With capacity 1,000 a cut to 600 keeps the block and one to 400 moves it. `size_` changes after
// `Reallocate`, because `MoveTo` takes from the old size how many bytes to carry over.
void CMemoryStream::SetSize(std::uint64_t size)
{
    // Cutting off a little is no reason to move everything.
    if (size > capacity_ || size < capacity_ / 2) Reallocate(size);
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
