/*
 * Measures the physical memory once, on first use, and derives the buffer size from it and an
 * adjustable factor.
 */
#include "platform/Memory.h"

#include <algorithm>
#include <unistd.h>

namespace QV::OS {

CMemory& CMemory::Instance()
{
    // Never destroyed: objects may outlive the end of `main`.
    static CMemory& service = *new CMemory;
    return service;
}

CMemory::CMemory()
{
    const std::uint64_t bytes = std::uint64_t(sysconf(_SC_PHYS_PAGES)) * std::uint64_t(sysconf(_SC_PAGESIZE));
    // Adding half a GB before cutting rounds to the nearest one: 7900 MB become 8412 and then
    // 8192.
    const std::uint64_t rounded = ((bytes >> 20) + 512) & ~std::uint64_t(1023);
    installed_mb_ = std::uint32_t(std::clamp<std::uint64_t>(rounded, 1024, 1u << 30));
}

std::uint32_t CMemory::GetClusterSizeKB() const
{
    // In 64 bits, as the product can reach 2^40. Factor 32 with 8192 MB gives 256 KB.
    const std::uint64_t size = std::uint64_t(cluster_factor_) * installed_mb_ / 1024;
    return std::uint32_t(std::min<std::uint64_t>(size, 1u << 20));
}

std::uint32_t CMemory::SetClusterFactor(std::uint32_t factor)
{
    return cluster_factor_ = std::min(factor, 1024u);
}

} // namespace QV::OS
