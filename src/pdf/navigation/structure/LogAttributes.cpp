#include "pdf/core/DocProps.h"
#include "pdf/navigation/structure/LogObject.h"

namespace QV::PDF {

namespace {

/// One dictionary, or an array of them, between which files may have numbers of revisions.
class CLogAttributes final : public CRefCounter<ILogAttributes> {
public:
    CLogAttributes(IDictionary& owner, std::string_view key) : owner_(&owner), key_(key) {}

    std::uint32_t GetCount() const override
    {
        const IArray* list = owner_->GetArray(key_);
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
    ISmartPtr<IRawProps> Read(std::uint32_t index) const
    {
        IDictionary* attributes = Find(index);
        if (!attributes) ThrowError(Error::InvalidParam);
        return CreateRawProps(*attributes);
    }
    ISmartPtr<IRawProps> Write(std::uint32_t index);

    CObjectHandle<IDictionary> owner_;
    std::string key_;
};

/// Null for the number of a revision.
IDictionary* CLogAttributes::Find(std::uint32_t index) const
{
    if (index >= GetCount()) ThrowError(Error::OutOfRange);
    const IArray* list = owner_->GetArray(key_);
    return list ? list->GetDictionary(index) : owner_->GetDictionary(key_);
}

ISmartPtr<IRawProps> CLogAttributes::Write(std::uint32_t index)
{
    CObjectStorage& storage = owner_->GetFactory();
    const std::uint32_t count = GetCount();
    if (index > count) ThrowError(Error::OutOfRange);
    if (index < count) {
        IDictionary* attributes = Find(index);
        if (!attributes) ThrowError(Error::InvalidUse);
        return CreateRawProps(*attributes);
    }
    IDictionary* added = storage.MakeDictionary();
    IObject* reference = storage.MakeReference(added);
    if (IArray* list = owner_->GetArray(key_)) {
        list->Add(reference);
    } else if (IObject* first = owner_->GetRaw(key_)) {
        list = storage.MakeArray();
        list->Add(first);
        list->Add(reference);
        owner_->Set(key_, list);
    } else {
        owner_->Set(key_, reference);
    }
    return CreateRawProps(*added);
}

ISmartPtr<IRawProps> CLogAttributes::GetArray(std::uint32_t index, std::u16string_view key, bool create)
{
    const ISmartPtr<IRawProps> attributes = create ? Write(index) : Read(index);
    const auto is_there = [&] {
        for (std::uint32_t entry = 0; entry < attributes->GetCount(); ++entry)
            if (attributes->GetKey(entry) == key) return true;
        return false;
    };
    if (create && !is_there()) attributes->AddChild(key, PropertyType::Array);
    if (attributes->GetType(key) != PropertyType::Array) ThrowError(Error::InvalidUse);
    return attributes->GetChild(key);
}

void CLogAttributes::RemoveEntry(std::uint32_t index, std::u16string_view key)
{
    const ISmartPtr<IRawProps> attributes = Read(index);
    attributes->Remove(key);
    if (attributes->GetCount() != 0) return;
    IArray* list = owner_->GetArray(key_);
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
