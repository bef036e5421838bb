// What a document has one of, though no dictionary stands for it alone.
#pragma once

#include "pdf/core/DocProps.h"

namespace QV::PDF {

template<class T>
class CKeptObject final : public CBaseMemObject {
public:
    ISmartPtr<T> object;
};

/// Made over the catalog at the first call, and kept until the document is loaded anew or shows another revision.
template<class T>
ISmartPtr<T> GetKeptObject(CDocProps& properties)
{
    IDictionary& catalog = properties.GetCatalog();
    ISmartPtr<T>& object = catalog.GetOwner().GetCache<CKeptObject<T>>().object;
    if (!object) object = MakeRef<T>(catalog);
    return object;
}

} // namespace QV::PDF
