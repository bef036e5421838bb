// Operations of a document whose folders are still to come. Each body moves to the folder that does its work.
#include "pdf/core/Doc.h"

namespace QV::PDF {

ISmartPtr<COutlineItem> CDoc::GetOutlines()
{
    ThrowError(Error::NotImplemented);
}

ISmartPtr<INamedDestsEx> CDoc::GetNamedDests()
{
    ThrowError(Error::NotImplemented);
}

ISmartPtr<IFormFieldsEx> CDoc::GetFormFields()
{
    ThrowError(Error::NotImplemented);
}

ISmartPtr<IEmbeddedFilesEx> CDoc::GetEmbeddedFiles()
{
    ThrowError(Error::NotImplemented);
}

CArticles& CDoc::GetArticles()
{
    ThrowError(Error::NotImplemented);
}

COptimizer& CDoc::GetOptimizer()
{
    ThrowError(Error::NotImplemented);
}

ISmartPtr<IPortfolio> CDoc::GetPortfolio(bool)
{
    ThrowError(Error::NotImplemented);
}

void CDoc::RemovePortfolio()
{
    ThrowError(Error::NotImplemented);
}

void CDoc::ConvertToPDFA(std::uint32_t, std::uint32_t, IPDFAMessages*)
{
    ThrowError(Error::NotImplemented);
}

} // namespace QV::PDF
