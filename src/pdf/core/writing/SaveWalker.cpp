#include "pdf/core/writing/SaveWalker.h"

#include "platform/Log.h"

namespace QV::PDF {

CSaveWalker::~CSaveWalker()
{
    if (is_committed_) return;
    for (const SaveObjectEntry& saved : objects_) {
        saved.entry.object->SetObjectNumber(saved.old_number);
        saved.entry.object->SetFlags(saved.old_flags);
    }
}

/// A new object is needed only where the trailer or another object that is written refers to it: what the program has
/// merely completed for showing stays out.
void CSaveWalker::Run(const std::vector<IObject*>& roots, const std::vector<IObject*>& changed)
{
    for (IObject* root : roots) OnObject(root);
    for (IObject* object : changed) Enter(object);
    WalkListed();
    for (IObject* object : changed) Note(object);
    if (objects_.empty()) {
        Log::WriteLine(3, "Nothing to save.");
        ThrowError(Error::InvalidUse);
    }
    Log::WriteLine(3, "Found ", objects_.size(), " indirect objects.");
}

void CSaveWalker::Enter(IObject* object)
{
    current_ = object;
    object->Walk(*this, walk_flags_);
    current_ = nullptr;
}

/// The list grows meanwhile, level by level.
void CSaveWalker::WalkListed()
{
    for (std::size_t cursor = 0; cursor < objects_.size(); ++cursor) Enter(objects_[cursor].entry.object);
}

bool CSaveWalker::OnObject(IObject* object)
{
    if (object == current_ || !object->IsIndirect()) return true;
    const bool is_listed = kind_ == SaveKind::Full || object->HasFlag(ObjectFlag::New);
    if (is_listed && !object->HasFlag(ObjectFlag::Visited)) Note(object);
    return false;
}

void CSaveWalker::Note(IObject* object)
{
    SaveObjectEntry saved;
    saved.entry.object = object;
    saved.old_number = object->GetObjectNumber();
    saved.old_flags = object->GetFlags();
    objects_.push_back(saved);
    object->AddFlags(ObjectFlag::Visited);
    if (kind_ == SaveKind::Full || object->HasFlag(ObjectFlag::New)) object->SetObjectNumber(next_number_++);
    objects_.back().number = object->GetObjectNumber();
}

SaveObjectEntry& CSaveWalker::Add(IObject* object)
{
    Note(object);
    return objects_.back();
}

void CSaveWalker::ClearMarks()
{
    constexpr std::uint16_t marks = ObjectFlag::Modified | ObjectFlag::New | ObjectFlag::Visited;
    for (const SaveObjectEntry& saved : objects_) saved.entry.object->RemoveFlags(marks);
}

} // namespace QV::PDF
