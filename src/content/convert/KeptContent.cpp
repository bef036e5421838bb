#include "content/convert/KeptContent.h"

#include "pdf/content/colors/DeviceSpaces.h"

namespace QV::Content {

CKeptContent::CKeptContent(CRichContent& target)
    : target_(target),
      form_(*target.GetDocument()),
      paints_(*form_, target)
{
    PDF::IDictionary* resources = form_.GetStream().GetFactory().MakeDictionary();
    PDF::KeepDeviceSpaces(target.GetFallbackResources(), *resources);
    form_.GetStream().Set("Resources", resources);
}

CRichComposite& CKeptContent::Finish(const qv_rect& box)
{
    form_.GetForm()->SetBBox(box);
    CRichComposite& shown = *target_.GetHeap().New<CRichComposite>(target_.GetCollection());
    shown.SetPaint({.form = form_.Finish()});
    return shown;
}

qv_rect GetContentBox(const CRichContent& content)
{
    IRichContentProvider& provider = content.GetNeededProvider();
    qv_rect box = provider.GetBounds();
    // Pages answer in the units of their view.
    if (!provider.GetForm()) box.Transform(provider.GetViewMatrix().GetInverse());
    box.Normalize();
    return box;
}

} // namespace QV::Content
