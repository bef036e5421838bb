/*
 * Answers requests for build properties and transform parameters by throwing
 * Error::NotImplemented, whatever the action.
 */
#include "pdf/core/Signature.h"

namespace QV::PDF {

ISmartPtr<IRawProps> CSignature::GetBuildProperties(EntryAction)
{
    ThrowError(Error::NotImplemented);
}
ISmartPtr<IRawProps> CSignatureReference::GetTransformParams(EntryAction)
{
    ThrowError(Error::NotImplemented);
}

} // namespace QV::PDF
