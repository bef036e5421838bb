/*
 * Joins one PDF document to the canvas: pages are drawn here, while pointer, keys, overlay and
 * editing go on to `interaction_`. Notes, where the canvas has a controller for them, come before
 * the interaction on keys, focus, tools and highlights. The constructor begins to listen to the
 * document and the destructor ends it, so document events reach `OnEvent` in between; page changes
 * go out through `events_` instead. Page matrices use the canvas's zoom for the screen, and zoom 1
 * for page images, text and content. `CreateDocController` picks this class or the custom one.
 */
#include "viewer/controllers/PDFController.h"

#include "graphics/PDFRenderOptions.h"
#include "pdf/content/xoforms/ContentHolder.h"
#include "pdf/navigation/actions/ActionKinds.h"
#include "platform/Log.h"
#include "platform/documents/BaseEventDocument.h"
#include "viewer/OptionsGuard.h"
#include "viewer/controllers/CustomController.h"

namespace QV::Viewer {

CPDFController::CPDFController(CCanvas& canvas, CViewerConfig& config, PDF::IDocumentEx& document,
                               IDocumentProvider& viewable)
    : canvas_(canvas),
      config_(config),
      document_(&document),
      viewable_(&viewable),
      forwards_events_(config.GetForwardDocEvents()),
      events_(canvas, document),
      interaction_(canvas, config, document)
{
    // A document without this interface is shown all the same, just without its events.
    if (auto* events = QueryInterface<IDocEventSource>(&document)) events->AddListener(*this);
}

CPDFController::~CPDFController()
{
    if (auto* events = QueryInterface<IDocEventSource>(document_.Get())) events->RemoveListener(*this);
}

ISmartPtr<PDF::IPageEx> CPDFController::GetPage(std::int32_t page) const
{
    return document_->GetPages()->GetPage(std::uint32_t(page));
}

// Drawing

bool CPDFController::DrawPage(Graphics::IDrawingContextEx& target, std::int32_t page, const qv_point& origin)
{
    const ISmartPtr<PDF::IPageEx> shown = GetPage(page);
    const qv_matrix matrix = shown->GetDisplayMatrix(canvas_.GetZoom(), std::int32_t(canvas_.GetRotation()), origin.x,
                                                     origin.y, config_.GetResolution());
    // Live annotation types are cleared from the mask, so that the page leaves them to the
    // interaction.
    return shown->Draw(target, &matrix, config_.GetPDFInteractionFlags() | Graphics::PDFRenderFlag::LeaveToTools,
                       config_.GetConfigPDF().GetAnnotMaskA() & ~CAnnotInteraction::GetLiveTypes());
}

void CPDFController::DrawPageImage(Graphics::IDrawingContextEx& context, std::int32_t page, const qv_matrix& matrix,
                                   bool draw_controls)
{
    const ISmartPtr<PDF::IPageEx> shown = GetPage(page);
    // From page units, 72 to the inch, to the page as shown at zoom 1, and from there on by the
    // caller's matrix.
    const qv_matrix place = shown->GetDisplayMatrix(1, 0, 0, 0, PointsPerInch) * matrix;
    OptionsGuard options(context);
    options.DrawInOneGo();
    // Fields come either from the page or from `DrawFields`: taking the widget bit out of the mask
    // keeps them from being drawn twice.
    const std::uint32_t fields = draw_controls ? PDF::AnnotationType::Widget : 0;
    shown->Draw(context, &place, config_.GetPDFInteractionFlags(), config_.GetConfigPDF().GetAnnotMaskA() & ~fields);
    if (draw_controls) interaction_.DrawFields(context, page, place);
    // Notes get the caller's `matrix`, which begins with the shown page, and not `place`, which
    // begins with page units.
    if (IDynNotesController* notes = canvas_.GetActiveDynNotes()) notes->DrawPage(context, page, matrix);
}

void CPDFController::DrawOverlay(Graphics::IDrawingContextEx& target)
{
    interaction_.DrawOverlay(target);
}

// Input

bool CPDFController::OnMouse(std::int32_t x, std::int32_t y, std::uint32_t message)
{
    return interaction_.OnMouse(x, y, message);
}

bool CPDFController::OnKey(std::uint32_t key, std::uint32_t flags)
{
    IDynNotesController* notes = canvas_.GetActiveDynNotes();
    // A key that the notes have used doesn't reach the interaction.
    return (notes && notes->OnKey(key, flags)) || interaction_.OnKey(key, flags);
}

void CPDFController::SetFocused(bool focused)
{
    if (IDynNotesController* notes = canvas_.GetActiveDynNotes()) notes->SetFocused(focused);
    interaction_.SetFocused(focused);
}

void CPDFController::SetTool(bool tool_mode, ITool* tool)
{
    // Tools are told to `GetNotesController`, not to the active notes that get keys and focus.
    if (IDynNotesController* notes = canvas_.GetNotesController()) notes->SetTool(tool_mode, tool);
    interaction_.SetTool(tool_mode, tool);
}

void CPDFController::Refresh(bool tool_mode, ITool* tool)
{
    if (IDynNotesController* notes = canvas_.GetNotesController()) notes->SetTool(tool_mode, tool);
    interaction_.Refresh(tool_mode, tool);
}

void CPDFController::OnHighlight(IRefObject* object, std::int32_t page, bool about_to_change)
{
    if (IDynNotesController* notes = canvas_.GetActiveDynNotes()) notes->OnHighlight(object, page, about_to_change);
    interaction_.OnHighlight(about_to_change);
}

// What others ask for

ISmartPtr<CTextRegion> CPDFController::GetTextRegion(std::int32_t page, qv_matrix& matrix, std::uint32_t flags)
{
    const ISmartPtr<PDF::IPageEx> shown = GetPage(page);
    matrix = shown->GetDisplayMatrix(1, 0, 0, 0, PointsPerInch);
    return shown->GetTextRegion(flags);
}

ISmartPtr<Content::IRichContentEx> CPDFController::GetPageContent(std::int32_t page, qv_rect& box, qv_matrix& matrix,
                                                                  std::uint32_t options, bool& uses_matrix)
{
    const ISmartPtr<PDF::IPageEx> shown = GetPage(page);
    box = shown->GetBoxRect();
    matrix = shown->GetDisplayMatrix(1, 0, 0, 0, PointsPerInch);
    uses_matrix = false;
    return shown->CreateRichContent(options);
}

// Events

void CPDFController::OnEvent(IDocEvent& event)
{
    // The host is called below and may let go of the controller; this reference keeps the members
    // valid until the end.
    const ISmartPtr<CPDFController> hold(this);
    // What is still being edited belongs into the file, and on the paper.
    const std::uint32_t code = event.GetCode();
    if (code == DocEvent::SaveBegins || code == DocEvent::PrintBegins) interaction_.Commit();
    // Stands after the commit, so that edits are written even where the host gets no events.
    if (!forwards_events_) return;
    DocActivityEvent activity(*document_, *viewable_, event);
    const bool is_handled = canvas_.SendEvent(activity);
    Log::WriteLine(5, "doc event ", code, is_handled);
    // The mark is set but not cleared here, so one that another listener has made stays.
    if (is_handled) event.SetHandled(true);
}

void CPDFController::OnPageEvent(const PageEvent& event)
{
    // Closing comes before opening: from page 2 to page 3, PageClosed goes out for 2, then
    // PageOpened for 3. A negative index raises nothing. This doesn't depend on
    // `forwards_events_`.
    if (event.left >= 0) events_.RaisePageEvent(PDF::ActionTrigger::PageClosed, event.left);
    if (event.page >= 0) events_.RaisePageEvent(PDF::ActionTrigger::PageOpened, event.page);
}

// Who makes controllers

DocControllerPtr CreateDocController(CCanvas& canvas, CViewerConfig& config, IBaseDocument& source,
                                     IDocumentProvider& document)
{
    // The interface decides, not a stored kind: what can't be queried as a PDF document gets the
    // custom controller.
    if (auto* pdf = QueryInterface<PDF::IDocumentEx>(&source))
        return MakeRef<CPDFController>(canvas, config, *pdf, document);
    return MakeRef<CCustomController>(canvas, config, source, document);
}

} // namespace QV::Viewer
