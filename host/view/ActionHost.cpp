/*
 * Carries out what a click on an annotation asks for in its mouse-up actions. CarryOutActions
 * passes each action to CarryOut, which knows three kinds: resetting a form, hiding or showing,
 * and named commands, which TurnPage handles on the canvas. Each answers whether the action was
 * understood, and the caller gets true if at least one was.
 */
#include "ActionHost.h"

#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/forms/Forms.h"
#include "pdf/navigation/actions/ActionKinds.h"

namespace Host {

using namespace QV;

static void SetHidden(PDF::IAnnot& annotation, bool hide)
{
    constexpr std::uint32_t hidden = PDF::AnnotFlag::Hidden;
    annotation.SetFlags(hide ? annotation.GetFlags() | hidden : annotation.GetFlags() & ~hidden);
}

// A target may be given as an annotation or as the name of a field, and both are looked up for
// each index. A named field can have several widgets, and each of them has to change for the field
// to disappear everywhere.
static void Hide(PDF::IDocumentEx& document, const PDF::IActionHide& action)
{
    const bool hide = action.GetHide();
    for (std::uint32_t index = 0; index < action.GetTargetCount(); ++index) {
        if (const ISmartPtr<PDF::IAnnot> annotation = action.GetTargetAnnotAt(index)) SetHidden(*annotation, hide);
        const std::optional<std::u16string> name = action.GetTargetNameAt(index);
        const ISmartPtr<PDF::IFormNode> node = name ? document.GetFormFields()->FindNode(*name) : nullptr;
        // The node with this name needn't be a field itself; then there are no widgets to walk
        // through.
        auto* field = QueryInterface<PDF::IFormField>(node.Get());
        if (!field) continue;
        for (auto widget = field->GetFirstWidget(); widget; widget = field->GetNextWidget(widget.Get()))
            SetHidden(*widget, hide);
    }
}

static bool TurnPage(Viewer::IViewerCanvas& canvas, const std::u16string& command)
{
    // Signed numbers, because the page before the first is -1. Without pages, `last` is -1 as
    // well, and no wanted page passes the check below.
    const std::int32_t page = canvas.GetCurrentPage(), last = std::int32_t(canvas.GetPageCount()) - 1;
    const std::pair<const char16_t*, std::int32_t> commands[] = {
        {u"NextPage", page + 1}, {u"PrevPage", page - 1}, {u"FirstPage", 0}, {u"LastPage", last}};
    for (const auto& [name, wanted] : commands) {
        if (command != name) continue;
        if (wanted >= 0 && wanted <= last) canvas.GoToPagePoint(wanted, {0, 0});
        // Known commands count as done even where there is nowhere to go. On the last of 10 pages,
        // NextPage wants 10 while `last` is 9: the view stays and the answer is still true.
        return true;
    }
    const bool is_back = command == u"GoBack";
    if (!is_back && command != u"GoForward") return false;
    canvas.Navigate(is_back, true);
    return true;
}

static bool CarryOut(PDF::IDocumentEx& document, Viewer::IViewerCanvas& canvas, PDF::IPDFAction& action)
{
    if (auto* reset = QueryInterface<PDF::IActionResetForm>(&action)) {
        const auto fields = document.GetFormFields();
        fields->ResetFields(reset->GetFields().Get(), reset->GetExclude());
        // Calculated fields depend on the values that were just reset, so this has to come second.
        fields->RunCalculations();
        return true;
    }
    if (const auto* hide = QueryInterface<PDF::IActionHide>(&action)) {
        Hide(document, *hide);
        return true;
    }
    const auto* named = QueryInterface<PDF::IActionNamed>(&action);
    // An action without a name becomes an empty command, which matches nothing and gives false.
    return named && TurnPage(canvas, named->GetActionName().value_or(std::u16string()));
}

bool CarryOutActions(PDF::IDocumentEx& document, Viewer::IViewerCanvas& canvas, PDF::IAnnot& clicked)
{
    const ISmartPtr<PDF::IPDFActions> actions = clicked.GetActions(PDF::ActionTrigger::MouseUp);
    bool is_done = false;
    // The operator |= doesn't stop at the first success, so the later actions are carried out as
    // well.
    for (std::uint32_t index = 0; index < actions->GetCount(); ++index)
        is_done |= CarryOut(document, canvas, *actions->GetAction(index));
    return is_done;
}

} // namespace Host
