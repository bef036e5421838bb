// What fields tell the host before a value is stored or shown, and when it is to be calculated.
//
// The host may change the value, refuse it, or let `IDocFieldEventEx::RunScript` do what the field's script says.
#pragma once

#include "pdf/forms/Fields.h"
#include "pdf/navigation/actions/Actions.h"
#include "platform/documents/BaseEventDocument.h"

namespace QV::PDF {

class IDictionary;

/// Which script of the field an event is about.
class CPDFEvent {
public:
    CPDFEvent(std::uint32_t trigger, IDocFieldEventEx& target) : trigger_(trigger), target_(target) {}

    /// See `ActionTrigger`; 0 for an event without a script.
    std::uint32_t GetKind() const { return trigger_; }
    /// From the keystroke to its validation and back; code 0x4008 for all else.
    void SetKind(std::uint32_t trigger);
    IDocFieldEventEx& GetTarget() const { return target_; }

private:
    std::uint32_t trigger_;
    IDocFieldEventEx& target_;
};

class CDocFieldEvent final : public CDocEvent<IDocFieldEventEx>, public IBaseDocEvent {
public:
    CDocFieldEvent(IFormField& field, FieldEvent kind, std::u16string_view value, std::int32_t selection_start = -1,
                   std::int32_t selection_end = -1);

    void SetDocument(IBaseDocument& document) override { document_ = &document; }
    FieldEvent GetEventKind() const override { return kind_; }
    ISmartPtr<IFormField> GetField() const override { return field_; }
    std::u16string GetValue() const override { return value_; }
    void SetValue(std::u16string_view value) override;
    /// Somebody has set one, even if it is the same.
    bool HasNewValue() const { return has_new_value_; }
    std::int32_t GetSelectionStart() const override { return selection_start_; }
    std::int32_t GetSelectionEnd() const override { return selection_end_; }
    CPDFEvent& GetScriptEvent() override { return script_event_; }
    bool IsRejected() const override { return is_rejected_; }
    void Reject() override { is_rejected_ = true; }
    void RunScript() override;
    std::u16string GetLimitText(bool lower) const override { return limit_texts_[lower ? 0 : 1]; }
    void SetLimitTexts(std::u16string_view lower, std::u16string_view upper) override;
    void BeginValidation() override { script_event_.SetKind(ActionTrigger::Validate); }

private:
    const ISmartPtr<IFormField> field_;
    const FieldEvent kind_;
    std::u16string value_;
    bool has_new_value_ = false;
    bool is_rejected_ = false;
    const std::int32_t selection_start_, selection_end_;
    CPDFEvent script_event_;
    std::u16string limit_texts_[2];
};

/// What a well-known function of form scripts makes of an event.
enum class ScriptResult : std::uint32_t {
    Done = 0,
    /// The script is something else.
    Unknown = 2,
    BelowRange = 3,
    OutsideRange = 4,
    AboveRange = 5,
    Rejected = 6,
    NoDate = 7
};
ScriptResult RunFormScript(IDocFieldEventEx& event, IDictionary& field, std::u16string_view script,
                           std::uint32_t trigger);
/// The only script of a field for this trigger; empty when it has none, or several.
std::u16string ReadFieldScript(IDictionary& field, std::uint32_t trigger);

/// Whether somebody has dealt with it. The place tells the document.
bool RaiseFieldEvent(IDictionary& place, CDocFieldEvent& event);
/// Before a value is stored. Answers what the host makes of it; nothing when it refuses. The host may have changed
/// anything meanwhile. Lists tell the option that is chosen and the one before in place of a selection.
std::optional<std::u16string> AnnounceValue(IDictionary& widget, std::u16string_view text,
                                            std::int32_t selection_start = -1, std::int32_t selection_end = -1);
/// For a typed text that the field itself can't take, so that the host can say so: a keystroke that is rejected
/// already.
void AnnounceRefusal(IDictionary& widget, std::u16string_view text);
/// A value as it is shown, such as an amount with its currency.
std::u16string GetDisplayText(IDictionary& widget, std::u16string_view text);
/// After a value was stored.
void RunFormCalculations(IDictionary& field);

} // namespace QV::PDF
