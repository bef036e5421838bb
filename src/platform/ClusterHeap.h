// An arena for the many small objects that die together: PDF objects, operators, rich content.
#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <type_traits>
#include <utility>
#include <vector>

namespace QV::OS {

/// Hands out memory by moving a pointer and gives it back all at once. Belongs to one thread.
class CClusterHeap {
public:
    /// The first clusters take installed MB × `multiplier` bytes (callers use 2, 4 or 8); they double every eight
    /// clusters.
    explicit CClusterHeap(std::uint32_t multiplier = 4);
    /// Runs the destructors that `New` remembered, in the order in which the objects were made, then frees the memory.
    ~CClusterHeap();
    CClusterHeap(const CClusterHeap&) = delete;
    CClusterHeap& operator=(const CClusterHeap&) = delete;

    /// Aligned to 16 bytes, not zeroed. Code 14 when memory runs out; the heap stays usable.
    void* Alloc(std::size_t size)
    {
        const std::size_t rounded = (size + 15) & ~std::size_t(15);
        if (rounded < size || rounded > std::size_t(end_ - position_)) return AllocInNewCluster(size);
        void* block = position_;
        position_ += rounded;
        return block;
    }

    /// An object that lives as long as the heap.
    template<class T, class... Arguments>
    T* New(Arguments&&... arguments)
    {
        static_assert(alignof(T) <= 16);
        if constexpr (std::is_trivially_destructible_v<T>) {
            return new (Alloc(sizeof(T))) T(std::forward<Arguments>(arguments)...);
        } else {
            // Room first: once the object exists, remembering it can't fail.
            if (destructors_.size() == destructors_.capacity()) destructors_.reserve(destructors_.size() * 2 + 16);
            T* object = new (Alloc(sizeof(T))) T(std::forward<Arguments>(arguments)...);
            destructors_.push_back({object, [](void* dying) { static_cast<T*>(dying)->~T(); }});
            return object;
        }
    }

    std::uint64_t GetReservedSize() const { return reserved_; }

private:
    struct Cluster {
        void* start;
        std::size_t size;
    };
    struct Destructor {
        void* object;
        void (*destroy)(void*);
    };

    void* AllocInNewCluster(std::size_t size);

    std::size_t cluster_size_;
    std::uint8_t* position_ = nullptr;
    std::uint8_t* end_ = nullptr;
    std::uint64_t reserved_ = 0;
    std::vector<Cluster> clusters_;
    std::vector<Destructor> destructors_;
};

} // namespace QV::OS
