/*
 * Answers questions about the tree of field dictionaries, edits it and makes the objects for its
 * nodes. Whether a node is a group, a field or a widget is told anew each time from its entries,
 * so an edit counts at once. The edits rest on SeparateFieldFromWidget, which gives a field a
 * dictionary of its own under which several widgets can hang. MergeFields doesn't compare the two
 * fields, so CanMergeFields or SayTheSame has to be asked before it.
 */
#include "pdf/forms/FieldTree.h"

#include "pdf/annots/Widgets.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"
#include "pdf/core/objects/ObjectComparison.h"
#include "pdf/core/objects/OwnParts.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/forms/FieldValues.h"
#include "pdf/forms/FormNodes.h"

namespace QV::PDF {

// Asking

IDictionary& GetFieldOf(IDictionary& widget)
{
    // A name or kids make the node a field in its own right, even below a parent. With neither, it
    // is just a widget and the parent is its field; without a parent it answers for itself.
    IDictionary* parent = widget.Get("T") || widget.Get("Kids") ? nullptr : widget.GetDictionary("Parent");
    return parent ? *parent : widget;
}

void SetFieldFlag(IDictionary& field, std::uint32_t flag, bool on)
{
    const std::uint32_t flags = GetFieldFlags(field);
    // Meant for one bit at a time: with several, one that is set already would pass for all of
    // them.
    if (bool(flags & flag) == on) return;
    // The whole set is written, not just the changed bit, because an own "Ff" hides an inherited
    // one. Flags 5 with bit 4 turned off give 1.
    field.Set("Ff", field.GetFactory().MakeNumber(on ? flags | flag : flags & ~flag));
}

bool IsFieldGroup(const IDictionary& node)
{
    const IArray* kids = node.GetArray("Kids");
    for (std::uint32_t index = 0; kids && index < kids->GetCount(); ++index) {
        const IDictionary* kid = kids->GetDictionary(index);
        // One such kid is enough, also among plain widgets. A field that has only widgets is
        // walked to its end before the answer is no.
        if (kid && (kid->Get("T") || kid->Get("Kids"))) return true;
    }
    return false;
}

bool IsField(IDictionary& node)
{
    return !IsFieldGroup(node) && GetFieldType(node) != FieldType::None;
}

bool IsMergedWithWidget(const IDictionary& field)
{
    return !field.Get("Kids") && field.GetArray("Rect");
}

std::uint32_t GetWidgetCount(const IDictionary& field)
{
    const IArray* kids = field.GetArray("Kids");
    // With "Kids" each entry counts, also one that is no dictionary: three entries with one null
    // give 3 here, but two widgets from GetWidgets. Without "Kids" the bool becomes 1 or 0.
    return kids ? kids->GetCount() : IsMergedWithWidget(field);
}

IDictionary* GetWidget(IDictionary& field, std::uint32_t index)
{
    if (index >= GetWidgetCount(field)) return nullptr;
    const IArray* kids = field.GetArray("Kids");
    return kids ? kids->GetDictionary(index) : &field;
}

std::vector<IDictionary*> GetWidgets(IDictionary& field)
{
    std::vector<IDictionary*> widgets;
    for (std::uint32_t index = 0; index < GetWidgetCount(field); ++index)
        if (IDictionary* widget = GetWidget(field, index)) widgets.push_back(widget);
    return widgets;
}

// Names

std::optional<std::u16string> GetPartialName(const IDictionary& node)
{
    const IString* name = node.GetString("T");
    return name ? std::optional(name->GetText()) : std::nullopt;
}

std::optional<std::u16string> GetFullName(const IDictionary& node)
{
    std::optional<std::u16string> name = GetPartialName(node);
    const IDictionary* group = node.GetDictionary("Parent");
    // Goes upwards and puts each outer name in front: "c" becomes "b.c", then "a.b.c". The step
    // limit ends the walk when parents lead round in a circle.
    for (std::uint32_t step = 0; name && group && step < Limits::ParentSteps; ++step) {
        const std::optional<std::u16string> outer = GetPartialName(*group);
        // A group without a name leaves everything below it without a full name, as in
        // CFieldIndex. Only the node's own name may be empty; it then goes by the name of its
        // group.
        if (!outer || outer->empty()) return {};
        name = name->empty() ? *outer : *outer + u"." + *name;
        group = group->GetDictionary("Parent");
    }
    return name;
}

// Places

bool IsInside(const IDictionary& node, const IDictionary& group)
{
    const IDictionary* outer = &node;
    for (std::uint32_t step = 0; outer && step < Limits::ParentSteps; ++step) {
        // Tested before the first step up, so a node counts as inside itself.
        if (outer == &group) return true;
        outer = outer->GetDictionary("Parent");
    }
    return false;
}

IArray* GetSiblings(IDictionary& node)
{
    // A parent without "Kids" gives null; the form's "Fields" are meant for nodes without a
    // parent.
    if (IDictionary* parent = node.GetDictionary("Parent")) return parent->GetArray("Kids");
    IDictionary* form = node.GetOwner().GetDocProps().GetCatalog().GetDictionary("AcroForm");
    return form ? form->GetArray("Fields") : nullptr;
}

bool IsFieldKey(std::string_view key)
{
    // "DA" and "Q" aren't here because both sides need them, nor is "AA", whose scripts are split
    // between the two. SeparateFieldFromWidget handles these itself.
    constexpr std::string_view keys[] = {"DS", "DV", "DataPrep", "FT", "Ff", "I",  "Lock", "MaxLen", "Opt",
                                         "RV", "SV", "Parent",   "T",  "TI", "TM", "TU",   "V"};
    return std::ranges::find(keys, key) != std::end(keys);
}

/// The field's scripts; what the mouse does stays with the widget. Other fields may have the very same ones.
static void MoveFieldActions(IDictionary& widget, IDictionary& field)
{
    IDictionary* actions = GetOwn<IDictionary>(widget, "AA");
    if (!actions) return;
    for (const std::string_view key : FieldActionKeys) {
        IObject* action = actions->GetRaw(key);
        if (!action) continue;
        EnsureOwnDictionary(field, "AA").Set(key, action);
        actions->Remove(key);
    }
    // An "AA" that still has mouse actions stays with the widget; an empty one goes.
    if (!actions->GetCount()) widget.Remove("AA");
}

static void ReplaceIn(IArray* array, IDictionary& old_node, IDictionary& new_node)
{
    const std::int32_t index = FindIn(array, old_node);
    // The new node takes the very place of the old one, so the order of the array stays. A node
    // that isn't listed changes nothing.
    if (index >= 0) array->Set(std::uint32_t(index), new_node.GetFactory().MakeReference(&new_node));
}

IDictionary& SeparateFieldFromWidget(IDictionary& field)
{
    // Comes before the question whether anything is to be done, so a signature is refused even
    // when it is separate already. MoveWidgetsTo and MergeFields refuse it through this too.
    if (GetFieldType(field) == FieldType::Signature) ThrowError(Error::InvalidUse);
    if (!IsMergedWithWidget(field)) return field;
    CObjectStorage& storage = field.GetFactory();
    IDictionary& separate = *storage.MakeDictionary();
    // Must be looked up now: "Parent" is a field key and leaves this dictionary below, after which
    // the search would go to the form's own list.
    IArray* siblings = GetSiblings(field);
    IDictionary* form = field.GetOwner().GetDocProps().GetCatalog().GetDictionary("AcroForm");
    std::vector<IDictEntries::Entry> moved;
    for (const IDictEntries::Entry& entry : field.GetEntries()) {
        // Only noted here, since removing entries would disturb the loop that goes through them.
        if (IsFieldKey(entry.key)) moved.push_back(entry);
        // The widget keeps its look and alignment, and the field gets copies for widgets that are
        // added later.
        if (entry.key == "DA" || entry.key == "Q") separate.Set(entry.key, entry.value->Clone(storage));
    }
    for (const IDictEntries::Entry& entry : moved) {
        field.Remove(entry.key);
        // "Parent" is among these, so the new dictionary stands in the same group as before. The
        // old one gets its new parent from AttachWidget.
        separate.Set(entry.key, entry.value);
    }
    MoveFieldActions(field, separate);
    CopyPassword(field, separate);
    ReplaceIn(siblings, field, separate);
    // "CO" lists the fields in the order of their calculation, and must name the field, not what
    // is just its widget now.
    if (form) ReplaceIn(form->GetArray("CO"), field, separate);
    separate.Set("Kids", storage.MakeArray());
    AttachWidget(separate, field);
    return separate;
}

void AttachWidget(IDictionary& field, IDictionary& widget)
{
    CObjectStorage& storage = field.GetFactory();
    if (!field.GetArray("Kids")) field.Set("Kids", storage.MakeArray());
    // Adds at the end and doesn't take the widget out of an older field's "Kids"; the caller has
    // to do that, as MoveWidgetsTo does.
    field.GetArray("Kids")->Add(storage.MakeReference(&widget));
    widget.Set("Parent", storage.MakeReference(&field));
}

void MoveWidgetsTo(IDictionary& source, IDictionary& target)
{
    IDictionary& from = SeparateFieldFromWidget(source);
    IDictionary& to = SeparateFieldFromWidget(target);
    // Collected before the list is cleared, which would lose them. They go behind the widgets that
    // the target has already, in their old order.
    const std::vector<IDictionary*> widgets = GetWidgets(from);
    if (IArray* kids = from.GetArray("Kids")) kids->Clear();
    for (IDictionary* widget : widgets) AttachWidget(to, *widget);
}

// One field in two pieces

/// Null for one that answers nothing: an empty text, or a button that is off.
static IObject* GetValueOf(IDictionary& field, std::string_view key = "V")
{
    IObject* value = field.Get(key);
    const IString* text = As<IString>(value);
    const IName* state = As<IName>(value);
    return (text && text->GetBytes().empty()) || (state && state->GetName() == OffState) ? nullptr : value;
}

/// Also when one of them has none.
static bool HaveSameValue(IDictionary& first, IDictionary& second, std::string_view key)
{
    IObject* values[] = {GetValueOf(first, key), GetValueOf(second, key)};
    if (!values[0] || !values[1]) return true;
    const IName* names[] = {As<IName>(values[0]), As<IName>(values[1])};
    if (names[0] && names[1]) return names[0]->GetName() == names[1]->GetName();
    const INumeric* numbers[] = {As<INumeric>(values[0]), As<INumeric>(values[1])};
    if (numbers[0] && numbers[1]) return numbers[0]->GetInteger64() == numbers[1]->GetInteger64();
    const IString* texts[] = {As<IString>(values[0]), As<IString>(values[1])};
    // Texts are compared as decoded, so the same words in two encodings are equal. Values of
    // different kinds are left to AreEqual.
    return texts[0] && texts[1] ? texts[0]->GetText() == texts[1]->GetText() : AreEqual(values[0], values[1]);
}

/// Also when one of them has none. What isn't a single script counts as another one.
static bool HaveSameScripts(const IDictionary& first, const IDictionary& second)
{
    const IDictionary* actions[] = {first.GetDictionary("AA"), second.GetDictionary("AA")};
    if (!actions[0] || !actions[1]) return true;
    for (const std::string_view key : FieldActionKeys) {
        const IDictionary* scripts[] = {actions[0]->GetDictionary(key), actions[1]->GetDictionary(key)};
        // A script that only one field has is no conflict, as TakeActions brings it over later.
        if (!scripts[0] || !scripts[1] || scripts[0] == scripts[1]) continue;
        const std::optional<std::u16string> text = ReadTextObject(scripts[0]->Get("JS"));
        const bool is_alone = !scripts[0]->Get("Next") && !scripts[1]->Get("Next");
        if (!text || !is_alone || text != ReadTextObject(scripts[1]->Get("JS"))) return false;
    }
    return true;
}

/// Also when one of them has none.
static bool HaveSameOptions(IDictionary& first, IDictionary& second)
{
    const CChoiceOptions options[] = {CChoiceOptions(first), CChoiceOptions(second)};
    const std::uint32_t count = options[1].GetCount();
    if (!count || !options[0].GetCount()) return true;
    if (count != options[0].GetCount()) return false;
    // Place by place, with both texts: "A", "B" and "B", "A" differ. MergeFields may take over
    // selected indexes, which fit only a list in the same order.
    for (std::uint32_t index = 0; index < count; ++index)
        for (const bool exported : {false, true})
            if (options[0].GetText(index, exported) != options[1].GetText(index, exported)) return false;
    return true;
}

bool CanMergeFields(IDictionary& first, IDictionary& second)
{
    return !IsFieldGroup(first) && !IsFieldGroup(second) && SayTheSame(first, second);
}

bool SayTheSame(IDictionary& first, IDictionary& second)
{
    const FieldType type = GetFieldType(first);
    const bool are_alike = type == GetFieldType(second) && type != FieldType::None && type != FieldType::Signature;
    if (!are_alike || (type == FieldType::Button && GetButtonType(first) != GetButtonType(second))) return false;
    if (type == FieldType::Choice && !HaveSameOptions(first, second)) return false;
    // An empty value agrees with any other, so a button that is off and one that is on can still
    // become one.
    for (const std::string_view key : {"V", "DV", "Ff", "MaxLen"})
        if (!HaveSameValue(first, second, key)) return false;
    return HaveSameScripts(first, second);
}

/// Buttons have one for each widget.
static void JoinExportValues(IDictionary& kept, IDictionary& other)
{
    if (!kept.GetArray("Opt") && !other.GetArray("Opt")) return;
    IArray* joined = kept.GetFactory().MakeArray();
    for (IDictionary* field : {&kept, &other}) {
        const IArray* own = field->GetArray("Opt");
        // Entries must match the widgets by place: first those of the kept field, then the
        // other's, as MoveWidgetsTo will add them. Two widgets without "Opt" and one with "x" give
        // null, null, "x".
        for (std::uint32_t index = 0; index < GetWidgetCount(*field); ++index) {
            IObject* value = own && index < own->GetCount() ? own->Get(index) : nullptr;
            joined->Add(value ? value->Clone(kept.GetFactory()) : kept.GetFactory().MakeNull());
        }
    }
    kept.Set("Opt", joined);
}

/// Those that the first field has stay; where both have them they are the same.
static void TakeActions(IDictionary& kept, IDictionary& other)
{
    const IDictionary* actions = other.GetDictionary("AA");
    for (const std::string_view key : FieldActionKeys) {
        IObject* action = actions ? actions->GetRaw(key) : nullptr;
        if (!action) continue;
        IDictionary& own = EnsureOwnDictionary(kept, "AA");
        if (!own.Get(key)) own.Set(key, action);
    }
}

// A dictionary that was field and widget in one is just a widget afterwards, so a caller that goes
// on with `first` must ask GetFieldOf for the field.
void MergeFields(IDictionary& first, IDictionary& second)
{
    IDictionary& kept = SeparateFieldFromWidget(first);
    IDictionary& other = SeparateFieldFromWidget(second);
    // Rich text and selected indexes describe the value, so they are taken only together with it,
    // not to fill gaps beside another one.
    if (!GetValueOf(kept))
        for (const std::string_view key : {"V", "RV", "I"})
            if (IObject* value = other.GetRaw(key)) kept.Set(key, value);
    // Has to come before MoveWidgetsTo, because it counts the widgets of each field apart.
    if (GetFieldType(kept) == FieldType::Button) JoinExportValues(kept, other);
    TakeActions(kept, other);
    // An empty default would count as present in the loop below and keep the other field's default
    // out.
    if (other.Get("DV") && !GetValueOf(kept, "DV")) kept.Remove("DV");
    for (const std::string_view key : {"Ff", "MaxLen", "Opt", "DV", "TU", "TM"})
        if (!FindFieldValue(kept, key))
            if (IObject* value = other.GetRaw(key)) kept.Set(key, value);
    MoveWidgetsTo(other, kept);
    IArray* siblings = GetSiblings(other);
    const std::int32_t index = FindIn(siblings, other);
    // Only the emptied field leaves the list; the group around it stays, even with nothing left in
    // it.
    if (index >= 0) siblings->Remove(std::uint32_t(index));
}

// Objects

/// Some groups have widgets beside their fields, and are a field once these are gone.
static bool IsFormerGroup(IDictionary& node)
{
    // The old object is still that of a group, so CreateFormNode makes one of the field's kind in
    // its stead.
    return QueryInterface<IFormGroupNode>(node.GetDocObject()) && IsField(node);
}

ISmartPtr<IFormNode> CreateFormNode(IDictionary* node)
{
    if (!node) return nullptr;
    if (!node->GetDocObject() || IsFormerGroup(*node)) {
        // Groups are sorted out first: one can carry the type for the fields below it, and
        // MakeFormField would make a field of it.
        if (IsFieldGroup(*node))
            new CFormGroupNode(node);
        else if (!MakeFormField(*node))
            return nullptr;
    }
    // The objects made above aren't held here; they are found again through the dictionary, which
    // is also why a second call gives the same one.
    return ISmartPtr<IFormNode>(QueryInterface<IFormNode>(node->GetDocObject()));
}

ISmartPtr<IFormField> CreateFormField(IDictionary* field)
{
    return QueryInterface<IFormField>(CreateFormNode(field));
}

ISmartPtr<IWidget> CreateWidgetObject(IDictionary* widget)
{
    // An object that is there already is used as it is; a new one is made only for a widget whose
    // field has a known type.
    if (!widget || (!widget->GetDocObject() && !MakeFormField(*widget))) return nullptr;
    return ISmartPtr<IWidget>(QueryInterface<IWidget>(widget->GetDocObject()));
}

} // namespace QV::PDF
