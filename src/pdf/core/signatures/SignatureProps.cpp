#include "pdf/core/DocProps.h"
#include "pdf/core/objects/RawProps.h"
#include "pdf/core/signatures/Signature.h"

namespace QV::PDF {

static ISmartPtr<IRawProps> GetEntryProps(IDictionary& dictionary, std::string_view key, EntryAction action)
{
    if (action == EntryAction::Renew || action == EntryAction::Remove) dictionary.Remove(key);
    if (action == EntryAction::Ensure || action == EntryAction::Renew) EnsureDictionary(dictionary, key, false);
    IDictionary* entry = dictionary.GetDictionary(key);
    return entry ? CreateRawProps(*entry) : nullptr;
}

ISmartPtr<IRawProps> CSignature::GetBuildProperties(EntryAction action)
{
    return GetEntryProps(action == EntryAction::Find ? GetSigned() : GetObject(), "Prop_Build", action);
}

ISmartPtr<IRawProps> CSignatureReference::GetTransformParams(EntryAction action)
{
    return GetEntryProps(GetObject(), "TransformParams", action);
}

} // namespace QV::PDF
