// Pages and forms that need no fonts any more.
#include "pdf/content/Page.h"
#include "pdf/content/text/VectorizerContext.h"
#include "pdf/content/xoforms/XOForm.h"

namespace QV::PDF {

using namespace Content;

// The page's own content is done first, then what its resources draw if `nested`, then the
// annotations' appearances if `annotations`. One context serves all three, so a form that both the
// page and an annotation show is converted once.
void CPage::VectorizeText(std::uint32_t selection, IFont* font, bool nested, bool annotations)
{
    const ISmartPtr<CContentStream> content = GetContentStream();
    if (!content->IsValid()) ThrowError(Error::InvalidFormat);
    FlushUnrecorded();
    VectorizerContext context(selection, font);
    IDictionary* resources = GetResourceDictionary();
    if (context.Vectorize(content, GetObject(), resources)) {
        content->SetModified(true);
        Flush();
    }
    if (nested) context.VectorizeNested(resources);
    IArray* marks = annotations ? GetObject().GetArray("Annots") : nullptr;
    for (std::uint32_t index = 0; marks && index < marks->GetCount(); ++index)
        if (IDictionary* annotation = marks->GetDictionary(index)) context.VectorizeAppearances(*annotation);
    // Only here do fonts leave the resources. Called before the loop above, it could take away a
    // font that an appearance still shows text with.
    context.Finish();
    DropObjects();
}

// Has no flag for nested content: what the form's resources draw is always included.
void CXOForm::VectorizeText(std::uint32_t selection, IFont* font)
{
    const ISmartPtr<CContentStream> content = GetContentStream();
    if (!content->IsValid()) ThrowError(Error::InvalidFormat);
    VectorizerContext context(selection, font);
    IDictionary* resources = GetObject().GetDictionary("Resources");
    if (context.Vectorize(content, GetObject(), resources)) {
        content->SetModified(true);
        Flush();
    }
    context.VectorizeNested(resources);
    context.Finish();
    DropObjects();
}

} // namespace QV::PDF
