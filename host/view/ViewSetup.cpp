#include "ViewSetup.h"

#include "MediaHost.h"
#include "pdf/core/document/DocProperties.h"
#include "pdf/core/document/DocViewing.h"
#include "pdf/forms/Forms.h"
#include "pdf/navigation/actions/ActionKinds.h"
#include "pdf/navigation/actions/Dest.h"
#include "pdf/navigation/actions/NamedDests.h"
#include "platform/documents/Undo.h"

namespace Host {

using namespace QV;
using namespace QV::Viewer;

static void ConfigureView(IViewer& viewer, double resolution)
{
    IViewerConfig& config = viewer.GetConfig();
    config.SetFollowLinks(true);
    config.SetForwardDocEvents(true);
    // A page as wide as a large window takes some 15 units.
    constexpr std::uint32_t kept_units = 100, blurred_milliseconds = 300;
    config.SetCacheLimit(kept_units);
    config.SetCacheRetention(blurred_milliseconds);
    // On screens with small pixels a page is as large as on others, and the wheel goes as far.
    constexpr double usual_resolution = 96;
    config.SetResolution(std::uint32_t(resolution));
    config.SetScrollStep(std::uint32_t(config.GetScrollStep() * resolution / usual_resolution));
    constexpr std::uint32_t undone_steps = 100;
    viewer.GetUndoStack().SetDepth(undone_steps);
}

static void AllowEdits(IViewer& viewer, PDF::IDocumentEx& document)
{
    using namespace PDF::AnnotationType;
    constexpr std::uint32_t edited = Widget | Text | TextMarkup;
    const std::uint32_t reached = edited | CMediaHost::GetAnnotTypes();
    IViewerConfigPDF& annotations = viewer.GetConfig().GetConfigPDF();
    annotations.SetWidgetFlag(true);
    annotations.SetControllerMode(3);
    annotations.SetAnnotMaskB(annotations.GetAnnotMaskB() | reached);
    annotations.SetAnnotMaskC(edited);
    const ISmartPtr<PDF::IFormFieldsEx> fields = document.GetFormFields();
    fields->SetXFAOptions(PDF::XFAOption::BindFields);
    fields->SetFieldEventsOn(true);
    fields->SetAutoCalculateOn(true);
}

/// As the document asks for it.
static void ArrangePages(IViewer& viewer, PDF::IDocumentEx& document)
{
    IViewerCanvas& canvas = viewer.GetCanvas();
    const PDF::PageLayout layout = document.GetProperties().GetViewerOptions().GetPageLayout();
    using enum PDF::PageLayout;
    if (layout == SinglePage || layout == TwoPageLeft || layout == TwoPageRight)
        viewer.GetConfig().SetViewMode(ViewMode::Single);
    canvas.SetColumns(layout == SinglePage || layout == OneColumn ? 1 : 2);
    canvas.SetCoverPage(layout == TwoPageRight || layout == TwoColumnRight);
}

static void OpenAtDestination(IViewer& viewer, PDF::IDocumentEx& document)
{
    PDF::IDocProperties& properties = document.GetProperties();
    ISmartPtr<PDF::IDest> destination = properties.GetOpenActionDest();
    const ISmartPtr<PDF::IPDFAction> action = properties.GetOpenAction();
    const bool leads_to_place = action && action->GetActionType() == PDF::ActionType::GoTo;
    if (const auto* go_to = leads_to_place ? QueryInterface<PDF::IActionGoTo>(action.Get()) : nullptr) {
        const std::optional<std::u16string> name = go_to->GetDestName();
        destination = name ? document.GetNamedDests()->GetDest(*name) : go_to->GetDest();
    }
    if (destination) viewer.GetCanvas().ShowObject(destination.Get());
}

void ShowDocument(IViewer& viewer, IBaseDocument& document, double resolution)
{
    ConfigureView(viewer, resolution);
    auto* pdf = QueryInterface<PDF::IDocumentEx>(&document);
    if (pdf) {
        AllowEdits(viewer, *pdf);
        ArrangePages(viewer, *pdf);
    }
    viewer.GetCanvas().SetZoomMode(ZoomMode::FitWidth);
    viewer.GetConfig().Apply();
    viewer.SetDocument(document.CreateViewable().Get());
    try {
        if (pdf) OpenAtDestination(viewer, *pdf);
    } catch (const CException&) {
        // A broken place to open at is no reason to show nothing.
    }
    viewer.GetCanvas().ClearHistory();
}

} // namespace Host
