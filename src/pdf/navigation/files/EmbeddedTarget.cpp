/*
 * Reads and writes target dictionaries, which describe step by step how to get from one document
 * to another that is attached to it or holds it. A CEmbRelationship works directly on one
 * dictionary, and GetTarget follows its "T" entry to the next step. GetEmbRelationship supplies
 * the wrapper for the first step as well as for later ones.
 */
#include "pdf/navigation/files/EmbeddedTarget.h"

#include "pdf/core/DocProps.h"

namespace QV::PDF {

namespace {

class CEmbRelationship final : public CDocObjectT<IEmbRelationship> {
public:
    explicit CEmbRelationship(IDictionary* target) : CDocObjectT(target) {}

    bool IsChild() const override
    {
        const std::string_view relationship = GetObject().GetNameValue("R");
        if (relationship.empty()) ThrowError(Error::InvalidFormat);
        // Just the first letter counts: whatever doesn't start with "C" leads up.
        return relationship[0] == 'C';
    }
    void SetChild(bool is_child) override
    {
        const std::string_view name = is_child ? "C" : "P";
        // Setting the same value again leaves the document unchanged.
        if (GetObject().GetNameValue("R") != name) GetObject().Set("R", GetFactory().MakeName(name));
    }
    std::optional<std::u16string> GetFileName() const override { return GetText("N"); }
    void SetFileName(std::u16string_view name) override { SetText("N", name); }

    // Number and name share the key "P", so the type of the value decides which getter answers,
    // and setting one form replaces the other. "A" works the same way.
    std::optional<std::uint32_t> GetPageIndex() const override { return GetIndex("P"); }
    std::optional<std::u16string> GetPageName() const override { return GetText("P"); }
    void SetPage(std::uint32_t index) override { GetObject().Set("P", GetFactory().MakeNumber(index)); }
    void SetPage(std::u16string_view name) override { SetText("P", name); }
    std::optional<std::uint32_t> GetAnnotIndex() const override { return GetIndex("A"); }
    std::optional<std::u16string> GetAnnotName() const override { return GetText("A"); }
    void SetAnnot(std::uint32_t index) override { GetObject().Set("A", GetFactory().MakeNumber(index)); }
    void SetAnnot(std::u16string_view name) override { SetText("A", name); }

    ISmartPtr<IEmbRelationship> GetTarget(bool create) override
    {
        // Without `create`, a missing "T" gives null, which GetEmbRelationship passes on.
        return GetEmbRelationship(create ? &EnsureDictionary(GetObject(), "T", false) : GetObject().GetDictionary("T"));
    }

private:
    std::optional<std::u16string> GetText(std::string_view key) const
    {
        const IString* text = GetObject().GetString(key);
        return text ? std::optional(text->GetText()) : std::nullopt;
    }
    void SetText(std::string_view key, std::u16string_view text)
    {
        if (text.empty()) ThrowError(Error::InvalidParam);
        GetObject().Set(key, GetFactory().MakeTextString(text));
    }
    std::optional<std::uint32_t> GetIndex(std::string_view key) const
    {
        const INumeric* index = GetObject().GetNumeric(key);
        // 0 is a valid index; a negative number such as -1 counts as none.
        return index && index->GetValue() >= 0 ? std::optional(std::uint32_t(index->GetInteger())) : std::nullopt;
    }
};

} // namespace

ISmartPtr<IEmbRelationship> GetEmbRelationship(IDictionary* target)
{
    return GetWrapper<IEmbRelationship, CEmbRelationship>(target);
}

} // namespace QV::PDF
