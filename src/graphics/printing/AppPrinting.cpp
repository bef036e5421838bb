// Printing for hosts.
#include "graphics/printing/PrintProvider.h"
#include "platform/App.h"

namespace QV {

ISmartPtr<IPrintProvider> CApp::CreatePrintProvider(const ISmartPtr<Viewer::IDocumentProvider>& document,
                                                    const SPrintTarget& target)
{
    return document ? MakeRef<Print::CPrintProvider>(document, target) : nullptr;
}

} // namespace QV
