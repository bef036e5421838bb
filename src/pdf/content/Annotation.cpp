#include "pdf/content/Annotation.h"

namespace QV::PDF {

ISmartPtr<IAnnotEx> CreateAnnot(IDictionary&)
{
    return nullptr;
}

} // namespace QV::PDF
