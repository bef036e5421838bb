#include "base/LargePages.h"

#include "base/Exception.h"

namespace QV {

std::uint8_t* MapLargePages(std::size_t size)
{
    // More is reserved, and what sticks out on both sides given back.
    void* block =
        ::mmap(nullptr, size + LargePage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (block == MAP_FAILED) ThrowError(Error::OutOfMemory);
    std::uint8_t* start = static_cast<std::uint8_t*>(block);
    const std::size_t before = (LargePage - std::uintptr_t(start) % LargePage) % LargePage;
    if (before) ::munmap(start, before);
    ::munmap(start + before + size, LargePage - before);
    AskForLargePages(start + before, size);
    return start + before;
}

} // namespace QV
