// A page as a picture that other pages can show.
#include "pdf/content/Page.h"
#include "pdf/content/annotations/AnnotInfo.h"
#include "pdf/content/drawing/PDFGraphics.h"
#include "pdf/content/pages/FormReplay.h"
#include "pdf/content/pages/UsedResources.h"
#include "pdf/content/xoforms/XOForm.h"
#include "pdf/core/Doc.h"
#include "pdf/core/objects/StreamData.h"
#include "platform/Kinds.h"
#include "platform/documents/DocumentProvider.h"

namespace QV::PDF {

using namespace Content;

/// Brings the page, turned and scaled as it shows, to the origin.
static qv_matrix GetUprightMatrix(const qv_rect& box, std::int32_t rotation, double user_unit)
{
    qv_rect area = box;
    const qv_matrix turned = qv_matrix::Scaling(user_unit, user_unit) * qv_matrix::Rotation(-rotation);
    area.Transform(turned);
    return turned * qv_matrix::Translation(-area.x, -area.y);
}

/// Everything but its data.
IStreamObject& CPage::MakeFormStream(IDOMService& target)
{
    Flush();
    // The form won't stand below the nodes that the page has names from.
    CopyInheritedAttributes(GetObject());
    const ISmartPtr<IXOFormEx> form = CreateFormXObject(target, GetBoxRect());
    if (GetRotate() || GetUserUnit() != 1) form->SetMatrix(GetUprightMatrix(GetBoxRect(), GetRotate(), GetUserUnit()));
    IStreamObject& stream = form->GetStream();
    const auto set = [&](std::string_view key, IDictionary* own) {
        if (own) stream.Set(key, target.Import(own)->Clone(target.GetObjectStorage()));
    };
    IDictionary* used = &target == &GetService() ? nullptr : GetUsedResources(GetObject());
    set("Resources", used ? used : GetResourceDictionary());
    // Blending in colours of another kind would look different.
    set("Group", GetObject().GetDictionary("Group"));
    return stream;
}

ISmartPtr<IXOForm> CPage::CreateFormFromContent(std::uint32_t annotation_mask, IDocumentEx* target)
{
    return CreateFormIn(target ? target->GetDOMService() : GetService(), annotation_mask);
}

ISmartPtr<IXOForm> CPage::CreateFormIn(IDOMService& target, std::uint32_t annotation_mask)
{
    IStreamObject& form = MakeFormStream(target);
    const auto graphics = MakeRef<CPDFGraphics>(form);
    const std::uint32_t mask = annotation_mask & ~(AnnotationType::Popup | AnnotationType::Reply);
    for (IDictionary* annotation : ListFromBelow(mask ? GetObject().GetArray("Annots") : nullptr)) {
        // One of a kind that nobody knows still has an appearance to show.
        const std::uint32_t type = GetShownTypeBit(*annotation);
        if ((!type || type & mask) && CAnnotInfo(*annotation).IsViewable(true))
            DrawAppearance(*graphics, *annotation, AppearanceKind::Normal);
    }
    WriteStreamData(target, JoinContent(graphics->GetContent()), &form);
    return CXOForm::FromObject(&form);
}

/// Documents of other formats can copy their pages into a PDF document, so the page comes by way of one.
ISmartPtr<IXOForm> CDocProps::CreateFormFromPage(const ISmartPtr<IBaseDocument>& document, std::uint32_t page)
{
    if (!document) ThrowError(Error::InvalidParam);
    if (auto* source = QueryInterface<IDocumentEx>(document.Get())) {
        const ISmartPtr<IPagesEx> own = source->GetPages();
        return page < own->GetCount() ? QueryInterface<CPage>(own->GetPage(page))->CreateFormIn(GetService(), 0)
                                      : nullptr;
    }
    const ISmartPtr<Viewer::IDocumentProvider> pages = document->CreateViewable();
    if (!pages || page >= pages->GetPageCount()) return nullptr;
    const ISmartPtr<CDoc> copy = CDoc::Create();
    const ISmartPtr<ICombiner> combiner = pages->CreateCombinerToPDF(*copy, 0);
    if (!combiner) return nullptr;
    combiner->AddPage(page, 0, 0);
    combiner->Finish();
    return QueryInterface<CPage>(copy->GetPages()->GetPage(0))->CreateFormIn(GetService(), 0);
}

void CPage::ConvertToForm(const IRefObject* options)
{
    if (!options || options->GetKind() != KindDefault) ThrowError(Error::InvalidParam);
    if (HasRichContent()) ThrowError(Error::InvalidUse);
    const ISmartPtr<CContentStream> content = GetContentStream();
    if (!content->IsValid()) ThrowError(Error::InvalidFormat);
    if (content->GetOperators().empty()) return;
    FlushUnrecorded();
    IStreamObject& form = MakeFormStream(GetService());
    // The page itself turns and scales it.
    form.Remove("Matrix");
    WriteStreamData(GetService(), ReplayForms(content, GetObject(), GetResourceDictionary(), form)->Write(), &form);
    GetObject().Remove("Contents");
    GetObject().Set("Resources", GetFactory().MakeDictionary());
    PlaceContent(*CXOForm::FromObject(&form), {}, false, true);
}

/// The page's own data, byte for byte, and something behind them.
StreamPtr CPage::JoinContent(const CContentStream& addition)
{
    const CContentStream::Nesting nesting = GetNesting();
    CContentStream before, after;
    nesting.Open(before);
    nesting.Close(after);
    const StreamPtr joined = CreateMemoryStream();
    for (const StreamPtr& part :
         {before.Write(), GetContentData(GetObject().Get("Contents")), after.Write(), addition.Write()}) {
        CopyStreamRange(*part, *joined, part->GetSize());
        joined->Write("\n", 1);
    }
    return joined;
}

} // namespace QV::PDF
