/*
 * Keeps the order in which fields are calculated, as the array "CO" in the form's dictionary.
 * Places are found by the field an entry leads to, not by the entry itself, so a widget listed in
 * its place counts too. GetFrom and GetNext walk the array step by step and look up the place anew
 * each time, while GetAll collects the fields beforehand for callers during whose work the array
 * may change.
 */
#include "pdf/forms/CalculationOrder.h"

#include "pdf/forms/FieldTree.h"

namespace QV::PDF {

/// Some files list the widget of a field in its place.
static std::int32_t FindField(const IArray* list, const IDictionary& field)
{
    // A missing list is treated like an empty one. The first match is returned, and GetFrom relies
    // on that to recognise repeats.
    for (std::uint32_t index = 0; list && index < list->GetCount(); ++index) {
        IDictionary* entry = list->GetDictionary(index);
        if (entry && &GetFieldOf(*entry) == &field) return std::int32_t(index);
    }
    return -1;
}

IDictionary& CCalculationOrder::GetDictionary(const IFormField& field) const
{
    return GetFieldOf(GetDictionaryOf(field, *form_));
}

/// Entries that lead to no field are passed over, and so is a field that stood further in front: files list some twice.
ISmartPtr<IFormField> CCalculationOrder::GetFrom(std::uint32_t index)
{
    const IArray* list = GetList();
    for (; list && index < list->GetCount(); ++index) {
        IDictionary* field = list->GetDictionary(index);
        // In a list A, B, A the last entry is found at 0 and not at 2, so it is skipped. Otherwise
        // GetNext would lead from B to A and back to B without end.
        if (!field || FindField(list, GetFieldOf(*field)) != std::int32_t(index)) continue;
        if (ISmartPtr<IFormField> object = CreateFormField(&GetFieldOf(*field))) return object;
    }
    return nullptr;
}

ISmartPtr<IFormField> CCalculationOrder::GetNext(const IFormField& field)
{
    // A field that is not listed ends the walk just as the last one does.
    const std::int32_t index = FindField(GetList(), GetDictionary(field));
    return index < 0 ? nullptr : GetFrom(std::uint32_t(index) + 1);
}

std::vector<ISmartPtr<IFormField>> CCalculationOrder::GetAll() const
{
    std::vector<ISmartPtr<IFormField>> fields;
    CVisitedSet<const IDictionary*> visited;
    const IArray* list = GetList();
    for (std::uint32_t index = 0; list && index < list->GetCount(); ++index) {
        IDictionary* entry = list->GetDictionary(index);
        IDictionary* field = entry ? &GetFieldOf(*entry) : nullptr;
        if (!field || !visited.Enter(field)) continue;
        if (ISmartPtr<IFormField> object = CreateFormField(field)) fields.push_back(std::move(object));
    }
    return fields;
}

// Arguments are checked before anything changes, so an error leaves the order as it was. A field
// already listed is moved.
void CCalculationOrder::Insert(IFormField& field, const IFormField* before)
{
    IDictionary& inserted = GetDictionary(field);
    const IDictionary* next = before ? &GetDictionary(*before) : nullptr;
    if (next == &inserted) ThrowError(Error::InvalidParam);
    if (next && FindField(GetList(), *next) < 0) ThrowError(Error::OutOfRange);
    CObjectStorage& storage = form_->GetFactory();
    if (!GetList()) form_->Set("CO", storage.MakeArray());
    const std::int32_t old = FindField(GetList(), inserted);
    if (old >= 0) GetList()->Remove(std::uint32_t(old));
    // Looked up after the removal, which may have shifted it. Moving A before C in A, B, C finds C
    // at 1 and gives B, A, C.
    const std::uint32_t position = next ? std::uint32_t(FindField(GetList(), *next)) : IArray::AtEnd;
    GetList()->Insert(storage.MakeReference(&inserted), position);
}

void CCalculationOrder::Remove(const IFormField& field)
{
    const std::int32_t index = FindField(GetList(), GetDictionary(field));
    if (index < 0) return;
    GetList()->Remove(std::uint32_t(index));
    if (!GetList()->GetCount()) form_->Remove("CO");
}

} // namespace QV::PDF
