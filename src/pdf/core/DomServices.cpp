// Services of a document whose folders are still to come. Each body moves to the folder that does its work.
#include "pdf/core/DOMService.h"

namespace QV::PDF {

bool IDOMService::IsLayerVisible(IDictionary*)
{
    return true;
}

} // namespace QV::PDF
