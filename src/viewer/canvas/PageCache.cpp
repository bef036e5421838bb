/*
 * Keeps pictures of pages within a budget of bytes. The list holds them from the longest unused to
 * the latest, and the map finds their list nodes by page, so both must change together.
 */
#include "viewer/canvas/PageCache.h"

#include "platform/Log.h"

namespace QV::Viewer {

constexpr std::uint64_t CacheUnit = 1232896;

CPageCache::CPageCache(std::uint32_t units, double zoom, std::uint32_t rotation, const ISmartPtr<CPageCache>& previous)
    : budget_(units * CacheUnit),
      zoom_(zoom),
      rotation_(rotation),
      previous_(previous)
{
    // Keeps the chain at two caches, however often the zoom changes.
    if (previous_) previous_->ReleasePrevious();
}

CPageCache::Found CPageCache::Find(std::int32_t page)
{
    const auto found = entries_.find(page);
    if (found == entries_.end()) return previous_ ? previous_->Find(page) : Found{};
    // Splicing keeps iterators valid, so the map needs no change.
    list_.splice(list_.end(), list_, found->second);
    return {found->second->picture, zoom_, rotation_};
}

void CPageCache::Add(std::int32_t page, const Picture& picture)
{
    if (const auto old = entries_.find(page); old != entries_.end()) Erase(old->second);
    const Drawing::PixelSize size = picture->GetBitmap()->GetSize();
    const std::uint64_t bytes = std::uint64_t(size.width) * size.height * 4;
    // A picture larger than the whole budget empties the list and is added all the same, so
    // `used_` can exceed `budget_`.
    while (!list_.empty() && used_ + bytes > budget_) {
        Log::WriteLine(6, "Remove cache page: ", list_.front().page);
        Erase(list_.begin());
    }
    used_ += bytes;
    Log::WriteLine(6, "Add cache page: ", page, ", ", bytes / 1024, " + ", used_ / 1024);
    entries_[page] = list_.insert(list_.end(), {page, bytes, picture});
}

bool CPageCache::Remove(std::int32_t page)
{
    // Both caches must drop the page, or `Find` would fall back to the old picture in the previous
    // one.
    const bool was_in_previous = previous_ && previous_->Remove(page);
    const auto found = entries_.find(page);
    if (found == entries_.end()) return was_in_previous;
    Erase(found->second);
    return true;
}

void CPageCache::Clear()
{
    previous_ = nullptr;
    entries_.clear();
    list_.clear();
    used_ = 0;
}

void CPageCache::Erase(std::list<Entry>::iterator entry)
{
    used_ -= entry->size;
    entries_.erase(entry->page);
    // Goes last, because the entry is read for its size and page before.
    list_.erase(entry);
}

} // namespace QV::Viewer
