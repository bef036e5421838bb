#include "pdf/transform/combining/FormCombiner.h"

#include "pdf/core/DocProps.h"
#include "pdf/core/objects/ObjectComparison.h"
#include "pdf/core/objects/OwnParts.h"
#include "pdf/core/objects/TextObject.h"
#include "pdf/forms/FieldCloner.h"
#include "pdf/forms/FieldIndex.h"
#include "pdf/forms/FieldTree.h"
#include "pdf/forms/FieldValues.h"

namespace QV::PDF {

static IDictionary& GetDictionary(const ISmartPtr<IFormFieldsEx>& form)
{
    return QueryInterface<IDocObject>(form.Get())->GetObject();
}

CFormCombiner::CFormCombiner(IDOMService& source, IDOMService& target, CTreeCloner& cloner,
                             const CTreeCloner::Choice& choice)
    : source_(source),
      source_fields_(source.GetDocProps().GetFormFields()),
      fields_(target.GetDocProps().GetFormFields()),
      source_form_(GetDictionary(source_fields_)),
      form_(GetDictionary(fields_)),
      storage_(target.GetObjectStorage()),
      cloner_(cloner),
      choice_(choice)
{}

// Choosing

void CFormCombiner::Choose(const std::unordered_set<const IDictionary*>& shown_widgets)
{
    const std::vector<IDictionary*> fields = source_fields_->GetFieldDictionaries();
    if (!fields.empty()) ChooseAppearances();
    IString* appearance = fields.empty() || form_.Get("DA") ? nullptr : source_form_.GetString("DA");
    // A form without fields takes over what theirs have begun with.
    if (IObject* copy = appearance ? cloner_.CopyEntry(source_form_, "DA", appearance, choice_) : nullptr)
        form_.Set("DA", copy);
    const std::vector<IDictionary*> twins = FindTwins(fields);
    for (std::size_t index = 0; index < fields.size(); ++index) {
        IDictionary *source = fields[index], *twin = twins[index];
        const SPair field{source, twin ? &SeparateTwin(*twin) : &CreateField(*source)};
        cloner_.AddMapping(source, field.target);
        chosen_.push_back(field);
        ChooseWidgets(field, twin, shown_widgets);
    }
}

void CFormCombiner::ChooseAppearances()
{
    const bool source_needs_them = source_fields_->GetNeedAppearances();
    if (source_needs_them == fields_->GetNeedAppearances()) return;
    if (fields_->GetFieldDictionaries().empty()) {
        fields_->SetNeedAppearances(source_needs_them);
        return;
    }
    needs_appearances_ = source_needs_them;
    if (needs_appearances_) return;
    fields_->BuildAppearances(false);
}

static bool HasAnswer(IDictionary& field)
{
    IObject* value = FindFieldValue(field, "V");
    if (const IName* state = As<IName>(value)) return state->GetName() != OffState;
    const IString* text = As<IString>(value);
    return value && (!text || !text->GetBytes().empty());
}

/// Whatever only one of them has, such as a script, would become the other one's as well.
static bool BehaveAlike(IDictionary& first, IDictionary& second)
{
    const auto has_script = [](const IDictionary& field, std::string_view event) {
        const IDictionary* actions = field.GetDictionary("AA");
        return actions && actions->Get(event);
    };
    const auto differs = [&](std::string_view event) { return has_script(first, event) != has_script(second, event); };
    return GetFieldFlags(first) == GetFieldFlags(second) && std::ranges::none_of(FieldActionKeys, differs) &&
           !FindFieldValue(first, "MaxLen") == !FindFieldValue(second, "MaxLen");
}

/// A form that was left empty is not to take over the answers of another one.
IDictionary* CFormCombiner::FindTwin(IDictionary& source)
{
    const std::optional<std::u16string> name = GetFullName(source);
    CFieldIndex& names = CFieldIndex::GetNames(form_);
    IDictionary* twin = name ? names.Find(*name) : nullptr;
    if (!twin || !names.IsField(*twin) || !SayTheSame(*twin, source)) return nullptr;
    if (HasAnswer(*twin) != HasAnswer(source) || !BehaveAlike(*twin, source)) return nullptr;
    // It is looked for among its neighbours.
    const IArray* siblings = GetSiblings(*twin);
    return merge_steps_.TryTake(siblings ? siblings->GetCount() : 0) ? twin : nullptr;
}

static bool AddsUp(const IDictionary& field, const CFieldNames& names)
{
    const IDictionary* actions = field.GetDictionary("AA");
    const IDictionary* calculation = actions ? actions->GetDictionary("C") : nullptr;
    const std::optional<std::u16string> script =
        calculation ? ReadTextObject(calculation->Get("JS")) : std::optional<std::u16string>();
    return script && names.RenameInScript(*script) != *script;
}

std::vector<IDictionary*> CFormCombiner::FindTwins(const std::vector<IDictionary*>& fields)
{
    std::vector<IDictionary*> twins;
    CFieldNames renamed;
    const auto note_name = [&](IDictionary& field) {
        const std::optional<std::u16string> name = GetFullName(field);
        if (name && !fields_->IsNameFree(*name)) renamed.Add(*name, {});
    };
    // Damaged files have several fields of one name: the others get a new one.
    CVisitedSet<const IDictionary*> taken;
    for (IDictionary* field : fields) {
        IDictionary* twin = FindTwin(*field);
        twins.push_back(twin && taken.Enter(twin) ? twin : nullptr);
        if (!twins.back()) note_name(*field);
    }
    // A total stays with the fields that it adds up, and may be a part of other totals.
    constexpr int most_rounds = 10;
    bool has_changed = !renamed.IsEmpty();
    for (int round = 0; has_changed && round < most_rounds; ++round) {
        has_changed = false;
        for (std::size_t index = 0; index < fields.size(); ++index) {
            if (!twins[index] || !AddsUp(*fields[index], renamed)) continue;
            twins[index] = nullptr;
            note_name(*fields[index]);
            has_changed = true;
        }
    }
    return twins;
}

IDictionary& CFormCombiner::SeparateTwin(IDictionary& twin)
{
    CFieldIndex& names = CFieldIndex::GetNames(form_);
    const CKnownTreeEdits edits(form_.GetOwner());
    IDictionary& field = SeparateFieldFromWidget(twin);
    if (&field != &twin) names.Add(*GetFullName(field), field);
    return field;
}

IDictionary& CFormCombiner::CreateField(IDictionary& source)
{
    const std::optional<std::u16string> name = GetFullName(source);
    const bool keeps_name = name && fields_->IsNameFree(*name);
    const std::u16string own_name = keeps_name ? *name : fields_->MakeUniqueFieldName();
    if (name && !keeps_name) new_names_.Add(*name, own_name);
    const ISmartPtr<IFormField> field = fields_->CreateField(GetFieldType(source), own_name);
    IDictionary& target = QueryInterface<IDocObject>(field.Get())->GetObject();
    return target;
}

/// Buttons have one for each widget, in the same order.
static void AddExportValue(IDictionary& source, std::uint32_t index, IDictionary& target)
{
    if (GetFieldType(source) != FieldType::Button) return;
    const IArray* values = As<IArray>(FindFieldValue(source, "Opt"));
    if (!values && !target.GetArray("Opt")) return;
    CObjectStorage& storage = target.GetFactory();
    IArray& own = EnsureArray(target, "Opt");
    const std::uint32_t place = target.GetArray("Kids") ? target.GetArray("Kids")->GetCount() - 1 : 0;
    while (own.GetCount() <= place) own.Add(storage.MakeNull());
    IObject* value = values && index < values->GetCount() ? values->Get(index) : nullptr;
    if (value) own.Set(place, value->Clone(storage));
}

void CFormCombiner::ChooseWidgets(const SPair& field, bool is_twin,
                                  const std::unordered_set<const IDictionary*>& shown_widgets)
{
    const CKnownTreeEdits edits(form_.GetOwner());
    const bool is_signature = GetFieldType(*field.source) == FieldType::Signature;
    // A field with one place on a page, which signatures always are, stays one dictionary with it.
    IDictionary* merged = !is_twin && (is_signature || IsMergedWithWidget(*field.source)) ? field.target : nullptr;
    for (std::uint32_t index = 0; index < GetWidgetCount(*field.source); ++index) {
        IDictionary* widget = GetWidget(*field.source, index);
        if (!widget) continue;
        const bool is_copied = shown_widgets.contains(widget) && (merged || !is_signature);
        IDictionary* copy = !is_copied ? nullptr : merged ? std::exchange(merged, nullptr) : storage_.MakeDictionary();
        if (widget != field.source)
            cloner_.AddMapping(widget, copy ? static_cast<IObject*>(copy) : storage_.MakeNull());
        if (!copy) continue;
        if (copy != field.target) AttachWidget(*field.target, *copy);
        AddExportValue(*field.source, index, *field.target);
        widgets_.push_back({widget, copy});
        widget_copies_.emplace(widget, copy);
    }
}

IDictionary* CFormCombiner::FindWidget(const IDictionary& source) const
{
    const auto found = widget_copies_.find(&source);
    return found == widget_copies_.end() ? nullptr : found->second;
}

// Copying

void CFormCombiner::Copy()
{
    if (chosen_.empty()) return;
    for (const SPair& field : chosen_) {
        CopyFieldEntries(cloner_, *field.source, *field.target, choice_);
        TakeDefaults(field);
    }
    for (const SPair& widget : widgets_) CopyWidget(widget);
    CopyCalculationOrder();
}

void CFormCombiner::FinishAppearances()
{
    if (!needs_appearances_) return;
    for (const SPair& widget : widgets_)
        if (const ISmartPtr<IWidget> object = CreateWidgetObject(widget.target)) object->BuildFieldAppearance(false);
}

/// What the field had from its form.
void CFormCombiner::TakeDefaults(const SPair& field)
{
    if (GetFieldType(*field.source) == FieldType::Signature) return;
    for (const std::string_view key : {"DA", "Q"}) {
        IObject* value = FindFieldValue(*field.target, key) ? nullptr : source_form_.Get(key);
        IObject* copy = value ? cloner_.CopyEntry(source_form_, key, value, choice_) : nullptr;
        if (copy && !AreEqual(copy, form_.Get(key))) field.target->Set(key, copy);
    }
}

void CFormCombiner::CopyWidget(const SPair& widget)
{
    IDictionary &source = *widget.source, &target = *widget.target;
    for (const auto& [key, value] : source.GetEntries()) {
        if (key == "AA" || key == "Kids" || IsFieldKey(key) || target.GetRaw(key)) continue;
        if (IObject* copy = cloner_.CopyEntry(source, key, value, choice_)) target.Set(key, copy);
    }
    IDictionary* actions = source.GetDictionary("AA");
    if (!actions) return;
    for (const auto& [key, value] : actions->GetEntries()) {
        if (std::ranges::find(FieldActionKeys, key) != std::end(FieldActionKeys)) continue;
        if (IObject* copy = cloner_.CopyEntry(*actions, key, value, choice_))
            EnsureOwnDictionary(target, "AA").Set(key, copy);
    }
}

void CFormCombiner::CopyCalculationOrder()
{
    const IArray* order = source_form_.GetArray("CO");
    if (!order) return;
    IArray& own = EnsureArray(form_, "CO");
    std::unordered_set<const IObject*> listed;
    for (std::uint32_t index = 0; index < own.GetCount(); ++index) listed.insert(own.Get(index));
    for (std::uint32_t index = 0; index < order->GetCount(); ++index) {
        IDictionary* source = order->GetDictionary(index);
        IObject* field = source ? cloner_.FindCopy(&GetFieldOf(*source)) : nullptr;
        if (As<IDictionary>(field) && listed.insert(field).second) own.Add(storage_.MakeReference(field));
    }
}

} // namespace QV::PDF
