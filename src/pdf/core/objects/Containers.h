// Arrays, dictionaries and streams.
//
// An edit marks the document as modified, is recorded for undo, and marks the indirect object that holds the change, so
// that a save finds it. Filling a container that stands nowhere yet is no edit; storing it is.
#pragma once

#include "pdf/core/objects/Object.h"
#include "platform/ClusterHeap.h"
#include "platform/streams/Stream.h"

#include <span>

namespace QV::PDF {

class IArray;
class IDOMService;
class IStreamObject;
class IUndoPDFTransaction;

class CContainer : public IObject {
public:
    IDOMService& GetOwner() const { return *owner_; }
    CObjectStorage& GetFactory() const;

    /// Of a direct container: the nearest indirect object around it, or what it is kept for.
    CContainer* GetParent() const { return parent_; }
    /// Tells this container and all direct ones below it where they stand.
    void SetParent(CContainer* parent);
    /// Has just become an indirect object: the one around it has to be written with a reference in its place.
    void LeaveParent();
    /// The indirect object that an edit here changes: itself or its parent; null while it stands nowhere.
    CContainer* GetHolder() { return IsIndirect() ? this : parent_; }
    /// Number of the last change in this indirect object; see `CLifeMark::GetChangeNumber`.
    std::uint64_t GetChangeStamp() const { return change_stamp_; }
    /// The same of the indirect object that this one is or lies in; 0 while it stands nowhere.
    std::uint64_t GetLastChange()
    {
        const CContainer* holder = GetHolder();
        return holder ? holder->change_stamp_ : 0;
    }
    /// From now on changes in this indirect object count in `CObjectStorage::GetWatchedChanges`.
    void Watch() { is_watched_ = true; }

protected:
    CContainer(ObjectType type, std::uint16_t flags, IDOMService& owner) : IObject(type, flags), owner_(&owner) {}

    /// The open recorder, or null when there is none or when this edit is not to be recorded.
    IUndoPDFTransaction* BeginEdit();
    /// Arrays may be part of a tree, dictionaries say it by the entry.
    void EndEdit(bool changes_tree);
    void MarkAsModified();
    /// A direct container that is stored here learns where it stands.
    void Adopt(IObject* value);

private:
    friend class CObjectMarks;

    IDOMService* owner_;
    CContainer* parent_ = nullptr;
    std::uint64_t change_stamp_ : 63 = 0;
    std::uint64_t is_watched_ : 1 = false;
};

class IArray final : public CContainer {
public:
    static constexpr ObjectType Type = ObjectType::Array;
    IArray(IDOMService& owner, std::uint16_t flags) : CContainer(Type, flags, owner) {}

    std::uint32_t GetCount() const { return elements_.size(); }
    /// An index beyond the end raises 0x4003, in all operations here.
    IObject* GetRaw(std::uint32_t index) const;
    /// As `GetRaw`, with a reference followed.
    IObject* Get(std::uint32_t index) const { return ResolveObject(GetRaw(index)); }
    template<class T>
    T* GetAs(std::uint32_t index) const
    {
        return As<T>(Get(index));
    }
    IBoolean* GetBoolean(std::uint32_t index) const { return GetAs<IBoolean>(index); }
    INumeric* GetNumeric(std::uint32_t index) const { return GetAs<INumeric>(index); }
    IName* GetName(std::uint32_t index) const { return GetAs<IName>(index); }
    IString* GetString(std::uint32_t index) const { return GetAs<IString>(index); }
    IDictionary* GetDictionary(std::uint32_t index) const;
    IArray* GetArray(std::uint32_t index) const { return GetAs<IArray>(index); }
    IStreamObject* GetStream(std::uint32_t index) const;

    void Set(std::uint32_t index, IObject* value);
    static constexpr std::uint32_t AtEnd = 0xFFFFFFFF;
    void Insert(IObject* value, std::uint32_t index);
    void Remove(std::uint32_t index);
    void Add(IObject* value);
    void Clear();

    /// The elements themselves, for parser, save and undo: nothing is marked or recorded.
    OS::CHeapVector<IObject*>& GetElements() { return elements_; }

private:
    void Check(std::uint32_t index) const
    {
        if (index >= elements_.size()) ThrowError(Error::OutOfRange);
    }

    OS::CHeapVector<IObject*> elements_;
};

/// Keys and values of a dictionary, in the order of the keys' bytes. Writing here marks and records nothing: that is
/// for parser, save and undo.
class IDictEntries {
public:
    struct Entry {
        std::string_view key;
        IObject* value;
    };

    /// Null when the key is missing.
    IObject* GetRaw(std::string_view key) const;
    std::uint32_t GetCount() const { return entries_.size(); }
    const Entry* begin() const { return entries_.begin(); }
    const Entry* end() const { return entries_.end(); }
    const Entry& operator[](std::uint32_t index) const { return entries_[index]; }

    /// Copies a new key into the storage's memory.
    void Set(CObjectStorage& storage, std::string_view key, IObject* value);
    /// For the parser: all that there are, in any order. Their keys lie in the storage already; of entries with the
    /// same key the last one stays.
    void Assign(OS::CClusterHeap& heap, std::span<const Entry> entries);
    bool Remove(std::string_view key);
    void Clear() { entries_.Clear(); }

private:
    const Entry* Find(std::string_view key) const;
    void Sort();

    OS::CHeapVector<Entry> entries_;
};

class IDictionary : public CContainer {
public:
    static constexpr ObjectType Type = ObjectType::Dictionary;
    IDictionary(IDOMService& owner, std::uint16_t flags) : CContainer(Type, flags, owner) {}

    /// Null when the key is missing.
    IObject* GetRaw(std::string_view key) const { return entries_.GetRaw(key); }
    /// As `GetRaw`, with a reference followed.
    IObject* Get(std::string_view key) const { return ResolveObject(GetRaw(key)); }
    /// These answer null for a value of another kind too.
    template<class T>
    T* GetAs(std::string_view key) const
    {
        return As<T>(Get(key));
    }
    IBoolean* GetBoolean(std::string_view key) const { return GetAs<IBoolean>(key); }
    INumeric* GetNumeric(std::string_view key) const { return GetAs<INumeric>(key); }
    IName* GetName(std::string_view key) const { return GetAs<IName>(key); }
    IString* GetString(std::string_view key) const { return GetAs<IString>(key); }
    IDictionary* GetDictionary(std::string_view key) const { return GetAs<IDictionary>(key); }
    IArray* GetArray(std::string_view key) const { return GetAs<IArray>(key); }
    IStreamObject* GetStream(std::string_view key) const;
    /// The number or name under a key, or the value given.
    double GetNumber(std::string_view key, double otherwise) const;
    std::string_view GetNameValue(std::string_view key) const;

    std::uint32_t GetCount() const { return entries_.GetCount(); }
    /// Code 0x4007 beyond the last one. In loops take `GetEntries` instead.
    std::string_view GetKey(std::uint32_t index) const;

    /// Code 0x4007 for a null value.
    void Set(std::string_view key, IObject* value);
    /// False when the key is missing; then nothing happens.
    bool Remove(std::string_view key);
    void Clear();

    IDictEntries& GetEntries() { return entries_; }
    void SetEntries(const IDictEntries& entries) { entries_ = entries; }
    /// Copies what `target` lacks and the cloner does not leave out, without marking `target`.
    void CopyMissingEntries(IDictionary& target, IIndirectCloner& cloner);

    /// The typed wrapper bound to this dictionary, which holds one reference to it.
    IRefObject* GetDocObject() const { return wrapper_; }
    /// Takes over the caller's reference and releases the wrapper that was attached.
    void SetDocObject(IRefObject* wrapper);
    /// For the wrapper's own destructor: empties the slot without releasing.
    void ForgetDocObject(const IRefObject* wrapper)
    {
        if (wrapper_ == wrapper) wrapper_ = nullptr;
    }

protected:
    IDictionary(ObjectType type, IDOMService& owner, std::uint16_t flags) : CContainer(type, flags, owner) {}

private:
    IDictEntries entries_;
    IRefObject* wrapper_ = nullptr;
    bool is_listed_ = false;
};

class IStreamObject final : public IDictionary {
public:
    static constexpr ObjectType Type = ObjectType::Stream;
    IStreamObject(IDOMService& owner, const StreamPtr& data, std::uint16_t flags)
        : IDictionary(Type, owner, flags),
          data_(data)
    {}

    /// The bytes as stored: filtered, and enciphered while the flag says so. Null when there are none.
    StreamPtr& GetDataSlot() { return data_; }
    /// Under which numbers the data were enciphered, whatever numbers later saves give the object.
    void SetCipherId(std::uint32_t number, std::uint32_t generation)
    {
        AddFlags(ObjectFlag::Enciphered);
        cipher_number_ = number;
        cipher_generation_ = generation;
    }
    std::uint32_t GetCipherNumber() const { return cipher_number_; }
    std::uint32_t GetCipherGeneration() const { return cipher_generation_; }
    /// Replaces the stored bytes. Use `WriteStreamData`, which keeps "Filter" and "DecodeParms" right.
    void SetRawData(const StreamPtr& data);
    /// All filters undone. With `copy` a stream of its own even when there is no filter.
    StreamPtr GetDecodedData(bool copy = false);
    /// Deciphered, but still filtered.
    StreamPtr GetRawData();

private:
    StreamPtr data_;
    std::uint32_t cipher_number_ = 0;
    std::uint32_t cipher_generation_ = 0;
};

/// Where an object stands in an array, itself or by reference; -1 when it isn't there, or no array.
std::int32_t FindIn(const IArray* array, const IObject& object);

/// A dictionary or the dictionary of a stream, else null.
inline IDictionary* AsDictionary(IObject* object)
{
    const bool is_one =
        object && (object->GetType() == ObjectType::Dictionary || object->GetType() == ObjectType::Stream);
    return is_one ? static_cast<IDictionary*>(object) : nullptr;
}

inline IDictionary* IArray::GetDictionary(std::uint32_t index) const
{
    return GetAs<IDictionary>(index);
}
inline IStreamObject* IArray::GetStream(std::uint32_t index) const
{
    return GetAs<IStreamObject>(index);
}
inline IStreamObject* IDictionary::GetStream(std::string_view key) const
{
    return GetAs<IStreamObject>(key);
}

} // namespace QV::PDF
