/*
 * Handles list and combo boxes: their options, what is selected or typed, defaults and form data.
 * A field may also exist in an XML form, which then supplies the options, and the selection too
 * once it has one; otherwise the PDF field answers. Changes by SetSelected and SetValue are first
 * announced to the host, then stored through StoreValues on both sides, and then start the
 * calculations. Showing XML values, resetting and importing go to StoreValues directly, without
 * announcement or calculations.
 */
#include "pdf/core/DocProps.h"
#include "pdf/core/objects/OwnParts.h"
#include "pdf/forms/FieldEvents.h"
#include "pdf/forms/FieldKinds.h"
#include "pdf/forms/FieldValues.h"

#include <unordered_set>

namespace QV::PDF {

// Options

void CFieldChoice::CheckIndex(std::uint32_t index) const
{
    if (index >= GetOptionCount()) ThrowError(Error::OutOfRange);
}

std::uint32_t CFieldChoice::GetOptionCount() const
{
    // Where there is an XML field, its count is the limit for all indexes, even if the PDF field
    // lists fewer options.
    const auto* field = FindXFAField<XFAField>();
    return field ? field->GetItemCount() : CChoiceOptions(Field()).GetCount();
}

std::uint32_t CFieldChoice::GetTopIndex() const
{
    return CChoiceOptions(Field()).GetTopIndex();
}

void CFieldChoice::SetTopIndex(std::uint32_t index)
{
    CheckIndex(index);
    if (index != GetTopIndex()) Field().Set("TI", GetFactory().MakeNumber(index));
}

std::optional<std::u16string> CFieldChoice::GetOption(std::uint32_t index, bool export_value) const
{
    CheckIndex(index);
    if (const auto* field = FindXFAField<XFAField>()) return field->GetItemText(index, export_value);
    return CChoiceOptions(Field()).GetText(index, export_value);
}

// One string is enough when both texts are equal. Otherwise the pair has the export value first:
// shown "Red" with exported "R" gives "R", "Red".
static IObject* MakeOption(CObjectStorage& factory, std::u16string_view shown, std::u16string_view exported)
{
    IObject* text = factory.MakeTextString(shown);
    if (exported == shown) return text;
    IArray* pair = factory.MakeArray();
    pair->Add(factory.MakeTextString(exported));
    pair->Add(text);
    return pair;
}

IArray& CFieldChoice::TakeOptions()
{
    IArray& options = TakeOwnOptions();
    // An XML form may have more of them, which can be selected all the same.
    const auto* field = FindXFAField<XFAField>();
    // With two options here and four in the XML form, those at 2 and 3 are added, so that an index
    // checked against the XML count also fits this array.
    for (std::uint32_t index = options.GetCount(); field && index < field->GetItemCount(); ++index)
        options.Add(MakeOption(GetFactory(), field->GetItemText(index, false), field->GetItemText(index, true)));
    return options;
}

IArray& CFieldChoice::TakeOwnOptions()
{
    // Returns an array that belongs to this field and may be changed. It is looked for in the
    // field itself, then further up, then at the first widget; if there is none, an empty one is
    // made.
    IDictionary& field = Field();
    if (IArray* own = GetOwn<IArray>(field, "Opt")) return *own;
    IDictionary* widget = GetWidget(field, 0);
    IArray* found = GetInherited<IArray>(&field, "Opt");
    if (found) {
        // Copied, because the other fields below the same parent use the inherited one too.
        field.Set("Opt", found->Clone(GetFactory()));
    } else if (IObject* misplaced = widget && widget->GetArray("Opt") ? widget->GetRaw("Opt") : nullptr) {
        widget->Remove("Opt");
        field.Set("Opt", misplaced);
    } else {
        field.Set("Opt", GetFactory().MakeArray());
    }
    return *GetOwn<IArray>(field, "Opt");
}

void CFieldChoice::SetOption(std::uint32_t index, std::u16string_view text, bool export_value)
{
    CheckIndex(index);
    // Both texts are read before TakeOptions touches the array, since the one that is not being
    // set must be carried over.
    const std::optional<std::u16string> shown = GetOption(index, false), exported = GetOption(index, true);
    if (!export_value && text.empty()) ThrowError(Error::InvalidParam);
    if (export_value && !shown) ThrowError(Error::InvalidUse);
    const std::u16string new_shown(export_value ? *shown : text);
    // One text stands for both until they differ.
    const bool was_one = shown == exported;
    // An option that is just "Red" becomes just "Blue" when its shown text is set. With "R"
    // exported for "Red", the "R" is kept. An empty export value makes the option export its shown
    // text again.
    const std::u16string new_exported(export_value           ? (text.empty() ? *shown : text)
                                      : was_one || !exported ? text
                                                             : std::u16string_view(*exported));
    TakeOptions().Set(index, MakeOption(GetFactory(), new_shown, new_exported));
    if (auto* field = FindXFAField<XFAField>())
        field->SetItemText(index, export_value ? new_exported : new_shown, export_value);
}

void CFieldChoice::AddOption(std::u16string_view text)
{
    if (text.empty()) ThrowError(Error::InvalidUse);
    // Comes before the XML field gets the new item. The other way round, TakeOptions would copy
    // that item over and it would be added twice.
    TakeOptions().Add(GetFactory().MakeTextString(text));
    if (auto* field = FindXFAField<XFAField>()) field->AddItem(text);
}

// Adjusts the stored places, "TI" and "I", after options have moved. The map takes an old index
// and gives the new one, or nothing for an option that is gone; then "TI" falls back to 0 and the
// entry in "I" is dropped, as are entries that are negative or no numbers.
template<class Mapping>
void CFieldChoice::Renumber(Mapping map)
{
    const INumeric* top = Field().GetNumeric("TI");
    if (top && top->GetInteger() >= 0)
        Field().Set("TI", GetFactory().MakeNumber(map(std::uint32_t(top->GetInteger())).value_or(0)));
    const IArray* indexes = Field().GetArray("I");
    if (!indexes) return;
    std::vector<std::uint32_t> mapped;
    for (std::uint32_t entry = 0; entry < indexes->GetCount(); ++entry) {
        const INumeric* index = indexes->GetNumeric(entry);
        const auto next = index && index->GetInteger() >= 0 ? map(std::uint32_t(index->GetInteger())) : std::nullopt;
        if (next) mapped.push_back(*next);
    }
    // Moving an option can upset the sequence, and "I" has to be in ascending order.
    std::ranges::sort(mapped);
    IArray* list = GetFactory().MakeArray();
    for (const std::uint32_t index : mapped) list->Add(GetFactory().MakeNumber(index));
    Field().Set("I", list);
}

void CFieldChoice::RemoveOption(std::uint32_t index)
{
    // Done first, while the index still means this option. It also throws for an index out of
    // range before anything is changed.
    SetSelected(index, false);
    TakeOptions().Remove(index);
    if (auto* field = FindXFAField<XFAField>()) field->RemoveItem(index);
    // If 1 is removed, an "I" of 0, 2, 3 becomes 0, 1, 2.
    Renumber(
        [&](std::uint32_t old) { return old == index ? std::nullopt : std::optional(old > index ? old - 1 : old); });
}

void CFieldChoice::MoveOption(std::uint32_t from, std::uint32_t to)
{
    if (from == to) ThrowError(Error::InvalidParam);
    // XML forms keep their order.
    if (FindXFAField<XFAField>()) ThrowError(Error::InvalidUse);
    CheckIndex(from);
    CheckIndex(to);
    IArray& options = TakeOptions();
    // The target counts in the list without the moved option. Moving 0 to 2 in A, B, C, D gives B,
    // C, A, D, and the map below accordingly turns 0, 1, 2 into 2, 0, 1 and leaves 3.
    IObject* moved = options.GetRaw(from);
    options.Remove(from);
    options.Insert(moved, to);
    Renumber([&](std::uint32_t old) -> std::optional<std::uint32_t> {
        if (old == from) return to;
        if (old > from && old <= to) return old - 1;
        return old < from && old >= to ? old + 1 : old;
    });
}

// Selection

const PDFXFA::IFieldChoice* CFieldChoice::FindFilledXFAField() const
{
    // An XML field with neither a selection nor a typed text counts as not filled, and callers
    // then ask the PDF field.
    const auto* field = FindXFAField<XFAField>();
    return field && (field->GetSelectedIndex() >= 0 || field->GetValue()) ? field : nullptr;
}

std::int32_t CFieldChoice::GetSelectedIndex() const
{
    const auto* field = FindFilledXFAField();
    return field ? field->GetSelectedIndex() : CChoiceOptions(Field()).GetSelectedIndex();
}

// The reference leads to a member that the next call may fill anew, so a caller who wants to
// change or keep the selection must copy it.
const std::vector<bool>& CFieldChoice::GetSelection() const
{
    if (const auto* field = FindFilledXFAField()) {
        selection_.resize(field->GetItemCount());
        for (std::uint32_t index = 0; index < selection_.size(); ++index)
            selection_[index] = field->IsItemSelected(index);
        // Marks the stored selection as not coming from the PDF field, so that it is not reused
        // once the XML field is empty.
        selection_change_.reset();
        return selection_;
    }
    // As long as this number stays the same, the selection read last time is still valid and need
    // not be worked out again.
    const std::uint64_t change = GetFactory().GetLifeMark().GetChangeNumber();
    if (selection_change_ != change) selection_ = CChoiceOptions(Field()).GetSelection();
    // An XML form may have more of them than the PDF field.
    selection_.resize(GetOptionCount());
    selection_change_ = change;
    return selection_;
}

bool CFieldChoice::IsSelected(std::uint32_t index) const
{
    CheckIndex(index);
    if (const auto* field = FindFilledXFAField()) return field->IsItemSelected(index);
    return GetSelection()[index];
}

/// What is selected in the XML form, and what is typed there.
static std::vector<std::u16string> ReadXFAValues(const PDFXFA::IFieldChoice& field)
{
    std::vector<std::u16string> values;
    for (std::uint32_t index = 0; index < field.GetItemCount(); ++index)
        if (field.IsItemSelected(index)) values.push_back(field.GetItemText(index, true));
    if (const std::optional<std::u16string> typed = field.GetValue()) values.push_back(*typed);
    return values;
}

// Brings the PDF field in line with the XML form. An XML field with nothing selected or typed
// changes it only with or_none; equal values cause neither a write nor new looks.
void CFieldChoice::ShowXFAValue(bool or_none)
{
    const auto* field = FindXFAField<XFAField>();
    const std::vector<std::u16string> values = field ? ReadXFAValues(*field) : std::vector<std::u16string>();
    const bool is_silent = !field || (values.empty() && !or_none);
    if (is_silent || values == ReadTexts(FindFieldValue(Field(), "V"))) return;
    StoreValues(values);
    RebuildWidgets();
}

void CFieldChoice::StoreXFAValue()
{
    if (auto* field = FindXFAField<XFAField>()) field->SetSelection(ReadTexts(FindFieldValue(Field(), "V")));
}

void CFieldChoice::StoreValues(const std::vector<std::u16string>& values)
{
    auto* xfa_field = FindXFAField<XFAField>();
    // Values that came from the XML form in the first place are not written back, and
    // ShowSharedValue is not called for them either.
    const bool changes_xfa = xfa_field && ReadXFAValues(*xfa_field) != values;
    if (changes_xfa) xfa_field->SetSelection(values);
    // These belong to the old value and would contradict the new one. StoreSelection relies on
    // this and writes "I" again afterwards where it is needed.
    Field().Remove("I");
    Field().Remove("RV");
    RemoveWidgetValues(Field());
    if (values.empty()) {
        Field().Remove("V");
        // Else that of the group around it would show.
        if (FindFieldValue(Field(), "V")) Field().Set("V", GetFactory().MakeArray());
    } else if (values.size() == 1) {
        Field().Set("V", GetFactory().MakeTextString(values[0]));
    } else {
        IArray* list = GetFactory().MakeArray();
        for (const std::u16string& value : values) list->Add(GetFactory().MakeTextString(value));
        Field().Set("V", list);
    }
    if (changes_xfa) ShowSharedValue();
}

void CFieldChoice::StoreSelection(const std::vector<bool>& selection)
{
    // Split by export value, to see whether a selected option shares its value with one that is
    // not selected.
    std::vector<std::u16string> values, others;
    for (std::uint32_t option = 0; option < selection.size(); ++option)
        (selection[option] ? values : others).push_back(GetOption(option, true).value_or(u""));
    StoreValues(values);
    const std::unordered_set<std::u16string> chosen(values.begin(), values.end());
    // Without such a clash the values alone tell what is selected. With export values "a", "a",
    // "b" and only the second selected, "V" is "a", which fits the first as well, so "I" gets 1.
    if (std::ranges::none_of(others, [&](const std::u16string& text) { return chosen.contains(text); })) return;
    // Options with the same value are told apart by their places.
    IArray* indexes = GetFactory().MakeArray();
    for (std::uint32_t option = 0; option < selection.size(); ++option)
        if (selection[option]) indexes->Add(GetFactory().MakeNumber(option));
    Field().Set("I", indexes);
}

void CFieldChoice::SetSelected(std::uint32_t index, bool on)
{
    if (IsSelected(index) == on) return;
    // Where several options can be selected there is no single old one to report, hence -1.
    const std::int32_t old = IsMultiSelect() ? -1 : GetSelectedIndex(), place = std::int32_t(index);
    if (!AnnounceValue(GetObject(), {}, on ? place : -1, on ? old : place)) return;
    // Checked once more, because the host may have changed the options while it was asked. The
    // selection is read after that for the same reason.
    CheckIndex(index);
    std::vector<bool> selection = GetSelection();
    // Where one option at most may be selected, the others are cleared first, so choosing 2 while
    // 0 is on leaves just 2.
    if (!IsMultiSelect()) selection.assign(selection.size(), false);
    selection[index] = on;
    StoreSelection(selection);
    RunFormCalculations(GetObject());
}

std::optional<std::u16string> CFieldChoice::GetValue() const
{
    const auto* field = FindFilledXFAField();
    return field ? field->GetValue() : CChoiceOptions(Field()).GetTypedText();
}

void CFieldChoice::SetValue(std::u16string_view text)
{
    if (!IsCombo() || !IsEditable()) ThrowError(Error::InvalidUse);
    // The host may refuse, which gives nothing, or answer with another text; what it returns is
    // stored, not the text passed in.
    const std::optional<std::u16string> accepted = AnnounceValue(GetObject(), text);
    if (!accepted) return;
    StoreValues({*accepted});
    RunFormCalculations(GetObject());
}

std::optional<std::u16string> CFieldChoice::GetSelectedText(bool export_value) const
{
    if (!IsCombo()) return {};
    const std::int32_t index = GetSelectedIndex();
    return index >= 0 ? GetOption(std::uint32_t(index), export_value) : GetValue();
}

// Searches from the end, so the last of several matching options wins, and either of its texts may
// match. If there is none, an editable box takes the text as typed. The result true does not
// promise a change, since the host can still refuse it.
bool CFieldChoice::SelectByText(std::u16string_view text)
{
    if (!IsCombo()) return false;
    for (std::uint32_t index = GetOptionCount(); index-- > 0;) {
        if (GetOption(index, true) != text && GetOption(index, false) != text) continue;
        SetSelected(index, true);
        return true;
    }
    if (!IsEditable()) return false;
    SetValue(text);
    return true;
}

// Defaults and form data

std::optional<std::u16string> CFieldChoice::GetDefaultValue() const
{
    const IString* text = GetInherited<IString>(&Field(), "DV");
    return text ? std::optional(text->GetText()) : std::nullopt;
}

void CFieldChoice::SetDefaultValue(std::optional<std::u16string_view> text)
{
    CTextEntry("DV").Set(Field(), text);
}

void CFieldChoice::ResetValue()
{
    // The default is stored without asking the host, and the widgets are rebuilt here because
    // StoreValues does not do that.
    StoreValues(ReadTexts(FindFieldValue(Field(), "DV")));
    RebuildWidgets();
}

void CFieldChoice::ImportValue(IDictionary& data)
{
    // Options are replaced when the data bring some, and stay otherwise; the same goes for the
    // value.
    if (IArray* options = data.GetArray("Opt"))
        Field().Set("Opt", GetFactory().MakeValue(GetService().Import(options)));
    if (IObject* value = data.Get("V")) StoreValues(ReadTexts(value));
}

void CFieldChoice::ExportOptions(IDictionary& data)
{
    // Some files keep only the places of what is selected.
    if (const CChoiceOptions own(Field()); !FindFieldValue(Field(), "V")) {
        // With export values "a" and "b", an "I" of 1 and no "V", the data get a "V" with "b". If
        // nothing is selected, no "V" is added.
        const std::vector<bool> selection = own.GetSelection();
        IArray* values = data.GetFactory().MakeArray();
        for (std::uint32_t index = 0; index < own.GetCount(); ++index)
            if (selection[index]) values->Add(data.GetFactory().MakeTextString(own.GetText(index, true).value_or(u"")));
        if (values->GetCount()) data.Set("V", values);
    }
    // Inherited options are included, since the data would not otherwise show them. They are
    // imported into the document that owns the data.
    if (IArray* options = GetInherited<IArray>(&Field(), "Opt"))
        data.Set("Opt", data.GetFactory().MakeValue(data.GetOwner().Import(options)));
}

} // namespace QV::PDF
