// The list of objects of a content or a group, in the order in which they are painted.
#pragma once

#include "content/objects/BaseObject.h"

namespace QV::Content {

class CRichGroup;

/// Every object is in one list at most. What is taken out of it stays in the content's arena, marked as removed, so
/// that undo can put it back. The operations for hosts refuse what belongs to a shape (code 0x4008), as the shape alone
/// changes its parts; those for the library don't.
class CRichCollection final : public IRichCollection {
public:
    /// `group` is null for the list of the content itself.
    CRichCollection(CRichContent& content, CRichGroup* group) : content_(content), group_(group) {}
    static CRichCollection& FromInterface(IRichCollection& objects) { return static_cast<CRichCollection&>(objects); }

    // IRichCollection

    IRichContent& GetContent() const override { return content_; }
    IRichGroup* GetGroup() const override;
    std::uint32_t GetCount() const override { return std::uint32_t(objects_.size()); }
    IRichObject& GetItem(std::uint32_t index) const override { return At(index).GetInterface(); }
    std::int32_t IndexOf(const IRichObject& object) const override;
    IRichObject& CreateObject(std::uint32_t index, ObjectType type) override;
    IRichObject& InsertCopy(std::uint32_t index, IRichObject& object) override;
    IRichGroup& CreateShape(std::uint32_t index, std::uint32_t kind) override;
    void InsertCopies(std::uint32_t index, IRichCollection& objects) override;
    void Ungroup(std::uint32_t index) override;
    void Move(std::uint32_t from, std::uint32_t to) override;
    void Remove(std::uint32_t index) override;

    // For the library

    CRichContent& GetRootContent() const { return content_; }
    CRichGroup* GetHolder() const { return group_; }
    CBaseObject& At(std::uint32_t index) const;
    const std::vector<CBaseObject*>& GetList() const { return objects_; }
    /// They belong to a shape.
    bool IsLocked() const;
    /// From here to the space of the content, and on to its view.
    qv_matrix GetContentMatrix() const;
    qv_matrix GetWorldMatrix() const { return GetContentMatrix() * content_.GetViewMatrix(); }

    /// A new object at the end, while a content is being made. Nothing is recorded, nobody is told.
    CBaseObject& Append(ObjectType type);
    template<class Object>
    Object& Append()
    {
        return static_cast<Object&>(Append(Object::Type));
    }
    void Append(CBaseObject& object);
    CBaseObject& Insert(std::uint32_t index, ObjectType type);
    /// One step for undo.
    void RemoveAll();
    /// Groups of at most so many objects take the place of the objects. While loading only.
    void SplitIntoGroups(std::uint32_t size);

    /// Of all objects, in the space of the list.
    qv_rect GetBounds() const;
    void NotifyChanged();

private:
    friend class CUndoCollection;

    void CheckUnlocked() const;
    void CheckSource(const CRichContent& source) const;
    /// Shown in what it shows itself, a copy would have no end: code 0x4008.
    void CheckCopies(const std::vector<CBaseObject*>& copies) const;
    void InsertRecorded(std::uint32_t index, CBaseObject& object, CRichCollection* from = nullptr);
    void RemoveRecorded(std::uint32_t index);

    CRichContent& content_;
    CRichGroup* group_;
    std::vector<CBaseObject*> objects_;
};

} // namespace QV::Content
