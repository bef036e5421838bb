/*
 * Keeps objects in a list ordered by last use, with a map from keys into that list and a sum of
 * their bytes, which change together under one mutex. Storing puts an entry in front, finding
 * moves it there, and making room takes from the back. What leaves goes to a local list declared
 * outside the locked block, so that objects are released after the mutex is free.
 */
#include "codecs/images/PictureCache.h"

#include "platform/Memory.h"

#include <atomic>

namespace QV::Graphics {

CPictureCache& CPictureCache::Instance()
{
    // Never destroyed: documents may outlive the end of `main`.
    static CPictureCache& cache = *new CPictureCache;
    return cache;
}

CPictureCache::CPictureCache()
{
    constexpr std::uint64_t least = 64, most = 1024;
    // 16384 MB installed give 512 MB and 1024 MB give the least, 64 MB; the shift turns them into
    // bytes.
    limit_ = std::clamp<std::uint64_t>(OS::CMemory::Instance().GetInstalledMemoryMB() / 32, least, most) << 20;
}

std::uint64_t CPictureCache::GetNextNumber()
{
    static std::atomic<std::uint64_t> last = 0;
    return ++last;
}

ISmartPtr<IRefObject> CPictureCache::Find(const PictureKey& key)
{
    const std::lock_guard lock(mutex_);
    const auto found = index_.find(key);
    if (found == index_.end()) return nullptr;
    // Splicing moves the node itself, so the iterator in `index_` stays valid.
    entries_.splice(entries_.begin(), entries_, found->second);
    return found->second->object;
}

void CPictureCache::Store(const PictureKey& key, const ISmartPtr<IRefObject>& object, std::uint64_t bytes)
{
    Entries dropped;
    {
        const std::lock_guard lock(mutex_);
        if (!WouldKeep(bytes) || index_.contains(key)) return;
        entries_.push_front({key, object, bytes});
        index_[key] = entries_.begin();
        used_ += bytes;
        // The new entry is in front and no larger than a quarter of the limit, so it stays.
        dropped = MakeRoom(limit_);
    }
}

CPictureCache::Entries CPictureCache::MakeRoom(std::uint64_t bytes)
{
    Entries dropped;
    // Callers hold the mutex. `used_` is the sum over all entries, so it reaches 0 when the list
    // is empty, even if `bytes` is 0.
    while (used_ > bytes) {
        used_ -= entries_.back().bytes;
        index_.erase(entries_.back().key);
        dropped.splice(dropped.end(), entries_, std::prev(entries_.end()));
    }
    return dropped;
}

void CPictureCache::Forget(std::uint64_t picture)
{
    Entries dropped;
    {
        const std::lock_guard lock(mutex_);
        // Keys sort by picture first, so all of one picture follow each other from here.
        auto found = index_.lower_bound({picture, 0, 0});
        while (found != index_.end() && found->first.picture == picture) {
            used_ -= found->second->bytes;
            dropped.splice(dropped.end(), entries_, found->second);
            found = index_.erase(found);
        }
    }
}

void CPictureCache::SetLimit(std::uint64_t bytes)
{
    Entries dropped;
    {
        const std::lock_guard lock(mutex_);
        limit_ = bytes;
        dropped = MakeRoom(bytes);
    }
}

void CPictureCache::Shrink(std::uint64_t bytes)
{
    Entries dropped;
    {
        const std::lock_guard lock(mutex_);
        // `limit_` stays as it was, so the cache may fill up again.
        dropped = MakeRoom(bytes);
    }
}

} // namespace QV::Graphics
