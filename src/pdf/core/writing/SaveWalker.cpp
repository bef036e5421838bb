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

void CSaveWalker::Run(const std::vector<IObject*>& roots)
{
    for (IObject* root : roots) OnObject(root);
    WalkListed();
    if (kind_ == SaveKind::Update) SelectChanges(roots);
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
    if (!object->HasFlag(ObjectFlag::Visited) && (!takes_only_new_ || object->HasFlag(ObjectFlag::New))) Note(object);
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
    if (kind_ == SaveKind::Full || takes_only_new_) object->SetObjectNumber(next_number_++);
    objects_.back().number = object->GetObjectNumber();
}

/// The first round has met everything that is in memory. A new object is needed only where the trailer or another
/// object that is written refers to it: what the program has merely completed for showing stays out.
void CSaveWalker::SelectChanges(const std::vector<IObject*>& roots)
{
    std::vector<IObject*> changed;
    for (const SaveObjectEntry& saved : objects_) {
        IObject* object = saved.entry.object;
        object->SetFlags(saved.old_flags);
        if (object->HasFlag(ObjectFlag::Modified) && !object->HasFlag(ObjectFlag::New)) changed.push_back(object);
    }
    objects_.clear();
    std::sort(changed.begin(), changed.end(),
              [](const IObject* a, const IObject* b) { return a->GetObjectNumber() < b->GetObjectNumber(); });

    takes_only_new_ = true;
    for (IObject* root : roots) OnObject(root);
    for (IObject* object : changed) Enter(object);
    WalkListed();
    takes_only_new_ = false;
    for (IObject* object : changed) Note(object);
}

SaveObjectEntry& CSaveWalker::Add(IObject* object)
{
    Note(object);
    if (kind_ == SaveKind::Update) {
        objects_.back().number = next_number_;
        object->SetObjectNumber(next_number_++);
    }
    return objects_.back();
}

void CSaveWalker::ClearMarks()
{
    constexpr std::uint16_t marks = ObjectFlag::Modified | ObjectFlag::New | ObjectFlag::Visited;
    for (const SaveObjectEntry& saved : objects_) saved.entry.object->RemoveFlags(marks);
}

} // namespace QV::PDF
