// Who makes tools.
#include "viewer/tools/ToolAnnot.h"
#include "viewer/tools/ToolTextSelect.h"

namespace QV::Viewer {

ToolPtr CreateTool(std::uint32_t kind, CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
{
    const auto make = [&]<class T>(std::type_identity<T>) { return ToolPtr(MakeRef<T>(canvas, config, controller)); };
    switch (kind) {
    case ToolKind::TextSelect: return make(std::type_identity<CToolTextSelect>());
    case ToolKind::Annot: return make(std::type_identity<CToolAnnot>());
    default: return nullptr;
    }
}

} // namespace QV::Viewer
