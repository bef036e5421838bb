// The signatures of a document, which other programs find through its form fields.
#include "base/Guards.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"
#include "pdf/core/objects/ValueConversions.h"
#include "pdf/core/signatures/Signature.h"

namespace QV::PDF {

namespace {

/// Walks the tree of form fields, of which only the leaves have values.
class CSignatureFields {
public:
    explicit CSignatureFields(IDictionary& catalog)
    {
        if (IDictionary* form = catalog.GetDictionary("AcroForm")) Collect(form->GetArray("Fields"), {});
    }

    /// In the order of the form.
    std::vector<IDictionary*> fields;
    /// Of all fields.
    CVisitedSet<std::string> names;

private:
    void Collect(IArray* list, std::string_view type)
    {
        const CDepthGuard guard(depth_, Limits::ParseDepth);
        for (std::uint32_t index = 0; list && index < list->GetCount(); ++index) {
            IDictionary* field = list->GetDictionary(index);
            if (!field || !visited_.Enter(field)) continue;
            if (const IString* name = field->GetString("T")) (void)names.Enter(std::string(name->GetBytes()));
            const std::string_view own = field->GetNameValue("FT");
            const std::string_view field_type = own.empty() ? type : own;
            IArray* kids = field->GetArray("Kids");
            const bool has_fields =
                kids && kids->GetCount() && kids->GetDictionary(0) && kids->GetDictionary(0)->Get("T");
            // What has neither is a field's place on a page.
            const bool is_field = field->Get("T") || field->Get("V");
            if (field_type == "Sig" && is_field && !has_fields) fields.push_back(field);
            Collect(kids, field_type);
        }
    }

    CVisitedSet<const IDictionary*> visited_;
    std::uint32_t depth_ = 0;
};

IArray& EnsureArray(IDictionary& dictionary, std::string_view key)
{
    IArray* array = dictionary.GetArray(key);
    if (!array) dictionary.Set(key, array = dictionary.GetFactory().MakeArray());
    return *array;
}

/// It needs a widget on a page all the same: programs look for it there.
IDictionary& MakeHiddenField(CDocProps& document, const CSignatureFields& others)
{
    constexpr double print = 4, locked = 128;
    std::uint32_t number = 1;
    while (others.names.Contains("Signature" + std::to_string(number))) ++number;

    IDictionary& form = EnsureDictionary(document.GetCatalog(), "AcroForm", true);
    CObjectStorage& storage = form.GetFactory();
    IDictionary& field = *storage.MakeDictionary();
    field.Set("Type", storage.MakeName("Annot"));
    field.Set("Subtype", storage.MakeName("Widget"));
    field.Set("FT", storage.MakeName("Sig"));
    field.Set("T", storage.MakeString("Signature" + std::to_string(number)));
    field.Set("F", storage.MakeNumber(print + locked));
    field.Set("Rect", RectToArray(storage, {}));
    EnsureArray(form, "Fields").Add(storage.MakeReference(&field));
    if (IDictionary* page = document.HasPages() ? document.GetPageList().at(0) : nullptr) {
        field.Set("P", storage.MakeReference(page));
        EnsureArray(*page, "Annots").Add(storage.MakeReference(&field));
    }
    return field;
}

} // namespace

std::vector<ISmartPtr<ISignature>> CDocProps::GetSignatures()
{
    std::vector<ISmartPtr<ISignature>> signatures;
    for (IDictionary* field : CSignatureFields(GetCatalog()).fields)
        if (IDictionary* value = field->GetDictionary("V")) signatures.push_back(CSignature::FromObject(value, field));
    return signatures;
}

ISmartPtr<ISignature> CDocProps::AddSignature()
{
    const CSignatureFields found(GetCatalog());
    const auto waits = [](const IDictionary* field) { return !field->Get("V"); };
    const auto waiting = std::ranges::find_if(found.fields, waits);
    IDictionary& field = waiting == found.fields.end() ? MakeHiddenField(*this, found) : **waiting;
    return CSignature::FromObject(&EnsureDictionary(field, "V", true, "Sig"), &field);
}

} // namespace QV::PDF
