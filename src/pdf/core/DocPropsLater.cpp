// What document properties answer once the subsystems are there. Each body moves to the folder that does its work.
#include "pdf/core/DocProps.h"

#include <bit>

namespace QV::PDF {

ISmartPtr<IDest> CDocProps::GetOpenActionDest()
{
    ThrowError(Error::NotImplemented);
}

ISmartPtr<IPDFAction> CDocProps::GetOpenAction()
{
    ThrowError(Error::NotImplemented);
}

ISmartPtr<IPDFAction> CDocProps::SetOpenAction(std::uint32_t)
{
    ThrowError(Error::NotImplemented);
}

ISmartPtr<CActions> CDocProps::GetDocumentActions(std::uint32_t trigger)
{
    // Exactly one bit may be set, and none above 32: 1, 2, 4, 8, 16 and 32 pass, while 0, 3 and 64
    // raise `InvalidParam`. The test for a single bit also keeps out 0, which the upper limit
    // alone would let through.
    if (!std::has_single_bit(trigger) || trigger > 32) ThrowError(Error::InvalidParam);
    ThrowError(Error::NotImplemented);
}

CLogicalStructure& CDocProps::GetLogicalStructure()
{
    ThrowError(Error::NotImplemented);
}

CDocReqs& CDocProps::GetRequirements()
{
    ThrowError(Error::NotImplemented);
}

ISmartPtr<IDocScripts> CDocProps::GetDocScripts()
{
    ThrowError(Error::NotImplemented);
}

ISmartPtr<IFormFields> CDocProps::GetForm()
{
    ThrowError(Error::NotImplemented);
}

CFormData& CDocProps::GetFormData()
{
    ThrowError(Error::NotImplemented);
}

CDocParts* CDocProps::GetDocParts(bool)
{
    ThrowError(Error::NotImplemented);
}

void CDocProps::UpdateMetadata()
{
    ThrowError(Error::NotImplemented);
}

} // namespace QV::PDF
