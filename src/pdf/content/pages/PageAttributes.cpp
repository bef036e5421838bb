// What a page says of itself, and how that is changed.
#include "base/Unicode.h"
#include "pdf/content/Page.h"
#include "pdf/content/annotations/AnnotsEx.h"
#include "pdf/content/images/XOImage.h"
#include "pdf/content/pages/PageLabel.h"
#include "pdf/content/pages/Pages.h"
#include "pdf/content/text/Fonts.h"
#include "pdf/core/DocProps.h"
#include "pdf/core/document/Metadata.h"
#include "pdf/core/objects/RawProps.h"
#include "pdf/core/objects/ValueConversions.h"
#include "platform/documents/DocEvents.h"
#include "platform/documents/Document.h"
#include "platform/text/TextHelpers.h"

namespace QV::PDF {

namespace {

/// Refuses what is no number, too.
void CheckBox(const qv_rect& box)
{
    if (!(box.width > 0) || !(box.height > 0)) ThrowError(Error::InvalidParam);
}

} // namespace

void CPage::AnnounceChange()
{
    GetService().Announce(
        [&](IBaseDocEvents& events) { events.FirePageEvent(DocEvent::PageChanged, static_cast<IPageEx*>(this)); });
}

double CPage::GetExtent(std::uint32_t axis) const
{
    IArray* box = GetInherited<IArray>(&GetObject(), "CropBox");
    if (!box) box = GetInherited<IArray>(&GetObject(), "MediaBox");
    const auto read = [&](std::uint32_t index) {
        const INumeric* number = box && index < box->GetCount() ? box->GetNumeric(index) : nullptr;
        return number ? number->GetValue() : 0;
    };
    return read(axis + 2) - read(axis);
}

void CPage::SetMediaBox(const qv_rect& box)
{
    CheckBox(box);
    IDictionary& page = GetObject();
    // A new page is like its neighbours only until it gets a size of its own.
    if (!page.GetRaw("MediaBox") && !page.GetRaw("Contents") && !page.GetRaw("Annots")) {
        page.Set("MediaBox", RectToArray(GetFactory(), box));
        KeepFromInheriting(page);
        return AnnounceChange();
    }
    qv_rect media = box;
    const bool has_crop_box = GetInherited<IArray>(&GetObject(), "CropBox");
    const qv_rect crop = GetCropBox();
    if (has_crop_box) media.UnionInPlace(crop);
    GetObject().Set("MediaBox", RectToArray(GetFactory(), media));
    if (has_crop_box && media == crop) GetObject().Remove("CropBox");
    AnnounceChange();
}

void CPage::SetCropBox(const qv_rect& box)
{
    CheckBox(box);
    qv_rect crop = box;
    const bool has_media_box = GetInherited<IArray>(&GetObject(), "MediaBox");
    const qv_rect media = GetMediaBox();
    if (has_media_box) crop.IntersectInPlace(media);
    CheckBox(crop);
    // A page has no need to say what shows anyway, unless an ancestor says otherwise.
    GetObject().Remove("CropBox");
    const bool inherits = GetInherited<IArray>(&GetObject(), "CropBox");
    if (!has_media_box || inherits || crop != media) GetObject().Set("CropBox", RectToArray(GetFactory(), crop));
    AnnounceChange();
}

void CPage::SetRotate(std::int32_t degrees)
{
    // What a new page only inherits ends when it gets a size of its own.
    if (degrees != GetRotate() || !GetObject().GetRaw("MediaBox"))
        GetObject().Set("Rotate", GetFactory().MakeNumber(degrees));
    AnnounceChange();
}

void CPage::SetUserUnit(double unit)
{
    if (!(unit >= 1)) ThrowError(Error::InvalidParam);
    if (unit != GetUserUnit()) GetObject().Set("UserUnit", GetFactory().MakeNumber(unit));
    AnnounceChange();
}

std::int32_t CPage::GetStructParents() const
{
    const INumeric* key = GetInherited<INumeric>(&GetObject(), "StructParents");
    if (!key) key = GetInherited<INumeric>(&GetObject(), "StructParent");
    return key ? key->GetInteger() : -1;
}

void CPage::SetStructParents(std::int32_t key)
{
    GetObject().Remove("StructParent");
    if (key == -1)
        GetObject().Remove("StructParents");
    else if (key != GetStructParents())
        GetObject().Set("StructParents", GetFactory().MakeNumber(key));
}

std::u16string CPage::GetLabel() const
{
    CDocProps& properties = GetService().GetDocProps();
    const std::int32_t index = properties.GetPages()->GetPageIndex(*this);
    if (index < 0) ThrowError(Error::OutOfRange);
    return GetPageLabel(properties.GetCatalog(), std::uint32_t(index));
}

ISmartPtr<IXOImage> CPage::GetThumbnail() const
{
    return CXOImage::FromObject(GetObject().GetStream("Thumb"));
}

void CPage::CreateThumbnail(std::uint32_t maximum_width, std::uint32_t maximum_height)
{
    constexpr std::uint32_t smallest = 10;
    const qv_size size = GetDisplaySize();
    if (std::min(maximum_width, maximum_height) < smallest || !(size.width > 0) || !(size.height > 0)) {
        GetObject().Remove("Thumb");
        return;
    }
    const double zoom = std::min(maximum_width / size.width, maximum_height / size.height);
    // Long strips would be thinner than a pixel.
    const qv_matrix matrix =
        GetDisplayMatrix(zoom, 0, 0, 0, 72) *
        qv_matrix::Scaling(std::max(1.0, 1 / (size.width * zoom)), std::max(1.0, 1 / (size.height * zoom)));
    const ISmartPtr<Graphics::IBitmapData> picture = RenderToBitmap({}, &matrix, 0, AllAnnotations);
    IStreamObject* stream = GetFactory().MakeStream(nullptr);
    stream->Set("Type", GetFactory().MakeName("XObject"));
    stream->Set("Subtype", GetFactory().MakeName("Image"));
    GetWrapper<IXOImage, CXOImage>(stream)->SetBitmap(*QueryInterface<Graphics::IBitmapDataEx>(picture.Get()),
                                                      ImageFilter::Flate, 75);
    GetObject().Set("Thumb", GetFactory().MakeReference(stream));
}

std::optional<std::u16string> CPage::GetMetadata() const
{
    const StreamPtr packet = GetMetadataStream(GetObject());
    if (!packet) return std::nullopt;
    return FromUtf8(ReadWholeStream(*packet));
}

void CPage::SetMetadata(std::optional<std::u16string_view> packet)
{
    if (!packet) {
        GetObject().Remove("Metadata");
        return;
    }
    const std::string bytes = ToUtf8(*packet);
    // Other pages may refer to the stream that was there.
    SetMetadataStream(GetObject(), CreateMemoryStream(bytes.data(), bytes.size()), true);
}

ISmartPtr<IRawProps> CPage::GetPieceInfo(std::u16string_view program, bool create)
{
    return PDF::GetPieceInfo(GetObject(), program, create);
}

ISmartPtr<IAssociatedFiles> CPage::GetAssociatedFiles() const
{
    return CreateAssociatedFiles(GetObject());
}

ISmartPtr<IFonts> CPage::GetFonts(bool annotations)
{
    CommitRichContent();
    const ISmartPtr<CFonts> fonts = MakeRef<CFonts>();
    CResourceWalker(*fonts, ResourceKind::All).WalkPage(GetObject(), annotations);
    return fonts;
}

} // namespace QV::PDF
