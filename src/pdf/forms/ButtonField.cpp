// Push buttons, check boxes and radio buttons.
#include "base/Unicode.h"
#include "pdf/annots/Widgets.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/OwnParts.h"
#include "pdf/forms/FieldAppearance.h"
#include "pdf/forms/FieldEvents.h"
#include "pdf/forms/FieldKinds.h"

namespace QV::PDF {

// Any widget may be passed: one of another field type, or one whose object offers no IFieldButton,
// is left as it is.
void InvalidateButtonAppearance(IDictionary& widget)
{
    if (GetFieldType(widget) != FieldType::Button) return;
    if (const auto button = QueryInterface<IFieldButton>(CreateWidgetObject(&widget))) button->SetRebuildFlag(true);
}

// Items

std::uint32_t CFieldButton::GetItemCount() const
{
    // GetItem asks for this count first, so IsChecked, SetChecked and the methods for defaults and
    // export values throw InvalidUse for a push button too.
    if (GetButtonType() == ButtonType::Push) ThrowError(Error::InvalidUse);
    return GetWidgetCount(Field());
}

// An item is the place of a widget among those of the field. The callers still test the result for
// null, although the index has been checked here.
IDictionary* CFieldButton::GetItem(std::uint32_t item) const
{
    if (item >= GetItemCount()) ThrowError(Error::OutOfRange);
    return GetWidget(Field(), item);
}

// A missing name and an explicit Off both come back empty, so callers have one case to test. The
// entry is looked up with inheritance, so a value kept at a group further up counts as well.
static std::string_view GetState(IDictionary& field, std::string_view key)
{
    const IName* name = GetInherited<IName>(&field, key);
    return name && name->GetName() != OffState ? name->GetName() : std::string_view();
}

// The XML form decides when its field has a value; without one, or when ReadXFAState knows no
// answer, the PDF field does. There the widget must also show the state itself: with V "1", a
// widget that has an on state "1" but shows Off is not checked.
bool CFieldButton::IsChecked(std::uint32_t item) const
{
    IDictionary* widget = GetItem(item);
    const bool is_in_xfa = widget && GetXFAField() && GetXFAField()->GetValue();
    if (const auto state = is_in_xfa ? ReadXFAState() : std::nullopt)
        return *state != OffState && GetOnState(*widget) == *state;
    const std::string_view value = GetState(Field(), "V");
    return widget && !value.empty() && GetShownState(*widget) == value;
}

// All widgets share one value, so switching one off stores Off for the whole field. A radio button
// that may not be toggled off stays as it is without an error, and a call that would change
// nothing starts no calculations.
void CFieldButton::SetChecked(std::uint32_t item, bool on)
{
    IDictionary* widget = GetItem(item);
    const bool must_stay = !on && GetButtonType() == ButtonType::Radio && IsNoToggleToOff();
    if (!widget || must_stay || IsChecked(item) == on) return;
    StoreState(on ? GetOnState(*widget) : std::string(OffState));
    RunFormCalculations(GetObject());
}

// Brings "AS" of each widget in line with the name. With on states "1", "2", "1" and the name "1",
// the first and third show "1" and the second shows Off. Off, or a name that no widget has,
// switches them all off.
void CFieldButton::ShowState(std::string_view name)
{
    // The two lists run in step: the name at an index belongs to the widget at the same index.
    const std::vector<IDictionary*> widgets = GetWidgets(Field());
    const std::vector<std::string> names = GetOnStates(Field());
    for (std::size_t index = 0; index < widgets.size(); ++index) {
        IDictionary* widget = widgets[index];
        const bool is_on = name != OffState && names[index] == name;
        const std::string_view state = is_on ? name : OffState, present = widget->GetNameValue("AS");
        // Without a look a tick would be invisible, and once it is gone nobody would know any more how it was called.
        const bool needs_look = is_on || present == names[index];
        if (needs_look && !HasOnState(*widget)) CFieldAppearance(*widget).StoreOnState(names[index]);
        if (present != state) widget->Set("AS", GetFactory().MakeName(state));
    }
}

// The common way for a change of value, whether it comes from a caller, from form data or from the
// XML form. It does not start calculations; SetChecked and SetValue do that afterwards.
void CFieldButton::StoreState(std::string_view name)
{
    if (GetButtonType() != ButtonType::Push) ShowState(name);
    RemoveWidgetValues(Field());
    Field().Set("V", GetFactory().MakeName(name));
    // Must come after "V" is set, because ReadXFAState uses that to choose between several names.
    // With names "A" and "B", an XML box that is on and "V" now "B", it reads "B" and finds
    // nothing to write.
    WriteXFAState(name);
}

// The text is compared with the decoded names, and on a match the name goes in with the bytes the
// widget already uses, not with newly encoded ones. If several match, the last one counts. A text
// that matches none is still stored as the value, and then no widget is on.
void CFieldButton::SetValue(std::optional<std::u16string_view> text)
{
    std::string name = EncodeName(text.value_or(u"Off"));
    for (const std::string& state : GetOnStates(Field()))
        if (text && DecodeName(state) == *text) name = state;
    StoreState(name);
    // StoreState has just written Off there, which the widgets and the XML form needed; having no
    // value at all means having no entry.
    if (!text) Field().Remove("V");
    RunFormCalculations(GetObject());
}

// The XML form

std::optional<std::string> CFieldButton::ReadXFAState() const
{
    // Nothing means that there is no XML field of a kind known here, and callers then keep to the
    // PDF field. Off means that there is one and nothing in it is on.
    if (!GetXFAField()) return {};
    const std::vector<std::string> names = GetOnStates(Field());
    if (const auto* box = FindXFAField<PDFXFA::IFieldCheckButton>()) {
        // Without names there is nothing to return for a box that is on, and the first name is
        // read below, so this case ends as Off.
        if (!box->IsChecked() || names.empty()) return std::string(OffState);
        // It only knows that it is on; which of several widgets shows that, the PDF field says.
        const auto own = std::ranges::find(names, GetState(Field(), "V"));
        // With names "A" and "B", a "V" of "B" gives "B"; a "V" that is missing or names neither
        // gives "A".
        return own == names.end() ? names[0] : *own;
    }
    const auto* group = FindXFAField<PDFXFA::IFieldRadioButtonGroup>();
    if (!group) return {};
    // Items of the group and widgets are matched by their places, as far as both lists reach. The
    // first one that is checked wins.
    for (std::uint32_t item = 0; item < group->GetItemCount() && item < names.size(); ++item)
        if (group->IsItemChecked(item)) return names[item];
    return std::string(OffState);
}

// Stops when the XML form already has this state. So a state that ShowXFAValue has just read from
// there is not written back, and ShowSharedValue runs only after a real change.
void CFieldButton::WriteXFAState(std::string_view name)
{
    const std::optional<std::string> present = ReadXFAState();
    if (!present || *present == name) return;
    auto* group = FindXFAField<PDFXFA::IFieldRadioButtonGroup>();
    const std::vector<std::string> names = GetOnStates(Field());
    const std::size_t item = std::size_t(std::ranges::find(names, name) - names.begin());
    // ReadXFAState gave a state, which it does for a check box or a group and nothing else. So
    // where there is no box, the group is not null in the branches below.
    if (auto* box = FindXFAField<PDFXFA::IFieldCheckButton>())
        box->SetChecked(name != OffState);
    else if (item < group->GetItemCount())
        group->SetItemChecked(std::uint32_t(item), true);
    else
        group->SetValue({});
    ShowSharedValue();
}

/// The buttons of an XML group share one value, so equal ones are on together, and nothing changes that.
bool CFieldButton::IsRadiosInUnison() const
{
    if (GetXFAField()) return FindXFAField<PDFXFA::IFieldRadioButtonGroup>();
    return HasFlag(FieldFlag::RadiosInUnison);
}

void CFieldButton::SetRadiosInUnison(bool on)
{
    if (GetXFAField()) ThrowError(Error::InvalidUse);
    SetFlag(FieldFlag::RadiosInUnison, on);
}

// Carries the state from the XML form to the PDF field, without starting calculations. An XML
// field without a value leaves the PDF field alone unless or_none is set; then it can switch the
// widgets off.
void CFieldButton::ShowXFAValue(bool or_none)
{
    if (!GetXFAField() || !(or_none || GetXFAField()->GetValue())) return;
    const std::optional<std::string> state = ReadXFAState();
    const std::string_view value = GetState(Field(), "V");
    // No value in "V" counts as Off here, so a field that is off on both sides is not written to.
    if (state && *state != (value.empty() ? OffState : value)) StoreState(*state);
}

// The opposite way to ShowXFAValue: the PDF field wins, and a missing value switches the XML field
// off.
void CFieldButton::StoreXFAValue()
{
    const std::string_view value = GetState(Field(), "V");
    WriteXFAState(value.empty() ? OffState : value);
}

void CFieldButton::ResetValue()
{
    if (GetButtonType() == ButtonType::Push) return;
    // Read directly and not through GetState, which would hide an explicit Off. A default of Off
    // is stored in "V" as such, while a missing default removes "V".
    const IName* value = GetInherited<IName>(&Field(), "DV");
    SetValue(value ? std::optional(DecodeName(value->GetName())) : std::nullopt);
}

// Compares names alone, so all widgets with the same on state are checked by default together.
// What they show at present does not matter.
bool CFieldButton::IsDefaultChecked(std::uint32_t item) const
{
    IDictionary* widget = GetItem(item);
    const std::string_view value = GetState(Field(), "DV");
    return widget && !value.empty() && GetOnState(*widget) == value;
}

// Follows the same rules as SetChecked, but changes nothing except "DV": widgets, XML form and
// calculations are not touched.
void CFieldButton::SetDefaultChecked(std::uint32_t item, bool on)
{
    IDictionary* widget = GetItem(item);
    const bool must_stay = !on && GetButtonType() == ButtonType::Radio && IsNoToggleToOff();
    if (!widget || must_stay || IsDefaultChecked(item) == on) return;
    if (on)
        Field().Set("DV", GetFactory().MakeName(GetOnState(*widget)));
    else
        Field().Remove("DV");
}

// Names

std::optional<std::u16string> CFieldButton::GetExportValue(std::uint32_t item, bool from_options) const
{
    // Called even when only the option is wanted, since it refuses push buttons and items out of
    // range.
    IDictionary* widget = GetItem(item);
    if (from_options) return GetButtonOption(Field(), item);
    return widget ? std::optional(DecodeName(GetOnState(*widget))) : std::nullopt;
}

// A state must not be called Off, as it could not be told from the state of being off. An option
// is mere text and may be; neither may be empty.
void CFieldButton::SetExportValue(std::uint32_t item, std::u16string_view text, bool in_options)
{
    IDictionary* widget = GetItem(item);
    if (text.empty() || (!in_options && text == u"Off")) ThrowError(Error::InvalidUse);
    if (!widget) ThrowError(Error::InvalidParam);
    if (in_options)
        SetOption(item, text);
    else
        RenameState(*widget, EncodeName(text));
}

// Moves the looks to the new name and lets "AS", "V" and "DV" follow where they held the old one.
// Renaming "1" to "Red" turns the entry "1" under "N" and "D" into "Red", and an "AS" of "1" into
// "Red"; an "AS" of Off stays.
void CFieldButton::RenameState(IDictionary& widget, const std::string& name)
{
    const std::string old = GetOnState(widget);
    if (old == name) return;
    IDictionary* appearances = GetOwn<IDictionary>(widget, "AP");
    for (const std::string_view kind : {"N", "D"}) {
        IDictionary* states = appearances ? GetOwn<IDictionary>(*appearances, kind) : nullptr;
        IObject* form = states ? states->GetRaw(old) : nullptr;
        if (!form) continue;
        states->Set(name, form);
        states->Remove(old);
    }
    // Where no look was there to move, one is stored now, since the name of the state is kept with
    // it.
    if (!HasOnState(widget)) CFieldAppearance(widget).StoreOnState(name);
    // Where it is off, the value belongs to another one of the same name.
    const bool was_value = Field().GetNameValue("V") == old && widget.GetNameValue("AS") != "Off";
    const auto rename = [&](IDictionary& owner, std::string_view key) {
        if (owner.GetNameValue(key) == old) owner.Set(key, GetFactory().MakeName(name));
    };
    rename(widget, "AS");
    if (was_value) rename(Field(), "V");
    rename(Field(), "DV");
    // Others that were on under the same name are off now.
    if (was_value) ShowState(name);
}

// Options are matched to widgets by place, so the list gets one entry for each widget, with null
// where there is no text. With three widgets and no options yet, setting item 1 to "b" gives null,
// "b", null. The old list is still read in the loop and so is replaced at the end.
void CFieldButton::SetOption(std::uint32_t item, std::u16string_view text)
{
    IArray* options = GetFactory().MakeArray();
    for (std::uint32_t index = 0; index < GetItemCount(); ++index) {
        const std::optional<std::u16string> old = GetExportValue(index, true);
        if (index == item)
            options->Add(GetFactory().MakeTextString(text));
        else if (old)
            options->Add(GetFactory().MakeTextString(*old));
        else
            options->Add(GetFactory().MakeNull());
    }
    Field().Set("Opt", options);
}

// Looks

void CFieldButton::SetButtonType(ButtonType type)
{
    if (type == GetButtonType()) return;
    if (type == ButtonType::Push && GetXFAField()) ThrowError(Error::InvalidUse);
    if (auto* box = FindXFAField<PDFXFA::IFieldCheckButton>()) box->SetRound(type == ButtonType::Radio);
    const std::uint32_t flag = type == ButtonType::Push    ? FieldFlag::PushButton
                               : type == ButtonType::Radio ? FieldFlag::Radio
                                                           : 0;
    // Both type flags are cleared before the new one is added, and a check box is what remains
    // when neither is set. All other flags are kept.
    const std::uint32_t others = GetFieldFlags(Field()) & ~(FieldFlag::PushButton | FieldFlag::Radio);
    Field().Set("Ff", GetFactory().MakeNumber(others | flag));
    for (IDictionary* widget : GetWidgets(Field())) CFieldAppearance(*widget).Store();
}

// With clear set, the looks are dropped but the name of the on state is kept; otherwise missing or
// outdated looks are built and "AS" is filled in where it is missing.
void CFieldButton::StoreAppearance(bool clear)
{
    IDictionary& widget = GetObject();
    const bool is_push_button = GetButtonType() == ButtonType::Push;
    if (clear) {
        // Must be read before "AP" goes, since the name is kept in there.
        const std::string name = GetOnState(widget);
        const bool had_state = !is_push_button && widget.GetDictionary("AP");
        widget.Remove("AP");
        if (had_state) CFieldAppearance(widget).StoreOnState(name);
        return;
    }
    const IDictionary* appearances = widget.GetDictionary("AP");
    // The normal look of a push button is a single stream, whereas the other types have one for
    // each state, so the two need different tests.
    const bool has_look = is_push_button ? appearances && appearances->GetStream("N") : HasOnState(widget);
    if (needs_rebuild_ || !has_look) CFieldAppearance(widget).Store();
    if (is_push_button || widget.Get("AS")) return;
    widget.Set("AS", GetFactory().MakeName(GetShownState(widget)));
}

// Form data

/// Where there are options, form data give them in place of the states, whose names may be numbers of other options.
static std::u16string FindMeantState(IDictionary& field, const std::u16string& name)
{
    // With states "0", "1", "2" and options "2", "1", "0", the text "2" means the first widget and
    // gives "0". A text that is no option is taken as the name of a state.
    const std::vector<std::string> states = GetOnStates(field);
    for (std::size_t item = 0; item < states.size(); ++item)
        if (GetButtonOption(field, std::uint32_t(item)) == name) return DecodeName(states[item]);
    return name;
}

void CFieldButton::ImportValue(IDictionary& data)
{
    if (GetButtonType() == ButtonType::Push) {
        // The data may belong to another document, so the value is imported first. If it is
        // missing, is no dictionary or cannot be imported, the present entry stays.
        const auto copy = [&](IDictionary& owner, std::string_view key) {
            IObject* value = data.GetDictionary(key);
            if (value && (value = GetService().Import(value))) owner.Set(key, GetFactory().MakeValue(value));
        };
        copy(GetObject(), "AP");
        // Tested beforehand, so that no empty "MK" is made when there is nothing to put in.
        if (data.GetDictionary("IF")) copy(EnsureOwnDictionary(GetObject(), "MK"), "IF");
        return;
    }
    // No "V" at all leaves the field as it is, whereas one that is empty, or neither a name nor a
    // string, takes its value away below.
    IObject* value = data.Get("V");
    if (!value) return;
    std::u16string name;
    if (const IName* own = As<IName>(value)) name = DecodeName(own->GetName());
    if (const IString* text = As<IString>(value)) name = text->GetText();
    // Boxes that are off come with an empty one from other programs.
    if (name.empty()) return SetValue(std::nullopt);
    SetValue(FindMeantState(Field(), name));
}

// Changes the exported data and not the field. A "V" that is no name is left as it is.
void CFieldButton::ExportOptions(IDictionary& data)
{
    if (const IName* value = As<IName>(data.Get("V")))
        data.Set("V", data.GetFactory().MakeName(EncodeName(GetMeaning(Field(), value->GetName()))));
}

} // namespace QV::PDF
