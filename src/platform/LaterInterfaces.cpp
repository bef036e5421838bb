// What the factory makes once the subsystems are there. Each body moves to the folder that does its work.
#include "platform/LaterInterfaces.h"

#include "platform/App.h"

namespace QV {

ISmartPtr<PALM::IPackage> CAppFactory::CreateMOBIPackage()
{
    return nullptr;
}

ISmartPtr<FB::IPackage> CAppFactory::CreateFB2Package()
{
    return nullptr;
}

} // namespace QV
