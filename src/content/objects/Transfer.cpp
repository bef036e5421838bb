#include "content/Transfer.h"

#include "content/objects/RichCollection.h"
#include "pdf/content/xoforms/XOForm.h"

namespace QV::Content {

ISmartPtr<IRefObject> TakeImage(const ISmartPtr<IRefObject>& image, const CRichContent& target)
{
    const auto* wrapper = QueryInterface<PDF::IDocObject>(image.Get());
    if (!wrapper) return image;
    return PDF::GetXObject(target.TakeObject(&wrapper->GetObject()));
}

qv_matrix GetTurnBetween(const CRichContent& from, const CRichContent& to)
{
    if (from.IsYUp() == to.IsYUp()) return {};
    return from.GetViewMatrix() * to.GetViewMatrix().GetInverse();
}

/// The corner of the copy's box is its origin.
static qv_matrix GetPlaceInCopy(CRichContent& inner, const CRichContent& copy)
{
    const qv_rect box = inner.GetBox();
    return qv_matrix::Translation(-box.x, -box.y) * GetTurnBetween(inner, copy);
}

static ISmartPtr<CRichContent> CopyObjects(CRichContent& inner, CRichContent& target)
{
    const qv_size size = inner.GetBox().GetSize();
    const auto copy = QueryInterface<CRichContent>(target.GetNeededProvider().CreateContent(
        std::max(size.width, 1.0), std::max(size.height, 1.0), target.GetOptions()));
    const qv_matrix place = GetPlaceInCopy(inner, *copy);
    const CCopyScope scope(*copy, place);
    CRichCollection& objects = copy->GetCollection();
    for (CBaseObject* object : inner.GetCollection().GetList()) {
        CBaseObject& taken = object->Clone(objects);
        taken.InitMatrix(taken.GetOwnMatrix() * place);
        objects.Append(taken);
    }
    copy->MarkModified();
    return copy;
}

STakenContent TakeContent(CRichContent& inner, CRichContent& target)
{
    IRichContentProvider& provider = inner.GetNeededProvider();
    if (target.GetObjectsDocument() == provider.GetObjectsDocument()) return {ISmartPtr<CRichContent>(&inner)};
    const CRichContent* known = target.FindCopy(&inner);
    STakenContent taken{ISmartPtr<CRichContent>(const_cast<CRichContent*>(known))};
    if (PDF::IXOFormEx* form = provider.GetForm()) {
        if (!known) {
            QueryInterface<PDF::IDocObject>(form)->Flush();
            taken.content =
                QueryInterface<CRichContent>(target.GetNeededProvider().GetHolderItem(*form, target.GetOptions()));
        }
    } else {
        if (!known) taken.content = CopyObjects(inner, target);
        taken.matrix = GetPlaceInCopy(inner, *taken.content);
    }
    if (!known) target.NoteCopy(&inner, taken.content.Get());
    return taken;
}

} // namespace QV::Content
