// What document properties answer once the subsystems are there. Each body moves to the folder that does its work.
#include "pdf/core/DocProps.h"

namespace QV::PDF {

COptimizer& CDocProps::GetOptimizer()
{
    ThrowError(Error::NotImplemented);
}

} // namespace QV::PDF
