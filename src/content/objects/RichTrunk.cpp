#include "content/objects/RichTrunk.h"

#include "content/objects/ContentWalk.h"
#include "content/objects/RichGroup.h"
#include "content/paint/Path.h"

namespace QV::Content {

CRichTrunk::CRichTrunk(CBaseObject& object)
    : object_(object),
      contents_{ISmartPtr<CRichContent>(&object.GetRootContent())}
{}

ISmartPtr<IObjectTrunk> CBaseObject::MakeTrunk()
{
    return MakeRef<CRichTrunk>(*this);
}

void CRichTrunk::CheckValid() const
{
    if (!IsValid()) ThrowError(Error::InvalidUse);
}

void CRichTrunk::AddLevel(CRichComposite& composite)
{
    CheckValid();
    if (composite.GetLoadedContent() != contents_.back().Get()) ThrowError(Error::InvalidUse);
    contents_.emplace_back(&composite.GetRootContent());
    composites_.push_back(&composite);
}

ISmartPtr<IRichContent> CRichTrunk::GetRootContent()
{
    CheckValid();
    return contents_.back();
}

IRichObject* CRichTrunk::GetObject() const
{
    return IsValid() ? &object_.GetInterface() : nullptr;
}

qv_matrix CRichTrunk::GetContentView(std::size_t level) const
{
    qv_matrix matrix;
    for (; level < composites_.size(); ++level)
        matrix *= contents_[level]->GetBaseMatrix() * composites_[level]->GetContentMatrix();
    return matrix * contents_.back()->GetViewMatrix();
}

qv_matrix CRichTrunk::GetMatrix()
{
    CheckValid();
    return object_.GetOwnMatrix() * GetOuterMatrix();
}

void CRichTrunk::Transform(const qv_matrix& matrix)
{
    CheckValid();
    object_.TransformBelow(GetOuterMatrix(), matrix);
}

std::vector<CRichTrunk::Link> CRichTrunk::GetChain() const
{
    CheckValid();
    std::vector<Link> chain;
    for (std::size_t level = 0; level < contents_.size(); ++level)
        for (CBaseObject* link = level ? composites_[level - 1] : &object_; link; link = link->GetOwner().GetHolder())
            chain.push_back({link, level});
    return chain;
}

std::size_t CRichTrunk::FindMoved(const std::vector<Link>& chain)
{
    std::size_t moved = 0;
    for (std::size_t index = 1; index < chain.size(); ++index) {
        const CBaseObject &inner = *chain[index - 1].object, &holder = *chain[index].object;
        if (inner.GetOwner().GetCount() > 1 || inner.IsInShape()) break;
        const bool has_box = holder.GetObjectType() == ObjectType::Composite;
        if (has_box || holder.GetLook().clip || holder.GetLook().mask) moved = index;
    }
    return moved;
}

void CRichTrunk::TransformWithPaint(const qv_matrix& matrix)
{
    const std::vector<Link> chain = GetChain();
    const auto [moved, level] = chain[FindMoved(chain)];
    const ISmartPtr<Viewer::IUndoTransaction> step = BeginStep(moved->GetRootContent());
    const qv_matrix view = GetContentView(level);
    if (view.IsInvertible()) {
        const qv_matrix movement = view * matrix * view.GetInverse();
        VisitObject(*moved, [&](CBaseObject& object) { object.MovePaint(movement); });
    }
    moved->TransformBelow(moved->GetOwner().GetContentMatrix() * view, matrix);
}

void CRichTrunk::Clip(qv_rect& area, const Link& link, const qv_matrix& turn) const
{
    CBaseObject& object = *link.object;
    const qv_matrix matrix = object.GetContentMatrix() * GetContentView(link.level) * turn;
    if (object.GetObjectType() == ObjectType::Composite) area.Intersect(object.GetInterface().GetBounds(matrix));
    const CPath* clip = object.GetLook().clip;
    if (!clip) return;
    qv_rect bounds = clip->GetBounds();
    bounds.Transform(object.GetInnerMatrix() * matrix);
    area.Intersect(bounds);
}

qv_rect CRichTrunk::GetSeenBounds(const qv_matrix& turn)
{
    CheckValid();
    const qv_rect bounds = object_.GetInterface().GetBounds(GetMatrix() * turn);
    qv_rect seen = bounds;
    for (const Link& link : GetChain()) Clip(seen, link, turn);
    // Even what is cut away has a place.
    return seen.IsEmpty() ? bounds : seen;
}

qv_rect CRichTrunk::GetRoom(qv_rect area) const
{
    const std::vector<Link> chain = GetChain();
    for (std::size_t index = FindMoved(chain) + 1; index < chain.size(); ++index) Clip(area, chain[index]);
    return area;
}

IRichComposite* CRichTrunk::GetComposite(std::int32_t index) const
{
    CheckValid();
    const auto count = std::int32_t(composites_.size());
    const std::int32_t place = index < 0 ? -1 - index : count - 1 - index;
    return place >= 0 && place < count ? composites_[place] : nullptr;
}

void CRichTrunk::AppendTo(IObjectTrunk& inner)
{
    CheckValid();
    if (object_.GetObjectType() != ObjectType::Composite) ThrowError(Error::InvalidUse);
    auto& extended = static_cast<CRichTrunk&>(inner);
    extended.AddLevel(static_cast<CRichComposite&>(object_));
    for (CRichComposite* composite : composites_) extended.AddLevel(*composite);
}

bool CRichTrunk::IsSameObject(const IObjectTrunk& other) const
{
    CheckValid();
    return &static_cast<const CRichTrunk&>(other).object_ == &object_;
}

bool CRichTrunk::Contains(const IObjectTrunk& other) const
{
    CheckValid();
    const auto& inner = static_cast<const CRichTrunk&>(other);
    if (!inner.IsValid() || &inner.object_ == &object_) return false;
    const auto is_around = [this](const CBaseObject& object) {
        for (const CRichGroup* group = object.GetOwner().GetHolder(); group; group = group->GetOwner().GetHolder())
            if (group == &object_) return true;
        return false;
    };
    return is_around(inner.object_) ||
           std::any_of(inner.composites_.begin(), inner.composites_.end(),
                       [&](const CRichComposite* composite) { return composite == &object_ || is_around(*composite); });
}

bool CRichTrunk::Equals(const IObjectTrunk& other) const
{
    const auto& trunk = static_cast<const CRichTrunk&>(other);
    return &trunk.object_ == &object_ && trunk.composites_ == composites_;
}

IRichObject* CRichTrunk::GetParent() const
{
    if (!IsValid()) return nullptr;
    if (CRichGroup* group = object_.GetOwner().GetHolder()) return group;
    return composites_.empty() ? nullptr : composites_.front();
}

} // namespace QV::Content
