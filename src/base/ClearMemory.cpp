#include "base/ClearMemory.h"

#include "base/Exception.h"
#include "base/LargePages.h"

#include <cstdlib>

namespace QV {

/// Whole large pages: more is reserved, and what sticks out on both sides given back.
static std::uint8_t* MapLargePages(std::size_t size)
{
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

ClearMemory::ClearMemory(std::size_t size)
{
    if (size < LargeBlock) {
        size_ = size;
        data_ = static_cast<std::uint8_t*>(std::calloc(size, 1));
        if (!data_) ThrowError(Error::OutOfMemory);
    } else {
        size_ = (size + LargePage - 1) & ~(LargePage - 1);
        data_ = MapLargePages(size_);
    }
}

ClearMemory::~ClearMemory()
{
    if (size_ < LargeBlock)
        std::free(data_);
    else
        ::munmap(data_, size_);
}

} // namespace QV
