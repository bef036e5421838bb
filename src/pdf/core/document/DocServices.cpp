// Operations of a document whose folders are still to come. Each body moves to the folder that does its work.
#include "pdf/core/Doc.h"
#include "pdf/core/DocProps.h"

namespace QV::PDF {

void CDoc::ConvertToPDFA(std::uint32_t level, std::uint32_t options, IPDFAMessages* messages)
{
    constexpr std::uint32_t levels[] = {0x1A, 0x1B, 0x2A, 0x2B, 0x2C, 0x3A, 0x3B, 0x3C};
    if (std::ranges::find(levels, level) == std::end(levels)) ThrowError(Error::InvalidParam);
    // Steps back would bring back what archives forbid.
    for (Viewer::IUndoOwner* viewer : viewers_) viewer->GetUndoStack().Clear();
    dom_->GetDocProps().ConvertToPDFA(level, options, messages);
}

} // namespace QV::PDF
