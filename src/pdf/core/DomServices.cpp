// Services of a document whose folders are still to come. Each body moves to the folder that does its work.
#include "pdf/core/DOMService.h"

namespace QV::PDF {

IObject* IDOMService::Import(IObject* object)
{
    if (object && object->IsContainer() && &static_cast<CContainer*>(object)->GetOwner() != this)
        ThrowError(Error::NotImplemented);
    return object;
}

bool IDOMService::IsLayerVisible(IDictionary*)
{
    return true;
}

IStreamObject* IDOMService::GetAppearanceTemplate(std::int32_t)
{
    return nullptr;
}

} // namespace QV::PDF
