// Who makes tools.
#include "viewer/tools/ToolAnnot.h"
#include "viewer/tools/ToolCropper.h"
#include "viewer/tools/ToolEraser.h"
#include "viewer/tools/ToolFreeText.h"
#include "viewer/tools/ToolInk.h"
#include "viewer/tools/ToolLens.h"
#include "viewer/tools/ToolPageContent.h"
#include "viewer/tools/ToolRectMark.h"
#include "viewer/tools/ToolShape.h"
#include "viewer/tools/ToolSnapshot.h"
#include "viewer/tools/ToolStylus.h"
#include "viewer/tools/ToolTextBox.h"
#include "viewer/tools/ToolTextSelect.h"
#include "viewer/tools/ToolTracker.h"

namespace QV::Viewer {

// A kind without a case here gives null, so a new tool has to be added to the switch and callers
// have to be ready for null. `kind` itself isn't handed on: the class has to know its own.
ToolPtr CreateTool(std::uint32_t kind, CCanvas& canvas, CViewerConfig& config, IViewerDocController* controller)
{
    // The empty `std::type_identity` value carries the class into the lambda, so that T can be
    // deduced from a plain call. `make(std::type_identity<CToolInk>())` thus becomes
    // `MakeRef<CToolInk>(canvas, config, controller)`. Each class in the switch therefore needs a
    // constructor for these three arguments in this order.
    const auto make = [&]<class T>(std::type_identity<T>) { return ToolPtr(MakeRef<T>(canvas, config, controller)); };
    switch (kind) {
    case ToolKind::Tracker: return make(std::type_identity<CToolTracker>());
    case ToolKind::Cropper: return make(std::type_identity<CToolCropper>());
    case ToolKind::RectMark: return make(std::type_identity<CToolRectMark>());
    case ToolKind::TextSelect: return make(std::type_identity<CToolTextSelect>());
    case ToolKind::Snapshot: return make(std::type_identity<CToolSnapshot>());
    case ToolKind::Lens: return make(std::type_identity<CToolLens>());
    case ToolKind::TextBox: return make(std::type_identity<CToolTextBox>());
    case ToolKind::Stylus: return make(std::type_identity<CToolStylus>());
    case ToolKind::PageContent: return make(std::type_identity<CToolPageContent>());
    case ToolKind::Annot: return make(std::type_identity<CToolAnnot>());
    case ToolKind::FreeText: return make(std::type_identity<CToolFreeText>());
    case ToolKind::Ink: return make(std::type_identity<CToolInk>());
    case ToolKind::Eraser: return make(std::type_identity<CToolEraser>());
    case ToolKind::Shape: return make(std::type_identity<CToolShape>());
    default: return nullptr;
    }
}

} // namespace QV::Viewer
