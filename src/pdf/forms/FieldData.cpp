// What fields take from form data, and give to them.
#include "pdf/forms/FieldValues.h"
#include "pdf/forms/Widget.h"

namespace QV::PDF {

/// The flags that the data want. Nothing when they say nothing, or the same.
static std::optional<std::int64_t> MergeFlags(const IDictionary& data, std::string_view key, std::int64_t flags)
{
    const std::string name(key);
    const INumeric* all = data.GetNumeric(name);
    const INumeric* set = data.GetNumeric("Set" + name);
    const INumeric* clear = data.GetNumeric("Clr" + name);
    const std::int64_t merged =
        all ? all->GetInteger64() : (flags | (set ? set->GetInteger64() : 0)) & ~(clear ? clear->GetInteger64() : 0);
    return merged == flags ? std::nullopt : std::optional(merged);
}

void CFieldBase::ImportFromFDF(IDictionary& data)
{
    IDictionary& field = GetFieldDictionary();
    CObjectStorage& storage = field.GetFactory();
    if (const auto flags = MergeFlags(data, "Ff", GetFieldFlags(field))) field.Set("Ff", storage.MakeNumber(*flags));
    for (IDictionary* widget : GetWidgets(field)) {
        const INumeric* old = widget->GetNumeric("F");
        if (const auto flags = MergeFlags(data, "F", old ? old->GetInteger64() : 0))
            widget->Set("F", storage.MakeNumber(*flags));
    }
    ImportValue(data);
    RebuildWidgets();
}

void CFieldBase::ExportToFDF(IDictionary& data)
{
    IDictionary& field = GetFieldDictionary();
    CObjectStorage& storage = data.GetFactory();
    if (IObject* value = FindFieldValue(field, "V"))
        if (IObject* copy = data.GetOwner().Import(value)) data.Set("V", storage.MakeValue(copy));
    if (GetInherited<INumeric>(&field, "Ff")) data.Set("Ff", storage.MakeNumber(GetFieldFlags(field)));
    const INumeric* flags = IsMergedWithWidget(field) ? field.GetNumeric("F") : nullptr;
    if (flags) data.Set("F", storage.MakeNumber(flags->GetInteger()));
    ExportOptions(data);
}

} // namespace QV::PDF
