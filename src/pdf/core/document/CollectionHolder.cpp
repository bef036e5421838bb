/*
 * Ties one wrapped collection to its entry in the catalog. Bind takes the dictionary that the
 * catalog has, or makes one that waits without a place; Place enters it with the first content,
 * and WriteBack settles before a save whether the entry stays. Two flags carry the state between
 * these calls: waiting for a place, and taken out by a save.
 */
#include "pdf/core/document/CollectionHolder.h"

#include "pdf/core/DocProps.h"

namespace QV::PDF {

IDictionary* CCollectionHolder::GetParent(IDictionary& catalog) const
{
    return parent_key_.empty() ? &catalog : catalog.GetDictionary(parent_key_);
}

void CCollectionHolder::Return(IDictionary& catalog)
{
    {
        // The block ends the quiet edits before they are committed below.
        const CQuietEdits quiet(catalog.GetOwner());
        Enter(catalog);
    }
    catalog.GetOwner().CommitQuietEdits();
}

void CCollectionHolder::Bind(IDictionary& catalog)
{
    const IDictionary* parent = GetParent(catalog);
    // Undo has brought back what was in it.
    if (was_saved_out_ && !collection_->IsEmpty() && !(parent && parent->GetRaw(key_))) {
        Return(catalog);
        parent = GetParent(catalog);
    }
    if (IDictionary* found = parent ? parent->GetDictionary(key_) : nullptr) {
        dictionary_ = found;
        is_waiting_ = was_saved_out_ = false;
    }
    // It had a place and the entry is gone, though no save took it: somebody else removed it. The
    // old dictionary is given up for a new one that waits.
    const bool is_taken_out = !is_waiting_ && !(parent && parent->GetRaw(key_));
    if (dictionary_ && !is_taken_out) return;
    dictionary_ = catalog.GetFactory().MakeDictionary();
    is_waiting_ = true;
    was_saved_out_ = false;
    // Edits of it count from the start, though it has no place yet.
    dictionary_->SetParent(&catalog);
}

void CCollectionHolder::Enter(IDictionary& catalog)
{
    IDictionary& parent = parent_key_.empty() ? catalog : EnsureDictionary(catalog, parent_key_, true);
    parent.Set(key_, catalog.GetFactory().MakeReference(dictionary_));
    is_waiting_ = was_saved_out_ = false;
}

bool CCollectionHolder::Place(IDictionary& catalog, const IDictionary& dictionary)
{
    if (&dictionary != dictionary_) return false;
    const IDictionary* parent = GetParent(catalog);
    const IDictionary* stored = parent ? parent->GetDictionary(key_) : nullptr;
    // An entry that exists is not overwritten; if it is another dictionary, the answer is false.
    if (!stored) was_saved_out_ ? Return(catalog) : Enter(catalog);
    return !stored || stored == dictionary_;
}

void CCollectionHolder::WriteBack(IDictionary& catalog)
{
    if (!collection_) return;
    IDictionary* parent = GetParent(catalog);
    const IDictionary* stored = parent ? parent->GetDictionary(key_) : nullptr;
    // The entry now belongs to another dictionary, which is not this collection's to remove.
    if (stored && stored != dictionary_) return;
    if (collection_->IsEmpty()) {
        // One that came with the file like that stays: looking at it is no reason to change the catalog.
        const CContainer* holder = dictionary_->GetHolder();
        if (!stored || !holder || !holder->HasFlag(ObjectFlag::Modified)) return;
        parent->Remove(key_);
        is_waiting_ = was_saved_out_ = true;
    } else if (is_waiting_ && !stored) {
        Enter(catalog);
    }
}

} // namespace QV::PDF
