// A page as a picture that other pages can show.
#include "pdf/content/AnnotInfo.h"
#include "pdf/content/PDFGraphics.h"
#include "pdf/content/Page.h"
#include "pdf/core/StreamData.h"
#include "pdf/core/ValueConversions.h"

namespace QV::PDF {

using namespace Content;

/// Brings the page, turned and scaled as it shows, to the origin.
static qv_matrix GetUprightMatrix(const qv_rect& box, std::int32_t rotation, double user_unit)
{
    // A box of 200 by 100 on a page rotated by 90 degrees covers 100 by 200 after turning, or 200
    // by 400 with a user unit of 2. Turning about the origin can bring it to negative coordinates,
    // so the corner of the turned area is moved back to 0, 0.
    qv_rect area = box;
    const qv_matrix turned = qv_matrix::Scaling(user_unit, user_unit) * qv_matrix::Rotation(-rotation);
    area.Transform(turned);
    return turned * qv_matrix::Translation(-area.x, -area.y);
}

// Without a target the form is made in the page's own document. With one, resources and group go
// through `Import`, since objects of one document cannot be referred to from another.
IStreamObject* CPage::CreateForm(std::uint32_t annotation_mask, IDOMService* target)
{
    IDOMService& service = target ? *target : GetService();
    CObjectStorage& storage = service.GetObjectStorage();
    // `JoinContent` copies the data behind "Contents", not the operators in memory, so pending
    // changes have to be written first.
    Flush();
    IStreamObject* form = storage.MakeStream(nullptr);
    form->Set("Type", storage.MakeName("XObject"));
    form->Set("Subtype", storage.MakeName("Form"));
    const qv_rect box = GetBoxRect();
    form->Set("BBox", RectToArray(storage, box));
    // An upright page with user unit 1 needs no matrix; its box then keeps its own origin.
    if (GetRotate() || GetUserUnit() != 1)
        form->Set("Matrix", MatrixToArray(storage, GetUprightMatrix(box, GetRotate(), GetUserUnit())));
    if (IDictionary* resources = GetResourceDictionary())
        form->Set("Resources", storage.MakeReference(service.Import(resources)));
    // Blending in colours of another kind would look different.
    if (IDictionary* group = GetObject().GetDictionary("Group")) form->Set("Group", service.Import(group));

    const auto graphics = MakeRef<CPDFGraphics>(*form);
    IArray* annotations = annotation_mask ? GetObject().GetArray("Annots") : nullptr;
    for (std::uint32_t index = 0; annotations && index < annotations->GetCount(); ++index) {
        IDictionary* annotation = annotations->GetDictionary(index);
        // Popups and replies are left out even if the caller's mask asks for them.
        const std::uint32_t mask = annotation_mask & ~(AnnotationType::Popup | AnnotationType::Reply);
        if (annotation && GetAnnotTypeBit(*annotation) & mask && CAnnotInfo(*annotation).IsViewable(true))
            DrawAppearance(*graphics, *annotation);
    }
    // The annotations' drawing comes last in the joined data, so they lie on top of the page.
    WriteStreamData(service, JoinContent(graphics->GetContent()), form);
    return form;
}

/// The page's own data, byte for byte, and something behind them.
StreamPtr CPage::JoinContent(const CContentStream& addition)
{
    // The page's data may leave graphics states open or close more than it opened. The operators
    // before and after make up for that, so the annotations start from a clean state.
    const CContentStream::Nesting nesting = GetContentStream()->GetNesting();
    CContentStream before, after;
    nesting.Open(before);
    nesting.Close(after);
    const StreamPtr joined = CreateMemoryStream();
    for (const StreamPtr& part :
         {before.Write(), GetContentData(GetObject().Get("Contents")), after.Write(), addition.Write()}) {
        // A line break ends each part. Without it the last operator of one part and the first of
        // the next could run together: Q and q would read as Qq.
        CopyStreamRange(*part, *joined, part->GetSize());
        joined->Write("\n", 1);
    }
    return joined;
}

} // namespace QV::PDF
