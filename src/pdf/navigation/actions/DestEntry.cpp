/*
 * Reads and writes the dictionary entry that leads to a place, where an array is a place of its
 * own, while a string or a name object stands for a named one.
 */
#include "pdf/navigation/actions/DestEntry.h"

#include "base/Unicode.h"
#include "pdf/content/links/Destination.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/OwnParts.h"

namespace QV::PDF {

std::optional<std::u16string> GetDestName(const IDictionary& owner, std::string_view key)
{
    IObject* dest = owner.Get(key);
    if (const IString* name = As<IString>(dest)) return name->GetText();
    if (const IName* name = As<IName>(dest)) return DecodeName(name->GetName());
    return std::nullopt;
}

void SetDestName(IDictionary& owner, std::u16string_view name, std::string_view key)
{
    // Looked up before the entry is touched, so that an unknown name leaves it as it was.
    const std::optional<SNamedDestination> found =
        FindNamedDestination(owner.GetOwner().GetDocProps().GetCatalog(), name);
    if (!found) ThrowError(Error::InvalidParam);
    // Some programs compare the bytes.
    if (found->is_old)
        owner.Set(key, owner.GetFactory().MakeName(found->name));
    else
        owner.Set(key, owner.GetFactory().MakeString(found->name));
}

ISmartPtr<IDest> GetDest(IDictionary& owner, std::string_view key, bool remote)
{
    IArray* place = GetOwn<IArray>(owner, key);
    return place ? CreateDest(*place, remote) : nullptr;
}

ISmartPtr<IDest> MakeDest(IDictionary& owner, std::string_view key, bool remote)
{
    IArray* place = owner.GetFactory().MakeArray();
    const ISmartPtr<IDest> dest = CreateDest(*place, remote);
    // Set last, when CreateDest has taken the array; it replaces whatever the key held, a name
    // included.
    owner.Set(key, place);
    return dest;
}

} // namespace QV::PDF
