// Reference counting: the root interface, the counting template and the pointer that holds one reference.
#pragma once

#include "base/Exception.h"

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <type_traits>
#include <utility>

namespace QV {

/// Root of every interface. Whoever receives an object owns one reference and releases it.
class IRefObject {
public:
    /// What the object is; 1 when nobody needs to tell it apart (see `platform/Kinds.h`).
    virtual std::uint32_t GetKind() const = 0;
    /// Adds a reference; answers the new count.
    virtual std::uint32_t AddRef() = 0;
    /// Takes a reference back, the last one destroys the object; answers the new count. Code 0x4008 at count 0.
    virtual std::uint32_t Release() = 0;

protected:
    ~IRefObject() = default;
};

/// Root of the classes that are destroyed through a pointer to a base.
class CBaseMemObject {
public:
    CBaseMemObject() = default;
    CBaseMemObject(const CBaseMemObject&) = delete;
    CBaseMemObject& operator=(const CBaseMemObject&) = delete;
    virtual ~CBaseMemObject() = default;
};

/// Base of what is owned by a container or an arena and never counted.
class CBaseHeapObject {};

/// Implements `IRefObject` for one interface or several, with one count for all of them. The count is 1 after
/// construction. It is a plain integer: an object belongs to one thread at a time.
///
/// A destructor may hand the object to others, who take and release references: while it runs, these only count.
template<class... Interfaces>
class CRefCounter : public Interfaces..., public CBaseMemObject {
public:
    std::uint32_t GetKind() const override { return 1; }
    std::uint32_t AddRef() override { return ++count_; }
    std::uint32_t Release() override
    {
        if (count_ == 0) ThrowError(Error::InvalidUse);
        const std::uint32_t left = --count_;
        if (left == 0 && !dying_) {
            dying_ = true;
            delete this;
        }
        return left;
    }

protected:
    CRefCounter() = default;
    std::uint32_t GetRefCount() const { return count_; }

private:
    std::uint32_t count_ = 1;
    bool dying_ = false;
};

/// Holds one reference to an object, or nothing.
template<class T>
class ISmartPtr {
public:
    ISmartPtr() noexcept = default;
    ISmartPtr(std::nullptr_t) noexcept {}
    /// Shares an object that somebody else holds: adds a reference. For a fresh object use `Adopt` or `MakeRef`.
    explicit ISmartPtr(T* shared) : pointer_(shared) { AddRefTo(pointer_); }
    ISmartPtr(const ISmartPtr& other) : pointer_(other.pointer_) { AddRefTo(pointer_); }
    ISmartPtr(ISmartPtr&& other) noexcept : pointer_(std::exchange(other.pointer_, nullptr)) {}
    template<class U>
    requires std::convertible_to<U*, T*> ISmartPtr(const ISmartPtr<U>& other) : pointer_(other.Get())
    {
        AddRefTo(pointer_);
    }
    template<class U>
    requires std::convertible_to<U*, T*> ISmartPtr(ISmartPtr<U>&& other)
    noexcept : pointer_(other.Detach()) {}
    ~ISmartPtr() { Release(); }

    /// The new reference is taken first and the old one released last, so that `node = node->next` is safe.
    ISmartPtr& operator=(const ISmartPtr& other)
    {
        ISmartPtr(other).Swap(*this);
        return *this;
    }
    ISmartPtr& operator=(ISmartPtr&& other) noexcept
    {
        if (this != &other) ISmartPtr(std::move(other)).Swap(*this);
        return *this;
    }

    /// Takes over a reference that the caller owns. Attaching the object already held changes nothing.
    void Attach(T* owned)
    {
        if (owned == pointer_) return;
        T* old = std::exchange(pointer_, owned);
        if (old) old->Release();
    }
    /// Hands the reference to the caller and becomes empty.
    [[nodiscard]] T* Detach() noexcept { return std::exchange(pointer_, nullptr); }
    void Release()
    {
        if (T* old = std::exchange(pointer_, nullptr)) old->Release();
    }
    void Clear() { Release(); }
    void Swap(ISmartPtr& other) noexcept { std::swap(pointer_, other.pointer_); }

    bool IsValid() const noexcept { return pointer_ != nullptr; }
    explicit operator bool() const noexcept { return pointer_ != nullptr; }
    T* Get() const noexcept { return pointer_; }
    T* operator->() const noexcept { return pointer_; }
    T& operator*() const noexcept { return *pointer_; }

    template<class U>
    bool operator==(const ISmartPtr<U>& other) const noexcept
    {
        return pointer_ == other.Get();
    }
    bool operator==(const T* other) const noexcept { return pointer_ == other; }
    bool operator==(std::nullptr_t) const noexcept { return pointer_ == nullptr; }

private:
    static void AddRefTo(T* object)
    {
        if (object) object->AddRef();
    }

    T* pointer_ = nullptr;
};

/// Wraps a reference that the caller owns, such as the result of an operation that creates an object.
template<class T>
[[nodiscard]] ISmartPtr<T> Adopt(T* owned) noexcept
{
    ISmartPtr<T> pointer;
    pointer.Attach(owned);
    return pointer;
}

/// Makes a counted object and holds its first reference.
template<class T, class... Arguments>
[[nodiscard]] ISmartPtr<T> MakeRef(Arguments&&... arguments)
{
    return Adopt(new T(std::forward<Arguments>(arguments)...));
}

/// The same object seen through another interface; null when it has none such.
template<class T, class U>
[[nodiscard]] T* QueryInterface(U* object) noexcept
{
    return dynamic_cast<T*>(object);
}
template<class T, class U>
[[nodiscard]] ISmartPtr<T> QueryInterface(const ISmartPtr<U>& object)
{
    return ISmartPtr<T>(dynamic_cast<T*>(object.Get()));
}

} // namespace QV
