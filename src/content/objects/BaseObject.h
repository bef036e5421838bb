// What all objects of a content have and do alike.
#pragma once

#include "content/Editing.h"
#include "content/objects/ExtState.h"
#include "content/objects/MarkInfo.h"

namespace QV::Content {

class CPath;

/// An object as the library itself handles it. Its state can be taken and set back; `CRichObject` adds the interface
/// that hosts know it by.
class CBaseObject {
public:
    /// What few objects have.
    struct Look {
        CPath* clip = nullptr;
        CBaseObject* mask = nullptr;
        CMarkInfo* mark = nullptr;
        const CRichExtState* state = nullptr;
        double opacity = 1;

        bool operator==(const Look&) const = default;
    };
    struct State {
        qv_matrix matrix;
        Look look;
    };

    CBaseObject(const CBaseObject&) = delete;
    CBaseObject& operator=(const CBaseObject&) = delete;

    virtual ObjectType GetObjectType() const = 0;
    virtual IRichObject& GetInterface() = 0;
    static CBaseObject* FromInterface(IRichObject* object);
    static IRichObject* ToInterface(CBaseObject* object) { return object ? &object->GetInterface() : nullptr; }

    /// The list that the object is in, or was in before it was removed.
    CRichCollection& GetOwner() const { return *owner_; }
    void SetOwner(CRichCollection& owner) { owner_ = &owner; }
    CRichContent& GetRootContent() const;
    /// An edit that removes an object keeps it for undo.
    bool IsRemoved() const { return is_removed_; }
    /// With all that is inside.
    virtual void SetRemoved(bool removed) { is_removed_ = removed; }
    /// Belongs to a shape, which alone decides where its parts are.
    bool IsInShape() const;

    const qv_matrix& GetOwnMatrix() const { return matrix_; }
    void SetOwnMatrix(const qv_matrix& matrix);
    /// That of what holds the object, down to the page's view.
    qv_matrix GetParentMatrix() const;
    qv_matrix GetPageMatrix() const { return matrix_ * GetParentMatrix(); }
    /// To the space of the content, whose view may look at it from another side.
    qv_matrix GetContentMatrix() const;
    void TransformOnPage(const qv_matrix& matrix) { TransformBelow(GetParentMatrix(), matrix); }
    /// The same on a page that holds the object under `outer`.
    void TransformBelow(const qv_matrix& outer, const qv_matrix& matrix);

    const Look& GetLook() const { return look_ ? *look_ : PlainLook; }
    void SetClip(CPath* path);
    void SetObjectMask(CBaseObject* mask);
    /// What masks the object from outside: a picture under another one is a part of that instead.
    CBaseObject* GetOuterMask() const;
    /// Which side of it counts where it masks others, as files have it: "Alpha" or "Luminosity".
    virtual const char* GetMaskKind() const { return "Alpha"; }
    void SetObjectOpacity(double opacity);
    /// Null for none. States are never changed, since objects share them.
    void SetExtState(const CRichExtState* state);
    virtual CMarkInfo* SetMarkTag(std::u16string_view tag);
    void SetMark(CMarkInfo* mark);

    /// Gradients and patterns don't lie in the object's space but in that of the content; this way they go with it.
    virtual void MovePaint(const qv_matrix&) {}

    /// From the space in which clip and mask count to the object's own. Pictures fill a unit square there, upright
    /// whatever way the content's y axis points.
    virtual qv_matrix GetInnerMatrix() const { return {}; }
    /// Of what it paints, in its own space. Empty when that is nothing.
    virtual qv_rect GetOwnBounds() = 0;
    /// In the space of what holds it; kept until something changes.
    const qv_rect& GetParentBounds();
    /// For objects that are being made: records nothing, tells nobody.
    void InitMatrix(const qv_matrix& matrix) { matrix_ = matrix; }

    /// A copy that is in no list yet, but belongs to `owner`, and so to that one's content. Whoever copies holds a
    /// `CCopyScope`.
    virtual CBaseObject& Clone(CRichCollection& owner) = 0;

    /// Adds the contents that the object shows, by itself or as its paint; not those of its mask. With `open`, forms
    /// that nobody has looked into become contents first.
    virtual void AddInner(InnerContents&, bool /*open*/) {}

    State GetState() const { return {matrix_, GetLook()}; }
    void SetState(const State& state);
    /// What the object shows has changed.
    void NotifyChanged();

    ISmartPtr<IObjectTrunk> MakeTrunk();

    std::uint16_t GetPublicFlags() const { return flags_; }
    /// They are no part of the page, so that nothing counts as changed.
    void SetPublicFlags(std::uint16_t flags) { flags_ = flags; }

protected:
    explicit CBaseObject(CRichCollection& owner) : owner_(&owner) {}
    ~CBaseObject() = default;

    /// Matrix, look and flags.
    void CopyTo(CBaseObject& copy) const;

private:
    static const Look PlainLook;

    Look& MakeLook();

    CRichCollection* owner_;
    qv_matrix matrix_;
    Look* look_ = nullptr;
    qv_rect bounds_;
    /// The state of all outlines that the bounds were measured at; 0 for none.
    std::uint32_t bounds_stamp_ = 0;
    bool is_removed_ = false;
    std::uint16_t flags_ = 0;
};

/// Gives an object the interface of its kind.
template<class Interface>
class CRichObject : public Interface, public CBaseObject {
public:
    IRichObject& GetInterface() final { return *this; }

    ObjectType GetType() const final { return GetObjectType(); }
    IRichCollection* GetCollection() const final;
    IPath* GetClipPath() const final;
    void SetClipPath(IPath* path) final;
    double GetOpacity() const final { return GetLook().opacity; }
    void SetOpacity(double opacity) final { SetObjectOpacity(opacity); }
    IRichObject* GetMask() const final;
    void SetMask(IRichObject* mask) final;
    std::u16string GetBlendMode() const final;
    void SetBlendMode(std::u16string_view name) final;
    std::uint16_t GetFlags() const final { return GetPublicFlags(); }
    void SetFlags(std::uint16_t flags) final { SetPublicFlags(flags); }
    qv_matrix GetMatrix() const final { return GetOwnMatrix(); }
    void SetMatrix(const qv_matrix& matrix) final { SetOwnMatrix(matrix); }
    qv_matrix GetWorldMatrix() const final { return GetPageMatrix(); }
    void Transform(const qv_matrix& matrix) final { TransformOnPage(matrix); }
    qv_rect GetBounds(const qv_matrix& matrix) final;
    ISmartPtr<IObjectTrunk> CreateTrunk() final { return MakeTrunk(); }
    PDF::IMarkInfo* GetMarkInfo() const final { return GetLook().mark; }
    PDF::IMarkInfo* SetMarkInfo(std::u16string_view tag) final { return SetMarkTag(tag); }

protected:
    using CBaseObject::CBaseObject;
    ~CRichObject() = default;
};

} // namespace QV::Content
