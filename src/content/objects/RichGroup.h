// Objects that move as one.
#pragma once

#include "content/objects/RichCollection.h"

namespace QV::Content {

class CBaseShape;

/// A group tagged as a shape is one: a few numbers in its tag's properties say what its parts look like.
class CRichGroup final : public CRichObject<IRichGroup> {
public:
    static constexpr ObjectType Type = ObjectType::Group;

    explicit CRichGroup(CRichCollection& owner);

    IRichCollection& GetChildren() override { return children_; }
    IShapeObject* GetShape() override;

    ObjectType GetObjectType() const override { return Type; }
    CRichCollection& GetChildList() { return children_; }
    const CRichCollection& GetChildList() const { return children_; }
    bool IsShape() const;
    /// Of a new group. False for an unknown kind: the group stays a plain one.
    bool MakeShape(std::uint32_t kind);
    /// Null for a plain group, and for a kind of shape that nobody knows.
    CBaseShape* GetShapeObject();

    // For dissolving a group: what it shows its children through goes on holding for each of them.

    /// False, and the child as it was, when that one has a clip, a mask or a layer of its own in the way.
    bool HandDown(CBaseObject& child) const;
    /// A group that shows other objects in the same way.
    CRichGroup& CopyEmpty(CRichCollection& owner) const;

    CMarkInfo* SetMarkTag(std::u16string_view tag) override;
    void SetRemoved(bool removed) override;
    qv_rect GetOwnBounds() override { return children_.GetBounds(); }
    CBaseObject& Clone(CRichCollection& owner) override;

private:
    friend class CRichCollection;

    /// The numbers and the outline of a copied shape become its own.
    void OwnShape(const CBaseShape& source);

    CRichCollection children_;
    CBaseShape* shape_ = nullptr;
};

} // namespace QV::Content
