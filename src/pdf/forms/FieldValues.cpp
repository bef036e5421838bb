/*
 * Reads and writes the values of form fields directly in their dictionaries. A value is looked up
 * from the field through the groups around it. Typed passwords are the exception: they live in a
 * cache of the owner, keyed by field dictionary, and come before what "V" says. For buttons the
 * names of the on states come from the looks of the widgets, and are made up by place where none
 * is known. For choices the texts in "V" decide what is selected, and the places in "I" help only
 * when there is no "V" or it fits too many options.
 */
#include "pdf/forms/FieldValues.h"

#include "base/Unicode.h"
#include "pdf/annots/building/RichValues.h"
#include "pdf/core/Limits.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/core/text/TextString.h"
#include "pdf/forms/FieldTree.h"
#include "pdf/forms/Limits.h"

#include <ranges>
#include <unordered_set>

namespace QV::PDF {

// A null object counts as missing, so the search goes on to the group around. The limit on steps
// ends it when parents form a circle.
IObject* FindFieldValue(IDictionary& field, std::string_view key)
{
    IDictionary* node = &field;
    for (std::uint32_t step = 0; node && step < Limits::ParentSteps; ++step) {
        IObject* value = node->Get(key);
        if (value && value->GetType() != ObjectType::Null) return value;
        node = node->GetDictionary("Parent");
    }
    return nullptr;
}

// A field with a single widget may share one dictionary with it. Then "V" is the field's own value
// and has to stay.
void RemoveWidgetValues(IDictionary& field)
{
    for (IDictionary* widget : GetWidgets(field))
        if (widget != &field)
            for (const std::string_view key : {"V", "RV"}) widget->Remove(key);
}

// Text fields

namespace {

/// What was typed into password fields. No file may hold it.
class CPasswords final : public CBaseMemObject {
public:
    // The key is the address of the dictionary, so a field that moves to another one loses its
    // text unless `CopyPassword` is called.
    std::unordered_map<const IDictionary*, std::u16string> texts;
};

bool IsPassword(IDictionary& field)
{
    return GetFieldFlags(field) & FieldFlag::Password;
}

// The input comes back unchanged when the filter throws or yields nothing, so a plain value in a
// field marked as packed can still be read. The budget limits how much a small value may unpack
// to.
std::string Unpack(std::string_view bytes)
{
    const StreamPtr plain = CreateMemoryStream();
    COutputBudget budget(Limits::PackedValue);
    try {
        ApplyFilter({"FlateDecode"}, CreateMemoryStream(bytes.data(), bytes.size()), *plain, nullptr, &budget);
    } catch (const CException&) {
        return std::string(bytes);
    }
    return plain->GetSize() ? ReadWholeStream(*plain) : std::string(bytes);
}

std::string Pack(const std::string& bytes)
{
    const EncodingStep steps[] = {{"FlateDecode"}};
    return ReadWholeStream(*EncodeData(CreateMemoryStream(bytes.data(), bytes.size()), steps));
}

} // namespace

// The mark may stand in a group around the field. Numbers other than 1 mean a plain value.
bool IsValuePacked(IDictionary& field)
{
    const INumeric* preparation = GetInherited<INumeric>(&field, "DataPrep");
    return preparation && preparation->GetInteger() == 1;
}

std::optional<std::u16string> ReadFieldText(IDictionary& field)
{
    // A password typed in this session wins. Without one, the value that the file has is read like
    // any other.
    if (IsPassword(field)) {
        const auto& texts = field.GetOwner().GetCache<CPasswords>().texts;
        if (const auto typed = texts.find(&field); typed != texts.end()) return typed->second;
    }
    IObject* value = FindFieldValue(field, "V");
    const IString* bytes = As<IString>(value);
    // Only a string is unpacked; values of other types go to `ReadTextObject` even when the field
    // is marked as packed.
    std::optional<std::u16string> text =
        bytes && IsValuePacked(field) ? DecodeTextString(Unpack(bytes->GetBytes())) : ReadTextObject(value);
    return text && !text->empty() ? text : std::nullopt;
}

// First everything that could show the old text goes: the typed password, the formatting and the
// values of the widgets. Then the new text goes to one place, the cache for a password field, else
// "V".
void WriteFieldText(IDictionary& field, std::u16string_view text)
{
    auto& passwords = field.GetOwner().GetCache<CPasswords>().texts;
    // This has to come before `emplace`, which would leave an existing entry as it is.
    passwords.erase(&field);
    field.Remove("RV");
    RemoveWidgetValues(field);
    if (IsPassword(field) && !text.empty()) passwords.emplace(&field, text);
    CObjectStorage& storage = field.GetFactory();
    // A password must leave no trace in "V", so it shares the path of an empty text.
    if (IsPassword(field) || text.empty()) {
        field.Remove("V");
        // Else that of the group around it would show.
        if (FindFieldValue(field, "V")) field.Set("V", storage.MakeString({}));
        return;
    }
    // The text is encoded first and packed after that; `ReadFieldText` undoes both in reverse
    // order.
    field.Set("V",
              IsValuePacked(field) ? storage.MakeString(Pack(EncodeTextString(text))) : storage.MakeTextString(text));
}

namespace {

/// Packs the plain text where the field does.
class CFormattedText final : public CRichValue {
public:
    CFormattedText(IDictionary& field, IDictionary& widget) : CRichValue(field, true, widget), field_(&field) {}

    std::optional<std::u16string> GetPlainText() const override { return ReadFieldText(*field_); }
    void SaveRichText(XHTML::IRichTextEx* text) override
    {
        // The base class stores the text first. Only for a packed field is the plain text then
        // written again, in packed form.
        CRichValue::SaveRichText(text);
        RemoveWidgetValues(*field_);
        if (!text || !IsValuePacked(*field_)) return;
        // `WriteFieldText` removes "RV", so the formatting just stored is fetched before the call
        // and put back after it.
        IObject* formatted = field_->GetRaw("RV");
        WriteFieldText(*field_, text->GetText());
        if (formatted) field_->Set("RV", formatted);
    }

private:
    CObjectHandle<IDictionary> field_;
};

} // namespace

ISmartPtr<IRichValue> GetFormattedText(IDictionary& widget)
{
    IDictionary& field = GetFieldOf(widget);
    // When the dictionary given is the field itself, its first widget sets font and colour. A
    // field without widgets uses its own dictionary.
    IDictionary* first = &widget == &field ? GetWidget(field, 0) : nullptr;
    return MakeRef<CFormattedText>(field, first ? *first : widget);
}

// The copy goes into the cache of the source's owner, so `ReadFieldText` finds it only for a
// target with the same owner. Without a typed password nothing changes.
void CopyPassword(const IDictionary& source, const IDictionary& target)
{
    auto& passwords = source.GetOwner().GetCache<CPasswords>().texts;
    if (const auto typed = passwords.find(&source); typed != passwords.end())
        passwords.insert_or_assign(&target, std::u16string(typed->second));
}

// Check boxes and radio buttons

static std::string_view FindOnState(const IDictionary& widget)
{
    const IDictionary* appearances = widget.GetDictionary("AP");
    // A name in "D" counts only when "N" has none besides "Off".
    for (const std::string_view kind : {"N", "D"}) {
        IDictionary* states = appearances ? As<IDictionary>(appearances->Get(kind)) : nullptr;
        if (!states) continue;
        for (const auto& [name, form] : states->GetEntries())
            if (!name.empty() && name != OffState) return name;
    }
    return {};
}

// Only "N" is asked. The name may come from "D" or be made up, and then there is no stream under
// it and the answer is false.
bool HasOnState(IDictionary& widget)
{
    const IDictionary* appearances = widget.GetDictionary("AP");
    IDictionary* states = appearances ? As<IDictionary>(appearances->Get("N")) : nullptr;
    return states && As<IStreamObject>(states->Get(GetOnState(widget)));
}

/// Empty for one that says nothing.
static std::string_view GetKnownOnState(const IDictionary& widget)
{
    // The names of the looks go before "AS". An "AS" of "Off" doesn't tell what the widget is
    // called when on.
    if (const std::string_view known = FindOnState(widget); !known.empty()) return known;
    const std::string_view present = widget.GetNameValue("AS");
    return present == OffState ? std::string_view() : present;
}

// All known names are collected before any is made up, so that a new one can't clash with a later
// widget. With the names "On2", none, none, the second widget finds "On2" taken and gets "On4",
// and the third gets "On3". A single widget without a name gets "On".
std::vector<std::string> GetOnStates(IDictionary& field)
{
    const std::vector<IDictionary*> widgets = GetWidgets(field);
    std::vector<std::string> names;
    std::unordered_set<std::string> taken;
    for (const IDictionary* widget : widgets) taken.emplace(names.emplace_back(GetKnownOnState(*widget)));
    // Widgets with the same name would go on together.
    std::size_t last = names.size();
    for (std::size_t index = 0; index < names.size(); ++index) {
        std::string& name = names[index];
        if (!name.empty()) continue;
        std::string number = names.size() < 2 ? std::string() : std::to_string(index + 1);
        // Substitutes count on from the number of widgets, which keeps them off the places still
        // to come. Above the limit clashes aren't looked for.
        while (names.size() <= Limits::DistinctStates && !taken.insert("On" + number).second)
            number = std::to_string(++last);
        name = "On" + number;
    }
    return names;
}

// A made-up name depends on the place among the widgets of the field, so it can change when
// widgets are added or removed.
std::string GetOnState(IDictionary& widget)
{
    if (const std::string_view known = GetKnownOnState(widget); !known.empty()) return std::string(known);
    IDictionary& field = GetFieldOf(widget);
    const std::vector<IDictionary*> widgets = GetWidgets(field);
    const auto place = std::ranges::find(widgets, &widget);
    if (place == widgets.end()) return "On";
    const std::size_t index = std::size_t(place - widgets.begin());
    // Above the limit `GetOnStates` numbers by place alone, so the same name is had here without
    // building the whole list.
    return widgets.size() > Limits::DistinctStates ? "On" + std::to_string(index + 1) : GetOnStates(field)[index];
}

// "AS" is taken as it stands. Without it the widget is on only if the field's value is its own on
// name: with "V" as "Yes", a widget named "Yes" shows "Yes" and one named "No" shows "Off".
std::string GetShownState(IDictionary& widget)
{
    if (const std::string_view present = widget.GetNameValue("AS"); !present.empty()) return std::string(present);
    const IName* value = GetInherited<IName>(&GetFieldOf(widget), "V");
    const std::string_view name = value ? value->GetName() : OffState;
    return std::string(name != OffState && GetOnState(widget) == name ? name : OffState);
}

std::optional<std::u16string> GetButtonOption(IDictionary& field, std::uint32_t item)
{
    const IString* only = GetInherited<IString>(&field, "Opt");
    // A lone string instead of an array belongs to the first item; the others have none.
    if (only) return item ? std::nullopt : std::optional(only->GetText());
    const IArray* options = GetInherited<IArray>(&field, "Opt");
    const IString* text = options && item < options->GetCount() ? options->GetString(item) : nullptr;
    return text ? std::optional(text->GetText()) : std::nullopt;
}

std::u16string GetMeaning(IDictionary& field, std::string_view state)
{
    const std::vector<std::string> states = GetOnStates(field);
    // When no widget has the state, `find` ends behind the last one and the decoded name is the
    // answer.
    const std::size_t item = std::size_t(std::ranges::find(states, state) - states.begin());
    const bool is_known = item < states.size();
    return (is_known ? GetButtonOption(field, std::uint32_t(item)) : std::nullopt).value_or(DecodeName(state));
}

// Choices

/// Some files have them in the first widget.
IArray* CChoiceOptions::FindList(IDictionary& field)
{
    if (auto* list = GetInherited<IArray>(&field, "Opt")) return list;
    const IDictionary* widget = GetWidget(field, 0);
    return widget ? widget->GetArray("Opt") : nullptr;
}

// An entry is a string, which serves for both texts, or an array with the export text before the
// shown one. ["DE", "Germany"] gives "DE" for export and "Germany" for show; ["DE"] gives "DE" for
// both.
std::optional<std::u16string> CChoiceOptions::GetText(std::uint32_t index, bool export_value) const
{
    if (index >= GetCount()) return {};
    IObject* entry = list_->Get(index);
    if (const IArray* pair = As<IArray>(entry))
        entry = pair->GetCount() ? pair->Get(!export_value && pair->GetCount() > 1 ? 1 : 0) : nullptr;
    const IString* text = As<IString>(entry);
    return text ? std::optional(text->GetText()) : std::nullopt;
}

// Array entries that aren't strings are left out, so places here needn't match those in the array.
std::vector<std::u16string> ReadTexts(IObject* value)
{
    std::vector<std::u16string> texts;
    if (const IString* text = As<IString>(value)) texts.push_back(text->GetText());
    const IArray* list = As<IArray>(value);
    for (std::uint32_t index = 0; list && index < list->GetCount(); ++index)
        if (const IString* text = list->GetString(index)) texts.push_back(text->GetText());
    return texts;
}

// Options are matched by export text. Take options A, B, A with "V" as A: two match one value. If
// "I" has 2, the third option is meant. If it has 1, that is B and out of date, so the first A is
// taken.
std::vector<bool> CChoiceOptions::GetSelection() const
{
    const bool takes_many = GetFieldFlags(field_) & FieldFlag::MultiSelect;
    IObject* value = FindFieldValue(field_, "V");
    if (!value) return takes_many ? GetIndexedSelection() : std::vector<bool>(GetCount());
    const std::vector<std::u16string> texts = ReadTexts(value);
    std::unordered_map<std::u16string, std::uint32_t> chosen;
    // Counts how often each text is wanted, for the case below where options share a text.
    for (const std::u16string& text : texts) ++chosen[text];
    std::vector<bool> selection(GetCount());
    std::size_t count = 0;
    for (std::uint32_t index = 0; index < GetCount(); ++index) {
        selection[index] = chosen.contains(GetText(index, true).value_or(u""));
        count += selection[index];
    }
    if (count <= texts.size()) return selection;
    // Several options have this value. The indexes say which one is meant, unless they are out of date.
    const std::vector<bool> indexed = GetIndexedSelection();
    const auto is_meant = [&](std::size_t index) { return !indexed[index] || selection[index]; };
    // The indexes are believed only if they are as many as the values and each points at an option
    // that matches by text.
    const bool has_all = std::size_t(std::ranges::count(indexed, true)) == texts.size() &&
                         std::ranges::all_of(std::views::iota(std::size_t(0), indexed.size()), is_meant);
    if (has_all) return indexed;
    for (std::uint32_t index = 0; index < GetCount(); ++index)
        if (selection[index]) {
            std::uint32_t& left = chosen[GetText(index, true).value_or(u"")];
            // Each match uses up one of the wanted count, so the first options win and later ones
            // with the same text are turned off.
            selection[index] = left && left--;
        }
    return selection;
}

// Entries that are no numbers, negative or behind the last option are skipped. A repeated index
// changes nothing.
std::vector<bool> CChoiceOptions::GetIndexedSelection() const
{
    std::vector<bool> selection(GetCount());
    const IArray* indexes = field_.GetArray("I");
    for (std::uint32_t entry = 0; indexes && entry < indexes->GetCount(); ++entry) {
        const INumeric* index = indexes->GetNumeric(entry);
        if (index && index->GetInteger() >= 0 && std::uint32_t(index->GetInteger()) < GetCount())
            selection[std::uint32_t(index->GetInteger())] = true;
    }
    return selection;
}

std::int32_t CChoiceOptions::GetSelectedIndex() const
{
    const std::vector<bool> selection = GetSelection();
    const auto first = std::ranges::find(selection, true);
    return first == selection.end() ? -1 : std::int32_t(first - selection.begin());
}

std::uint32_t CChoiceOptions::GetTopIndex() const
{
    const INumeric* top = GetInherited<INumeric>(&field_, "TI");
    const std::int32_t index = top ? top->GetInteger() : 0;
    // A place outside the list falls back to the first option.
    return index > 0 && std::uint32_t(index) < GetCount() ? std::uint32_t(index) : 0;
}

std::optional<std::u16string> CChoiceOptions::GetSelectedText(bool export_value) const
{
    if (!(GetFieldFlags(field_) & FieldFlag::Combo)) return {};
    const std::int32_t index = GetSelectedIndex();
    // A selected option goes before typed text, and `GetTypedText` answers only when no option is
    // selected.
    return index >= 0 ? GetText(std::uint32_t(index), export_value) : GetTypedText();
}

std::optional<std::u16string> CChoiceOptions::GetTypedText() const
{
    constexpr std::uint32_t typed = FieldFlag::Combo | FieldFlag::Edit;
    // Both flags are needed: a list, or a combo box that takes no typing, has no such text even if
    // "V" fits no option.
    if ((GetFieldFlags(field_) & typed) != typed || GetSelectedIndex() >= 0) return {};
    const IString* text = As<IString>(FindFieldValue(field_, "V"));
    return text ? std::optional(text->GetText()) : std::nullopt;
}

} // namespace QV::PDF
