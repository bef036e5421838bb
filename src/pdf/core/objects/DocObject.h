// Typed wrappers: the counted objects (pages, fonts, annotations and so on) through which the system works with one
// dictionary or stream each.
#pragma once

#include "pdf/core/DOMService.h"
#include "platform/Log.h"

namespace QV::PDF {

/// What `IDocObject::Compact` drops.
namespace CompactFlag {
/// The operators of pages and forms.
constexpr std::uint32_t Content = 0x01;
constexpr std::uint32_t Forms = 0x02;
constexpr std::uint32_t Images = 0x04;
constexpr std::uint32_t Fonts = 0x08;
} // namespace CompactFlag

/// The way from any wrapper back to its object.
class IDocObject {
public:
    virtual IDictionary& GetObject() const = 0;
    virtual bool IsModified() const = 0;
    virtual void SetModified(bool modified) = 0;
    /// Writes into the object whatever the wrapper still keeps only in itself.
    virtual void Flush() = 0;
    /// Drops what can be made again; see `CompactFlag`.
    virtual void Compact(std::uint32_t flags) = 0;
    /// Entries of the object were taken back, or done again: what was read from them may no longer hold.
    virtual void ReadAgain() {}

protected:
    ~IDocObject() = default;
};

/// Base of all wrappers. The object holds the first reference to its wrapper, so one object never has two; make
/// wrappers through `GetWrapper` only. Using a wrapper whose document is gone raises 0x4008.
template<class... Interfaces>
class CDocObjectT : public CRefCounter<Interfaces...>, public IDocObject {
public:
    std::uint32_t GetKind() const override { ThrowError(Error::NotImplemented); }
    IDictionary& GetObject() const override { return *object_; }
    bool IsModified() const override { return modified_; }
    void SetModified(bool modified) override { modified_ = modified; }
    void Flush() override {}
    void Compact(std::uint32_t) override {}

protected:
    explicit CDocObjectT(IDictionary* object) : object_(object)
    {
        if (!object) ThrowError(Error::InvalidUse);
        object->SetDocObject(AsRefObject());
    }
    ~CDocObjectT() override
    {
        // A constructor of a derived class may have thrown: the slot must not keep a pointer to what is gone.
        if (object_.IsAlive()) object_->ForgetDocObject(AsRefObject());
    }

    IDOMService& GetService() const { return object_->GetOwner(); }
    CObjectStorage& GetFactory() const { return object_->GetFactory(); }
    /// Moves the wrapper to another object, which takes over the reference.
    void Rebind(IDictionary& object)
    {
        this->AddRef();
        if (object_.IsAlive() && object_->GetDocObject() == AsRefObject()) object_->SetDocObject(nullptr);
        object_ = CObjectHandle<IDictionary>(&object);
        object.SetDocObject(AsRefObject());
    }

private:
    using First = std::tuple_element_t<0, std::tuple<Interfaces...>>;
    IRefObject* AsRefObject() { return static_cast<First*>(this); }

    CObjectHandle<IDictionary> object_;
    bool modified_ = false;
};

/// The wrapper of an object: the one attached if it has the interface `I`, a new `Wrapper` when none is attached. Null
/// for no object, and for one that is bound to something else: files do use one dictionary in two roles.
template<class I, class Wrapper, class Object, class... Arguments>
ISmartPtr<I> GetWrapper(Object* object, Arguments&&... arguments)
{
    if (!object) return nullptr;
    if (IRefObject* attached = object->GetDocObject()) {
        I* wrapper = QueryInterface<I>(attached);
        if (!wrapper) Log::WriteLine(2, "Object in use as something else, num=", object->GetObjectNumber());
        return ISmartPtr<I>(wrapper);
    }
    // The object takes over the first reference.
    return ISmartPtr<I>(static_cast<I*>(new Wrapper(object, std::forward<Arguments>(arguments)...)));
}

/// The dictionary that an object from a host stands for. Code 0x4007 when it stands for none, or for one of another
/// document than `place`.
IDictionary& GetDictionaryOf(const IRefObject& object, const CContainer& place);

/// The value of an attribute that pages and fields inherit: the nearest one of that kind up the "Parent" chain.
IObject* GetInheritedValue(IDictionary* dictionary, std::string_view key, ObjectType type);
template<class T>
T* GetInherited(IDictionary* dictionary, std::string_view key)
{
    return static_cast<T*>(GetInheritedValue(dictionary, key, T::Type));
}

/// What pages take from the nodes above them where they don't have it themselves.
inline constexpr std::string_view InheritedKeys[] = {"CropBox", "MediaBox", "Resources", "Rotate"};
/// Gives a page what it inherits, before it leaves its place in the tree. The document stays the same, and nothing is
/// marked.
void CopyInheritedAttributes(IDictionary& page);

} // namespace QV::PDF
