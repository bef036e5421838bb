#include "pdf/forms/FieldsList.h"

#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"
#include "pdf/forms/FieldTree.h"

namespace QV::PDF {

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
    if (!GetList()) SetAllFields(false);
    GetList()->Add(owner_->GetFactory().MakeReference(&field));
}

void CFieldsList::RemoveField(std::uint32_t index)
{
    if (index >= GetCount()) ThrowError(Error::OutOfRange);
    GetList()->Remove(index);
}

void CFieldsList::SetAllFields(bool all)
{
    owner_->Remove("Fields");
    if (!all) owner_->Set("Fields", owner_->GetFactory().MakeArray());
}

static bool IsInside(const IDictionary* node, const IDictionary& group)
{
    for (std::uint32_t step = 0; node && step < Limits::ParentSteps; ++step) {
        if (node == &group) return true;
        node = node->GetDictionary("Parent");
    }
    return false;
}

bool CFieldsList::Contains(const IFormNode& node) const
{
    const auto* wrapper = QueryInterface<const IDocObject>(&node);
    if (!wrapper || !GetCount()) return false;
    const std::u16string name = node.GetFullName().value_or(u"") + u".";
    for (std::uint32_t index = 0; index < GetCount(); ++index) {
        IDictionary* group = GetList()->GetDictionary(index);
        const IString* group_name = GetList()->GetString(index);
        // A field that got more widgets is no longer one with its first, which the list still names.
        if (group && IsInside(&wrapper->GetObject(), GetFieldOf(*group))) return true;
        if (group_name && !group_name->GetBytes().empty() && name.starts_with(group_name->GetText() + u"."))
            return true;
    }
    return false;
}

} // namespace QV::PDF
