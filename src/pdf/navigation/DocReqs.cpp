#include "pdf/navigation/DocReqs.h"

#include "base/Unicode.h"
#include "pdf/core/document/Extensions.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/core/objects/Entries.h"
#include "pdf/core/objects/RawProps.h"
#include "pdf/navigation/KeptObject.h"

namespace QV::PDF {

namespace {

constexpr CNameEntry Type{"S"}, Version{"V"};
constexpr CIntegerEntry<std::int32_t> Penalty{"Penalty"};

class CDocReq final : public CDocObjectT<IDocReq> {
public:
    explicit CDocReq(IDictionary* requirement) : CDocObjectT(requirement) {}

    std::optional<std::u16string> GetType() const override { return Type.Get(&GetObject()); }
    std::optional<std::u16string> GetVersion() const override { return Version.Get(&GetObject()); }
    void SetVersion(std::u16string_view version) override { Version.Set(GetObject(), version); }
    std::u16string GetExtensionBaseVersion(std::u16string_view prefix) const override
    {
        return GetExtensions().GetBaseVersion(prefix);
    }
    std::int32_t GetExtensionLevel(std::u16string_view prefix) const override
    {
        return GetExtensions().GetLevel(prefix);
    }
    void SetExtension(std::u16string_view prefix, std::u16string_view base_version, std::int32_t level) override
    {
        GetExtensions().Set(prefix, base_version, level);
    }
    std::int32_t GetPenalty() const override { return Penalty.Get(&GetObject()); }
    void SetPenalty(std::int32_t penalty) override { Penalty.Set(GetObject(), penalty); }
    ISmartPtr<IRawProps> GetHandlers(bool create, bool as_dictionary) override
    {
        if (create && !as_dictionary) GetObject().Set("RH", GetFactory().MakeArray());
        if (IArray* handlers = GetObject().GetArray("RH"); handlers && !(create && as_dictionary))
            return CreateRawProps(*handlers);
        return GetProps("RH", create);
    }
    ISmartPtr<IRawProps> GetEncryptProps(bool create) override { return GetProps("Encrypt", create); }
    ISmartPtr<IRawProps> GetDigSigProps(bool create) override { return GetProps("DigSig", create); }

private:
    CExtensions GetExtensions() const { return {GetObject(), "V"}; }
    ISmartPtr<IRawProps> GetProps(std::string_view key, bool create)
    {
        if (create) GetObject().Set(key, GetFactory().MakeReference(GetFactory().MakeDictionary()));
        IDictionary* found = GetObject().GetDictionary(key);
        return found ? CreateRawProps(*found) : nullptr;
    }
};

class CDocReqs final : public CRefCounter<IDocReqs> {
public:
    explicit CDocReqs(IDictionary& catalog) : catalog_(&catalog) {}

    std::uint32_t GetCount() const override { return List.GetCount(catalog_.Get()); }
    ISmartPtr<IDocReq> GetItem(std::uint32_t index) const override
    {
        if (index >= GetCount()) ThrowError(Error::OutOfRange);
        return List.Get(catalog_.Get(), index);
    }
    std::int32_t Find(std::u16string_view type) const override
    {
        const IArray* list = catalog_->GetArray(List.key);
        for (std::uint32_t index = list ? list->GetCount() : 0; index-- > 0;)
            if (Type.Get(list->GetDictionary(index)) == type) return std::int32_t(index);
        return -1;
    }
    ISmartPtr<IDocReq> Add(std::u16string_view type) override
    {
        IDictionary* requirement = catalog_->GetFactory().MakeDictionary();
        Type.Set(*requirement, type);
        return List.Add(*catalog_, *requirement);
    }
    void Remove(std::uint32_t index) override
    {
        if (index >= GetCount()) ThrowError(Error::OutOfRange);
        catalog_->GetArray(List.key)->Remove(index);
        if (GetCount() == 0) catalog_->Remove(List.key);
    }

private:
    static constexpr CListEntry<IDocReq, CDocReq> List{"Requirements"};

    CObjectHandle<IDictionary> catalog_;
};

} // namespace

ISmartPtr<IDocReqs> CDocProps::GetRequirements()
{
    return GetKeptObject<CDocReqs>(*this);
}

} // namespace QV::PDF
