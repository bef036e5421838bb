#include "pdf/forms/FormNodes.h"

#include "pdf/content/annotations/AnnotPages.h"
#include "pdf/content/annotations/AnnotRemoval.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/Limits.h"
#include "pdf/forms/FieldValues.h"
#include "pdf/forms/Forms.h"

namespace QV::PDF {

static IDictionary* GetForm(IDictionary& node)
{
    return node.GetOwner().GetDocProps().GetCatalog().GetDictionary("AcroForm");
}

void CheckPartialName(std::u16string_view name)
{
    if (name.empty() || name.find(u'.') != name.npos) ThrowError(Error::InvalidParam);
}

ISmartPtr<IFormNode> GetParentNode(IDictionary& node)
{
    if (IDictionary* parent = node.GetDictionary("Parent")) return CreateFormNode(parent);
    return node.GetOwner().GetDocProps().GetFormFields()->GetRoot();
}

// Children

CChildNodes::CChildNodes(IDictionary& owner) : owner_(owner), key_(&owner == GetForm(owner) ? "Fields" : "Kids") {}

std::uint32_t CChildNodes::GetCount() const
{
    return GetList() ? GetList()->GetCount() : 0;
}

IDictionary* CChildNodes::Get(std::uint32_t index) const
{
    if (index >= GetCount()) ThrowError(Error::OutOfRange);
    return GetList()->GetDictionary(index);
}

IDictionary& CChildNodes::GetNamedChild(std::uint32_t index) const
{
    IDictionary* child = Get(index);
    if (!child || !child->GetString("T")) ThrowError(Error::InvalidFormat);
    return *child;
}

std::int32_t CChildNodes::Find(std::u16string_view name) const
{
    for (std::uint32_t index = 0; index < GetCount(); ++index) {
        const IDictionary* child = GetList()->GetDictionary(index);
        if (child && GetPartialName(*child) == name) return std::int32_t(index);
    }
    return -1;
}

void CChildNodes::Add(IDictionary& node)
{
    CObjectStorage& storage = owner_.GetFactory();
    if (!GetList()) owner_.Set(key_, storage.MakeArray());
    GetList()->Add(storage.MakeReference(&node));
    if (key_ == "Kids")
        node.Set("Parent", storage.MakeReference(&owner_));
    else
        node.Remove("Parent");
}

/// Out of the list; groups that have nothing left go as well.
void CChildNodes::Take(std::uint32_t index)
{
    GetList()->Remove(index);
    if (key_ == "Kids" && !GetCount()) RemoveFromForm({&owner_});
}

/// What a field has from the groups around it becomes its own: elsewhere it would be another field.
static void KeepInheritedEntries(IDictionary& field)
{
    CObjectStorage& storage = field.GetFactory();
    for (const std::string_view key : {"FT", "Ff", "V", "DV", "Opt", "MaxLen", "DA", "Q"})
        if (IObject* value = field.Get(key) ? nullptr : FindFieldValue(field, key))
            field.Set(key, value->IsIndirect() ? storage.MakeReference(value) : value->Clone(storage));
}

void CChildNodes::Move(std::uint32_t index, IDictionary& target)
{
    IDictionary& child = GetNamedChild(index);
    if (&target == &owner_) ThrowError(Error::InvalidParam);
    const IDictionary* outer = &target;
    for (std::uint32_t step = 0; outer && step < Limits::ParentSteps; ++step) {
        if (outer == &child) ThrowError(Error::InvalidUse);
        outer = outer->GetDictionary("Parent");
    }
    CChildNodes others(target);
    if (others.Find(*GetPartialName(child)) >= 0) ThrowError(Error::InvalidUse);
    KeepInheritedEntries(child);
    others.Add(child);
    Take(index);
}

void CChildNodes::Remove(std::uint32_t index)
{
    if (IDictionary* child = Get(index))
        RemoveFormNode(*child);
    else
        GetList()->Remove(index);
}

void CChildNodes::MoveUp(std::uint32_t index)
{
    if (key_ == "Fields") ThrowError(Error::InvalidUse);
    GetNamedChild(index);
    IDictionary* parent = owner_.GetDictionary("Parent");
    if (!parent) parent = GetForm(owner_);
    if (!parent) ThrowError(Error::InvalidFormat);
    Move(index, *parent);
}

IDictionary& CChildNodes::AddGroup(std::u16string_view name)
{
    IDictionary& group = *owner_.GetFactory().MakeDictionary();
    group.Set("T", owner_.GetFactory().MakeTextString(name));
    Add(group);
    return group;
}

void CChildNodes::MoveToGroup(std::uint32_t index, std::u16string_view name)
{
    CheckPartialName(name);
    const IDictionary& child = GetNamedChild(index);
    const std::int32_t known = Find(name);
    IDictionary* group = known < 0 ? nullptr : Get(std::uint32_t(known));
    const bool is_field = group && !IsFieldGroup(*group);
    if (is_field || group == &child) ThrowError(Error::InvalidUse);
    Move(index, group ? *group : AddGroup(name));
}

// Removing

void RemoveFormNode(IDictionary& node)
{
    CVisitedSet<IDictionary*> visited;
    std::unordered_map<IDictionary*, AnnotSet> pages;
    std::vector<IDictionary*> pending{&node};
    while (!pending.empty()) {
        IDictionary* next = pending.back();
        pending.pop_back();
        if (!next || !visited.Enter(next)) continue;
        if (next->GetArray("Rect")) {
            if (IDictionary* page = FindAnnotationPage(*next)) pages[page].insert(next);
            for (IDictionary* page : ListPagesOfShared(*next)) pages[page].insert(next);
        }
        const IArray* kids = next->GetArray("Kids");
        for (std::uint32_t index = 0; kids && index < kids->GetCount(); ++index)
            pending.push_back(kids->GetDictionary(index));
    }
    for (auto& [page, widgets] : pages) RemoveAnnotations(*page, std::move(widgets));
    RemoveFromForm({&node});
    IDictionary* form = GetForm(node);
    IArray* calculated = form ? form->GetArray("CO") : nullptr;
    for (std::uint32_t index = calculated ? calculated->GetCount() : 0; index-- > 0;)
        if (visited.Contains(calculated->GetDictionary(index))) calculated->Remove(index);
}

// Groups

ISmartPtr<IFormNode> CFormGroupNode::GetParent()
{
    return GetParentNode(GetObject());
}

} // namespace QV::PDF
