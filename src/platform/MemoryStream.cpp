/*
 * Keeps a stream in one block of memory that grows as it is written. `Write` and `SetSize` reach
 * `Reallocate`, the one place where the block is replaced, and `size_` never exceeds `capacity_`.
 * `version_` rises when the block or the size changes, which tells holders of a direct pointer to
 * fetch it again.
 */
#include "platform/MemoryStream.h"

#include "base/LargePages.h"

#include <cstdlib>

namespace QV {

constexpr std::uint64_t LargestMemoryStream = 0x7FFFFFFF;
constexpr std::uint64_t SmallestCapacity = 256;

constexpr std::uint64_t LargeBlock = 2 * LargePage;

static void* AllocateLargeBlock(std::uint64_t size)
{
    // `aligned_alloc` wants a multiple of the alignment. The mask rounds up correctly only while
    // `LargePage` is a power of two.
    const std::uint64_t rounded = (size + LargePage - 1) & ~(LargePage - 1);
    void* block = std::aligned_alloc(LargePage, rounded);
    if (block) AskForLargePages(block, rounded);
    return block;
}

CMemoryStream::~CMemoryStream()
{
    std::free(data_);
}

// Changes the block and `capacity_` only; `size_` and `position_` are left to the caller. If
// memory runs out, the old block and its data are still in place when the error is raised.
void CMemoryStream::Reallocate(std::uint64_t capacity)
{
    if (capacity > LargestMemoryStream) ThrowError(Error::OutOfMemory);
    if (capacity == capacity_) return;
    ++version_;
    if (capacity == 0) {
        std::free(std::exchange(data_, nullptr));
    } else if (capacity >= LargeBlock) {
        // `realloc` wouldn't keep the alignment, hence a new block and a copy. `free` takes blocks
        // of both kinds, so a stream may pass from one way to the other.
        void* block = AllocateLargeBlock(capacity);
        if (!block) ThrowError(Error::OutOfMemory);
        if (data_) std::memcpy(block, data_, std::min(size_, capacity));
        std::free(std::exchange(data_, static_cast<std::uint8_t*>(block)));
    } else {
        void* moved = std::realloc(data_, capacity);
        if (!moved) ThrowError(Error::OutOfMemory);
        data_ = static_cast<std::uint8_t*>(moved);
    }
    capacity_ = capacity;
}

void CMemoryStream::Grow(std::uint64_t needed)
{
    // Doubling keeps many small writes cheap: the first byte brings 256, the 257th brings 512. A
    // larger need is met exactly, and one above the limit is refused by `Reallocate`.
    const std::uint64_t wanted = std::min(std::max(2 * capacity_, SmallestCapacity), LargestMemoryStream);
    Reallocate(std::max(needed, wanted));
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
        // The data may be the stream's own: copies within a stream read from the memory that moves here.
        const auto distance = std::uintptr_t(data) - std::uintptr_t(data_);
        // `distance` was taken before this call because the old block is gone after it. It is
        // unsigned, so an address below the block wraps to a huge number and one comparison covers
        // both sides.
        Grow(position_ + count);
        if (distance < size_) data = data_ + distance;
    }
    // Source and target may overlap when the stream is copied into itself, which `memcpy` doesn't
    // allow.
    std::memmove(data_ + position_, data, count);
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

// With a capacity of 1000, a size of 600 keeps the block while 400 moves to a smaller one. A
// position beyond the new end is drawn back to it.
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
    // The cast loses nothing, since a size is at most `LargestMemoryStream`.
    const std::uint32_t length = std::uint32_t(std::min(count, size_ - position_));
    if (length) target.Write(data_ + position_, length);
}

// The pointer holds until the block is next replaced. At or past the end it is null with length 0.
std::uint8_t* CMemoryStream::GetDirectBuffer(std::uint32_t& length, std::uint64_t position)
{
    length = position < size_ ? std::uint32_t(size_ - position) : 0;
    return length ? data_ + position : nullptr;
}

} // namespace QV
