/*
 * Reads and writes the "Dest" entry of a dictionary, which holds either a place as an array or the
 * name of one. GetDestName and GetDest each answer for one form and give nothing for the other.
 * SetDestName and MakeDest replace whatever stood there.
 */
#include "pdf/navigation/DestEntry.h"

#include "base/Unicode.h"
#include "pdf/content/links/Destination.h"
#include "pdf/core/DocProps.h"

namespace QV::PDF {

std::optional<std::u16string> GetDestName(const IDictionary& owner)
{
    IObject* dest = owner.Get("Dest");
    if (const IString* name = As<IString>(dest)) return name->GetText();
    if (const IName* name = As<IName>(dest)) return DecodeName(name->GetName());
    return std::nullopt;
}

void SetDestName(IDictionary& owner, std::u16string_view name)
{
    // Looked up before writing: an unknown name leaves the entry alone, and `is_old` decides
    // between a name object and a string.
    const std::optional<SNamedDestination> found =
        FindNamedDestination(owner.GetOwner().GetDocProps().GetCatalog(), name);
    if (!found) ThrowError(Error::InvalidParam);
    // Some programs compare the bytes.
    if (found->is_old)
        owner.Set("Dest", owner.GetFactory().MakeName(found->name));
    else
        owner.Set("Dest", owner.GetFactory().MakeString(found->name));
}

ISmartPtr<IDest> GetDest(const IDictionary& owner)
{
    IArray* place = owner.GetArray("Dest");
    return place ? CreateDest(*place) : nullptr;
}

ISmartPtr<IDest> MakeDest(IDictionary& owner)
{
    IArray* place = owner.GetFactory().MakeArray();
    const ISmartPtr<IDest> dest = CreateDest(*place);
    owner.Set("Dest", place);
    return dest;
}

} // namespace QV::PDF
