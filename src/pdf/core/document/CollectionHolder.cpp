#include "pdf/core/document/CollectionHolder.h"

#include "pdf/core/DocProps.h"

namespace QV::PDF {

IDictionary* CCollectionHolder::GetParent(IDictionary& catalog) const
{
    return parent_key_.empty() ? &catalog : catalog.GetDictionary(parent_key_);
}

void CCollectionHolder::Bind(IDictionary& catalog)
{
    const IDictionary* parent = GetParent(catalog);
    if (IDictionary* found = parent ? parent->GetDictionary(key_) : nullptr) dictionary_ = found;
    if (dictionary_) return;
    dictionary_ = catalog.GetFactory().MakeDictionary();
    // Edits of it count from the start, though it has no place yet.
    dictionary_->SetParent(&catalog);
}

void CCollectionHolder::WriteBack(IDictionary& catalog)
{
    if (!collection_) return;
    IDictionary* parent = GetParent(catalog);
    const IDictionary* stored = parent ? parent->GetDictionary(key_) : nullptr;
    if (stored && stored != dictionary_) return;
    if (collection_->IsEmpty()) {
        if (stored) parent->Remove(key_);
    } else if (!stored) {
        if (!parent) parent = &EnsureDictionary(catalog, parent_key_, true);
        parent->Set(key_, catalog.GetFactory().MakeReference(dictionary_));
    }
}

} // namespace QV::PDF
