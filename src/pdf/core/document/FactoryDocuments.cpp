/*
 * Lets the application's factory hand out a PDF document as `IDocumentEx`.
 */
#include "pdf/core/Doc.h"
#include "platform/App.h"

namespace QV {

ISmartPtr<PDF::IDocumentEx> CAppFactory::CreatePDFDocument()
{
    return PDF::CDoc::Create();
}

} // namespace QV
