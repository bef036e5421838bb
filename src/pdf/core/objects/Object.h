// The values that a PDF file is made of.
//
// All objects of a document are made and owned by its object storage and live as long as it; nothing else frees one.
// Containers hold plain pointers. Code that may outlive the document keeps an `CObjectHandle` instead.
#pragma once

#include "base/RefObject.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace QV::PDF {

class CObjectStorage;
class IObject;
class IDictionary;
class IStreamWriter;

enum class ObjectType : std::uint8_t {
    None = 0,
    Null = 1,
    Indirect = 2,
    Boolean = 3,
    Numeric = 4,
    Name = 5,
    String = 6,
    Dictionary = 7,
    Stream = 8,
    Array = 9,
    /// Stands for an object that has not been loaded yet.
    Relay = 33
};

namespace ObjectFlag {
/// The object has a number of its own in the file, or will get one when it is saved.
constexpr std::uint16_t Indirect = 0x01;
constexpr std::uint16_t Modified = 0x02;
/// Made by the program, not read from a file.
constexpr std::uint16_t New = 0x04;
/// Mark of a running save.
constexpr std::uint16_t Visited = 0x08;
/// Stream data are still as the protected file holds them.
constexpr std::uint16_t Enciphered = 0x20;
constexpr std::uint16_t EmbeddedFile = 0x40;
/// Strings: written with hexadecimal digits.
constexpr std::uint16_t Hexadecimal = 0x80;
/// A tool of the viewer draws this annotation itself.
constexpr std::uint16_t DrawnByTool = 0x100;
/// Changed by a quiet edit, which counts with the next real one; or a copy that takes its place with the next edit, as
/// `CDeputies` knows.
constexpr std::uint16_t QuietlyChanged = 0x200;
/// Numbers of a file: whole, but written with a point. Some programs read "2.0" as nothing where a whole one belongs.
constexpr std::uint16_t Pointed = 0x400;
} // namespace ObjectFlag

/// What a walk does; see `IObject::Walk`.
namespace WalkFlag {
/// Reports indirect objects, not what is inside them, and does not follow references.
constexpr std::uint32_t OneLevel = 0x01;
/// With `OneLevel`: leaves out what has not been loaded.
constexpr std::uint32_t LoadedOnly = 0x02;
/// Lets typed wrappers write what they still keep before their object is reported.
constexpr std::uint32_t FlushWrappers = 0x04;
} // namespace WalkFlag

class IObjectWalker {
public:
    virtual ~IObjectWalker() = default;
    /// False: don't descend into this object. The walker stops circles, which files contain.
    virtual bool OnObject(IObject* object) = 0;
};

/// Decides what a copy of a container holds in place of the original's values.
class IIndirectCloner {
public:
    virtual ~IIndirectCloner() = default;
    /// The value for an array.
    virtual IObject* CloneObject(IObject* value) = 0;
    /// The value to store under a key of a copied dictionary; null leaves the key out.
    virtual IObject* CloneEntry(IDictionary& source, std::string_view key, IObject* value)
    {
        (void)source, (void)key;
        return CloneObject(value);
    }
};

class IObject : public CBaseHeapObject {
public:
    ObjectType GetType() const { return type_; }
    /// Dictionary, stream or array.
    bool IsContainer() const { return type_ >= ObjectType::Dictionary && type_ <= ObjectType::Array; }

    std::uint16_t GetFlags() const { return flags_; }
    void SetFlags(std::uint16_t flags) { flags_ = flags; }
    bool HasFlag(std::uint16_t flag) const { return flags_ & flag; }
    void AddFlags(std::uint16_t flags) { flags_ |= flags; }
    void RemoveFlags(std::uint16_t flags) { flags_ &= std::uint16_t(~flags); }
    bool IsIndirect() const { return HasFlag(ObjectFlag::Indirect); }

    /// Only of indirect objects; 0 until the first save of a new one.
    std::uint32_t GetObjectNumber() const { return number_; }
    void SetObjectNumber(std::uint32_t number) { number_ = number; }

    void Serialize(IStreamWriter& writer);
    /// Reports this object and what it holds, parents before children. False when the walker refuses the object itself.
    bool Walk(IObjectWalker& walker, std::uint32_t flags = 0);
    /// A copy made by `storage`. References lead to the same objects, unless the cloner decides otherwise.
    IObject* Clone(CObjectStorage& storage, IIndirectCloner* cloner = nullptr);

protected:
    IObject(ObjectType type, std::uint16_t flags) : type_(type), flags_(flags) {}

private:
    ObjectType type_;
    std::uint16_t flags_;
    std::uint32_t number_ = 0;
};

/// The object as one of the classes below, or null when it is another kind or null. A stream is no dictionary here; see
/// `AsDictionary`.
template<class T>
T* As(IObject* object)
{
    return object && object->GetType() == T::Type ? static_cast<T*>(object) : nullptr;
}

class INull final : public IObject {
public:
    static constexpr ObjectType Type = ObjectType::Null;
    explicit INull(std::uint16_t flags) : IObject(Type, flags) {}
};

class IBoolean final : public IObject {
public:
    static constexpr ObjectType Type = ObjectType::Boolean;
    IBoolean(bool value, std::uint16_t flags) : IObject(Type, flags), value_(value) {}
    bool GetValue() const { return value_; }

private:
    bool value_;
};

class INumeric final : public IObject {
public:
    static constexpr ObjectType Type = ObjectType::Numeric;
    INumeric(double value, std::uint16_t flags) : IObject(Type, flags), value_(value) {}
    double GetValue() const { return value_; }
    /// Fractions are cut off; values beyond the range are clamped.
    std::int32_t GetInteger() const;
    std::int64_t GetInteger64() const;

private:
    double value_;
};

/// Without the "/", escapes decoded.
class IName final : public IObject {
public:
    static constexpr ObjectType Type = ObjectType::Name;
    IName(std::string_view name, std::uint16_t flags) : IObject(Type, flags), name_(name) {}
    std::string_view GetName() const { return name_; }

private:
    std::string_view name_;
};

/// Bytes as they are after decoding and deciphering.
class IString final : public IObject {
public:
    static constexpr ObjectType Type = ObjectType::String;
    IString(std::string_view bytes, std::uint16_t flags) : IObject(Type, flags), bytes_(bytes) {}
    std::string_view GetBytes() const { return bytes_; }
    /// Read as a text string: UTF-16 or UTF-8 with a mark, else PDFDocEncoding.
    std::u16string GetText() const;
    bool EqualsText(std::u16string_view text) const { return GetText() == text; }

private:
    std::string_view bytes_;
};

class IIndirect;

/// Loads what references lead to. The document service is one.
class IRelay : public IObject {
public:
    static constexpr ObjectType Type = ObjectType::Relay;
    IRelay() : IObject(Type, 0) {}
    virtual IObject* ResolveReference(IIndirect& reference) = 0;
    /// What the reference leads to, if that is in memory already because another reference has loaded it.
    virtual IObject* FindLoadedObject(const IIndirect& reference) = 0;

protected:
    ~IRelay() = default;
};

class IIndirect final : public IObject {
public:
    static constexpr ObjectType Type = ObjectType::Indirect;
    IIndirect(IObject* target, std::uint32_t number, std::uint32_t generation)
        : IObject(Type, 0),
          target_(target),
          number_(number),
          generation_(std::uint16_t(generation))
    {}

    /// The object, which is loaded when it must be; null when there is none.
    IObject* Resolve();
    /// Never loads.
    IObject* GetLoadedTarget() const
    {
        return IsLoaded() ? target_ : static_cast<IRelay*>(target_)->FindLoadedObject(*this);
    }
    bool IsLoaded() const { return !target_ || target_->GetType() != ObjectType::Relay; }
    /// Leads to another object from now on, which becomes an indirect one.
    void SetTarget(IObject* target);
    /// Back to the state before loading; for those who replace what the numbers stand for.
    void Unload(IRelay& relay) { target_ = &relay; }

    /// As the file gives them; 0 and 0 for a reference that was made from an object.
    std::uint32_t GetReferencedNumber() const { return number_; }
    std::uint32_t GetReferencedGeneration() const { return generation_; }

private:
    IObject* target_;
    std::uint32_t number_;
    std::uint16_t generation_;
};

/// The object itself, or what a reference leads to.
inline IObject* ResolveObject(IObject* object)
{
    return object && object->GetType() == ObjectType::Indirect ? static_cast<IIndirect*>(object)->Resolve() : object;
}

} // namespace QV::PDF
