// An object with the composites through which it is reached.
#pragma once

#include "content/objects/RichComposite.h"
#include "platform/Kinds.h"

namespace QV::Content {

/// Holds the contents, and by that the objects.
class CRichTrunk final : public CRefCounter<IObjectTrunk> {
public:
    explicit CRichTrunk(CBaseObject& object);

    std::uint32_t GetKind() const override { return KindTrunk; }

    ISmartPtr<IRichContent> GetRootContent() override;
    IRichObject* GetObject() const override;
    qv_matrix GetMatrix() override;
    void Transform(const qv_matrix& matrix) override;
    IRichComposite* GetComposite(std::int32_t index) const override;
    void AppendTo(IObjectTrunk& inner) override;
    bool IsValid() const override { return !object_.IsRemoved(); }
    bool IsSameObject(const IObjectTrunk& other) const override;
    bool Contains(const IObjectTrunk& other) const override;
    bool Equals(const IObjectTrunk& other) const override;
    IRichObject* GetParent() const override;

    /// One more level: a composite that shows the outermost content so far. Code 0x4008 for any other.
    void AddLevel(CRichComposite& composite);
    /// As `Transform`, and gradients and patterns go with the object. So do the groups and composites that cut it and
    /// hold nothing else.
    void TransformWithPaint(const qv_matrix& matrix);
    /// What is seen of the object: its bounds within its clip and those of all that holds it. `turn` comes behind the
    /// object's matrix.
    qv_rect GetSeenBounds(const qv_matrix& turn = {});
    /// What the clips and composites that stay behind at `TransformWithPaint` leave of an area.
    qv_rect GetRoom(qv_rect area) const;

private:
    /// The object or something that holds it, with the level of its content.
    struct Link {
        CBaseObject* object;
        std::size_t level;
    };

    /// The object, then all that holds it, from the inside out.
    std::vector<Link> GetChain() const;
    /// Which of them `TransformWithPaint` moves.
    static std::size_t FindMoved(const std::vector<Link>& chain);
    /// Takes from an area what lies beyond the bounds of the link's clip, and beyond the box of a composite.
    void Clip(qv_rect& area, const Link& link, const qv_matrix& turn = {}) const;
    void CheckValid() const;
    /// Of what holds the object, down to the root content's view.
    qv_matrix GetOuterMatrix() const { return object_.GetOwner().GetContentMatrix() * GetContentView(0); }
    /// From the content at a level, of which the innermost is 0.
    qv_matrix GetContentView(std::size_t level) const;

    CBaseObject& object_;
    /// From the innermost on. The last content is the root.
    std::vector<CRichComposite*> composites_;
    std::vector<ISmartPtr<CRichContent>> contents_;
};

} // namespace QV::Content
