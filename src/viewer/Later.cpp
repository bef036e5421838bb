// What other folders make once they are there.
#include "pdf/annots/Annots.h"
#include "viewer/CreateControl.h"
#include "viewer/DynNotes.h"

namespace QV::Viewer {

ToolPtr CreateTool(std::uint32_t, CCanvas&, CViewerConfig&, IViewerDocController*)
{
    return nullptr;
}

std::unique_ptr<IDynNotesController> CreateDynNotes(CCanvas&, CViewerConfig&)
{
    return nullptr;
}

} // namespace QV::Viewer

namespace QV::Controls {

ControlPtr CreateRedactionControl(const ISmartPtr<PDF::IAnnot>&)
{
    return nullptr;
}

} // namespace QV::Controls
