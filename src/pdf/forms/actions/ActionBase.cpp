#include "pdf/forms/actions/ActionBase.h"

#include "pdf/annots/Annots.h"
#include "pdf/content/annotations/Annotation.h"

namespace QV::PDF {

IObject* ReferTo(const IRefObject& object, const IDictionary& action)
{
    const auto* wrapper = QueryInterface<const IDocObject>(&object);
    if (!wrapper) ThrowError(Error::InvalidParam);
    return action.GetFactory().MakeReference(&wrapper->GetObject());
}

ISmartPtr<IAnnot> GetAnnotOf(IDictionary* annotation)
{
    const bool is_one = annotation && GetAnnotTypeBit(*annotation);
    return is_one ? QueryInterface<IAnnot>(CreateAnnot(*annotation)) : nullptr;
}

ISmartPtr<IFileRef> CFileEntry::Get(IDictionary& action) const
{
    if (const IString* name = action.GetString(key)) {
        CObjectStorage& storage = action.GetFactory();
        IDictionary* specification = storage.MakeDictionary();
        specification->Set("F", storage.MakeString(name->GetBytes()));
        return GetFileRef(specification);
    }
    return GetFileRef(action.GetDictionary(key));
}

void CFileEntry::Set(IDictionary& action, const IFileRef& file) const
{
    IObject* reference = ReferTo(file, action);
    if (action.Get(key) != ResolveObject(reference)) action.Set(key, reference);
}

} // namespace QV::PDF
