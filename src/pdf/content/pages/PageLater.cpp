// What pages answer until the subsystems are there. Each body moves to the folder that does its work.
#include "pdf/content/Page.h"

namespace QV::PDF {

ISmartPtr<IDocPart> CPage::GetDocPart()
{
    ThrowError(Error::NotImplemented);
}

} // namespace QV::PDF
