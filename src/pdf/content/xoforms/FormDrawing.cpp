#include "pdf/content/xoforms/FormDrawing.h"

#include "pdf/core/objects/StreamData.h"

namespace QV::PDF {

CFormDrawing::CFormDrawing(IDOMService& document, const qv_rect& box)
    : form_(CreateFormXObject(document, box)),
      graphics_(MakeRef<Content::CPDFGraphics>(form_->GetStream()))
{}

const ISmartPtr<IXOFormEx>& CFormDrawing::Finish()
{
    // Patterns must have some, and without any a form would look for names elsewhere.
    if (!GetStream().GetDictionary("Resources"))
        GetStream().Set("Resources", GetStream().GetFactory().MakeDictionary());
    WriteStreamData(GetStream().GetOwner(), graphics_->GetContentData(), &GetStream());
    return form_;
}

} // namespace QV::PDF
