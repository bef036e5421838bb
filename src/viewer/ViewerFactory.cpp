#include "platform/App.h"
#include "viewer/Viewers.h"

namespace QV {

ISmartPtr<Viewer::IViewer> CAppFactory::CreateViewer()
{
    return nullptr;
}

} // namespace QV
