#include "pdf/navigation/actions/Dest.h"

#include "pdf/content/Page.h"
#include "pdf/content/links/Destination.h"
#include "pdf/core/objects/DocObject.h"
#include "pdf/navigation/structure/LogObject.h"
#include "platform/Kinds.h"

namespace QV::PDF {

namespace {

class CDest final : public CRefCounter<IDest> {
public:
    explicit CDest(IArray& array) : array_(&array) {}

    std::uint32_t GetKind() const override { return KindDestination; }

    ISmartPtr<IPageEx> GetPage() const override
    {
        IDictionary* target = As<IDictionary>(GetTarget());
        return target && IsPage(*target) ? CPage::FromObject(target) : nullptr;
    }
    void SetPage(const IPageEx& page) override
    {
        if (IsRemote()) ThrowError(Error::InvalidUse);
        SetTargetObject(GetDictionaryOf(page, *array_));
    }
    std::int32_t GetPageNumber() const override
    {
        const INumeric* number = As<INumeric>(GetTarget());
        return number ? number->GetInteger() : -1;
    }
    void SetPageNumber(std::uint32_t number) override
    {
        if (!IsRemote()) ThrowError(Error::InvalidUse);
        array_->Set(0, GetFactory().MakeNumber(number));
    }
    ISmartPtr<ILogObject> GetStructElement() const override
    {
        IDictionary* target = As<IDictionary>(GetTarget());
        return target && !IsPage(*target) ? LogObjectFromDictionary(target) : nullptr;
    }
    void SetStructElement(const IRefObject& element) override
    {
        if (IsRemote()) ThrowError(Error::InvalidUse);
        SetTargetObject(GetDictionaryOf(element, *array_));
    }
    std::optional<std::u16string> GetStructElementId() const override
    {
        const IString* id = As<IString>(GetTarget());
        return id ? std::optional(id->GetText()) : std::nullopt;
    }
    void SetStructElementId(std::u16string_view id) override
    {
        if (!IsRemote()) ThrowError(Error::InvalidUse);
        array_->Set(0, GetFactory().MakeTextString(id));
    }

    DestFit GetFitType() const override { return ReadDestView(*array_).fit; }
    void SetFitType(DestFit fit) override;
    double GetZoom() const override { return ReadDestView(*array_).zoom.value_or(0); }
    void SetZoom(double zoom) override
    {
        if (!(zoom >= 0)) ThrowError(Error::InvalidParam);
        if (GetFitType() != DestFit::XYZ) ThrowError(Error::InvalidUse);
        SetNumber(GetDestLayout(DestFit::XYZ).zoom, zoom);
    }
    SDestParams GetParams() const override { return ReadDestView(*array_); }
    void SetParams(const SDestParams& params) override;

private:
    CObjectStorage& GetFactory() const { return array_->GetFactory(); }
    IObject* GetTarget() const { return array_->GetCount() ? array_->Get(0) : nullptr; }
    bool IsRemote() const { return As<INumeric>(GetTarget()) || As<IString>(GetTarget()); }
    void SetTargetObject(IDictionary& target)
    {
        if (GetTarget() == &target) return;
        IObject* reference = GetFactory().MakeReference(&target);
        if (array_->GetCount())
            array_->Set(0, reference);
        else
            array_->Add(reference);
    }
    void SetNumber(std::uint32_t index, std::optional<double> value);

    CObjectHandle<IArray> array_;
};

void CDest::SetFitType(DestFit fit)
{
    const SDestLayout& layout = GetDestLayout(fit);
    CObjectStorage& storage = GetFactory();
    while (array_->GetCount() < 2) array_->Add(storage.MakeNull());
    if (GetFitType() != fit) array_->Set(1, storage.MakeName(layout.name));
    while (array_->GetCount() > layout.length) array_->Remove(layout.length);
    for (std::uint32_t index = 2; index < layout.length; ++index) SetNumber(index, std::nullopt);
}

void CDest::SetParams(const SDestParams& params)
{
    const DestFit fit = GetFitType();
    if (fit == DestFit::Unknown) return;
    const SDestLayout& layout = GetDestLayout(fit);
    SetNumber(layout.left, params.left);
    SetNumber(layout.top, params.top);
    SetNumber(layout.right, params.right);
    SetNumber(layout.bottom, params.bottom);
}

/// Index 0 stands for what the fit doesn't have.
void CDest::SetNumber(std::uint32_t index, std::optional<double> value)
{
    if (index == 0) return;
    while (array_->GetCount() <= index) array_->Add(GetFactory().MakeNull());
    const INumeric* number = array_->GetNumeric(index);
    if (number ? value == number->GetValue() : !value && As<INull>(array_->Get(index))) return;
    array_->Set(index, value ? static_cast<IObject*>(GetFactory().MakeNumber(*value)) : GetFactory().MakeNull());
}

} // namespace

ISmartPtr<IDest> CreateDest(IArray& array, bool remote)
{
    if (array.GetCount() == 0) {
        // Only looking at it must not change the document.
        const CQuietEdits quiet(array.GetOwner());
        CObjectStorage& storage = array.GetFactory();
        array.Add(remote ? static_cast<IObject*>(storage.MakeNumber(0)) : storage.MakeNull());
        array.Add(storage.MakeName("Fit"));
    }
    return MakeRef<CDest>(array);
}

} // namespace QV::PDF
