#include "pdf/core/signatures/SignatureFields.h"

#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"

namespace QV::PDF {

CSignatureFields::CSignatureFields(IDictionary& catalog)
{
    if (IDictionary* form = catalog.GetDictionary("AcroForm")) Collect(form->GetArray("Fields"), {});
}

void CSignatureFields::Collect(IArray* list, std::string_view type)
{
    // What lies deeper is no form that anybody could fill in.
    if (depth_ == Limits::ParseDepth) return;
    const CDepthGuard guard(depth_, Limits::ParseDepth);
    for (std::uint32_t index = 0; list && index < list->GetCount(); ++index) {
        IDictionary* field = list->GetDictionary(index);
        if (!field || !visited_.Enter(field)) continue;
        if (const IString* name = field->GetString("T")) (void)names.Enter(std::string(name->GetBytes()));
        const std::string_view own = field->GetNameValue("FT");
        const std::string_view field_type = own.empty() ? type : own;
        IArray* kids = field->GetArray("Kids");
        const bool has_fields = kids && kids->GetCount() && kids->GetDictionary(0) && kids->GetDictionary(0)->Get("T");
        // What has neither is a field's place on a page.
        const bool is_field = field->Get("T") || field->Get("V");
        if (field_type == "Sig" && is_field && !has_fields) fields.push_back(field);
        Collect(kids, field_type);
    }
}

void CSignatureFields::AddFromPages(const std::vector<IDictionary*>& pages)
{
    for (IDictionary* page : pages) {
        IArray* annotations = page->GetArray("Annots");
        for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
            IDictionary* place = annotations->GetDictionary(index);
            const IName* type = place ? GetInherited<IName>(place, "FT") : nullptr;
            if (!type || type->GetName() != "Sig") continue;
            IDictionary* parent = place->GetRaw("V") ? nullptr : place->GetDictionary("Parent");
            IDictionary* field = parent ? parent : place;
            if (visited_.Enter(field)) fields.push_back(field);
        }
    }
}

IDictionary& EnsureSignatureValue(IDictionary& field)
{
    if (!field.GetDictionary("V")) field.GetOwner().GetDocProps().NoteNewSignature();
    IDictionary& value = EnsureDictionary(field, "V", true, "Sig");
    if (!value.IsIndirect() && !value.Get("ByteRange")) field.Set("V", field.GetFactory().MakeReference(&value));
    return value;
}

std::vector<IDictionary*> ListSignatures(CDocProps& document)
{
    CSignatureFields found(document.GetCatalog());
    found.AddFromPages(document.GetPageList());
    std::vector<IDictionary*> signatures;
    const auto add = [&](IDictionary* signature) {
        if (signature) signatures.push_back(signature);
    };
    for (IDictionary* field : found.fields) add(field->GetDictionary("V"));
    IDictionary* permissions = document.GetCatalog().GetDictionary("Perms");
    for (std::uint32_t i = 0; permissions && i < permissions->GetCount(); ++i)
        add(permissions->GetDictionary(permissions->GetKey(i)));
    return signatures;
}

} // namespace QV::PDF
