#include "pdf/forms/FieldCloner.h"

#include "pdf/forms/FieldTree.h"

namespace QV::PDF {

void CopyFieldEntries(CTreeCloner& cloner, IDictionary& source, IDictionary& target)
{
    constexpr std::string_view keys[] = {"AA",  "DA", "DS", "DataPrep", "Ff", "I", "MaxLen",
                                         "Opt", "Q",  "RV", "TI",       "TM", "TU"};
    const auto copy = [&](std::string_view key) {
        IObject* value = target.Get(key) ? nullptr : source.Get(key);
        if (IObject* own = value ? cloner.Copy(value) : nullptr) target.Set(key, target.GetFactory().MakeValue(own));
    };
    // Formatting belongs to the text that it came with.
    const bool has_value = target.Get("V");
    for (const std::string_view key : keys)
        if (!has_value || (key != "RV" && key != "I")) copy(key);
    if (GetFieldType(target) == FieldType::Signature) return;
    copy("V");
    copy("DV");
}

} // namespace QV::PDF
