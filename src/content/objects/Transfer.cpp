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

static ISmartPtr<CRichContent> CopyObjects(CRichContent& inner, CRichContent& target, const qv_rect& box)
{
    const auto copy = QueryInterface<CRichContent>(target.GetNeededProvider().CreateContent(
        std::max(box.width, 1.0), std::max(box.height, 1.0), target.GetOptions()));
    const qv_matrix place = qv_matrix::Translation(-box.x, -box.y) * GetTurnBetween(inner, *copy);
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
        const qv_rect box = inner.GetBox();
        if (!known) taken.content = CopyObjects(inner, target, box);
        taken.matrix = qv_matrix::Translation(-box.x, -box.y) * GetTurnBetween(inner, *taken.content);
    }
    if (!known) target.NoteCopy(&inner, taken.content.Get());
    return taken;
}

} // namespace QV::Content
