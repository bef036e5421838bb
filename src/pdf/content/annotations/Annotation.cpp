#include "pdf/content/annotations/Annotation.h"

namespace QV::PDF {

ISmartPtr<IAnnotEx> CreateAnnot(IDictionary&)
{
    return nullptr;
}

} // namespace QV::PDF
