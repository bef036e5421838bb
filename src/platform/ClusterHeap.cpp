#include "platform/ClusterHeap.h"

#include "base/Exception.h"
#include "base/LargePages.h"
#include "platform/Log.h"
#include "platform/Memory.h"

#include <array>
#include <mutex>
#include <sys/mman.h>
#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

namespace QV::OS {

namespace {

/// The leak check looks for pointers in memory that it knows, and these clusters are not of that kind.
void TellLeakCheck([[maybe_unused]] const void* start, [[maybe_unused]] std::size_t size,
                   [[maybe_unused]] bool is_there)
{
#ifdef __SANITIZE_ADDRESS__
    is_there ? __lsan_register_root_region(start, size) : __lsan_unregister_root_region(start, size);
#endif
}

/// The last clusters that were given back. Documents of many pages make and drop a few heaps for each; to map and
/// unmap their memory took the system longer than the pages took us.
class CSpareClusters {
public:
    /// Null when there is none of that size.
    void* Take(std::size_t size)
    {
        const std::lock_guard lock(mutex_);
        for (Spare& spare : spares_)
            if (spare.size == size) return std::exchange(spare, {}).start;
        return nullptr;
    }
    void Give(void* start, std::size_t size)
    {
        constexpr std::size_t largest = 256 << 10;
        if (size <= largest) {
            const std::lock_guard lock(mutex_);
            Spare& oldest = spares_[next_++ % spares_.size()];
            std::swap(oldest.start, start);
            std::swap(oldest.size, size);
        }
        if (start) munmap(start, size);
    }

private:
    struct Spare {
        void* start = nullptr;
        std::size_t size = 0;
    };
    std::mutex mutex_;
    std::array<Spare, 32> spares_{};
    std::size_t next_ = 0;
};
CSpareClusters spare_clusters;

void* MapCluster(std::size_t size, bool will_be_filled)
{
    if (size % LargePage == 0) return MapLargePages(size);
    if (void* spare = spare_clusters.Take(size)) return spare;
    const int fills = will_be_filled ? MAP_POPULATE : 0;
    void* start = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | fills, -1, 0);
    if (start == MAP_FAILED) ThrowError(Error::OutOfMemory);
    return start;
}

} // namespace

CClusterHeap::CClusterHeap(std::uint32_t multiplier, std::uint32_t first_bytes)
    : cluster_size_(std::size_t(CMemory::Instance().GetInstalledMemoryMB()) * std::max(multiplier, 1u)),
      small_bytes_(first_bytes)
{}

CClusterHeap::~CClusterHeap()
{
    // An object may drop references to others while it goes; new entries can't appear, since nobody holds the heap any
    // more.
    for (const Destructor& destructor : destructors_) destructor.destroy(destructor.object);
    for (const Cluster& cluster : clusters_) {
        TellLeakCheck(cluster.start, cluster.size, false);
        spare_clusters.Give(cluster.start, cluster.size);
    }
}

void* CClusterHeap::AllocInSmallBlock(std::size_t size)
{
    std::unique_ptr<std::uint8_t[]> block(new (std::nothrow) std::uint8_t[small_bytes_]);
    if (!block) ThrowError(Error::OutOfMemory);
    std::uint8_t* start = block.get();
    small_blocks_.push_back(std::move(block));
    reserved_ += small_bytes_;
    position_ = start + size;
    end_ = start + small_bytes_;
    constexpr std::size_t largest = 4096;
    small_bytes_ = small_bytes_ < largest ? small_bytes_ * 4 : 0;
    return start;
}

void* CClusterHeap::AllocInNewCluster(std::size_t size)
{
    if (size > std::size_t(-1) / 2) ThrowError(Error::OutOfMemory);
    const std::size_t rounded = (size + 15) & ~std::size_t(15);
    if (rounded <= small_bytes_) return AllocInSmallBlock(rounded);
    small_bytes_ = 0;
    const bool grows = !clusters_.empty() && clusters_.size() % 8 == 0;
    std::size_t usual = grows ? cluster_size_ * 2 : cluster_size_;
    // The objects of large files take the system longer to make room for than the parser to read.
    if (reserved_ >= LargePage) usual = (usual + LargePage - 1) / LargePage * LargePage;
    const std::size_t wanted = rounded > usual ? (rounded / usual + 1) * usual : usual;
    if (wanted > usual) Log::WriteLine(2, "Expand cluster size in heap to ", wanted);
    clusters_.reserve(clusters_.size() + 1);
    // A heap that has filled two will fill the next one, too: its pages come faster all at once than one by one.
    void* start = MapCluster(wanted, clusters_.size() > 1 && wanted == usual);
    TellLeakCheck(start, wanted, true);
    clusters_.push_back({start, wanted});
    // Only now: a request that can't be met changes nothing.
    cluster_size_ = usual;
    reserved_ += wanted;
    position_ = static_cast<std::uint8_t*>(start) + rounded;
    end_ = static_cast<std::uint8_t*>(start) + wanted;
    return start;
}

} // namespace QV::OS
