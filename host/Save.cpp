#include "Commands.h"

#include "pdf/core/DocProperties.h"

namespace Host {

using namespace QV;

void SaveDocument(const CArguments& arguments)
{
    const std::u16string target = ToWide(arguments.Require("-o"));
    const ISmartPtr<PDF::IDocumentEx> document = OpenDocument(arguments);
    if (arguments.Has("--update")) {
        document->SaveIncrementalToFile(target);
        return;
    }
    document->GetProperties().GetSaveOptions().linearize = arguments.Has("--linearize");
    document->SaveToFile(target);
}

} // namespace Host
