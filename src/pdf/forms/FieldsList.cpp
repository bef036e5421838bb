/*
 * Manages a list of form fields stored as "Fields" in its owner's dictionary, and turns such a
 * list into the field dictionaries it means. An entry is either a full name or a dictionary, and
 * reading handles both, while adding stores references. `ChooseFields` expands groups to the
 * fields in them and then keeps or leaves out these fields.
 */
#include "pdf/forms/FieldsList.h"

#include "base/Guards.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"
#include "pdf/forms/FieldTree.h"
#include "pdf/forms/Limits.h"

#include <unordered_set>

namespace QV::PDF {

// A name is looked up in the form. A dictionary may be that of a widget, so its field is found
// first. Other entries give null.
ISmartPtr<IFormNode> CFieldsList::GetField(std::uint32_t index)
{
    if (index >= GetCount()) ThrowError(Error::OutOfRange);
    if (const IString* name = GetList()->GetString(index))
        return owner_->GetOwner().GetDocProps().GetFormFields()->FindNode(name->GetText());
    IDictionary* entry = GetList()->GetDictionary(index);
    return entry ? CreateFormNode(&GetFieldOf(*entry)) : nullptr;
}

void CFieldsList::AddField(const IFormNode& node)
{
    IDictionary& field = GetFieldOf(GetDictionaryOf(node, *owner_));
    if (field.GetArray("Fields")) ThrowError(Error::InvalidUse);
    // The array has to exist before the entry is added. `SetAllFields` would empty an existing
    // one, so it is called only without it.
    if (!GetList()) SetAllFields(false);
    GetList()->Add(owner_->GetFactory().MakeReference(&field));
}

void CFieldsList::RemoveField(std::uint32_t index)
{
    if (index >= GetCount()) ThrowError(Error::OutOfRange);
    GetList()->Remove(index);
}

// Earlier entries are lost either way: the key goes, and for `false` an empty array takes its
// place.
void CFieldsList::SetAllFields(bool all)
{
    owner_->Remove("Fields");
    if (!all) owner_->Set("Fields", owner_->GetFactory().MakeArray());
}

bool CFieldsList::Contains(const IFormNode& node) const
{
    const auto* wrapper = QueryInterface<const IDocObject>(&node);
    if (!wrapper || !GetCount()) return false;
    // The closing dot makes whole parts of names match: "a.b." starts with "a.", but "ab."
    // doesn't. A node also matches its own name.
    const std::u16string name = node.GetFullName().value_or(u"") + u".";
    for (std::uint32_t index = 0; index < GetCount(); ++index) {
        IDictionary* group = GetList()->GetDictionary(index);
        const IString* group_name = GetList()->GetString(index);
        // A field that got more widgets is no longer one with its first, which the list still names.
        if (group && IsInside(wrapper->GetObject(), GetFieldOf(*group))) return true;
        if (group_name && !group_name->GetBytes().empty() && name.starts_with(group_name->GetText() + u"."))
            return true;
    }
    return false;
}

namespace {

/// Goes through nodes with all that is in them.
class CNamedFields {
public:
    void Add(IDictionary* node);

    std::vector<IDictionary*> fields;

private:
    std::uint32_t depth_ = 0;
    CVisitedSet<const IDictionary*> visited_;
};

void CNamedFields::Add(IDictionary* node)
{
    // Entering each node once ends circles and keeps a field from being listed twice when its
    // group is named as well.
    if (!node || !visited_.Enter(node)) return;
    if (IsField(*node)) return fields.push_back(node);
    const IArray* kids = IsFieldGroup(*node) ? node->GetArray("Kids") : nullptr;
    // Groups nested deeper than the limit are passed over without an error.
    if (!kids || depth_ >= Limits::FieldDepth) return;
    const CDepthGuard deeper(depth_, Limits::FieldDepth);
    for (std::uint32_t index = 0; index < kids->GetCount(); ++index) Add(kids->GetDictionary(index));
}

} // namespace

// Without a list, or with one for all fields, `excludes` has no effect. Chosen fields come in the
// order of the list, the rest after leaving some out in that of the form.
std::vector<IDictionary*> ChooseFields(IFormFieldsEx& form, IFieldsList* list, bool excludes)
{
    std::vector<IDictionary*> fields = form.GetFieldDictionaries();
    if (!list || list->IsAllFields()) return fields;
    CNamedFields named;
    for (std::uint32_t index = 0; index < list->GetCount(); ++index)
        if (const ISmartPtr<IFormNode> node = list->GetField(index))
            named.Add(&GetFieldOf(QueryInterface<IDocObject>(node.Get())->GetObject()));
    // The vector is a member of a local object, so without `move` it would be copied.
    if (!excludes) return std::move(named.fields);
    const std::unordered_set<const IDictionary*> left_out(named.fields.begin(), named.fields.end());
    std::erase_if(fields, [&](const IDictionary* field) { return left_out.contains(field); });
    return fields;
}

} // namespace QV::PDF
