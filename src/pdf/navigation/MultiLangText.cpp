#include "pdf/navigation/MultiLangText.h"

#include "pdf/core/objects/ObjectStorage.h"

namespace QV::PDF {

namespace {

class CMultiLangText final : public CRefCounter<IMultiLangText> {
public:
    explicit CMultiLangText(IDictionary& owner) : owner_(&owner) {}

    std::uint32_t GetCount() const override
    {
        const IArray* texts = GetTexts();
        return texts ? texts->GetCount() / 2 : 0;
    }
    std::optional<std::u16string> GetLanguage(std::uint32_t index) const override { return Read(index, 0); }
    std::optional<std::u16string> GetText(std::uint32_t index) const override { return Read(index, 1); }

    void SetText(std::u16string_view language, std::u16string_view text) override
    {
        CObjectStorage& storage = owner_->GetFactory();
        if (const std::optional<std::uint32_t> index = Find(language)) {
            GetTexts()->Set(*index * 2 + 1, storage.MakeTextString(text));
            return;
        }
        if (!GetTexts()) owner_->Set("Alt", storage.MakeArray());
        // One without its text would take this one's place.
        if (GetTexts()->GetCount() % 2) GetTexts()->Remove(GetTexts()->GetCount() - 1);
        for (const std::u16string_view one : {language, text}) GetTexts()->Add(storage.MakeTextString(one));
    }
    void RemoveLanguage(std::u16string_view language) override
    {
        const std::optional<std::uint32_t> index = Find(language);
        for (int element = 0; index && element < 2; ++element) GetTexts()->Remove(*index * 2);
    }

private:
    IArray* GetTexts() const { return owner_->GetArray("Alt"); }
    std::optional<std::u16string> Read(std::uint32_t index, std::uint32_t part) const
    {
        if (index >= GetCount()) ThrowError(Error::OutOfRange);
        const IString* text = GetTexts()->GetString(index * 2 + part);
        return text ? std::optional(text->GetText()) : std::nullopt;
    }
    std::optional<std::uint32_t> Find(std::u16string_view language) const
    {
        for (std::uint32_t index = 0; index < GetCount(); ++index)
            if (GetLanguage(index) == language) return index;
        return std::nullopt;
    }

    CObjectHandle<IDictionary> owner_;
};

} // namespace

ISmartPtr<IMultiLangText> CreateMultiLangText(IDictionary& owner)
{
    return MakeRef<CMultiLangText>(owner);
}

} // namespace QV::PDF
