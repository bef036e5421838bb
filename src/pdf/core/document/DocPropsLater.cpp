// What document properties answer once the subsystems are there. Each body moves to the folder that does its work.
#include "pdf/core/DocProps.h"

namespace QV::PDF {

ISmartPtr<IPortfolio> CDocProps::GetPortfolio(bool)
{
    ThrowError(Error::NotImplemented);
}

void CDocProps::RemovePortfolio()
{
    ThrowError(Error::NotImplemented);
}

ISmartPtr<IArticles> CDocProps::GetArticles()
{
    ThrowError(Error::NotImplemented);
}

COptimizer& CDocProps::GetOptimizer()
{
    ThrowError(Error::NotImplemented);
}

void CDocProps::ConvertToPDFA(std::uint32_t, std::uint32_t, IPDFAMessages*)
{
    ThrowError(Error::NotImplemented);
}

} // namespace QV::PDF
