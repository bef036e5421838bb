// Memory for much that comes at once: pictures, decoded data, the objects of large files.
#pragma once

#include <cstddef>
#include <cstdint>
#include <sys/mman.h>

namespace QV {

constexpr std::size_t LargePage = 2 << 20;

/// Call this for a block that is new and will be filled. Made of small pages, some megabytes take the system longer to
/// hand out than a decoder takes to fill them. Parts of the block that are no whole large page stay as they are.
inline void AskForLargePages(void* block, std::size_t size)
{
    const std::uintptr_t start = (std::uintptr_t(block) + LargePage - 1) & ~(LargePage - 1);
    const std::uintptr_t end = (std::uintptr_t(block) + size) & ~(LargePage - 1);
    if (start < end) ::madvise(reinterpret_cast<void*>(start), end - start, MADV_HUGEPAGE);
}

/// A block of zeros on large pages alone; `size` is a multiple of theirs. Whoever asks gives it back with `munmap`.
/// Code 14 when there is none.
std::uint8_t* MapLargePages(std::size_t size);

} // namespace QV
