// Decoded pictures of the whole process, within one limit: who shows a picture asks here again instead of keeping it.
#pragma once

#include "base/RefObject.h"

#include <cstdint>
#include <list>
#include <map>
#include <mutex>

namespace QV::Graphics {

struct PictureKey {
    /// From `CPictureCache::GetNextNumber`, never an address: the next object may get the same one.
    std::uint64_t picture = 0;
    /// Changes with what the picture is made from.
    std::uint64_t version = 0;
    /// Sizes, masks and the like of one picture.
    std::uint64_t variant = 0;
    auto operator<=>(const PictureKey&) const = default;
};

/// For objects on `CSharedRefCounter`, since any thread may push out what another one has stored.
class CPictureCache {
public:
    static CPictureCache& Instance();
    static std::uint64_t GetNextNumber();

    /// Null when it was never stored, or had to go.
    ISmartPtr<IRefObject> Find(const PictureKey& key);
    template<class T>
    ISmartPtr<T> FindAs(const PictureKey& key)
    {
        return QueryInterface<T>(Find(key));
    }
    /// The picture used longest ago goes first when there is no room. One that alone exceeds a quarter of the limit is
    /// not kept at all.
    void Store(const PictureKey& key, const ISmartPtr<IRefObject>& object, std::uint64_t bytes);
    bool WouldKeep(std::uint64_t bytes) const { return bytes <= limit_ / 4; }
    /// Everything under this number, when its picture is gone.
    void Forget(std::uint64_t picture);

    std::uint64_t GetLimit() const { return limit_; }
    void SetLimit(std::uint64_t bytes);
    /// Drops pictures as if there were room for so many bytes alone.
    void Shrink(std::uint64_t bytes);

private:
    struct Entry {
        PictureKey key;
        ISmartPtr<IRefObject> object;
        std::uint64_t bytes;
    };
    using Entries = std::list<Entry>;

    CPictureCache();
    /// Takes out what exceeds so many bytes, to be released without the lock.
    Entries MakeRoom(std::uint64_t bytes);

    std::mutex mutex_;
    /// The one used last comes first.
    Entries entries_;
    std::map<PictureKey, Entries::iterator> index_;
    std::uint64_t used_ = 0;
    std::uint64_t limit_;
};

} // namespace QV::Graphics
