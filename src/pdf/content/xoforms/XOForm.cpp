#include "pdf/content/xoforms/XOForm.h"

#include "base/Unicode.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/core/DocumentEx.h"
#include "pdf/core/Dom.h"
#include "pdf/core/document/PDFAContext.h"
#include "pdf/core/objects/RawProps.h"
#include "pdf/core/objects/StreamData.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/Log.h"

namespace QV::PDF {

using Content::CContentStream;

ISmartPtr<IImageObject> GetXObject(IObject* object)
{
    IStreamObject* stream = As<IStreamObject>(ResolveObject(object));
    if (stream && stream->GetNumeric("Width")) return CXOImage::FromObject(stream);
    return CXOForm::FromObject(stream);
}

ISmartPtr<IXOFormEx> CXOForm::FromObject(IObject* object)
{
    return GetWrapper<IXOFormEx, CXOForm>(As<IStreamObject>(ResolveObject(object)));
}

IStreamObject& MakeFormStream(IDOMService& service, const StreamPtr& data)
{
    CObjectStorage& storage = service.GetObjectStorage();
    IStreamObject* stream = storage.MakeStream(data);
    stream->Set("Type", storage.MakeName("XObject"));
    stream->Set("Subtype", storage.MakeName("Form"));
    return *stream;
}

ISmartPtr<IXOFormEx> CreateFormXObject(IDOMService& service, const qv_rect& box)
{
    IStreamObject& stream = MakeFormStream(service, CreateMemoryStream());
    stream.Set("BBox", RectToArray(service.GetObjectStorage(), box));
    return CXOForm::FromObject(&stream);
}

qv_rect CXOForm::GetBBox() const
{
    return ArrayToRect(GetObject().GetArray("BBox"));
}

void CXOForm::SetBBox(const qv_rect& box)
{
    GetObject().Set("BBox", RectToArray(GetFactory(), box));
}

qv_matrix CXOForm::GetMatrix() const
{
    return ArrayToMatrix(GetObject().GetArray("Matrix"));
}

void CXOForm::SetMatrix(const qv_matrix& matrix)
{
    GetObject().Set("Matrix", MatrixToArray(GetFactory(), matrix));
}

qv_matrix CXOForm::GetDisplayMatrix(double zoom, std::int32_t rotation, double x, double y, double dots_per_inch) const
{
    const double scale = dots_per_inch / 72 * zoom;
    const qv_matrix turned = GetMatrix() * qv_matrix::Scaling(scale, -scale) * qv_matrix::Rotation(rotation);
    qv_rect shown = GetBBox();
    shown.Transform(turned);
    return turned * qv_matrix::Translation(x - shown.x, y - shown.y);
}

bool CXOForm::Resize(double width, double height, double left, double top)
{
    const qv_rect box = GetBBox();
    SetBBox({box.x + left, box.GetMaxY() - height - top, width, height});
    return true;
}

ISmartPtr<CContentStream> CXOForm::GetContentStream()
{
    CommitRichContent();
    if (content_ && (content_->IsModified() || content_stamp_ == GetObject().GetChangeStamp())) return content_;
    IStreamObject& stream = GetStream();
    content_ = MakeRef<CContentStream>(stream.GetDataSlot() ? stream.GetDecodedData() : nullptr,
                                       stream.GetDictionary("Resources"));
    content_stamp_ = stream.GetChangeStamp();
    content_data_ = stream.GetDataSlot();
    return content_;
}

CContentResources CXOForm::GetResources()
{
    CommitRichContent();
    return CContentResources(GetObject());
}

void CXOForm::Flush()
{
    CommitRichContent();
    if (!content_ || !content_->IsModified()) return;
    // An incomplete list would take the place of what could not be read.
    if (!content_->IsValid()) {
        Log::WriteLine(2, "Changes of damaged form content are lost");
        return;
    }
    RecordResources();
    WriteStreamData(GetService(), content_->Write(), &GetStream());
    content_->SetModified(false);
    content_stamp_ = GetObject().GetChangeStamp();
    content_data_ = GetStream().GetDataSlot();
}

/// A matrix or a box that comes back leaves the objects as they are; another content does not.
void CXOForm::ReadAgain()
{
    if (HasRichContent() && GetStream().GetDataSlot() != content_data_) DropObjects();
}

void CXOForm::Compact(std::uint32_t flags)
{
    constexpr std::uint32_t own_content = CompactFlag::Content | CompactFlag::Forms;
    if ((flags & own_content) != own_content) return;
    Flush();
    content_ = nullptr;
}

ISmartPtr<IXOFormEx> CXOForm::CopyTo(IDOMService& target)
{
    Flush();
    IStreamObject& stream = GetStream();
    return FromObject(&target == &GetService() ? stream.IObject::Clone(GetFactory()) : target.Import(&stream));
}

ISmartPtr<IXOForm> CXOForm::CopyToDocument(IDocumentEx& target)
{
    IDOMService& service = target.GetDOMService();
    if (&service == &GetService()) ThrowError(Error::InvalidParam);
    return CopyTo(service);
}

ISmartPtr<IRawProps> CXOForm::GetPieceInfo(std::u16string_view application, bool create)
{
    return PDF::GetPieceInfo(GetObject(), application, create);
}

void CXOForm::ConvertToPDFA(IPDFAContext& context)
{
    IDictionary& form = GetObject();
    constexpr std::pair<std::string_view, std::uint32_t> forbidden[] = {{"Metadata", PDFASubject::Metadata},
                                                                        {"OPI", PDFASubject::FormProxy},
                                                                        {"Subtype2", PDFASubject::PostScript},
                                                                        {"PS", PDFASubject::PostScript},
                                                                        {"Ref", PDFASubject::ReferencedPage}};
    for (const auto& [key, message] : forbidden)
        if (form.Remove(key)) context.ReportError(PDFAMessage::Warning | message);
    IDictionary* group = context.GetLevel() >> 4 == 1 ? form.GetDictionary("Group") : nullptr;
    if (group && group->GetNameValue("S") == "Transparency") {
        form.Remove("Group");
        context.ReportError(PDFAMessage::Warning | PDFASubject::Transparency);
    }
}

} // namespace QV::PDF
