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

} // namespace QV::OS
