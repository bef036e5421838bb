#include "content/convert/KeptContent.h"

#include "content/Drawings.h"
#include "pdf/content/colors/DeviceSpaces.h"
#include "pdf/core/objects/StreamData.h"

namespace QV::Content {

static ISmartPtr<PDF::IXOFormEx> StartForm(CRichContent& target)
{
    const ISmartPtr<PDF::IXOFormEx> form = PDF::CreateFormXObject(*target.GetDocument(), {});
    PDF::IDictionary* resources = form->GetStream().GetFactory().MakeDictionary();
    PDF::KeepDeviceSpaces(target.GetFallbackResources(), *resources);
    form->GetStream().Set("Resources", resources);
    return form;
}

CKeptContent::CKeptContent(CRichContent& target)
    : target_(target),
      form_(StartForm(target)),
      graphics_(MakeRef<PDF::Content::CPDFGraphics>(form_->GetStream())),
      paints_(*graphics_, target)
{}

CRichComposite& CKeptContent::Finish(const qv_rect& box)
{
    form_->SetBBox(box);
    PDF::WriteStreamData(*target_.GetDocument(), graphics_->GetContentData(), &form_->GetStream());
    CRichComposite& shown = *target_.GetHeap().New<CRichComposite>(target_.GetCollection());
    shown.SetPaint({.form = form_});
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

PDF::IDictionary& MakeMaskOfForm(PDF::IXOFormEx& form, const char* kind)
{
    PDF::IStreamObject& stream = form.GetStream();
    PDF::CObjectStorage& storage = stream.GetFactory();
    if (!stream.GetDictionary("Group")) {
        MakeFormGroup(stream);
        stream.GetDictionary("Group")->Set("CS", storage.MakeName("DeviceRGB"));
    }
    PDF::IDictionary* mask = storage.MakeDictionary();
    mask->Set("Type", storage.MakeName("Mask"));
    mask->Set("S", storage.MakeName(kind));
    mask->Set("G", storage.MakeReference(&stream));
    return *mask;
}

} // namespace QV::Content
