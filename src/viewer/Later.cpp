// What other folders make once they are there.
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
