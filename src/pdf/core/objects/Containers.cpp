/*
 * Carries out the edits of arrays, dictionaries and streams, and keeps dictionary entries sorted
 * by key. An edit checks its arguments, calls `BeginEdit`, hands the old and new value to the
 * recorder if there is one, changes the storage, lets `Adopt` tell a new value where it stands,
 * and ends with `EndEdit`, which stamps and marks the holder. A container without a holder takes
 * the same path, but is neither recorded nor marked. While the owner edits quietly, changed
 * containers are collected in a list instead, until `CommitQuietEdits` marks them as modified.
 */
#include "pdf/core/objects/Containers.h"

#include "pdf/core/DOMService.h"
#include "pdf/core/objects/Deputies.h"

namespace QV::PDF {

CObjectStorage& CContainer::GetFactory() const
{
    return owner_->GetObjectStorage();
}

void CContainer::SetParent(CContainer* parent)
{
    // An indirect object keeps its own `parent_` and passes itself down as the holder. The walk
    // stops at indirect values, since what lies below them belongs to them.
    if (!IsIndirect()) parent_ = parent;
    CContainer* holder = GetHolder();
    const auto pass_on = [&](IObject* value) {
        if (value->IsContainer() && !value->IsIndirect()) static_cast<CContainer*>(value)->SetParent(holder);
    };
    if (GetType() == ObjectType::Array) {
        for (IObject* value : static_cast<IArray*>(this)->GetElements()) pass_on(value);
    } else {
        // Streams come here too: they are dictionaries with data.
        for (const auto& entry : static_cast<IDictionary*>(this)->GetEntries()) pass_on(entry.value);
    }
}

void CContainer::LeaveParent()
{
    if (CContainer* old_holder = std::exchange(parent_, nullptr)) {
        old_holder->MarkAsModified();
        // An edit here has to bring the old place along.
        if (owner_->IsEditingQuietly()) owner_->NoteQuietEdit(*this);
    }
    // This container is indirect by now, so the null doesn't reach its own `parent_`, which is why
    // that was emptied above. The call makes it the holder of all direct containers below.
    SetParent(nullptr);
}

void CContainer::MarkAsModified()
{
    if (owner_->IsEditingQuietly())
        owner_->NoteQuietEdit(*this);
    else
        AddFlags(ObjectFlag::Modified);
}

// Hosts that hear of the first edit may change this very container: places in it are checked afterwards.
IUndoPDFTransaction* CContainer::BeginEdit()
{
    CContainer* holder = GetHolder();
    if (!holder || owner_->IsEditingQuietly()) return nullptr;
    // The flag has two meanings: an uncommitted quiet edit, or a copy known to `CDeputies`. A copy
    // is put in its place first; for anything else the quiet edits are committed, so that they
    // don't mix with this one.
    const bool waits = HasFlag(ObjectFlag::QuietlyChanged) || holder->HasFlag(ObjectFlag::QuietlyChanged);
    if (waits && !owner_->GetCache<CDeputies>().TakePlace(*holder)) owner_->CommitQuietEdits();
    return owner_->GetUndoRecorder(true);
}

void CContainer::EndEdit(bool changes_tree)
{
    CContainer* holder = GetHolder();
    if (!holder) return;
    if (changes_tree) GetFactory().NoteTreeChange();
    // The stamp goes to the holder, because `GetLastChange` of every direct container inside reads
    // it there.
    holder->change_stamp_ = GetFactory().GetLifeMark().RaiseChangeNumber();
    if (holder->is_watched_) GetFactory().NoteWatchedChange();
    MarkAsModified();
    holder->MarkAsModified();
}

void CContainer::Adopt(IObject* value)
{
    // Without a holder nothing is passed on yet: once this container is stored somewhere,
    // `SetParent` reaches the value through it.
    if (value->IsContainer() && !value->IsIndirect() && GetHolder())
        static_cast<CContainer*>(value)->SetParent(GetHolder());
}

IObject* IArray::GetRaw(std::uint32_t index) const
{
    Check(index);
    return elements_[index];
}

void IArray::Set(std::uint32_t index, IObject* value)
{
    Check(index);
    if (!value) ThrowError(Error::InvalidParam);
    IUndoPDFTransaction* recorder = BeginEdit();
    Check(index);
    // The old value is read only after `BeginEdit`, as a host may have replaced it meanwhile.
    if (recorder) recorder->RecordArrayChange(*this, index, elements_[index], value);
    elements_[index] = value;
    Adopt(value);
    EndEdit(true);
}

void IArray::Insert(IObject* value, std::uint32_t index)
{
    if (index != AtEnd && index > elements_.size()) ThrowError(Error::OutOfRange);
    if (!value) ThrowError(Error::InvalidParam);
    IUndoPDFTransaction* recorder = BeginEdit();
    // Turns `AtEnd` into the real end, and pulls back an index that a host's change has left
    // beyond it: with 3 elements `AtEnd` becomes 3, with 1 left an index of 3 becomes 1.
    index = std::min(index, elements_.size());
    if (recorder) recorder->RecordArrayChange(*this, index, nullptr, value);
    elements_.Insert(GetFactory().GetHeap(), index, value);
    Adopt(value);
    EndEdit(true);
}

void IArray::Remove(std::uint32_t index)
{
    Check(index);
    IUndoPDFTransaction* recorder = BeginEdit();
    Check(index);
    if (recorder) recorder->RecordArrayChange(*this, index, elements_[index], nullptr);
    elements_.Remove(index);
    EndEdit(true);
}

void IArray::Add(IObject* value)
{
    Insert(value, AtEnd);
}

void IArray::Clear()
{
    if (elements_.empty()) return;
    // From the last to the first, so that undoing puts them back from the first on.
    if (auto* recorder = BeginEdit())
        for (std::uint32_t index = elements_.size(); index-- > 0;)
            recorder->RecordArrayChange(*this, index, elements_[index], nullptr);
    elements_.Clear();
    EndEdit(true);
}

// Compares addresses, not contents: an equal number kept as another object isn't found. Of several
// places the first counts.
std::int32_t FindIn(const IArray* array, const IObject& object)
{
    for (std::uint32_t index = 0; array && index < array->GetCount(); ++index)
        if (array->Get(index) == &object) return std::int32_t(index);
    return -1;
}

/// The first letter, which most keys differ in; less than any for an empty key.
static int GetInitial(std::string_view key)
{
    // Unsigned, as `string_view` compares its bytes too. A signed 0xFF would be -1 and look like
    // an empty key.
    return key.empty() ? -1 : std::uint8_t(key.front());
}

// The same order as `key < other`. Searching, sorting and inserting must all use it, or `Find`
// misses entries.
static bool IsBefore(std::string_view key, std::string_view other)
{
    const int initial = GetInitial(key), other_initial = GetInitial(other);
    return initial != other_initial ? initial < other_initial : key < other;
}

// Where the key stands or would have to be inserted, so callers must still compare it: among
// "Kids" and "Parent", "Names" leads to "Parent".
const IDictEntries::Entry* IDictEntries::Find(std::string_view key) const
{
    return std::lower_bound(entries_.begin(), entries_.end(), key,
                            [](const Entry& entry, std::string_view wanted) { return IsBefore(entry.key, wanted); });
}

IObject* IDictEntries::GetRaw(std::string_view key) const
{
    // Few keys have the same length and begin alike, so most of a small dictionary needs no look at its other letters.
    constexpr std::uint32_t small = 12;
    if (entries_.size() <= small) {
        const int initial = GetInitial(key);
        for (const Entry& entry : entries_)
            if (entry.key.size() == key.size() && GetInitial(entry.key) == initial && entry.key == key)
                return entry.value;
        return nullptr;
    }
    const Entry* found = Find(key);
    return found != entries_.end() && found->key == key ? found->value : nullptr;
}

void IDictEntries::Set(CObjectStorage& storage, std::string_view key, IObject* value)
{
    if (!value) ThrowError(Error::InvalidParam);
    const std::uint32_t index = std::uint32_t(Find(key) - entries_.begin());
    // An existing entry keeps its stored key; only a new one needs a copy that outlives the
    // caller's.
    if (index < entries_.size() && entries_[index].key == key)
        entries_[index].value = value;
    else
        entries_.Insert(storage.GetHeap(), index, {storage.KeepName(key), value});
}

void IDictEntries::Assign(OS::CClusterHeap& heap, std::span<const Entry> entries)
{
    entries_.Clear();
    // Room for more would never be used in most files.
    entries_.Reserve(heap, std::uint32_t(entries.size()));
    constexpr std::size_t few = 16;
    if (entries.size() > few) {
        for (const Entry& entry : entries) entries_.Add(heap, entry);
        return Sort();
    }
    for (const Entry& entry : entries) {
        // Searches backwards and stops behind an equal key, so a duplicate is always the entry
        // just before `index`. After "Type" and "Kids" the order is "Kids", "Type"; a second
        // "Type" stops at 2 and replaces the value at 1.
        std::uint32_t index = entries_.size();
        while (index > 0 && IsBefore(entry.key, entries_[index - 1].key)) --index;
        if (index > 0 && entries_[index - 1].key == entry.key)
            entries_[index - 1].value = entry.value;
        else
            entries_.Insert(heap, index, entry);
    }
}

void IDictEntries::Sort()
{
    // Has to be stable: equal keys stay in the order they came in, so the last of a run is the one
    // to keep. A=1, A=2, B=3 becomes A=2, B=3.
    std::stable_sort(entries_.begin(), entries_.end(),
                     [](const Entry& a, const Entry& b) { return IsBefore(a.key, b.key); });
    std::uint32_t kept = 0;
    for (std::uint32_t index = 0; index < entries_.size(); ++index) {
        const bool is_replaced = index + 1 < entries_.size() && entries_[index].key == entries_[index + 1].key;
        if (!is_replaced) entries_[kept++] = entries_[index];
    }
    entries_.Truncate(kept);
}

bool IDictEntries::Remove(std::string_view key)
{
    const Entry* found = Find(key);
    if (found == entries_.end() || found->key != key) return false;
    entries_.Remove(std::uint32_t(found - entries_.begin()));
    return true;
}

double IDictionary::GetNumber(std::string_view key, double otherwise) const
{
    const INumeric* number = GetNumeric(key);
    return number ? number->GetValue() : otherwise;
}

// A missing key, a value of another kind and an empty name all give an empty view.
std::string_view IDictionary::GetNameValue(std::string_view key) const
{
    const IName* name = GetName(key);
    return name ? name->GetName() : std::string_view();
}

std::string_view IDictionary::GetKey(std::uint32_t index) const
{
    if (index >= entries_.GetCount()) ThrowError(Error::InvalidParam);
    return entries_[index].key;
}

/// What trees of fields consist of, and how their nodes are called.
static bool IsTreeKey(std::string_view key)
{
    return key == "T" || key == "FT" || key == "Kids" || key == "Parent" || key == "Fields" || key == "AcroForm";
}

void IDictionary::Set(std::string_view key, IObject* value)
{
    if (!value) ThrowError(Error::InvalidParam);
    if (auto* recorder = BeginEdit()) recorder->RecordDictChange(*this, key, entries_.GetRaw(key), value);
    entries_.Set(GetFactory(), key, value);
    Adopt(value);
    EndEdit(IsTreeKey(key));
}

bool IDictionary::Remove(std::string_view key)
{
    IObject* old = entries_.GetRaw(key);
    if (!old) return false;
    if (auto* recorder = BeginEdit()) recorder->RecordDictChange(*this, key, old, nullptr);
    entries_.Remove(key);
    EndEdit(IsTreeKey(key));
    return true;
}

void IDictionary::Clear()
{
    if (entries_.GetCount() == 0) return;
    if (auto* recorder = BeginEdit())
        for (const auto& entry : entries_) recorder->RecordDictChange(*this, entry.key, entry.value, nullptr);
    entries_.Clear();
    // Any of the entries may have been part of a tree, so no key is looked at.
    EndEdit(true);
}

void IDictionary::CopyMissingEntries(IDictionary& target, IIndirectCloner& cloner)
{
    for (const auto& entry : entries_) {
        if (target.GetRaw(entry.key)) continue;
        if (IObject* copy = cloner.CloneEntry(*this, entry.key, entry.value))
            target.entries_.Set(target.GetFactory(), entry.key, copy);
    }
}

void IDictionary::SetDocObject(IRefObject* wrapper)
{
    if (wrapper == wrapper_) return;
    // Listed once, even if wrappers come and go.
    if (wrapper && !is_listed_) {
        GetFactory().wrapped_.push_back(this);
        is_listed_ = true;
    }
    // The slot is changed before the release: if that destroys the old wrapper, its
    // `ForgetDocObject` finds another pointer here and leaves it alone.
    if (IRefObject* old = std::exchange(wrapper_, wrapper)) old->Release();
}

void IStreamObject::SetRawData(const StreamPtr& data)
{
    if (auto* recorder = BeginEdit()) recorder->RecordStreamChange(*this, data_, data);
    // The new bytes are plain, and with the flag they would be taken for enciphered ones. It falls
    // only after recording, while the recorder can still see it with the old data.
    RemoveFlags(ObjectFlag::Enciphered);
    data_ = data;
    EndEdit(false);
}

StreamPtr IStreamObject::GetDecodedData(bool copy)
{
    return GetOwner().DecodeStream(*this, copy);
}

StreamPtr IStreamObject::GetRawData()
{
    return GetOwner().GetStreamData(*this);
}

void IDOMService::NoteQuietEdit(CContainer& changed)
{
    // The flag keeps a container from being listed twice. Copies that got it from `CDeputies::Add`
    // stay out of the list.
    if (changed.HasFlag(ObjectFlag::QuietlyChanged)) return;
    changed.AddFlags(ObjectFlag::QuietlyChanged);
    quietly_changed_.push_back(&changed);
}

void IDOMService::CommitQuietEdits()
{
    for (CContainer* changed : std::exchange(quietly_changed_, {})) {
        changed->RemoveFlags(ObjectFlag::QuietlyChanged);
        changed->AddFlags(ObjectFlag::Modified);
        // The holder is looked up only now, since the container may have moved since its edit.
        if (CContainer* holder = changed->GetHolder()) holder->AddFlags(ObjectFlag::Modified);
    }
}

ISmartPtr<IUndoPDFOperation> BeginUndoOperation(IObject* object)
{
    // Null also means that there is no recorder, so callers have to expect it for containers too.
    if (!object || !object->IsContainer()) return nullptr;
    IUndoPDFTransaction* recorder = static_cast<CContainer*>(object)->GetOwner().GetUndoRecorder(false);
    return recorder ? recorder->BeginOperation() : nullptr;
}

} // namespace QV::PDF
