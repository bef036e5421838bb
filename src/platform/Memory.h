// The memory service: what the machine has, and the buffer sizes that follow from it.
#pragma once

#include <cstddef>
#include <cstdint>

namespace QV::OS {

class CMemory {
public:
    static CMemory& Instance();

    /// Rounded to whole GB, at least 1024.
    std::uint32_t GetInstalledMemoryMB() const { return installed_mb_; }
    /// Factor × installed MB / 1024, the measure of buffers and spill limits. No result may depend on it.
    std::uint32_t GetClusterSizeKB() const;
    std::uint32_t GetClusterFactor() const { return cluster_factor_; }
    /// At most 1024; answers what is in force.
    std::uint32_t SetClusterFactor(std::uint32_t factor);

private:
    CMemory();

    std::uint32_t installed_mb_;
    std::uint32_t cluster_factor_ = 32;
};

/// What block-wise readers, codecs and packages take as buffer: max (32 KB, 256 × cluster size in KB) bytes.
std::uint32_t GetBlockSize();

} // namespace QV::OS
