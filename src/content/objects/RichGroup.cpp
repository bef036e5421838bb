#include "content/objects/RichGroup.h"

#include "content/paint/Path.h"
#include "pdf/core/Layers.h"

namespace QV::Content {

CRichGroup::CRichGroup(CRichCollection& owner) : CRichObject(owner), children_(owner.GetRootContent(), this)
{
    CRichContent& content = GetRootContent();
    if (!content.IsLoading() && content.GetOptions() & ContentOption::TagGroups)
        SetState({{}, {.mark = &CMarkInfo::Create(content, MarkTag::Group)}});
}

bool CRichGroup::IsShape() const
{
    const CMarkInfo* mark = GetLook().mark;
    return mark && mark->GetTagName() == MarkTag::Shape;
}

CMarkInfo* CRichGroup::SetMarkTag(std::u16string_view tag)
{
    if (IsShape()) ThrowError(Error::InvalidUse);
    return CBaseObject::SetMarkTag(tag);
}

/// An upright rectangle that has all of `area`.
static bool Covers(const CPath& path, const qv_rect& area)
{
    std::vector<qv_point> corners;
    bool has_lines_only = path.GetFigureCount() == 1;
    path.Walk([&](const CPath::FigureStart& figure) { corners.push_back(figure.point); },
              [&](const SSegment& segment) {
                  has_lines_only &= segment.kind == SegmentKind::Line;
                  corners.push_back(segment.GetEnd());
              });
    if (!corners.empty() && corners.size() > 4 && corners.back() == corners.front()) corners.pop_back();
    if (!has_lines_only || corners.size() != 4) return false;
    const qv_rect box = path.GetBounds();
    for (std::size_t index = 0; index < corners.size(); ++index) {
        const qv_point &corner = corners[index], &next = corners[(index + 1) % corners.size()];
        if ((corner.x == next.x) == (corner.y == next.y)) return false;
    }
    return box.ContainsRect(area);
}

/// What the inner settings don't say stays as the outer ones have it.
static const CRichExtState* Join(CRichContent& content, const CRichExtState* outer, const CRichExtState* inner)
{
    if (!outer || !inner) return outer ? outer : inner;
    CRichExtState::Entries entries = inner->GetEntries();
    entries.insert(outer->GetEntries().begin(), outer->GetEntries().end());
    return content.GetHeap().New<CRichExtState>(std::move(entries));
}

bool CRichGroup::HandDown(CBaseObject& child) const
{
    const State group = GetState();
    State state = child.GetState();
    const qv_matrix space = child.GetInnerMatrix() * state.matrix;
    state.matrix *= group.matrix;
    if (child.GetObjectType() != ObjectType::Point && space.IsInvertible()) {
        const CPath* clip = group.look.clip;
        if (clip && state.look.clip) {
            qv_rect shown = state.look.clip->GetBounds();
            shown.Transform(space);
            if (!Covers(*clip, shown)) return false;
            clip = nullptr;
        }
        const bool is_layer = group.look.mark && group.look.mark->GetOC();
        if ((group.look.mask && state.look.mask) || (is_layer && state.look.mark)) return false;
        // It would become a part of the child.
        const bool is_picture = child.GetObjectType() == ObjectType::Raster;
        if (is_picture && group.look.mask && group.look.mask->GetObjectType() == ObjectType::Raster) return false;
        CRichContent& content = GetRootContent();
        // Most children have the space of their group: they share what it had.
        const bool is_elsewhere = !space.IsIdentity();
        if (clip) state.look.clip = is_elsewhere ? &clip->CopyTo(content) : group.look.clip;
        if (clip && is_elsewhere) state.look.clip->Transform(space.GetInverse());
        if (group.look.mask) state.look.mask = group.look.mask;
        if (group.look.mask && is_elsewhere) {
            state.look.mask = &group.look.mask->Clone(child.GetOwner());
            state.look.mask->InitMatrix(group.look.mask->GetOwnMatrix() * space.GetInverse());
        }
        // Other tags are of the group as a whole.
        if (is_layer) state.look.mark = group.look.mark;
        state.look.state = Join(content, group.look.state, state.look.state);
        state.look.opacity *= group.look.opacity;
    }
    Edit(child, [&] { child.SetState(state); });
    return true;
}

CRichGroup& CRichGroup::CopyEmpty(CRichCollection& owner) const
{
    CRichGroup& copy = *GetRootContent().GetHeap().New<CRichGroup>(owner);
    State state = GetState();
    if (state.look.mark && !state.look.mark->GetOC()) state.look.mark = copy.GetLook().mark;
    copy.SetState(state);
    return copy;
}

void CRichGroup::SetRemoved(bool removed)
{
    CBaseObject::SetRemoved(removed);
    // Children of a group that was dissolved are still in its list, for undo, but belong to another one.
    for (CBaseObject* child : children_.GetList())
        if (&child->GetOwner() == &children_) child->SetRemoved(removed);
}

CBaseObject& CRichGroup::Clone(CRichCollection& owner)
{
    CRichGroup& copy = *owner.GetRootContent().GetHeap().New<CRichGroup>(owner);
    // The tag comes last: it locks the children of a shape.
    for (CBaseObject* child : children_.GetList()) copy.children_.Append(child->Clone(copy.children_));
    CopyTo(copy);
    if (CBaseShape* shape = GetShapeObject()) copy.OwnShape(*shape);
    return copy;
}

} // namespace QV::Content
