/*
 * Reads and changes the sets of attributes under one key of a dictionary, be it a single
 * dictionary or an array. A call looks the entry up anew by owner and key, so it sees when one has
 * turned into the other. Reading goes through `Find` and leaves the entry as it is. Writing first
 * gets a dictionary for this owner alone, and an index equal to the count adds a set.
 */
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/OwnParts.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/navigation/structure/LogObject.h"

namespace QV::PDF {

namespace {

/// One dictionary, or an array of them, between which files may have numbers of revisions. Many elements may name the
/// same ones.
class CLogAttributes final : public CRefCounter<ILogAttributes> {
public:
    CLogAttributes(IDictionary& owner, std::string_view key) : owner_(&owner), key_(key) {}

    std::uint32_t GetCount() const override
    {
        const IArray* list = owner_->GetArray(key_);
        // A single dictionary counts as one, a missing entry as none. Numbers of revisions count
        // too: [A 0 B] has the indices 0 to 2, and index 1 has no attributes.
        return list ? list->GetCount() : owner_->Get(key_) != nullptr;
    }
    std::uint32_t GetEntryCount(std::uint32_t index) const override
    {
        const IDictionary* attributes = Find(index);
        return attributes ? attributes->GetCount() : 0;
    }
    std::u16string GetEntryKey(std::uint32_t index, std::uint32_t entry) const override
    {
        return Read(index)->GetKey(entry);
    }
    PropertyType GetEntryKind(std::uint32_t index, std::u16string_view key) const override
    {
        return Read(index)->GetType(key);
    }
    std::u16string GetText(std::uint32_t index, std::u16string_view key) const override
    {
        return Read(index)->GetText(key);
    }
    double GetNumber(std::uint32_t index, std::u16string_view key) const override
    {
        return Read(index)->GetNumber(key);
    }
    bool GetBoolean(std::uint32_t index, std::u16string_view key) const override
    {
        return Read(index)->GetBoolean(key);
    }
    ISmartPtr<IRawProps> GetArray(std::uint32_t index, std::u16string_view key, bool create) override;

    void SetText(std::uint32_t index, std::u16string_view key, std::u16string_view text, bool as_name) override
    {
        Write(index)->SetText(key, text, as_name);
    }
    void SetNumber(std::uint32_t index, std::u16string_view key, double value) override
    {
        Write(index)->SetNumber(key, value);
    }
    void SetBoolean(std::uint32_t index, std::u16string_view key, bool value) override
    {
        Write(index)->SetBoolean(key, value);
    }
    void RemoveEntry(std::uint32_t index, std::u16string_view key) override;

private:
    IDictionary* Find(std::uint32_t index) const;
    /// To be changed for this owner alone. Code 0x4007 when there is none.
    IDictionary& GetOwnOne(std::uint32_t index) const;
    // Raises `InvalidParam` for the number of a revision, where `GetEntryCount` answers 0 instead.
    ISmartPtr<IRawProps> Read(std::uint32_t index) const
    {
        IDictionary* attributes = Find(index);
        if (!attributes) ThrowError(Error::InvalidParam);
        return CreateRawProps(*attributes);
    }
    /// The same, or a new one behind the last.
    IDictionary& Ensure(std::uint32_t index);
    ISmartPtr<IRawProps> Write(std::uint32_t index) { return CreateRawProps(Ensure(index)); }

    CObjectHandle<IDictionary> owner_;
    // A copy, because `CLogClasses::GetClass` passes a local string.
    std::string key_;
};

/// Null for the number of a revision.
IDictionary* CLogAttributes::Find(std::uint32_t index) const
{
    if (index >= GetCount()) ThrowError(Error::OutOfRange);
    const IArray* list = owner_->GetArray(key_);
    return list ? list->GetDictionary(index) : owner_->GetDictionary(key_);
}

IDictionary& CLogAttributes::GetOwnOne(std::uint32_t index) const
{
    // Checked before `GetOwn` runs, so that a bad index changes nothing. Then the array has to be
    // the owner's own before the dictionary within it can be.
    if (!Find(index)) ThrowError(Error::InvalidParam);
    IArray* list = GetOwn<IArray>(*owner_, key_);
    return list ? *GetOwn<IDictionary>(*list, index) : *GetOwn<IDictionary>(*owner_, key_);
}

IDictionary& CLogAttributes::Ensure(std::uint32_t index)
{
    CObjectStorage& storage = owner_->GetFactory();
    const std::uint32_t count = GetCount();
    // With two sets, index 1 gives the second, 2 adds a third, and 3 raises, so that no gap
    // arises.
    if (index > count) ThrowError(Error::OutOfRange);
    if (index < count) {
        if (!Find(index)) ThrowError(Error::InvalidUse);
        return GetOwnOne(index);
    }
    IDictionary* added = storage.MakeDictionary();
    NoteOwnPart(*added);
    IObject* reference = storage.MakeReference(added);
    // The second set turns a single dictionary into an array: A becomes [A new]. `GetRaw` takes
    // over the reference as it stands, so the first set remains the same object.
    if (IArray* list = GetOwn<IArray>(*owner_, key_)) {
        list->Add(reference);
    } else if (IObject* first = owner_->GetRaw(key_)) {
        list = storage.MakeArray();
        list->Add(first);
        list->Add(reference);
        owner_->Set(key_, list);
    } else {
        owner_->Set(key_, reference);
    }
    return *added;
}

ISmartPtr<IRawProps> CLogAttributes::GetArray(std::uint32_t index, std::u16string_view key, bool create)
{
    IDictionary& attributes = create ? Ensure(index) : GetOwnOne(index);
    const std::string name = FindKeyOfText(attributes, key);
    IObject* value = attributes.Get(name);
    if (!value && !create) ThrowError(Error::InvalidParam);
    // A value of another type is refused even with `create`, so that no array takes its place.
    if (value && !As<IArray>(value)) ThrowError(Error::InvalidUse);
    return CreateRawProps(EnsureOwnArray(attributes, name));
}

void CLogAttributes::RemoveEntry(std::uint32_t index, std::u16string_view key)
{
    IDictionary& attributes = GetOwnOne(index);
    attributes.Remove(FindKeyOfText(attributes, key));
    // A set without entries goes, and those behind it move down by one index. If nothing else is
    // in the array, or there is none, the whole key goes.
    if (attributes.GetCount() != 0) return;
    IArray* list = GetOwn<IArray>(*owner_, key_);
    if (list && list->GetCount() > 1)
        list->Remove(index);
    else
        owner_->Remove(key_);
}

} // namespace

ISmartPtr<ILogAttributes> CreateLogAttributes(IDictionary& owner, std::string_view key)
{
    return MakeRef<CLogAttributes>(owner, key);
}

} // namespace QV::PDF
