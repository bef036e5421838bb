#include "pdf/forms/FieldEvents.h"

#include "pdf/core/DocProps.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/forms/FieldTree.h"
#include "pdf/forms/Forms.h"
#include "platform/Log.h"

namespace QV::PDF {

// The event

void CPDFEvent::SetKind(std::uint32_t trigger)
{
    constexpr std::uint32_t typing = ActionTrigger::Keystroke | ActionTrigger::Validate;
    if (!(trigger & typing) || !(trigger_ & typing) || !std::has_single_bit(trigger)) ThrowError(Error::InvalidUse);
    trigger_ = trigger;
}

static std::uint32_t GetTrigger(FieldEvent kind)
{
    switch (kind) {
    case FieldEvent::Keystroke: return ActionTrigger::Keystroke;
    case FieldEvent::Format: return ActionTrigger::Format;
    case FieldEvent::Calculate: return ActionTrigger::Calculate;
    default: return 0;
    }
}

CDocFieldEvent::CDocFieldEvent(IFormField& field, FieldEvent kind, std::u16string_view value,
                               std::int32_t selection_start, std::int32_t selection_end)
    : CDocEvent(DocEvent::Field),
      field_(&field),
      kind_(kind),
      value_(value),
      selection_start_(selection_start),
      selection_end_(selection_end),
      script_event_(GetTrigger(kind), *this)
{}

void CDocFieldEvent::SetValue(std::u16string_view value)
{
    value_ = value;
    has_new_value_ = true;
}

void CDocFieldEvent::SetLimitTexts(std::u16string_view lower, std::u16string_view upper)
{
    if (!lower.empty()) limit_texts_[0] = lower;
    if (!upper.empty()) limit_texts_[1] = upper;
}

void CDocFieldEvent::RunScript()
{
    const std::uint32_t trigger = script_event_.GetKind();
    const auto* wrapper = QueryInterface<IDocObject>(field_.Get());
    const std::u16string script = wrapper ? ReadFieldScript(wrapper->GetObject(), trigger) : std::u16string();
    if (script.empty()) return;
    try {
        const ScriptResult result = RunFormScript(*this, GetFieldOf(wrapper->GetObject()), script, trigger);
        Log::WriteLine(5, "JS Emulator, trigger=", trigger, "result=", std::uint32_t(result));
        if (result != ScriptResult::Unknown) SetHandled(true);
    } catch (const std::exception&) {
        Log::WriteLine(4, "JS Emulator failed");
    }
}

std::u16string ReadFieldScript(IDictionary& field, std::uint32_t trigger)
{
    const std::string_view key = trigger == ActionTrigger::Keystroke   ? "K"
                                 : trigger == ActionTrigger::Format    ? "F"
                                 : trigger == ActionTrigger::Validate  ? "V"
                                 : trigger == ActionTrigger::Calculate ? "C"
                                                                       : "";
    // Some files have them at the widget.
    for (const IDictionary* owner : {&GetFieldOf(field), &field}) {
        const IDictionary* actions = owner->GetDictionary("AA");
        const IDictionary* action = actions ? actions->GetDictionary(key) : nullptr;
        if (action && action->GetNameValue("S") == "JavaScript" && !action->Get("Next"))
            return ReadTextObject(action->Get("JS")).value_or(u"");
    }
    return {};
}

// Raising it

bool RaiseFieldEvent(IDictionary& place, CDocFieldEvent& event)
{
    bool is_handled = false;
    place.GetOwner().Announce([&](IBaseDocEvents& events) { is_handled = events.FireEvent(event); });
    return is_handled;
}

/// Null without a host that listens, and while the form's switch is off.
static ISmartPtr<IFormField> FindAnnouncedField(IDictionary& widget)
{
    IDOMService& service = widget.GetOwner();
    const IFormFieldsEx* form = service.GetDocProps().FindFormFields();
    return form && form->AreFieldEventsOn() && service.HasAudience() ? CreateFormField(&widget) : nullptr;
}

std::optional<std::u16string> AnnounceValue(IDictionary& widget, std::u16string_view text, std::int32_t selection_start,
                                            std::int32_t selection_end)
{
    const ISmartPtr<IFormField> field = FindAnnouncedField(widget);
    if (!field) return std::u16string(text);
    CDocFieldEvent event(*field, FieldEvent::Keystroke, text, selection_start, selection_end);
    const bool is_handled = RaiseFieldEvent(widget, event);
    return is_handled && event.IsRejected() ? std::nullopt : std::optional(event.GetValue());
}

void AnnounceRefusal(IDictionary& widget, std::u16string_view text)
{
    const ISmartPtr<IFormField> field = FindAnnouncedField(widget);
    if (!field) return;
    CDocFieldEvent event(*field, FieldEvent::Keystroke, text);
    event.Reject();
    RaiseFieldEvent(widget, event);
}

std::u16string GetDisplayText(IDictionary& widget, std::u16string_view text)
{
    const ISmartPtr<IFormField> field = FindAnnouncedField(widget);
    if (!field) return std::u16string(text);
    CDocFieldEvent event(*field, FieldEvent::Format, text);
    return RaiseFieldEvent(widget, event) ? event.GetValue() : std::u16string(text);
}

void RunFormCalculations(IDictionary& field)
{
    IFormFieldsEx* form = field.GetOwner().GetDocProps().FindFormFields();
    if (form && form->IsAutoCalculateOn()) form->RunCalculations();
}

} // namespace QV::PDF
