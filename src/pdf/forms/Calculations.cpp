// Fields whose values follow from others.
#include "pdf/core/Doc.h"
#include "pdf/forms/CalculationOrder.h"
#include "pdf/forms/FieldEvents.h"
#include "pdf/forms/FormFields.h"

namespace QV::PDF {

/// Lists take several options, with commas between them.
static void SelectOptions(IFieldChoice& choice, std::u16string_view text)
{
    // The text "a,b" selects the options with the export values "a" and "b" and deselects the
    // others. The second min keeps the last piece, which has no comma after it, from running past
    // the end.
    std::unordered_set<std::u16string> chosen;
    while (!text.empty()) {
        const std::size_t comma = std::min(text.find(u','), text.size());
        chosen.emplace(text.substr(0, comma));
        text.remove_prefix(std::min(comma + 1, text.size()));
    }
    for (std::uint32_t index = 0; index < choice.GetOptionCount(); ++index)
        choice.SetSelected(index, chosen.contains(choice.GetOption(index, true).value_or(u"")));
}

static void ApplyCalculatedValue(IFormField& field, std::u16string_view text)
{
    if (auto* text_field = QueryInterface<IFieldText>(&field)) text_field->SetValue(text);
    if (auto* choice = QueryInterface<IFieldChoice>(&field))
        choice->IsCombo() ? void(choice->SelectByText(text)) : SelectOptions(*choice, text);
    // Setting the value is followed by new looks for all widgets of the field, not just the first.
    for (ISmartPtr<IWidget> widget = field.GetFirstWidget(); widget; widget = field.GetNextWidget(widget.Get()))
        widget->BuildFieldAppearance(false);
}

/// Nothing when the host leaves the value as it is.
static std::optional<std::u16string> AskForValue(IDictionary& form, IFormField& field)
{
    CDocFieldEvent event(field, FieldEvent::Calculate, {});
    const bool is_handled = RaiseFieldEvent(form, event);
    return is_handled && event.HasNewValue() && !event.IsRejected() ? std::optional(event.GetValue()) : std::nullopt;
}

CStepBudget& CFormFields::GetCalculationSteps()
{
    // Refilled only outside a calculation, so that everything nested in a run draws on the same
    // budget.
    if (!calculation_depth_) calculation_steps_ = CStepBudget(Limits::CalculationSteps);
    return calculation_steps_;
}

void CFormFields::RunCalculations()
{
    // Calculated values are set through the usual methods, which may ask for calculations again;
    // the depth ends such a call at once.
    if (calculation_depth_ || !GetService().HasAudience()) return;
    // Called for its effect: the budget must be refilled before the guard raises the depth.
    GetCalculationSteps();
    // Keeps this object alive until the loop ends, even if a script lets go of the form.
    const ISmartPtr<CFormFields> self(this);
    const CDepthGuard calculating(calculation_depth_, 1);
    // The list is complete before the first script runs, so changes to the order take effect with
    // the next run.
    for (const ISmartPtr<IFormField>& field : CCalculationOrder(GetObject()).GetAll()) {
        // A script may have taken it away.
        if (GetIndex().IndexOf(GetFieldOf(GetDictionaryOf(*field, GetObject()))) < 0) continue;
        if (const auto text = AskForValue(GetObject(), *field)) ApplyCalculatedValue(*field, *text);
    }
}

} // namespace QV::PDF
