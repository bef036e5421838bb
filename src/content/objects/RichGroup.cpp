#include "content/objects/RichGroup.h"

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
