// What other folders make once they are there.
#include "viewer/DynNotes.h"

namespace QV::Viewer {

std::unique_ptr<IDynNotesController> CreateDynNotes(CCanvas&, CViewerConfig&)
{
    return nullptr;
}

} // namespace QV::Viewer
