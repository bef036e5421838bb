// An arena for the many small objects that die together: PDF objects, operators, rich content.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <new>
#include <type_traits>
#include <utility>
#include <vector>

namespace QV::OS {

/// Hands out memory by moving a pointer and gives it back all at once. Belongs to one thread.
class CClusterHeap {
public:
    /// The first clusters take installed MB × `multiplier` bytes (callers use 2, 4 or 8); they double every eight
    /// clusters. Heaps of which most stay small and there may be thousands begin with blocks of a few bytes before
    /// that.
    explicit CClusterHeap(std::uint32_t multiplier = 4, std::uint32_t first_bytes = 0);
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
    void* AllocInSmallBlock(std::size_t size);

    std::size_t cluster_size_;
    /// Of the next small block; 0 when clusters follow.
    std::size_t small_bytes_;
    std::vector<std::unique_ptr<std::uint8_t[]>> small_blocks_;
    std::uint8_t* position_ = nullptr;
    std::uint8_t* end_ = nullptr;
    std::uint64_t reserved_ = 0;
    std::vector<Cluster> clusters_;
    std::vector<Destructor> destructors_;
};

/// A growable list of plain values inside an arena. Growing leaves the old room behind until the arena goes.
template<class T>
class CHeapVector {
    static_assert(std::is_trivially_copyable_v<T> && std::is_trivially_destructible_v<T>);

public:
    std::uint32_t size() const { return size_; }
    bool empty() const { return size_ == 0; }
    T& operator[](std::size_t index) { return data_[index]; }
    const T& operator[](std::size_t index) const { return data_[index]; }
    T* begin() { return data_; }
    T* end() { return data_ + size_; }
    const T* begin() const { return data_; }
    const T* end() const { return data_ + size_; }

    void Add(CClusterHeap& heap, const T& value) { Insert(heap, size_, value); }
    void Insert(CClusterHeap& heap, std::uint32_t index, const T& value)
    {
        if (size_ == capacity_) Reserve(heap, size_ ? size_ * 2 : 4);
        std::copy_backward(data_ + index, data_ + size_, data_ + size_ + 1);
        data_[index] = value;
        ++size_;
    }
    void Remove(std::uint32_t index)
    {
        std::copy(data_ + index + 1, data_ + size_, data_ + index);
        --size_;
    }
    void Clear() { size_ = 0; }
    /// Keeps the first ones.
    void Truncate(std::uint32_t size) { size_ = std::min(size_, size); }
    /// Room for exactly `capacity` values, when there is less.
    void Reserve(CClusterHeap& heap, std::uint32_t capacity)
    {
        if (capacity <= capacity_) return;
        T* larger = static_cast<T*>(heap.Alloc(std::size_t(capacity) * sizeof(T)));
        std::copy(data_, data_ + size_, larger);
        data_ = larger;
        capacity_ = capacity;
    }

private:
    T* data_ = nullptr;
    std::uint32_t size_ = 0;
    std::uint32_t capacity_ = 0;
};

} // namespace QV::OS
