#include "pdf/forms/FieldCloner.h"

#include "pdf/core/objects/OwnParts.h"
#include "pdf/forms/FieldTree.h"
#include "pdf/forms/FieldValues.h"

namespace QV::PDF {

static void CopyScripts(CTreeCloner& cloner, IDictionary& source, IDictionary& target,
                        const CTreeCloner::Choice& choice)
{
    IDictionary* actions = source.GetDictionary("AA");
    for (const std::string_view key : FieldActionKeys) {
        IObject* action = actions ? actions->GetRaw(key) : nullptr;
        IObject* copy = action ? cloner.CopyEntry(*actions, key, action, choice) : nullptr;
        if (!copy) continue;
        IDictionary& own = EnsureOwnDictionary(target, "AA");
        if (!own.Get(key)) own.Set(key, copy);
    }
}

void CopyFieldEntries(CTreeCloner& cloner, IDictionary& source, IDictionary& target, const CTreeCloner::Choice& choice)
{
    const auto copy = [&](std::string_view key, IObject* value) {
        if (!value || target.Get(key)) return;
        if (IObject* own = cloner.CopyEntry(source, key, value, choice)) target.Set(key, own);
    };
    // Formatting belongs to the text that it came with.
    const bool has_value = target.Get("V");
    for (const std::string_view key : {"DS", "DataPrep", "TI", "TM", "TU"}) copy(key, source.GetRaw(key));
    for (const std::string_view key : {"DA", "Ff", "MaxLen", "Q"}) copy(key, FindFieldValue(source, key));
    if (GetFieldType(target) != FieldType::Button) copy("Opt", FindFieldValue(source, "Opt"));
    CopyScripts(cloner, source, target, choice);
    if (GetFieldType(target) == FieldType::Signature) return;
    if (!has_value)
        for (const std::string_view key : {"I", "RV"}) copy(key, source.GetRaw(key));
    copy("V", FindFieldValue(source, "V"));
    copy("DV", FindFieldValue(source, "DV"));
}

} // namespace QV::PDF
