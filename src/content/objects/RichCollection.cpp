#include "content/objects/RichCollection.h"

#include "content/Transfer.h"
#include "content/objects/ContentWalk.h"
#include "content/objects/MarkPoint.h"
#include "content/objects/RichComposite.h"
#include "content/objects/RichGroup.h"
#include "content/objects/RichRaster.h"
#include "content/objects/RichText.h"
#include "content/objects/RichVector.h"
#include "pdf/content/xoforms/XOForm.h"

namespace QV::Content {

/// One object that came or went.
class CUndoCollection final : public CRCUndoOperation {
public:
    /// `from`: the list that a child left without being taken out of it, as its group was dissolved.
    CUndoCollection(CRichCollection& objects, std::uint32_t index, CBaseObject& object, bool is_inserted,
                    CRichCollection* from)
        : CRCUndoOperation(objects.GetRootContent()),
          objects_(objects),
          object_(object),
          from_(from),
          index_(index),
          is_inserted_(is_inserted)
    {}
    void Undo() override { is_inserted_ ? TakeOut() : PutIn(); }
    void Redo() override { is_inserted_ ? PutIn() : TakeOut(); }

private:
    void PutIn()
    {
        auto& list = objects_.objects_;
        list.insert(list.begin() + std::min<std::size_t>(index_, list.size()), &object_);
        object_.SetOwner(objects_);
        object_.SetRemoved(false);
        objects_.NotifyChanged();
    }
    void TakeOut()
    {
        auto& list = objects_.objects_;
        // It is mostly still where it was put, and lists are long.
        if (index_ < list.size() && list[index_] == &object_)
            list.erase(list.begin() + index_);
        else
            std::erase(list, &object_);
        if (from_)
            object_.SetOwner(*from_);
        else
            object_.SetRemoved(true);
        objects_.NotifyChanged();
    }

    CRichCollection& objects_;
    CBaseObject& object_;
    CRichCollection* from_;
    std::uint32_t index_;
    bool is_inserted_;
};

IRichGroup* CRichCollection::GetGroup() const
{
    return group_;
}

bool CRichCollection::IsLocked() const
{
    return group_ && group_->IsShape();
}

void CRichCollection::CheckUnlocked() const
{
    if (IsLocked()) ThrowError(Error::InvalidUse);
}

CBaseObject& CRichCollection::At(std::uint32_t index) const
{
    if (index >= objects_.size()) ThrowError(Error::OutOfRange);
    return *objects_[index];
}

std::int32_t CRichCollection::IndexOf(const IRichObject& object) const
{
    for (std::uint32_t index = 0; index < objects_.size(); ++index)
        if (&objects_[index]->GetInterface() == &object) return std::int32_t(index);
    return -1;
}

qv_matrix CRichCollection::GetContentMatrix() const
{
    qv_matrix matrix;
    for (const CRichGroup* group = group_; group; group = group->GetOwner().group_) matrix *= group->GetOwnMatrix();
    return matrix;
}

void CRichCollection::NotifyChanged()
{
    if (group_)
        group_->NotifyChanged();
    else
        content_.MarkModified();
}

/// An object of its kind, in no list yet.
static CBaseObject& MakeObject(CRichCollection& owner, ObjectType type)
{
    OS::CClusterHeap& heap = owner.GetRootContent().GetHeap();
    switch (type) {
    case ObjectType::Point: return *heap.New<CMarkPoint>(owner);
    case ObjectType::Group: return *heap.New<CRichGroup>(owner);
    case ObjectType::Vector: return *heap.New<CRichVector>(owner);
    case ObjectType::Raster: return *heap.New<CRichRaster>(owner);
    case ObjectType::Composite: return *heap.New<CRichComposite>(owner);
    case ObjectType::Text: return *heap.New<CRichText>(owner);
    }
    ThrowError(Error::InvalidParam);
}

void CRichCollection::InsertRecorded(std::uint32_t index, CBaseObject& object, CRichCollection* from)
{
    if (Viewer::IUndoStack* stack = content_.GetRecordingStack())
        stack->Push(MakeRef<CUndoCollection>(*this, index, object, true, from));
    objects_.insert(objects_.begin() + index, &object);
    object.SetOwner(*this);
    object.SetRemoved(false);
}

void CRichCollection::RemoveRecorded(std::uint32_t index)
{
    CBaseObject& object = At(index);
    if (Viewer::IUndoStack* stack = content_.GetRecordingStack())
        stack->Push(MakeRef<CUndoCollection>(*this, index, object, false, nullptr));
    objects_.erase(objects_.begin() + index);
    object.SetRemoved(true);
}

CBaseObject& CRichCollection::Append(ObjectType type)
{
    CBaseObject& object = MakeObject(*this, type);
    objects_.push_back(&object);
    return object;
}

void CRichCollection::Append(CBaseObject& object)
{
    object.SetOwner(*this);
    object.SetRemoved(false);
    objects_.push_back(&object);
}

CBaseObject& CRichCollection::Insert(std::uint32_t index, ObjectType type)
{
    if (index > objects_.size()) ThrowError(Error::OutOfRange);
    CBaseObject& object = MakeObject(*this, type);
    InsertRecorded(index, object);
    NotifyChanged();
    return object;
}

IRichObject& CRichCollection::CreateObject(std::uint32_t index, ObjectType type)
{
    CheckUnlocked();
    return Insert(index, type).GetInterface();
}

IRichGroup& CRichCollection::CreateShape(std::uint32_t index, std::uint32_t kind)
{
    CheckUnlocked();
    const auto step = BeginStep(content_);
    auto& group = static_cast<CRichGroup&>(Insert(index, ObjectType::Group));
    group.MakeShape(kind);
    return group;
}

void CRichCollection::CheckSource(const CRichContent& source) const
{
    if (&source == &content_) return;
    const IRichContentProvider* provider = source.GetProvider();
    if (!provider) ThrowError(Error::InvalidUse);
    // What stands in no document can be shown everywhere.
    if (provider->GetProviderKind() == ProviderKind::RichPage) return;
    if (provider->GetDocumentService() != content_.GetNeededProvider().GetDocumentService())
        ThrowError(Error::InvalidUse);
}

/// Whether something shows a content, by itself or by what it holds.
static bool LeadsTo(const SInnerContent& inner, CRichContent& wanted)
{
    IRichContentProvider& place = wanted.GetNeededProvider();
    if (inner.content && !place.GetDocumentService())
        for (const ISmartPtr<CRichContent>& shown : ListContents(*inner.content, Unopened::PassOver))
            if (shown == &wanted) return true;

    IRichContentProvider* provider = inner.content ? inner.content->GetProvider() : nullptr;
    const ISmartPtr<PDF::IXOFormEx> form =
        provider ? ISmartPtr<PDF::IXOFormEx>(provider->GetForm()) : PDF::CXOForm::FromObject(inner.source);
    // Nothing shows a page.
    if (!form || !place.GetForm()) return false;
    const auto* from = QueryInterface<IRichContentProvider>(form.Get());
    const auto* to = QueryInterface<IRichContentProvider>(place.GetForm());
    return from->GetDocumentService() == to->GetDocumentService() && !from->IsCompatible(*to);
}

void CRichCollection::CheckCopies(const std::vector<CBaseObject*>& copies) const
{
    CRichCollection list(content_, nullptr);
    list.objects_ = copies;
    InnerContents inner;
    VisitObjects(list, [&](CBaseObject& object) { object.AddInner(inner, false); });
    for (const SInnerContent& one : inner)
        if (LeadsTo(one, content_)) ThrowError(Error::InvalidUse);
}

IRichObject& CRichCollection::InsertCopy(std::uint32_t index, IRichObject& object)
{
    CheckUnlocked();
    if (index > objects_.size()) ThrowError(Error::OutOfRange);
    CBaseObject& source = *CBaseObject::FromInterface(&object);
    CheckSource(source.GetRootContent());
    const CCopyScope scope(content_, GetTurnBetween(source.GetRootContent(), content_));
    CBaseObject& copy = source.Clone(*this);
    copy.InitMatrix(copy.GetOwnMatrix() * content_.GetCopyTurn());
    CheckCopies({&copy});
    InsertRecorded(index, copy);
    NotifyChanged();
    return copy.GetInterface();
}

void CRichCollection::InsertCopies(std::uint32_t index, IRichCollection& objects)
{
    CheckUnlocked();
    if (index > objects_.size()) ThrowError(Error::OutOfRange);
    CRichCollection& source = FromInterface(objects);
    if (&source == this || source.objects_.empty()) ThrowError(Error::InvalidParam);
    CheckSource(source.content_);
    for (const CRichCollection* outer = this; outer->group_; outer = &outer->group_->GetOwner())
        if (&outer->group_->GetOwner() == &source) ThrowError(Error::InvalidUse);

    const CCopyScope scope(content_, GetTurnBetween(source.content_, content_));
    std::vector<CBaseObject*> copies;
    for (CBaseObject* object : source.objects_) {
        copies.push_back(&object->Clone(*this));
        copies.back()->InitMatrix(copies.back()->GetOwnMatrix() * content_.GetCopyTurn());
    }
    CheckCopies(copies);
    const auto step = BeginStep(content_);
    for (CBaseObject* copy : copies) InsertRecorded(index++, *copy);
    NotifyChanged();
}

void CRichCollection::Ungroup(std::uint32_t index)
{
    CheckUnlocked();
    CBaseObject& object = At(index);
    if (object.GetObjectType() != ObjectType::Group) ThrowError(Error::InvalidUse);
    auto& group = static_cast<CRichGroup&>(object);
    if (group.IsShape()) ThrowError(Error::InvalidUse);

    const auto step = BeginStep(content_);
    const CCopyScope scope(content_, {});
    const std::vector<CBaseObject*> children = group.GetChildList().objects_;
    std::uint32_t place = index;
    CRichGroup* around = nullptr;
    for (CBaseObject* child : children) {
        if (group.HandDown(*child)) {
            around = nullptr;
            InsertRecorded(place++, *child, &group.GetChildList());
            continue;
        }
        if (!around) {
            around = &group.CopyEmpty(*this);
            InsertRecorded(place++, *around);
        }
        around->children_.InsertRecorded(around->children_.GetCount(), *child, &group.GetChildList());
    }
    // The group keeps its list, so that undo finds the children there again.
    RemoveRecorded(place);
    NotifyChanged();
}

void CRichCollection::Move(std::uint32_t from, std::uint32_t to)
{
    CheckUnlocked();
    if (from >= objects_.size() || to >= objects_.size() || from == to) ThrowError(Error::OutOfRange);
    const auto step = BeginStep(content_);
    CBaseObject& object = At(from);
    RemoveRecorded(from);
    InsertRecorded(to, object);
    NotifyChanged();
}

void CRichCollection::Remove(std::uint32_t index)
{
    CheckUnlocked();
    RemoveRecorded(index);
    NotifyChanged();
}

void CRichCollection::RemoveAll()
{
    if (objects_.empty()) return;
    const auto step = BeginStep(content_);
    while (!objects_.empty()) RemoveRecorded(std::uint32_t(objects_.size()) - 1);
    NotifyChanged();
}

void CRichCollection::SplitIntoGroups(std::uint32_t size)
{
    std::vector<CBaseObject*> objects = std::move(objects_);
    objects_.clear();
    CRichGroup* group = nullptr;
    for (CBaseObject* object : objects) {
        if (!group || group->GetChildList().GetCount() >= size) group = &Append<CRichGroup>();
        group->GetChildList().Append(*object);
    }
}

qv_rect CRichCollection::GetBounds() const
{
    qv_rect bounds;
    bool is_first = true;
    for (CBaseObject* object : objects_) {
        const qv_rect& one = object->GetParentBounds();
        if (!one.width && !one.height) continue;
        if (std::exchange(is_first, false))
            bounds = one;
        else
            bounds.UnionInPlace(one);
    }
    return bounds;
}

} // namespace QV::Content
